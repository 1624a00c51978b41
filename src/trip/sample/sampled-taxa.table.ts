import { booleanAttribute, Directive, Input } from '@angular/core';
import { UsageMode } from '@core/settings/local-settings';
import { InMemoryMeasurementsTable } from '@data/measurement/in-memory-measurements.table';
import { ShowsColumn } from '@shared/table/shows-column';
import { Batch } from '@trip/model/batch';
import { Sample } from '@trip/model/sample';
import { SampledTaxaContext, sampledTaxaFields } from './sampled-taxa-fields';

/** Base of tables whose rows name what was caught or sampled: its commercial species, its scientific name, or both. */
@Directive()
export abstract class SampledTaxaTable<T extends Batch | Sample>
  extends InMemoryMeasurementsTable<T>
  implements SampledTaxaContext
{
  @Input() usageMode?: UsageMode;

  protected readonly taxaFields = sampledTaxaFields(this);

  @Input({ transform: booleanAttribute })
  @ShowsColumn('taxonGroup')
  declare showTaxonGroupColumn: boolean;

  @Input({ transform: booleanAttribute })
  @ShowsColumn('taxonName')
  declare showTaxonNameColumn: boolean;

  get showsTaxonGroup(): boolean {
    return this.showTaxonGroupColumn;
  }
  /** In the row that is edited. */
  get taxonGroup(): SampledTaxaContext['taxonGroup'] {
    return this.editedRow?.validator?.get('taxonGroup')?.value;
  }
}
