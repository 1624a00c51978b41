import { NgTemplateOutlet } from '@angular/common';
import {
  booleanAttribute,
  Component,
  computed,
  ContentChild,
  input,
  TemplateRef,
} from '@angular/core';
import { FormControl, FormGroup, ReactiveFormsModule } from '@angular/forms';
import { isNilOrBlank } from '@core/functions';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { getPmfmName } from '@referential/model/pmfm-name';
import { CellContext, TableColumnDirective } from '@shared/table/table-column.directive';
import { TableElement } from '@shared/table/table-element';
import { MeasuredEntity } from './measurements-data-service';
import { PmfmFormField } from './pmfm.field';
import { PmfmTextPipe } from './pmfm-text.pipe';

/**
 * The column of one measured value: its name and unit, a field in the row that is edited, text in all others.
 * `@for (pmfm of shownPmfms; track pmfm.id) { <app-pmfm-column [pmfm]="pmfm" /> }`
 * A template inside says what stands in cells without a value.
 */
@Component({
  selector: 'app-pmfm-column',
  templateUrl: './pmfm-column.component.html',
  imports: [
    NgTemplateOutlet,
    PmfmFormField,
    PmfmTextPipe,
    ReactiveFormsModule,
    TableColumnDirective,
  ],
})
export class PmfmColumnComponent<T extends MeasuredEntity> {
  readonly pmfm = input.required<DenormalizedPmfmStrategy>();
  /** In place of the PMFM's name. */
  readonly header = input<string>();
  /** Of the header and all cells, such as "hidden-xs". */
  readonly cellClass = input('');
  readonly sortable = input(true, { transform: booleanAttribute });

  @ContentChild(TemplateRef, { static: true })
  protected readonly emptyCell?: TemplateRef<CellContext<T>>;

  protected readonly isEmpty = isNilOrBlank;
  protected readonly name = computed(() => String(this.pmfm().id));
  protected readonly caption = computed(
    () => this.header() ?? getPmfmName(this.pmfm(), { withUnit: false }) ?? '',
  );
  protected readonly unit = computed(() =>
    this.pmfm().hasUnit ? this.pmfm().unitLabel : undefined,
  );

  protected controlOf(row: TableElement<T>): FormControl | undefined {
    const values = row.validator?.controls['measurementValues'] as FormGroup | undefined;
    return values?.controls[this.name()] as FormControl | undefined;
  }

  /** Of a control by itself: the value of the whole form would be built again for each cell. */
  protected valueOf(row: TableElement<T>): unknown {
    return row.validator
      ? this.controlOf(row)?.value
      : row.currentData.measurementValues?.[this.name()];
  }
}
