import { Component, inject, Input } from '@angular/core';
import { FormGroup } from '@angular/forms';
import { BehaviorSubject, firstValueFrom } from 'rxjs';
import { getFromModal } from '@app/open-modal';
import { filterNotNil, isNotEmptyArray, isNotNil } from '@core/functions';
import { ReferentialRef } from '@core/model';
import { PmfmColumnComponent } from '@data/measurement/pmfm-column.component';
import { captionAmong } from '@data/measurement/pmfm-caption';
import { PmfmNamePipe } from '@data/measurement/pmfm.pipes';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { getPmfmName } from '@referential/model/pmfm-name';
import { TaxonUtils } from '@referential/model/taxon';
import { PmfmFilter, PmfmService } from '@referential/services/pmfm.service';
import { NEW_ROW_ID } from '@shared/table/table-element';
import { GroupHeaderDirective } from '@shared/table/group-header.directive';
import { TABLE_IMPORTS } from '@shared/table/table.imports';
import { Sample } from '@trip/model/sample';
import { SampleValuePipe } from '@trip/sample/sample-value.pipe';
import { SamplesTable } from '@trip/sample/samples.table';
import { listGroupColumns, PmfmGroupColumn, PmfmIdsByGroup, sortByGroup } from './pmfm-groups';

/**
 * Individuals of one species, taken from a landing to be measured. What is measured stands in groups of parameters; the
 * user may add more of it.
 */
@Component({
  selector: 'app-sampling-samples-table',
  templateUrl: './sampling-samples.table.html',
  styleUrl: './sampling-samples.table.scss',
  imports: [GroupHeaderDirective, PmfmColumnComponent, SampleValuePipe, TABLE_IMPORTS],
})
export class SamplingSamplesTable extends SamplesTable {
  /** Its code begins the labels of the samples. */
  @Input() defaultLocation?: ReferentialRef | null;

  readonly $pmfmGroups = new BehaviorSubject<PmfmIdsByGroup | null>(null);
  readonly $pmfmGroupColumns = new BehaviorSubject<PmfmGroupColumn[]>([]);

  protected readonly titleOf = titleOf;
  /** Of titles, headers and cells. */
  protected readonly cellClasses: Record<string, string> = {
    select: 'hidden-xs hidden-sm',
    comments: this.inlineEdition ? 'hidden-xs hidden-sm' : '',
  };
  private readonly pmfmService = inject(PmfmService);
  private readonly pmfmNames = inject(PmfmNamePipe);
  /** Any other was typed, and may stand on a bag already: also one that was proposed for an earlier sample. */
  private proposedLabel?: string;

  constructor() {
    super({
      reservedStartColumns: ['label'],
      reservedEndColumns: ['comments'],
      requiredStrategy: true,
      mapPmfms: (pmfms) => this.mapPmfms(pmfms),
    });
  }

  /** Nothing is shown before they are known. */
  @Input()
  set pmfmGroups(pmfmGroups: PmfmIdsByGroup | null) {
    this.$pmfmGroups.next(pmfmGroups);
  }
  get pmfmGroups(): PmfmIdsByGroup | null {
    return this.$pmfmGroups.value;
  }

  /** On a phone it would leave no room for the others. */
  protected get labelClass(): string {
    return this.useSticky && this.inlineEdition ? 'label stays' : 'label';
  }

  /** Said once somebody has typed in the row, or has left the measures empty. */
  protected isSizeMissing(form: FormGroup | null | undefined): boolean {
    if (!form?.hasError('missingWeightOrSize')) return false;
    return form.dirty || form.controls['measurementValues'].touched;
  }

  /** One cell for each column that is not measured, and one for each group. */
  protected get groupRow(): string[] {
    const groups = this.$pmfmGroupColumns.value;
    return this.displayedColumns.flatMap((column) => {
      const group = groups.find(({ key }) => key === column);
      return group?.colSpan === 0 ? [] : [titleOf(column)];
    });
  }

  override async onNewEntity(sample: Sample): Promise<void> {
    await super.onNewEntity(sample);
    this.computeSampleLabel(sample);
  }

  computeSampleLabel(sample: Sample): void {
    const isTyped = this.showLabelColumn && sample.label && sample.label !== this.proposedLabel;
    const label = isTyped ? undefined : this.generateLabel(sample);
    if (!label) return;
    this.proposedLabel = label;
    sample.label = label;
  }

  async mapPmfms(pmfms: DenormalizedPmfmStrategy[]): Promise<DenormalizedPmfmStrategy[]> {
    if (!isNotEmptyArray(pmfms)) return pmfms;
    const groups = await firstValueFrom(filterNotNil(this.$pmfmGroups));
    this.$pmfmGroupColumns.next(listGroupColumns(pmfms, groups, this.i18nColumnPrefix));
    return sortByGroup(pmfms, groups);
  }

  async openAddPmfmsModal(event?: Event): Promise<void> {
    event?.stopPropagation();
    // The rows are built again: a wrong one must be put right first.
    if (!(await this.saveBeforeAction('filter'))) return;
    const excludedIds = this.measurementsDataService.pmfms.map(({ id }) => id).filter(isNotNil);
    const ids = await this.openSelectPmfmsModal(event, { excludedIds }, { allowMultiple: false });
    try {
      await this.addPmfmColumns(ids);
    } catch (error) {
      this.setError(error);
    }
  }

  async openSelectPmfmsModal(
    event: Event | undefined,
    filter: PmfmFilter,
    { allowMultiple }: { allowMultiple: boolean },
  ): Promise<number[] | undefined> {
    event?.stopPropagation();
    const data = await getFromModal<ReferentialRef[]>(
      this.modalCtrl,
      () => import('@referential/select/select-pmfm.modal').then((m) => m.SelectPmfmModal),
      { componentProps: { filter, allowMultiple }, cssClass: 'modal-large' },
    );
    return isNotEmptyArray(data) ? data.map(({ id }) => id).filter(isNotNil) : undefined;
  }

  async addPmfmColumns(pmfmIds: number[] | undefined): Promise<void> {
    if (!isNotEmptyArray(pmfmIds)) return;
    const added = await Promise.all(pmfmIds.map((id) => this.pmfmService.load(id)));
    this.pmfms = [
      ...this.measurementsDataService.pmfms,
      ...added.filter(isNotNil).map((pmfm) => DenormalizedPmfmStrategy.fromPmfm(pmfm)),
    ];
  }

  /** Two weights of a fish are told apart by what was weighed, and how. */
  protected nameOf(pmfm: DenormalizedPmfmStrategy): string {
    const withoutUnit = { withUnit: false };
    const name = this.pmfmNames.transform(pmfm, {
      i18nPrefix: this.i18nColumnPrefix,
      i18nContext: this.i18nColumnSuffix,
      ...withoutUnit,
    });
    const isTranslated = name !== getPmfmName(pmfm, withoutUnit);
    return isTranslated ? name : (captionAmong(pmfm, this.shownPmfms, withoutUnit) ?? name);
  }

  trackColumnDef(_index: number, { key }: PmfmGroupColumn): string {
    return key;
  }

  /** The label names the species, which may just have come, as may those that have the same number. */
  protected override fillForm(form: FormGroup): void {
    super.fillForm(form);
    const sample = form.getRawValue();
    const isTaken = this.otherSamples.some(({ label }) => label === sample.label);
    if (sample.label && (isNotNil(sample.id) || !isTaken)) return;
    this.computeSampleLabel(sample);
    if (sample.label) form.patchValue({ label: sample.label });
  }

  /**
   * Nothing while a part of it is unknown. Only samples whose age is read need a code of their own. Its number is that of
   * the sample, unless another vessel of the day has it already.
   */
  private generateLabel({ rankOrder }: Sample): string | undefined {
    const hasAge = this.$pmfmGroupColumns.value.some(({ label }) => label === 'AGE');
    const location = this.defaultLocation?.label;
    const date = this.defaultSampleDate;
    const species = TaxonUtils.rubinCode(this.defaultTaxonName?.name);
    if (!hasAge || !location || !date || !species || !rankOrder) return undefined;
    const prefix = location + date.local().format('DDMMYY') + species;
    const number = Math.max(rankOrder, this.findLastNumber(prefix) + 1);
    return prefix + String(number).padStart(4, '0');
  }

  private findLastNumber(prefix: string): number {
    // The new row may be that of the sample itself.
    const rows = this.dataSource!.rows.filter(({ id }) => id !== NEW_ROW_ID);
    const numbers = [...rows.map(({ currentData }) => currentData), ...this.otherSamples]
      .filter(({ label }) => label?.startsWith(prefix))
      .map(({ label }) => Number(label!.slice(prefix.length)));
    return Math.max(0, ...numbers.filter(Number.isInteger));
  }
}

function titleOf(column: string): string {
  return `title-${column}`;
}
