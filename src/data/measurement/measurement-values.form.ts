import { booleanAttribute, Directive, EventEmitter, Input, Output } from '@angular/core';
import { FormGroup } from '@angular/forms';
import { AppFormUtils, FormValue } from '@core/form/app-form-utils';
import { FormUpdateOptions } from '@core/form/child-form';
import { Entity } from '@core/model';
import { Measured, MeasurementValues } from '@data/model/measurement-values-utils';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { overlayForm } from '@shared/forms/overlay-form';
import { openMeasures } from './open-measures';
import { PmfmsForm } from './pmfms-form';

const MEASURED = 'measurementValues';

/**
 * Base of the forms for a record that has measured values beside fields of its own. A record of a program brings the
 * program along.
 */
@Directive()
export abstract class MeasurementValuesForm<T extends Entity & Measured> extends PmfmsForm<T> {
  @Output() readonly strategyLabelChanges = new EventEmitter<string>();

  @Input()
  set strategyLabel(strategyLabel: string | null | undefined) {
    if (!strategyLabel || strategyLabel === this.strategyLabel) return;
    this.source.set({ strategyLabel });
    this.strategyLabelChanges.emit(strategyLabel);
  }
  get strategyLabel(): string | null | undefined {
    return this.source.query.strategyLabel;
  }

  /** Nothing is measured before there is a strategy. */
  @Input({ transform: booleanAttribute })
  set requiredStrategy(requiredStrategy: boolean) {
    this.source.set({ requiredStrategy });
  }

  /** Where not everything is asked of each record, by its species for example: whether this quantity is. */
  protected isAsked?(pmfm: DenormalizedPmfmStrategy, record: T): boolean;

  get measurementValuesForm(): FormGroup {
    return this.measuredForm;
  }

  /** Those that are asked of the record as it stands in the form. */
  protected get askedPmfms(): readonly DenormalizedPmfmStrategy[] {
    if (!this.isAsked) return this.shownPmfms;
    const record: T = this.form.getRawValue();
    return this.shownPmfms.filter((pmfm) => this.isAsked!(pmfm, record));
  }

  override setForm(form: FormGroup): void {
    if (!form || form === this.form) return;
    if (!form.get(MEASURED)) form.addControl(MEASURED, new FormGroup({}));
    // Ahead of those who are told what the user has made of the record.
    this.follow(form.valueChanges, () => {
      if (!this.writing) this.openMeasures({ clear: true });
    });
    super.setForm(form);
  }

  override enable(options?: FormUpdateOptions): void {
    // Controls also tell their value when they are enabled.
    this.writing = true;
    super.enable(options);
    this.writing = false;
    this.openMeasures();
  }

  protected override write(change: () => void): void {
    super.write(change);
    this.openMeasures();
  }

  /** A default that nobody was asked for is no measurement. */
  protected override readMeasuredValues(pmfms = this.shownPmfms): MeasurementValues {
    const asked = this.askedPmfms;
    return super.readMeasuredValues(
      pmfms.filter((pmfm) => asked.includes(pmfm) || !this.isOpen(pmfm)),
    );
  }

  protected openMeasures(options?: { clear?: boolean }): void {
    if (!this.isAsked || this.disabled) return;
    const asked = this.askedPmfms;
    openMeasures(this.measuredForm, this.shownPmfms, (pmfm) => asked.includes(pmfm), options);
    this.markForCheck();
  }

  protected get measuredForm(): FormGroup {
    return this.form.get(MEASURED) as FormGroup;
  }

  protected override hold(data: T | undefined): void {
    this.programLabel = (data as { program?: { label?: string } } | undefined)?.program?.label;
    super.hold(data);
  }

  protected getMeasuredValues(data: T): MeasurementValues {
    return data.measurementValues ?? {};
  }

  protected getFormValue(data: T | undefined): FormValue {
    const { [MEASURED]: _measured, ...value } = AppFormUtils.getFormValueFromEntity(
      data,
      this.form,
    );
    return value;
  }

  /** The form knows a part of the record only: the rest stays. */
  protected getValue(): T {
    const { data } = this;
    const value = {
      ...overlayForm(data, this.form),
      [MEASURED]: this.readMeasuredValues(),
    } as unknown as T;
    if (!data?.fromObject) return value;
    const record: T = Object.assign(Object.create(Object.getPrototypeOf(data)), data);
    record.fromObject(value);
    return record;
  }
}
