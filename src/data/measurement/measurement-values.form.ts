import { booleanAttribute, Directive, EventEmitter, Input, Output } from '@angular/core';
import { FormGroup } from '@angular/forms';
import { AppFormUtils, FormValue } from '@core/form/app-form-utils';
import { Entity } from '@core/model';
import { Measured, MeasurementValues } from '@data/model/measurement-values-utils';
import { overlayForm } from '@shared/forms/overlay-form';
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

  get measurementValuesForm(): FormGroup {
    return this.measuredForm;
  }

  override setForm(form: FormGroup): void {
    if (form && !form.get(MEASURED)) form.addControl(MEASURED, new FormGroup({}));
    super.setForm(form);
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
