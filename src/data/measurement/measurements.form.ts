import { booleanAttribute, Component, Input } from '@angular/core';
import { FormGroup } from '@angular/forms';
import { FormUpdateOptions } from '@core/form/child-form';
import { FormValue } from '@core/form/app-form-utils';
import { isNotNil } from '@core/functions';
import { Measurement } from '@data/model/measurement';
import { MeasurementUtils } from '@data/model/measurement-utils';
import { MeasurementValues } from '@data/model/measurement-values-utils';
import { SharedModule } from '@shared/shared.module';
import { captionAmong } from './pmfm-caption';
import { PmfmFormField } from './pmfm.field';
import { PmfmsForm } from './pmfms-form';

/**
 * The measurements of one acquisition level. Its fields stand in the grid of the page around it.
 *
 * It gives back those of its own fields alone, but all that it was given when there are no fields.
 */
@Component({
  selector: 'app-form-measurements',
  imports: [PmfmFormField, SharedModule],
  templateUrl: './measurements.form.html',
  styleUrl: './measurements.form.scss',
})
export class MeasurementsForm extends PmfmsForm<Measurement[]> {
  @Input({ transform: booleanAttribute }) showError = false;
  @Input({ transform: booleanAttribute }) animated = false;
  /** Kind of the new measurements on the server. */
  @Input() entityName?: string;

  protected readonly captionAmong = captionAmong;
  /** Else they are numbered in the order of the fields. */
  protected keepRankOrder = false;

  constructor() {
    super(new FormGroup({}));
  }

  override setValue(data: Measurement[] | null | undefined, options?: FormUpdateOptions): void {
    super.setValue(data ?? [], options);
  }

  /**
   * The value, and beside it what is stored but has no field here: measurements of the gear, or those that the program has
   * given up.
   */
  get completeValue(): Measurement[] {
    const { value } = this;
    const isMissing = ({ pmfmId }: Measurement) =>
      !this.measuredPmfms.has(pmfmId!) && !value.some((other) => other.pmfmId === pmfmId);
    return [...value, ...(this.data ?? []).filter(isMissing)];
  }

  /** Of the quantities that have a field here. For lists that several forms share. */
  get pmfmIds(): number[] {
    return this.shownPmfms.map(({ id }) => id!);
  }

  protected get measuredForm(): FormGroup {
    return this.form;
  }

  protected getMeasuredValues(data: Measurement[]): MeasurementValues {
    return MeasurementUtils.toMeasurementValues(data);
  }

  protected getFormValue(): FormValue {
    return {};
  }

  protected getValue(): Measurement[] {
    const given = (this.data ?? []).map((measurement) => measurement.clone());
    const values = this.readMeasuredValues();
    const hasFields = this.shownPmfms.length > 0;
    const pmfms = hasFields
      ? this.shownPmfms
      : [...this.measuredPmfms.values()].filter(({ id }) => isNotNil(values[id!]));
    const measured = MeasurementUtils.initAllMeasurements(
      given,
      pmfms,
      this.entityName,
      this.keepRankOrder || !hasFields,
    );
    MeasurementUtils.applyValues(measured, values, pmfms);
    return hasFields ? measured : [...new Set([...given, ...measured])];
  }
}
