import {
  afterNextRender,
  booleanAttribute,
  Component,
  ElementRef,
  inject,
  Input,
  viewChild,
  viewChildren,
} from '@angular/core';
import { FormGroup } from '@angular/forms';
import { AppFormUtils } from '@core/form/app-form-utils';
import { focusNextInput, hintEnter } from '@core/functions';
import { ReferentialRef } from '@core/model';
import { AcquisitionLevelCodes } from '@core/model/model-constants';
import { MeasurementValuesForm } from '@data/measurement/measurement-values.form';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { PmfmUtils, QualitativeValue } from '@referential/model/pmfm-utils';
import { TaxonGroup } from '@referential/model/taxon';
import { SharedModule } from '@shared/shared.module';
import { Batch } from '@trip/model/batch';
import { BatchGroup } from '@trip/model/batch-group';
import { BatchUtils } from '@trip/model/batch-utils';
import { BatchGroupValidatorService } from '@trip/validators/batch-group-validator.service';
import { removeWeights } from '../model/batch-weights';
import { setRatioOfCounts } from '../model/computed-ratio';
import { completeParts } from '../model/sorted-parts';
import { BatchForm } from './batch.form';
import { SpeciesFieldsComponent } from './species-fields.component';

type PmfmList = DenormalizedPmfmStrategy[];

/** A part of the species, with the value that it was sorted as. */
interface Part {
  value: QualitativeValue;
  batch: Batch;
}

/** Not those that stand for buttons. */
const TYPED = 'input:not([type=checkbox], [type=radio], [tabindex="-1"])';

/** A species of the catch, with one form for each of its parts, such as its landings and its discards. */
@Component({
  selector: 'app-batch-group-form',
  templateUrl: './batch-group.form.html',
  styleUrls: ['../../../shared/fields/choice-buttons.scss', './batch-group.form.scss'],
  imports: [BatchForm, SharedModule, SpeciesFieldsComponent],
})
export class BatchGroupForm extends MeasurementValuesForm<BatchGroup> {
  @Input({ transform: booleanAttribute }) showTaxonGroup = true;
  @Input({ transform: booleanAttribute }) showTaxonName = true;
  /** Of the samples. */
  @Input({ transform: booleanAttribute }) showIndividualCount = false;
  @Input({ transform: booleanAttribute }) showError = true;
  @Input() availableTaxonGroups?: TaxonGroup[];
  /** Labels of species that are counted instead. */
  @Input() taxonGroupsNoWeight?: string[];
  /** By which species are sorted; by default, the first one of the program that can do it. */
  @Input() qvPmfm?: DenormalizedPmfmStrategy;

  readonly mobile = this.settings.mobile;
  readonly childrenForms = viewChildren(BatchForm);
  protected readonly hintEnter = hintEnter;
  protected parts: Part[] = [];
  protected childrenPmfms: PmfmList = [];
  protected pmfmsOfAnyGear: PmfmList = [];
  private sortingPmfm?: DenormalizedPmfmStrategy;
  private isMeasured = false;
  private readonly speciesFields = viewChild(SpeciesFieldsComponent);
  private readonly figures = viewChild.required<ElementRef<HTMLElement>>('figures');

  constructor() {
    super(
      inject(BatchGroupValidatorService).getFormGroup(null, {
        rankOrderRequired: false,
        labelRequired: false,
      }),
      {
        mapPmfms: (pmfms) => this.mapPmfms(pmfms),
        onUpdateControls: () => this.showParts(),
      },
    );
    this.acquisitionLevel = AcquisitionLevelCodes.SORTING_BATCH;
    this.enable();
  }

  /** Whether individuals are measured, or will be. */
  get hasIndividualMeasure(): boolean {
    return this.isMeasured;
  }
  set hasIndividualMeasure(isMeasured: boolean) {
    if (isMeasured === this.isMeasured) return;
    this.isMeasured = isMeasured;
    this.childrenForms().forEach((child) => child.setIsSampling(isMeasured));
    this.markForCheck();
  }

  get observedIndividualCount(): number {
    return this.form.controls['observedIndividualCount'].value ?? 0;
  }
  set observedIndividualCount(count: number) {
    this.form.controls['observedIndividualCount'].setValue(count, { emitEvent: false });
  }
  get showChildrenWeight(): boolean {
    return this.isWeighed(this.form.controls['taxonGroup'].value);
  }

  override get pending(): boolean {
    return super.pending || this.speciesFields()?.pending === true;
  }

  protected override get innerForms(): readonly BatchForm[] {
    return this.childrenForms();
  }

  /** Something must be corrected; what is only missing doesn't count. */
  get hasWrongValue(): boolean {
    return this.allForms.some((form) => {
      const errors = AppFormUtils.getFormErrors(form, 'form')['form'] ?? {};
      return Object.values(errors).some((keys) => Object.keys(keys).some(isNotMissing));
    });
  }

  private get inputs(): NodeListOf<HTMLInputElement> {
    return this.figures().nativeElement.querySelectorAll(TYPED);
  }

  private get allForms(): FormGroup[] {
    return [this.form, ...this.childrenForms().map(({ form }) => form)];
  }

  override async ready(): Promise<void> {
    await super.ready();
    await Promise.all(this.childrenForms().map((child) => child.ready()));
  }

  focusFirstInput(): void {
    this.speciesFields()?.focus();
  }

  /** Which there are depends on the species. */
  protected async focusFirstFigure(): Promise<void> {
    await this.ready();
    this.markForCheck();
    afterNextRender(() => focusNextInput(null, this.inputs), { injector: this.injector });
  }

  /** Leads a phone's user from figure to figure, and after the last one to the next species. */
  protected onEnter(event: Event): void {
    if (!this.mobile || !(event.target instanceof HTMLInputElement)) return;
    if (!focusNextInput(event, this.inputs)) this.onSubmit.emit(event);
  }

  logFormErrors(prefix: string): void {
    this.allForms.forEach((form) => AppFormUtils.logFormErrors(form, prefix));
  }

  protected chooseMeasure(isMeasured: boolean): void {
    if (isMeasured === this.isMeasured) return;
    this.hasIndividualMeasure = isMeasured;
    this.markAsDirty();
  }

  protected override hold(group: BatchGroup | undefined): void {
    super.hold(group);
    this.showParts();
  }

  protected override getValue(): BatchGroup {
    const group = super.getValue();
    const forms = this.childrenForms();
    // Before the program is known, nobody has changed them.
    if (!this.sortingPmfm || !forms.length) return group;
    const parts = completeParts(group, this.sortingPmfm);
    const others = group.children.filter((child) => !parts.includes(child));
    group.children = [...forms.map((form) => this.readPart(form)), ...others];
    group.children.forEach((child) => (child.parent = group));
    return group;
  }

  /** What was typed or stored for another species, and has no field for this one, goes. */
  private readPart(form: BatchForm): Batch {
    const part = form.value;
    const wasWeighed = this.isWeighed(this.data?.taxonGroup);
    if (this.showChildrenWeight) {
      if (form.form.controls['individualCount'].dirty || !wasWeighed) part.individualCount = null;
    } else {
      if (wasWeighed) removeWeights(part, this.pmfmsOfAnyGear);
      if (form.dirty) setRatioOfCounts(part);
    }
    return part;
  }

  private isWeighed(species: ReferentialRef | null | undefined): boolean {
    return !species?.label || !this.taxonGroupsNoWeight?.includes(species.label);
  }

  private async mapPmfms(pmfms: PmfmList): Promise<PmfmList> {
    this.pmfmsOfAnyGear = await this.source.loadOfAnyGear();
    this.sortingPmfm = this.qvPmfm ?? PmfmUtils.getFirstQualitativePmfm(pmfms);
    this.childrenPmfms = pmfms.filter(({ id }) => id !== this.sortingPmfm?.id);
    // Everything is measured on the parts.
    return [];
  }

  private showParts(): void {
    const { data, sortingPmfm } = this;
    const group = data?.clone() ?? new BatchGroup();
    const values = sortingPmfm ? PmfmUtils.getQualitativeValues(sortingPmfm) : [];
    const batches = sortingPmfm ? completeParts(group, sortingPmfm) : group.children;
    this.parts = values.map((value, index) => ({ value, batch: batches[index] }));
    this.isMeasured =
      !!group.observedIndividualCount || batches.some((part) => BatchUtils.getSamplingChild(part));
    this.markForCheck();
  }
}

function isNotMissing(errorKey: string): boolean {
  return errorKey !== 'required';
}
