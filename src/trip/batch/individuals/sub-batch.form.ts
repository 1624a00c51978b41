import { booleanAttribute, Component, inject, Input, OnInit, viewChildren } from '@angular/core';
import { FormControl, Validators } from '@angular/forms';
import { BehaviorSubject, distinctUntilChanged, from, map, of, Subject, switchMap } from 'rxjs';
import { FormUpdateOptions } from '@core/form/child-form';
import { FormFieldDefinition } from '@core/form/form-field-definition';
import { focusNextInput, hintEnter, InputElement, isNil, isNotNil } from '@core/functions';
import { AcquisitionLevelCodes } from '@core/model/model-constants';
import { SharedValidators } from '@core/validators/shared-validators';
import { MeasurementValuesForm } from '@data/measurement/measurement-values.form';
import { PmfmFormField } from '@data/measurement/pmfm.field';
import { PmfmQvFormField } from '@data/measurement/pmfm-qv.field';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { TaxonName } from '@referential/model/taxon';
import { ProgramRefService } from '@referential/services/program-ref.service';
import { FieldBase } from '@shared/fields/field.base';
import { LATE_ENTER } from '@shared/fields/suggesting-field.base';
import { SharedModule } from '@shared/shared.module';
import { Batch } from '@trip/model/batch';
import { BatchGroup } from '@trip/model/batch-group';
import { SubBatch } from '@trip/model/sub-batch';
import { SubBatchValidatorService } from '@trip/validators/sub-batch-validator.service';
import { isAskedOf, isMeasuredOnSpecies, listMeasures } from './measures';
import { parentGroupField } from './parent-group-field';

/** What takes the focus in a field: not the buttons beside its input. */
const FOCUSABLE =
  'input:not([type=checkbox], [tabindex="-1"]), mat-select, button:not([tabindex="-1"])';

const COUNT: FormFieldDefinition = {
  key: 'individualCount',
  label: 'TRIP.BATCH.EDIT.INDIVIDUAL.INDIVIDUAL_COUNT',
  type: 'integer',
  minValue: 1,
};

/**
 * One individual: its species, the part that it was sorted into, and its measures. Made for hundreds in a row: Enter leads
 * from field to field, and in the last one submits. All of that happens within the event, so that the next figure that is
 * typed belongs to the next fish.
 */
@Component({
  selector: 'app-sub-batch-form',
  templateUrl: './sub-batch.form.html',
  styleUrls: ['../../../shared/fields/choice-buttons.scss', './sub-batch.form.scss'],
  imports: [PmfmFormField, PmfmQvFormField, SharedModule],
  host: {
    '(keydown.enter)': 'onEnter($event)',
    [`(${LATE_ENTER})`]: 'goOn($event)',
    '(focusin)': 'hintEnter($event)',
    '(focusout)': 'forgetVisit()',
  },
})
export class SubBatchForm extends MeasurementValuesForm<SubBatch> implements OnInit {
  @Input({ transform: booleanAttribute }) mobile = this.settings.mobile;
  @Input({ transform: booleanAttribute }) showParentGroup = true;
  @Input({ transform: booleanAttribute }) showIndividualCount = true;
  @Input({ transform: booleanAttribute }) showError = true;
  @Input({ transform: booleanAttribute }) showSubmitButton = true;
  @Input({ transform: booleanAttribute }) isNew = false;
  /** Lets the user create a species. */
  @Input() onNewParentClick?: () => Promise<BatchGroup | null | undefined>;

  protected readonly countDefinition = COUNT;
  protected readonly hintEnter = hintEnter;
  /** The user counts equal individuals. Otherwise each entry is one. */
  protected readonly manualCount = new FormControl(false, { nonNullable: true });
  /** What the next individual takes over. */
  protected readonly frozenQvPmfm = new FormControl(true, { nonNullable: true });
  protected readonly frozenTaxonName = new FormControl(!this.mobile, { nonNullable: true });
  private readonly programs = inject(ProgramRefService);
  private readonly fields = viewChildren<FieldBase<unknown>>('field');
  private readonly offeredTaxonNames = new BehaviorSubject<TaxonName[] | undefined>(undefined);
  private readonly parentShown = new Subject<void>();
  private sortingPmfm?: DenormalizedPmfmStrategy;
  private hasTaxonName = false;
  private parents: BatchGroup[] = [];
  private shownParent: BatchGroup | null = null;

  constructor() {
    super(inject(SubBatchValidatorService).getFormGroup(null, { rankOrderRequired: false }), {
      mapPmfms: (pmfms) => listMeasures(pmfms, this.qvPmfm),
    });
    this.acquisitionLevel = AcquisitionLevelCodes.SORTING_BATCH_INDIVIDUAL;
    this.follow(this.form.controls['parentGroup'].valueChanges, () => this.onParentChange());
    this.follow(this.manualCount.valueChanges, () => this.openCount({ clear: true }));
    this.follow(
      this.parentShown.pipe(
        map(() => this.taxonNamesKey),
        distinctUntilChanged(),
        switchMap(() => this.loadTaxonNames()),
      ),
      (names) => this.offerTaxonNames(names),
    );
  }

  @Input()
  set availableParents(parents: BatchGroup[]) {
    this.parents = parents;
    this.followParent();
  }
  get availableParents(): BatchGroup[] {
    return this.parents;
  }

  /** By which the species were sorted, into landings and discards for example. */
  @Input()
  set qvPmfm(qvPmfm: DenormalizedPmfmStrategy | undefined) {
    if (qvPmfm === this.sortingPmfm) return;
    this.sortingPmfm = qvPmfm;
    this.source.remap();
  }
  get qvPmfm(): DenormalizedPmfmStrategy | undefined {
    return this.sortingPmfm;
  }

  /** The scientific name is that of each individual, and not of its species. */
  @Input({ transform: booleanAttribute })
  set showTaxonName(show: boolean) {
    this.hasTaxonName = show;
    const control = this.form.controls['taxonName'];
    control.setValidators(show ? [SharedValidators.entity, Validators.required] : null);
    control.updateValueAndValidity({ emitEvent: false });
    this.registerParentField();
    this.parentShown.next();
  }
  get showTaxonName(): boolean {
    return this.hasTaxonName;
  }

  get taxonNames(): TaxonName[] | undefined {
    return this.offeredTaxonNames.value;
  }

  get enableIndividualCount(): boolean {
    return this.manualCount.value;
  }

  @Input({ transform: booleanAttribute })
  set freezeTaxonName(freeze: boolean) {
    this.frozenTaxonName.setValue(freeze);
    if (!freeze) this.form.controls['taxonName'].reset();
  }
  get freezeTaxonName(): boolean {
    return this.frozenTaxonName.value;
  }

  @Input({ transform: booleanAttribute })
  set freezeQvPmfm(freeze: boolean) {
    this.frozenQvPmfm.setValue(freeze);
    if (!freeze) this.measurementValuesForm.get(String(this.qvPmfm?.id))?.reset();
  }
  get freezeQvPmfm(): boolean {
    return this.frozenQvPmfm.value;
  }

  /** Of this individual, and not erased since: its part of the species is often that of the next one. */
  get hasTypedMeasure(): boolean {
    return Object.entries(this.measurementValuesForm.controls).some(
      ([id, { dirty, enabled, value }]) =>
        dirty && enabled && isNotNil(value) && value !== '' && Number(id) !== this.qvPmfm?.id,
    );
  }

  /** Those below the species, its part and its name. */
  protected get shownMeasures(): DenormalizedPmfmStrategy[] {
    const individual: SubBatch = this.form.getRawValue();
    return this.shownPmfms.filter(
      (pmfm) =>
        !pmfm.hidden && pmfm.id !== this.qvPmfm?.id && isMeasuredOnSpecies(pmfm, individual),
    );
  }

  /** A name that was recorded and is not offered any more stays a choice. */
  protected get taxonNameChoices(): TaxonName[] {
    const { taxonNames = [], chosenTaxonName: chosen } = this;
    return !chosen || taxonNames.some((name) => this.isChosen(name))
      ? taxonNames
      : [...taxonNames, chosen];
  }

  protected get chosenTaxonName(): TaxonName | null {
    return this.form.controls['taxonName'].value;
  }

  override ngOnInit(): void {
    super.ngOnInit();
    this.registerParentField();
    this.registerAutocompleteField('taxonName', {
      items: this.offeredTaxonNames.pipe(switchMap((names) => of(names ?? []))),
      mobile: this.mobile,
    });
  }

  override setValue(subBatch?: SubBatch | null, options?: FormUpdateOptions): void {
    super.setValue(subBatch && this.linkToParent(subBatch), options);
    this.onShown();
  }

  override reset(subBatch?: SubBatch | null, options?: FormUpdateOptions): void {
    super.reset(subBatch && this.linkToParent(subBatch), options);
    this.onShown();
  }

  override enable(options?: FormUpdateOptions): void {
    super.enable(options);
    this.openCount();
  }

  protected override isAsked(pmfm: DenormalizedPmfmStrategy, individual: SubBatch): boolean {
    return isAskedOf(pmfm, individual);
  }

  /** The individual after the given one: with its species, and with what is frozen. */
  createNext(previous?: SubBatch | null): SubBatch {
    const next = new SubBatch();
    next.individualCount = 1;
    const { qvPmfm, taxonNames } = this;
    next.parentGroup = previous?.parentGroup ?? null;
    if (qvPmfm && this.freezeQvPmfm && previous) {
      next.measurementValues[qvPmfm.id!] = previous.measurementValues[qvPmfm.id!];
    }
    if (this.freezeTaxonName) next.taxonName = previous?.taxonName;
    if (!next.taxonName && previous) next.taxonName = TaxonName.onlyOneOf(taxonNames);
    return next;
  }

  /** The last choice on a button has added the former individual already: who taps "Add" after it wants to go on. */
  override doSubmit(event?: Event): void | Promise<void> {
    if (!this.isNew || this.dirty || this.valid) return super.doSubmit(event);
    // The tap has taken the focus from a field that was left empty.
    this.markAsUntouched();
    this.focusFirstEmptyInput();
  }

  /** The figure, which is what is corrected most: the next one typed takes its place. */
  focusMeasure(): void {
    const figures = this.fields().map((field) =>
      field.element.querySelector<HTMLInputElement>('input[inputmode]:enabled'),
    );
    const figure = figures.find(isNotNil);
    figure?.focus();
    figure?.select();
  }

  focusFirstEmptyInput(): void {
    focusNextInput(null, this.inputs, { excludeEmptyInput: true });
  }

  /** To the next field, or to the next individual. */
  protected goOn(event: Event): void {
    if (!focusNextInput(event, this.inputs)) void this.doSubmit(event);
  }

  /** A choice was made on a button. The key that led to the field is released in it, too: that is none. */
  protected onPress(event: Event): void {
    if (event.type !== 'keyup') this.goOn(event);
  }

  protected onEnter(event: Event): void {
    // Enter on these does what they say.
    if ((event.target as Element).closest('button, mat-select, mat-checkbox')) return;
    event.preventDefault();
    if (!(event as KeyboardEvent).repeat) this.goOn(event);
  }

  protected async addParent(): Promise<void> {
    const parent = await this.onNewParentClick?.();
    if (!(parent instanceof Batch)) return;
    const control = this.form.controls['parentGroup'];
    control.markAsDirty();
    control.setValue(parent);
  }

  /** An individual that was not begun lacks nothing, wherever the next tap goes. */
  protected forgetVisit(): void {
    if (this.isNew && !this.hasTypedMeasure) this.markAsUntouched();
  }

  protected isChosen(name: TaxonName): boolean {
    return TaxonName.equalsOrSameReferenceTaxon(name, this.chosenTaxonName);
  }

  protected colorOf(name: TaxonName): string {
    if (!this.chosenTaxonName) return 'danger';
    return this.isChosen(name) ? 'accent' : 'light';
  }

  protected chooseTaxonName(event: Event, name: TaxonName): void {
    const control = this.form.controls['taxonName'];
    control.markAsDirty();
    control.setValue(name);
    this.goOn(event);
  }

  protected override getValue(): SubBatch {
    const subBatch = super.getValue();
    if (this.dirty && !this.enableIndividualCount) subBatch.individualCount ??= 1;
    return subBatch;
  }

  private get inputs(): InputElement[] {
    return this.fields().map(({ element, formControl, disabled }) => ({
      element,
      disabled,
      value: formControl.value,
      // Fields focus themselves after the event: too late for the next key.
      focus: () => element.querySelector<HTMLElement>(FOCUSABLE)?.focus(),
    }));
  }

  private get taxonNamesKey(): string {
    const { programLabel, showTaxonName } = this;
    const parent = this.form.controls['parentGroup'].value as BatchGroup | null;
    return [programLabel, showTaxonName, parent?.taxonGroup?.id].join();
  }

  private registerParentField(): void {
    const { settings, mobile, showTaxonName: hasOwnTaxonName } = this;
    this.registerAutocompleteField(
      'parentGroup',
      parentGroupField(() => this.availableParents, { settings, mobile, hasOwnTaxonName }),
    );
  }

  /** A species that is gone has to be chosen anew. */
  private linkToParent(subBatch: SubBatch): SubBatch {
    const { parentGroup } = subBatch;
    if (!parentGroup || !this.availableParents.length) return subBatch;
    const parent = this.findParent(parentGroup);
    if (parent === parentGroup) return subBatch;
    this.showParentGroup ||= !parent;
    return Object.assign(new SubBatch(), subBatch, { parentGroup: parent ?? null });
  }

  private findParent(parent: BatchGroup): BatchGroup | undefined {
    return this.availableParents.find((available) => Batch.equals(available, parent));
  }

  /** The next individuals must not get the name of a species that was corrected or deleted meanwhile. */
  private followParent(): void {
    const control = this.form.controls['parentGroup'];
    const before = control.value as BatchGroup | null;
    if (!before?.label || !this.availableParents.length) return;
    const parent = this.findParent(before) ?? null;
    if (parent?.taxonGroup?.id !== before.taxonGroup?.id) control.setValue(parent);
  }

  private onShown(): void {
    this.shownParent = this.form.controls['parentGroup'].value;
    this.parentShown.next();
  }

  private onParentChange(): void {
    const { parentGroup, taxonName } = this.form.controls;
    // Controls also tell their value when they are enabled.
    if (this.writing || parentGroup.value === this.shownParent) return;
    this.shownParent = parentGroup.value;
    taxonName.reset();
    this.parentShown.next();
  }

  private openCount(options?: { clear?: boolean }): void {
    const control = this.form.controls['individualCount'];
    if (this.enableIndividualCount) {
      control.addValidators(Validators.required);
      if (this.enabled) control.enable({ emitEvent: false });
    } else {
      control.removeValidators(Validators.required);
      if (options?.clear) control.reset(1, { emitEvent: false });
      control.disable({ emitEvent: false });
    }
    this.markForCheck();
  }

  private loadTaxonNames() {
    const parent = this.form.controls['parentGroup'].value as BatchGroup | null;
    this.offeredTaxonNames.next(undefined);
    if (!this.showTaxonName || isNil(parent?.taxonGroup?.id)) return of(undefined);
    return from(this.suggestTaxonNames(parent.taxonGroup.id));
  }

  private async suggestTaxonNames(taxonGroupId: number): Promise<TaxonName[]> {
    const programLabel = this.programLabel ?? undefined;
    try {
      return (await this.programs.suggestTaxonNames(null, { programLabel, taxonGroupId })).data;
    } catch (error) {
      console.error('[sub-batch-form] Could not load the names of the species', error);
      return [];
    }
  }

  /** The only possible name needs no choice; what was recorded stays. */
  private offerTaxonNames(names: TaxonName[] | undefined): void {
    this.offeredTaxonNames.next(names);
    const { taxonName, parentGroup } = this.form.controls;
    const isOpen = this.isNew || parentGroup.dirty;
    const onlyName = TaxonName.onlyOneOf(names);
    if (isOpen && !taxonName.value && onlyName) taxonName.setValue(onlyName);
    this.markForCheck();
  }
}
