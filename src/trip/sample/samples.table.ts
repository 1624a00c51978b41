import {
  booleanAttribute,
  Component,
  EventEmitter,
  inject,
  Inject,
  InjectionToken,
  Input,
  OnInit,
  Optional,
  Output,
} from '@angular/core';
import { FormGroup } from '@angular/forms';
import { Platform } from '@ionic/angular';
import dayjs, { Dayjs } from 'dayjs';
import { Subscription } from 'rxjs';
import { getFromModal } from '@app/open-modal';
import { FormUpdateOptions } from '@core/form/child-form';
import { escapeHtmlParameters, selectOnClick, toDateISOString } from '@core/functions';
import { AcquisitionLevelCodes } from '@core/model/model-constants';
import { FieldErrorList } from '@data/editor/field-error-list';
import { MeasurementsTableOptions } from '@data/measurement/base-measurements.table';
import { PmfmColumnComponent } from '@data/measurement/pmfm-column.component';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { isMeasuredOn } from '@referential/model/quantity-limits';
import { TaxonGroup, TaxonName } from '@referential/model/taxon';
import { InMemoryEntitiesService } from '@shared/table/in-memory-entities.service';
import { TableElement } from '@shared/table/table-element';
import { TABLE_IMPORTS } from '@shared/table/table.imports';
import { Sample } from '@trip/model/sample';
import { SampleValidatorService } from '@trip/validators/sample-validator.service';
import { hiddenFieldErrors } from './hidden-field-errors';
import { SampleValuePipe } from './sample-value.pipe';
import type { SampleModal } from './sample.modal';
import { SampledTaxaTable } from './sampled-taxa.table';
import { followUsedNames } from './used-names';

export const SAMPLE_TABLE_DEFAULT_I18N_PREFIX = 'TRIP.SAMPLE.TABLE.';

export type SamplesTableOptions = MeasurementsTableOptions<Sample>;

/** Tables that extend this one give their options to its constructor; nobody provides them. */
const SAMPLES_TABLE_OPTIONS = new InjectionToken<SamplesTableOptions>('SamplesTableOptions');

/** Lets the host add rules that depend on what is measured. */
export interface PreparedSampleForm {
  form: FormGroup;
  pmfms: DenormalizedPmfmStrategy[] | null | undefined;
}

type Defaults = Partial<Pick<Sample, 'sampleDate' | 'taxonGroup' | 'taxonName'>>;

/** The samples of a catch, a landing or a product: edited in their rows on a desk, in a modal on a phone. */
@Component({
  selector: 'app-samples-table',
  templateUrl: './samples.table.html',
  imports: [PmfmColumnComponent, SampleValuePipe, TABLE_IMPORTS],
})
export class SamplesTable extends SampledTaxaTable<Sample> implements OnInit {
  @Input({ transform: booleanAttribute }) useSticky = false;
  /** Otherwise each sample is labelled by its level and number. */
  @Input({ transform: booleanAttribute }) showLabelColumn = false;
  @Input({ transform: booleanAttribute }) showDateTimeColumn = true;
  @Input({ transform: booleanAttribute }) showFabButton = false;
  /** More inputs for the modal. */
  @Input() modalOptions?: Partial<SampleModal>;

  @Output() readonly onPrepareRowForm = new EventEmitter<PreparedSampleForm>();

  protected readonly selectInputContent = selectOnClick;
  private readonly fieldErrors = new FieldErrorList();
  private defaults: Defaults = {};
  private isModalOpen = false;
  /** The one that is edited in the modal, unless that is new. */
  private openedRow?: TableElement<Sample>;
  private usedNames?: Subscription;
  /** Of the sample in the modal, as soon as its fields are drawn. */
  private modalForm?: FormGroup;
  private others: readonly Sample[] = [];

  constructor(@Optional() @Inject(SAMPLES_TABLE_OPTIONS) options?: SamplesTableOptions | null) {
    const mobile = inject(Platform).is('mobile');
    super(
      Sample,
      new InMemoryEntitiesService(Sample, { equals: Sample.equals }),
      mobile ? null : inject(SampleValidatorService),
      {
        reservedStartColumns: ['label', 'taxonGroup', 'taxonName', 'sampleDate'],
        reservedEndColumns: ['comments'],
        ...options,
      },
    );
    this.i18nColumnPrefix = SAMPLE_TABLE_DEFAULT_I18N_PREFIX;
    this.inlineEdition = !mobile;
    this.defaultSortBy = 'rankOrder';
    this.defaultSortDirection = 'asc';
    this.acquisitionLevel = AcquisitionLevelCodes.SAMPLE;
  }

  /** Of the page around: what stands on their labels and tags is taken, too. They may come while a sample is edited. */
  @Input()
  set otherSamples(samples: readonly Sample[]) {
    this.others = samples;
    this.fillEditedForm();
  }
  get otherSamples(): readonly Sample[] {
    return this.others;
  }

  @Input()
  set defaultSampleDate(sampleDate: Dayjs | null | undefined) {
    this.setDefault({ sampleDate: sampleDate ?? undefined });
  }
  get defaultSampleDate(): Dayjs | undefined {
    return this.defaults.sampleDate;
  }

  @Input()
  set defaultTaxonGroup(taxonGroup: TaxonGroup | null | undefined) {
    this.setDefault({ taxonGroup: TaxonGroup.fromObject(taxonGroup) });
  }
  get defaultTaxonGroup(): TaxonGroup | undefined {
    return this.defaults.taxonGroup;
  }

  @Input()
  set defaultTaxonName(taxonName: TaxonName | null | undefined) {
    this.setDefault({ taxonName: TaxonName.fromObject(taxonName) });
  }
  get defaultTaxonName(): TaxonName | undefined {
    return this.defaults.taxonName;
  }

  /** Samples are there while they are loaded again, too. */
  override get empty(): boolean {
    return this.totalRowCount === 0;
  }

  override ngOnInit(): void {
    this.setShowColumn('label', this.showLabelColumn);
    this.setShowColumn('sampleDate', this.showDateTimeColumn);
    this.setShowColumn('actions', this.inlineEdition && !this.readOnly);
    super.ngOnInit();
    const panel = { class: 'min-width-large' };
    this.registerAutocompleteField('taxonGroup', { ...this.taxaFields.taxonGroup, ...panel });
    this.registerAutocompleteField('taxonName', {
      ...this.taxaFields.taxonName,
      ...panel,
      showAllOnFocus: this.showTaxonGroupColumn,
    });
    this.follow(this.onStartEditingRow, ({ validator }) => {
      if (validator) this.prepareForm(validator, (error) => this.setError(error));
    });
  }

  override ngOnDestroy(): void {
    super.ngOnDestroy();
    this.usedNames?.unsubscribe();
  }

  override async onNewEntity(sample: Sample): Promise<void> {
    await super.onNewEntity(sample);
    // It follows the number, which a sample gets anew when it comes into the table.
    if (!this.showLabelColumn) sample.label = `${this.acquisitionLevel}#${sample.rankOrder}`;
    Object.assign(sample, this.missingDefaults(sample));
    if (!sample.taxonGroup && !sample.taxonName) Object.assign(sample, this.taxaBefore(sample));
  }

  /** A column takes along what is half typed in it: unseen, it would keep the row from being saved. */
  override setShowColumn(column: string, show: boolean, options?: FormUpdateOptions): void {
    super.setShowColumn(column, show, options);
    const control = this.editedRow?.validator?.get(column);
    if (!show && control?.hasError('entity')) control.setValue(null);
  }

  /** A refused row may lack something in a column that is hidden: nothing else would tell. */
  override confirmEditCreate(event?: Event, row?: TableElement<Sample>): boolean {
    const form = (row ?? this.editedRow)?.validator;
    const isConfirmed = super.confirmEditCreate(event, row);
    const errors =
      isConfirmed || !form
        ? {}
        : hiddenFieldErrors(form, (field) => this.displayedColumns.includes(field));
    const isRefused = Object.keys(errors).length > 0;
    if (isRefused) this.setError(this.fieldErrors.toMarkup(errors, this.i18nColumnPrefix));
    else if (isConfirmed && form) this.resetError();
    return isConfirmed;
  }

  override async openNewRowDetail(event?: Event): Promise<boolean> {
    if (!this.allowRowDetail || this.onNewRow.observed) return super.openNewRowDetail(event);
    await this.editInModal();
    return true;
  }

  override async openRow(id: number | undefined, row: TableElement<Sample>): Promise<boolean> {
    if (!this.allowRowDetail || this.onOpenRow.observed) return super.openRow(id, row);
    // The rows stay as they are behind the modal.
    this.markAsLoaded();
    await this.editInModal(row);
    return true;
  }

  /** Gives the sample with which the modal was closed, if any. */
  async openDetailModal(props: Partial<SampleModal>): Promise<Sample | undefined> {
    const componentProps: Partial<SampleModal> = {
      i18nPrefix: this.i18nColumnPrefix,
      programLabel: this.programLabel,
      pmfms: this.$pmfms,
      acquisitionLevel: this.acquisitionLevel!,
      disabled: this.disabled || this.readOnly,
      usageMode: this.usageMode ?? this.settings.usageMode,
      showLabel: this.showLabelColumn,
      showDateTime: this.showDateTimeColumn,
      showTaxonGroup: this.showTaxonGroupColumn,
      showTaxonName: this.showTaxonNameColumn,
      onReady: (modal) => {
        this.modalForm = modal.form;
        this.prepareForm(modal.form, (error) => modal.setError(error));
        // They may have come since the sample was made.
        if (modal.isNew) this.fillForm(modal.form);
      },
      ...props,
      ...this.modalOptions,
    };
    const data = await getFromModal<unknown>(
      this.modalCtrl,
      () => import('./sample.modal').then((m) => m.SampleModal),
      { componentProps, backdropDismiss: false },
    );
    this.modalForm = undefined;
    return data instanceof Sample ? data : undefined;
  }

  /** Hides what is not measured on the group; without a group, shows everything. */
  filterColumnsByTaxonGroup(taxonGroup?: { id?: number | null } | null): void {
    for (const pmfm of this.shownPmfms) {
      this.setShowColumn(String(pmfm.id), isMeasuredOn(pmfm, { taxonGroup }), { emitEvent: false });
    }
    this.updateColumns();
  }

  protected override isAsked(pmfm: DenormalizedPmfmStrategy, sample: Sample): boolean {
    return isMeasuredOn(pmfm, sample);
  }

  /** Gives the defaults that the edited sample lacks. Their fields may be hidden: without them it could never be confirmed. */
  protected fillForm(form: FormGroup): void {
    const { sampleDate, ...taxa } = this.missingDefaults(form.getRawValue());
    form.patchValue(sampleDate ? { ...taxa, sampleDate: toDateISOString(sampleDate) } : taxa);
  }

  /** For subclasses: changes the copy of a sample that the modal opens. */
  protected prepareEntityToSave(_sample: Sample): void {
    // Nothing to change here.
  }

  /**
   * The first sample that leaves the modal goes into the row that was opened, if any; all others are added. So it is for
   * those of the burst mode, and for the one that closes the modal.
   */
  private async editInModal(row?: TableElement<Sample>): Promise<void> {
    if (this.isModalOpen) return;
    this.isModalOpen = true;
    this.openedRow = row;
    const store = async (sample: Sample) => {
      if (this.openedRow) await this.updateEntityToTable(sample, this.openedRow);
      else await this.addEntityToTable(sample);
      this.openedRow = undefined;
    };
    try {
      const value = row ? this.toEntity(row, true) : await this.createSample();
      if (row) this.prepareEntityToSave(value);
      await this.openDetailModal({
        value,
        isNew: !row,
        onSave: store,
        onSaveAndNew: async (saved) => {
          await store(saved);
          return this.createSample();
        },
        onDelete: async () => !this.openedRow || this.deleteRow(this.openedRow),
      });
    } catch (error) {
      this.setError(error);
    } finally {
      this.isModalOpen = false;
      this.openedRow = undefined;
    }
  }

  private async createSample(): Promise<Sample> {
    const sample = new Sample();
    await this.onNewEntity(sample);
    return sample;
  }

  /** False: the row stays. */
  private async deleteRow(row: TableElement<Sample>): Promise<boolean> {
    if (!(await this.canDeleteRows([row]))) return false;
    await this.cancelOrDelete(undefined, row, true);
    return !this.dataSource!.rows.includes(row);
  }

  private prepareForm(form: FormGroup, showError: (error: string | null) => void): void {
    this.onPrepareRowForm.emit({ form, pmfms: this.measurementsDataService.$pmfms.value });
    this.usedNames?.unsubscribe();
    this.usedNames = followUsedNames(form, () => this.listOthers(form)).subscribe((name) =>
      showError(
        name
          ? this.translate.instant('TRIP.SAMPLE.ERROR.USED_NAME', escapeHtmlParameters({ name }))
          : null,
      ),
    );
  }

  /** All samples but the one that is edited in a form. */
  private listOthers(form: FormGroup): Partial<Sample>[] {
    const rows = this.dataSource!.rows.filter(
      (row) => row !== this.openedRow && row.validator !== form,
    );
    return [...rows.map(({ currentData }) => currentData), ...this.otherSamples];
  }

  private setDefault(change: Defaults): void {
    this.defaults = { ...this.defaults, ...change };
    this.fillEditedForm();
  }

  private fillEditedForm(): void {
    const form = this.modalForm ?? this.editedRow?.validator;
    if (form) this.fillForm(form);
  }

  /** Fish of one species mostly follow each other. */
  private taxaBefore({ rankOrder }: Sample): Pick<Sample, 'taxonGroup' | 'taxonName'> {
    const before = this.dataSource!.rows.map(({ currentData }) => currentData)
      .filter((other) => (other.rankOrder ?? Infinity) < (rankOrder ?? 0))
      .reduce<Sample | undefined>(
        (last, other) => (last && last.rankOrder! > other.rankOrder! ? last : other),
        undefined,
      );
    return { taxonGroup: before?.taxonGroup, taxonName: before?.taxonName };
  }

  /** What a sample lacks. A taxon that was chosen in place of the default one stays alone. */
  private missingDefaults(sample: Defaults): Defaults {
    const { sampleDate, taxonGroup, taxonName } = this.defaults;
    const now = () => (this.settings.isOnFieldMode(this.usageMode) ? dayjs() : undefined);
    const date = sample.sampleDate ? undefined : (sampleDate ?? now());
    const hasTaxon = !!(sample.taxonGroup || sample.taxonName);
    return {
      ...(date && { sampleDate: date }),
      ...(!hasTaxon && taxonGroup && { taxonGroup }),
      ...(!hasTaxon && taxonName && { taxonName }),
    };
  }
}
