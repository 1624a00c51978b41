import {
  booleanAttribute,
  Component,
  inject,
  Input,
  OnChanges,
  SimpleChanges,
  viewChild,
} from '@angular/core';
import { AbstractControl, FormArray, FormControl, FormGroup } from '@angular/forms';
import { Subscription } from 'rxjs';
import { FormValue } from '@core/form/app-form-utils';
import { FormUpdateOptions } from '@core/form/child-form';
import { isNil, selectOnClick } from '@core/functions';
import { AcquisitionLevelCodes } from '@core/model/model-constants';
import { MeasurementValuesForm } from '@data/measurement/measurement-values.form';
import { PmfmFormField } from '@data/measurement/pmfm.field';
import { PmfmQvFormField } from '@data/measurement/pmfm-qv.field';
import { MapPmfms } from '@data/measurement/pmfms-source';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { PmfmUtils } from '@referential/model/pmfm-utils';
import { isMeasuredOn } from '@referential/model/quantity-limits';
import { TaxonGroup } from '@referential/model/taxon';
import { SharedModule } from '@shared/shared.module';
import { Batch, BatchWeight } from '@trip/model/batch';
import { BatchUtils } from '@trip/model/batch-utils';
import { toPercent } from '@trip/model/sampling-ratio';
import { BatchValidatorService } from '@trip/validators/batch-validator.service';
import { BatchWeights } from '../model/batch-weights';
import { SpeciesFieldsComponent } from './species-fields.component';

type PmfmList = DenormalizedPmfmStrategy[];

const NO_WEIGHT: BatchWeight = { methodId: null, estimated: false, computed: false, value: null };
/** Of weights whose quantity doesn't say it. */
const WEIGHT_DECIMALS = 2;

/**
 * One species of the catch, or one part of it: its weight, its count, what else is measured, and the part of it that was
 * sampled, which is the batch's sampling child.
 */
@Component({
  selector: 'app-batch-form',
  templateUrl: './batch.form.html',
  imports: [PmfmFormField, PmfmQvFormField, SharedModule, SpeciesFieldsComponent],
})
export class BatchForm extends MeasurementValuesForm<Batch> implements OnChanges {
  private readonly batchValidators = inject(BatchValidatorService);

  /** Of the species that it is a part of. */
  @Input() taxonGroup?: Batch['taxonGroup'];
  @Input() taxonName?: Batch['taxonName'];
  @Input({ transform: booleanAttribute }) showTaxonGroup = true;
  @Input({ transform: booleanAttribute }) showTaxonName = true;
  @Input({ transform: booleanAttribute }) showTotalIndividualCount = false;
  /** Of the sample. */
  @Input({ transform: booleanAttribute }) showIndividualCount = false;
  @Input({ transform: booleanAttribute }) showEstimatedWeight = false;
  /** Null: where the program weighs batches. */
  @Input() showSampleBatch: boolean | null = false;
  @Input({ transform: booleanAttribute }) showError = true;
  @Input() availableTaxonGroups?: TaxonGroup[];
  @Input() mapPmfmFn?: MapPmfms;
  /** Weights may be stored as another gear asks for them. */
  @Input() pmfmsOfAnyGear?: DenormalizedPmfmStrategy[];
  @Input({ transform: booleanAttribute }) showWeight = true;
  @Input({ transform: booleanAttribute }) requiredWeight = false;
  /** There is a sample, and it has to be weighed. */
  @Input({ transform: booleanAttribute }) requiredSampleWeight = false;
  @Input({ transform: booleanAttribute }) requiredIndividualCount = false;

  readonly mobile = this.settings.mobile;
  /** As its fields show it: each of them says itself whether it is required. */
  protected weightPmfm?: DenormalizedPmfmStrategy;
  protected readonly selectInputContent = selectOnClick;
  private weights = new BatchWeights([]);
  /** The user has ticked it, or it was stored. */
  private hasSample = false;
  private sampling?: Subscription;
  private readonly speciesFields = viewChild(SpeciesFieldsComponent);

  constructor() {
    super(newFormGroup(), {
      mapPmfms: (pmfms) => this.mapPmfms(pmfms),
      onUpdateControls: () => this.onUpdateControls(),
    });
    this.acquisitionLevel = AcquisitionLevelCodes.SORTING_BATCH;
    this.enable();
  }

  @Input({ transform: booleanAttribute })
  override set disabled(disabled: boolean) {
    if (disabled) this.disable();
    else this.enable();
  }
  override get disabled(): boolean {
    return super.disabled;
  }

  get isSampling(): boolean {
    return this.hasSample || this.requiredSampleWeight;
  }
  get childrenArray(): FormArray {
    return this.form.controls['children'] as FormArray;
  }
  get weightForm(): FormGroup {
    return this.form.controls['weight'] as FormGroup;
  }
  get defaultWeightPmfm(): DenormalizedPmfmStrategy | undefined {
    return this.weights.defaultPmfm as DenormalizedPmfmStrategy | undefined;
  }

  protected get sampleForm(): FormGroup {
    return this.childrenArray.controls[0] as FormGroup;
  }
  protected get sampleWeightForm(): FormGroup {
    return this.sampleForm.controls['weight'] as FormGroup;
  }
  protected get showsSample(): boolean {
    return this.showSampleBatch ?? !!this.weightPmfm;
  }

  ngOnChanges(changes: SimpleChanges): void {
    const { showWeight, showSampleBatch, requiredSampleWeight, taxonGroup, taxonName } = changes;
    if (showWeight || showSampleBatch || requiredSampleWeight) this.updateSampling();
    const species = taxonGroup ?? taxonName;
    if (species) this.openMeasures({ clear: !species.firstChange });
  }

  override ngOnDestroy(): void {
    super.ngOnDestroy();
    this.sampling?.unsubscribe();
  }

  override enable(options?: FormUpdateOptions): void {
    super.enable(options);
    this.closeUnusedGroups();
  }

  setIsSampling(isSampling: boolean): void {
    if (isSampling === this.hasSample) return;
    this.hasSample = isSampling;
    this.childrenArray.markAsDirty();
    this.closeUnusedGroups();
    this.markForCheck();
  }

  focusFirstInput(): void {
    this.speciesFields()?.focus();
  }

  protected controlOf(form: FormGroup, name: string): FormControl {
    return form.controls[name] as FormControl;
  }

  protected override hold(batch: Batch | undefined): void {
    super.hold(batch);
    this.hasSample = !!batch && !!BatchUtils.getSamplingChild(batch);
    this.closeUnusedGroups();
  }

  protected override getFormValue(batch: Batch | undefined): FormValue {
    const own = { ...batch, children: null } as unknown as Batch;
    return { ...super.getFormValue(own), ...this.getSamplingValue(batch) };
  }

  /** Only what the user has typed differs from the stored batch. */
  protected override getValue(): Batch {
    const batch = super.getValue();
    if (!this.data) return batch;
    const stored = this.data.clone();
    batch.weight = stored.weight;
    batch.children = stored.children;
    batch.children.forEach((child) => (child.parent = batch));
    if (this.weightForm.dirty || this.childrenArray.dirty) {
      this.writeWeight(batch, this.weightForm);
      if (this.showsSample) this.writeSample(batch);
    }
    return batch;
  }

  protected override isAsked(pmfm: DenormalizedPmfmStrategy, batch: Batch): boolean {
    const { taxonGroup = batch.taxonGroup, taxonName = batch.taxonName } = this;
    return isMeasuredOn(pmfm, { taxonGroup, taxonName });
  }

  private async mapPmfms(pmfms: PmfmList): Promise<PmfmList> {
    const list = this.mapPmfmFn ? await this.mapPmfmFn(pmfms) : pmfms;
    this.weights = new BatchWeights(list, this.pmfmsOfAnyGear);
    this.weightPmfm = this.defaultWeightPmfm?.clone();
    if (this.weightPmfm) {
      this.weightPmfm.required = false;
      this.weightPmfm.maximumNumberDecimals ??= WEIGHT_DECIMALS;
    }
    return list.filter((pmfm) => !PmfmUtils.isWeight(pmfm) && !pmfm.hidden);
  }

  /** The weights can be read only now. */
  private onUpdateControls(): void {
    if (this.weightForm.pristine && this.childrenArray.pristine) {
      this.form.patchValue(this.getSamplingValue(this.data), { emitEvent: false });
    }
    this.updateSampling();
  }

  private getSamplingValue(batch: Batch | undefined): FormValue {
    const sample = batch && BatchUtils.getSamplingChild(batch);
    const weightOf = (item?: Batch) => this.weights.get(item?.measurementValues ?? {}) ?? NO_WEIGHT;
    return {
      weight: weightOf(batch),
      children: [
        {
          // The computation finds the sample by it.
          label: `${batch?.label ?? null}${Batch.SAMPLING_BATCH_SUFFIX}`,
          samplingRatio: toShownRatio(sample),
          samplingRatioText: sample?.samplingRatioText ?? null,
          individualCount: sample?.individualCount ?? null,
          weight: weightOf(sample),
        },
      ],
    };
  }

  private updateSampling(): void {
    this.sampling?.unsubscribe();
    this.closeUnusedGroups();
    if (!this.showWeight || !this.showsSample) return;
    const { requiredSampleWeight } = this;
    this.sampling = this.batchValidators.addSamplingFormValidators(this.form, {
      requiredSampleWeight,
    });
  }

  private closeUnusedGroups(): void {
    if (this.disabled) return;
    setEnabled(this.weightForm, this.showWeight);
    setEnabled(this.childrenArray, this.showsSample && this.isSampling);
  }

  private writeWeight({ measurementValues }: Batch, form: FormGroup): void {
    if (!this.showWeight) return;
    const weight: BatchWeight = form.getRawValue();
    const stored = this.weights.get(measurementValues);
    // It follows from the others, and is kept only where it was before.
    const isLeftOut = weight.computed && !stored?.computed;
    this.weights.set(measurementValues, isLeftOut ? null : weight);
  }

  private writeSample(batch: Batch): void {
    if (!this.isSampling) return removeSample(batch);
    const sample = BatchUtils.getOrCreateSamplingChild(batch);
    this.writeWeight(sample, this.sampleWeightForm);
    const { individualCount, samplingRatio, samplingRatioText } = this.sampleForm.getRawValue();
    if (this.showIndividualCount) sample.individualCount = individualCount;
    if (this.controlOf(this.sampleForm, 'samplingRatio').disabled) {
      sample.samplingRatio = BatchValidatorService.readSamplingRatio(this.form);
      sample.samplingRatioText = samplingRatioText;
    } else if (samplingRatio !== toShownRatio(sample)) {
      const isErased = isNil(samplingRatio);
      sample.samplingRatio = isErased ? null : samplingRatio / 100;
      sample.samplingRatioText = isErased ? null : `${samplingRatio}%`;
    }
  }
}

function newFormGroup(): FormGroup {
  const validators = inject(BatchValidatorService);
  const options = { withWeight: true, rankOrderRequired: false, labelRequired: false };
  const form = validators.getFormGroup(null, options);
  const sample = validators.getFormGroup(null, options);
  (form.controls['children'] as FormArray).push(sample);
  // Their fields know how exactly the program weighs.
  [form, sample].forEach((group) => group.get('weight.value')!.clearValidators());
  return form;
}

function setEnabled(control: AbstractControl, isEnabled: boolean): void {
  if (control.enabled === isEnabled) return;
  if (isEnabled) control.enable({ emitEvent: false });
  else control.disable({ emitEvent: false });
}

function toShownRatio(sample: Batch | undefined): number | null {
  return isNil(sample?.samplingRatio) ? null : toPercent(sample.samplingRatio);
}

/** What else hangs under it stays. */
function removeSample(batch: Batch): void {
  const sample = BatchUtils.getSamplingChild(batch);
  if (!sample) return;
  batch.children = batch.children.flatMap((child) => (child === sample ? sample.children : child));
  batch.children.forEach((child) => (child.parent = batch));
}
