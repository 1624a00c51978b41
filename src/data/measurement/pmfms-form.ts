import { booleanAttribute, Directive, EventEmitter, inject, Input, Output } from '@angular/core';
import { AbstractControl, FormGroup } from '@angular/forms';
import { FloatLabelType } from '@angular/material/form-field';
import { Observable } from 'rxjs';
import { FormValue } from '@core/form/app-form-utils';
import { FormUpdateOptions } from '@core/form/child-form';
import { isNil, isNotNil } from '@core/functions';
import { MeasurementValues, MeasurementValuesUtils } from '@data/model/measurement-values-utils';
import { MeasurementsValidatorService } from '@data/validators/measurements-validator.service';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { PmfmFormValue, PmfmValueUtils } from '@referential/model/pmfm-value-utils';
import { AppForm } from '@shared/forms/app-form';
import { MapPmfms, PmfmsSource } from './pmfms-source';

type Pmfms = readonly DenormalizedPmfmStrategy[];

export interface PmfmsFormOptions {
  /** Leaves out, sorts or changes what the program measures, for this form. */
  mapPmfms?: MapPmfms;
  /** For controls of the form's own that depend on what is measured. Those that it adds are filled afterwards. */
  onUpdateControls?: (form: FormGroup) => void | Promise<void>;
}

/**
 * Base of the forms with one field for each quantity that the program measures.
 *
 * A value may be set at any time: its own fields are shown at once, its measured ones as soon as they are known. When the
 * program, the level or the gear changes, what was typed stays wherever it is still measured.
 */
@Directive()
export abstract class PmfmsForm<T> extends AppForm<T> {
  @Input({ transform: booleanAttribute }) compact = false;
  @Input() floatLabel: FloatLabelType | 'never' = 'auto';
  /** What the user has made of the value. */
  @Output() readonly valueChanges = new EventEmitter<T>();

  /** The value as it was set. `value` has what was typed since. */
  data?: T;

  protected readonly source: PmfmsSource;
  protected readonly validators = inject(MeasurementsValidatorService);
  /** What the present fields are for. While another list is loaded, the user may go on typing in them. */
  protected shownPmfms: Pmfms = [];
  /** All that had a field since the value was set. */
  protected readonly measuredPmfms = new Map<number, DenormalizedPmfmStrategy>();
  /** The measured values of `data`, with what was typed in fields that are gone. */
  private stored: MeasurementValues = {};
  private failure?: string;
  private updating?: Promise<void>;
  /** The controls change by the form's own doing, and not by the user's. */
  protected writing = false;

  constructor(
    form: FormGroup | undefined,
    private readonly options: PmfmsFormOptions = {},
  ) {
    super(form);
    this.source = new PmfmsSource({
      mapPmfms: options.mapPmfms,
      isInUse: () => this.measuredForm.dirty || this.innerForms.some(({ dirty }) => dirty),
    });
    this.follow(this.source.$pmfms, (pmfms) => this.onPmfms(pmfms));
  }

  /** The controls of the measured values, by the identifier of their PMFM. */
  protected abstract get measuredForm(): FormGroup;
  protected abstract getMeasuredValues(data: T): MeasurementValues;
  /** The value with what the user has typed; the one that was set stays as it is. */
  protected abstract getValue(): T;
  /** The value of the form without the measured ones. */
  protected abstract getFormValue(data: T | undefined): FormValue;

  @Input()
  override set value(value: T) {
    this.setValue(value);
    this.markAsPristine();
    this.markAsUntouched();
  }
  override get value(): T {
    return this.getValue();
  }

  @Input()
  set programLabel(programLabel: string | null | undefined) {
    this.source.set({ programLabel });
  }
  get programLabel(): string | null | undefined {
    return this.source.query.programLabel;
  }

  @Input()
  set acquisitionLevel(acquisitionLevel: string | null | undefined) {
    this.source.set({ acquisitionLevel });
  }
  get acquisitionLevel(): string | null | undefined {
    return this.source.query.acquisitionLevel;
  }

  @Input()
  set gearId(gearId: number | null | undefined) {
    this.source.set({ gearId });
  }
  get gearId(): number | null | undefined {
    return this.source.query.gearId;
  }

  /** Nothing is measured before there is a gear. */
  @Input({ transform: booleanAttribute })
  set requiredGear(requiredGear: boolean) {
    this.source.set({ requiredGear });
  }

  /** Nothing that is measured has to be filled in. */
  @Input({ transform: booleanAttribute })
  set forceOptional(forceOptional: boolean) {
    this.source.set({ forceOptional });
  }
  get forceOptional(): boolean {
    return !!this.source.query.forceOptional;
  }

  /** What to measure, when it isn't for the program to say. */
  @Input()
  set pmfms(
    pmfms:
      | DenormalizedPmfmStrategy[]
      | Observable<DenormalizedPmfmStrategy[] | null | undefined>
      | null
      | undefined,
  ) {
    this.source.give(pmfms);
  }

  /** Undefined before anything is known, null while loading or after a failure. */
  get $pmfms(): PmfmsSource['$pmfms'] {
    return this.source.$pmfms;
  }

  /** A field shows a default, and nothing is stored yet. */
  get showsDefaults(): boolean {
    return this.shownPmfms.some((pmfm) => isNotNil(defaultOf(pmfm)) && this.isOpen(pmfm));
  }

  get loading(): boolean {
    return this.source.loading || !!this.updating;
  }

  /** A page doesn't save before all fields are there. */
  override get pending(): boolean {
    return this.loading || super.pending;
  }

  override setForm(form: FormGroup): void {
    if (!form || form === this.form) return;
    super.setForm(form);
    this.follow(form.valueChanges, () => this.onFormChange());
    // Not yet there when the form is given to the constructor.
    const pmfms = (this.source as PmfmsSource | undefined)?.pmfms;
    if (!pmfms) return;
    this.shownPmfms = [];
    this.onPmfms(pmfms);
  }

  /** Resolves once the measured fields are there, or can't be loaded: `error` then says why. */
  async ready(): Promise<void> {
    await this.source.ready();
    await this.updating;
  }

  /** Tells subclasses that listen to their controls, but not the listeners of `valueChanges`. */
  override setValue(data: T | null | undefined, options?: FormUpdateOptions): void {
    if (isNil(data)) {
      console.warn('[pmfms-form] Trying to set an empty value. Skipping');
      return;
    }
    this.hold(data);
    this.write(() => this.form.patchValue(this.getFormValue(data), options));
    this.showMeasuredValues();
  }

  override reset(data?: T | null, options?: FormUpdateOptions): void {
    this.hold(data ?? undefined);
    this.write(() => this.form.reset(this.getFormValue(data ?? undefined), options));
    this.showMeasuredValues();
  }

  protected hold(data: T | undefined): void {
    this.data = data;
    this.stored = data ? this.getMeasuredValues(data) : {};
    this.measuredPmfms.clear();
  }

  /** The measured values as they are to be stored. */
  protected readMeasuredValues(pmfms = this.shownPmfms): MeasurementValues {
    const values = this.measuredForm.getRawValue();
    return MeasurementValuesUtils.applyFormValues(this.stored, values, pmfms);
  }

  /** Fields that are about to make room for those of another program are not for the value just set. */
  private showMeasuredValues(): void {
    const pmfms = this.source.loading ? [] : this.shownPmfms;
    this.write(() => this.showPmfms(pmfms, () => false));
    this.markForCheck();
  }

  private onFormChange(): void {
    if (this.writing || this.loading || !this.valueChanges.observed) return;
    this.valueChanges.emit(this.getValue());
  }

  private onPmfms(pmfms: Pmfms | null | undefined): void {
    this.markForCheck();
    if (this.error === this.failure) this.error = null;
    this.failure = this.source.error?.message;
    if (this.failure) {
      this.error = this.failure;
      this.storeTyped();
      this.write(() => this.showPmfms([], () => false));
    }
    if (!pmfms) return;
    const updating = this.updateControls(pmfms).finally(() => {
      if (this.updating === updating) this.updating = undefined;
      this.markForCheck();
    });
    this.updating = updating;
  }

  private async updateControls(pmfms: Pmfms): Promise<void> {
    const before = new Set(Object.values(this.form.controls));
    const wasDisabled = this.form.disabled;
    this.storeTyped();
    // What the program itself has given up stays stored.
    if (this.source.isRenewed) this.measuredPmfms.clear();
    for (const id of this.measuredPmfms.keys()) {
      if (!pmfms.some((pmfm) => pmfm.id === id)) delete this.stored[id];
    }
    const kept = pmfms.filter((pmfm) => this.keepsField(pmfm));
    this.write(() => this.showPmfms(pmfms, (pmfm) => kept.includes(pmfm)));
    await this.options.onUpdateControls?.(this.form);
    if (wasDisabled && this.disabled) this.form.disable({ emitEvent: false });
    if (this.shownPmfms === pmfms) this.write(() => this.fillControlsAfter(before));
  }

  /** A default that nobody has touched is no measurement yet: another gear may have another. */
  private storeTyped(): void {
    this.stored = this.readMeasuredValues(this.shownPmfms.filter((pmfm) => !this.isOpen(pmfm)));
  }

  /** Nothing was stored or typed: its field shows the default, if there is one. */
  protected isOpen(pmfm: DenormalizedPmfmStrategy): boolean {
    const value = this.measuredForm.get(String(pmfm.id))?.value;
    return isNil(this.stored[pmfm.id!]) && isSame(value, defaultOf(pmfm), pmfm);
  }

  /** What stands in a field may be half typed: it is written again only where another default takes its place. */
  private keepsField(pmfm: DenormalizedPmfmStrategy): boolean {
    const former = this.shownPmfms.find(({ id }) => id === pmfm.id);
    if (!former) return !!this.measuredForm.get(String(pmfm.id));
    return !this.isOpen(former) || isSame(defaultOf(former), defaultOf(pmfm), pmfm);
  }

  private showPmfms(pmfms: Pmfms, isKept: (pmfm: DenormalizedPmfmStrategy) => boolean): void {
    this.validators.updateFormGroup(this.measuredForm, { pmfms });
    for (const pmfm of pmfms) {
      this.measuredPmfms.set(pmfm.id!, pmfm);
      if (isKept(pmfm)) continue;
      const value = PmfmValueUtils.fromModelValue(this.stored[pmfm.id!], pmfm);
      this.measuredForm.get(String(pmfm.id))!.setValue(value);
    }
    this.shownPmfms = pmfms;
  }

  private fillControlsAfter(before: ReadonlySet<AbstractControl>): void {
    if (!this.data) return;
    const value = this.getFormValue(this.data);
    for (const [name, control] of Object.entries(this.form.controls)) {
      if (name in value && !before.has(control)) control.patchValue(value[name]);
    }
  }

  protected write(change: () => void): void {
    const wasDisabled = this.form.disabled;
    this.writing = true;
    try {
      change();
      // New controls enable the groups that they come into.
      if (wasDisabled) this.form.disable({ emitEvent: false });
    } finally {
      this.writing = false;
    }
  }
}

function defaultOf(pmfm: DenormalizedPmfmStrategy): PmfmFormValue | null {
  return PmfmValueUtils.fromModelValue(undefined, pmfm);
}

function isSame(a: unknown, b: unknown, pmfm: DenormalizedPmfmStrategy): boolean {
  return PmfmValueUtils.toModelValue(a, pmfm) === PmfmValueUtils.toModelValue(b, pmfm);
}
