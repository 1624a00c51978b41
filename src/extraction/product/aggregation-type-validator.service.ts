/*
 * Builds the reactive forms of a product and of the strata inside it, with the checks that decide
 * whether they are valid. getFormGroup wraps getFormGroupConfig, which has getStratumArray make
 * one group per stratum through getStrataFormGroup. That last method also serves on its own, as
 * the factory with which the form of a product adds rows. The service keeps no data between calls,
 * so one root instance can serve several forms.
 */
import { Injectable } from '@angular/core';
import { FormArray, FormControl, FormGroup, Validators } from '@angular/forms';
import { COMMENTS_MAX_LENGTH } from '@core/form/text-lengths';
import { isNil, toBoolean } from '@core/functions';
import { SharedValidators } from '@core/validators/shared-validators';
import { AggregationFunction, AggregationStrata } from '@extraction/model/aggregation-strata';
import { AggregationType } from '@extraction/model/aggregation-type';
import { DESCRIPTION_MAX_LENGTH } from '@referential/form/referential.validator';
import { AppValidatorService, FormGroupConfig } from '@shared/table/validator.service';

export const DOCUMENTATION_MAX_LENGTH = 10_000;

/**
 * Types the controls that callers work with. The group also holds __typename and updateDate, which
 * this type leaves out, hence the cast at the end of getStrataFormGroup.
 */
export type StrataForm = FormGroup<
  {
    [
      name in
        'sheetName' | 'timeColumnName' | 'spatialColumnName' | 'aggColumnName' | 'techColumnName'
    ]: FormControl<string | null>;
  } & {
    aggFunction: FormControl<AggregationFunction | null>;
    id: FormControl<number | null>;
    isDefault: FormControl<boolean>;
  }
>;

/** The forms of a product and of its layers on the map. */
@Injectable({ providedIn: 'root' })
export class AggregationTypeValidatorService extends AppValidatorService<AggregationType> {
  override getFormGroup(data?: AggregationType | null): FormGroup {
    return this.formBuilder.group(this.getFormGroupConfig(data));
  }

  /**
   * Empty texts become null through the || fallbacks. The two required numbers go through toNumber
   * instead, because a frequency of 0 has to survive.
   */
  override getFormGroupConfig(data?: AggregationType | null): FormGroupConfig {
    const { maxLength, required } = Validators;
    return {
      __typename: [AggregationType.TYPENAME],
      id: [data?.id || null],
      updateDate: [data?.updateDate || null],
      creationDate: [data?.creationDate || null],
      category: [data?.category || null],
      label: [data?.label || null, required],
      name: [data?.name || null, required],
      description: [data?.description || null, maxLength(DESCRIPTION_MAX_LENGTH)],
      comments: [data?.comments || null, maxLength(COMMENTS_MAX_LENGTH)],
      version: [data?.version || null, maxLength(10)],
      // Nobody types it, and so nobody could shorten it.
      filter: [data?.filter || null],
      documentation: [data?.documentation || null, maxLength(DOCUMENTATION_MAX_LENGTH)],
      statusId: [toNumber(data?.statusId), required],
      isSpatial: [toBoolean(data?.isSpatial, false)],
      processingFrequencyId: [toNumber(data?.processingFrequencyId), required],
      recorderDepartment: [data?.recorderDepartment || null, SharedValidators.entity],
      recorderPerson: [data?.recorderPerson || null, SharedValidators.entity],
      stratum: this.getStratumArray(data),
    };
  }

  /**
   * A product without strata gives an empty array, which is valid as such: the checks sit in the
   * groups, not on the array.
   */
  getStratumArray(data?: AggregationType | null): FormArray<StrataForm> {
    return new FormArray((data?.stratum ?? []).map((strata) => this.getStrataFormGroup(strata)));
  }

  /** Without a stratum, one by year and square. Its identifier comes with the value of the form. */
  getStrataFormGroup(strata?: Partial<AggregationStrata> | null): StrataForm {
    // Turns an empty text into null and takes the checks one by one; techColumnName passes none,
    // so a layer can do without it.
    const text = (value: string | undefined, ...checks: (typeof Validators.required)[]) =>
      new FormControl<string | null>(value || null, checks);
    return this.formBuilder.group({
      __typename: [AggregationStrata.TYPENAME],
      id: [null],
      updateDate: [null],
      isDefault: [strata?.isDefault ?? false],
      sheetName: text(strata?.sheetName, Validators.required),
      timeColumnName: text(strata?.timeColumnName || 'year', Validators.required),
      spatialColumnName: text(strata?.spatialColumnName || 'square', Validators.required),
      aggColumnName: text(strata?.aggColumnName, Validators.required),
      aggFunction: text(strata?.aggFunction || 'SUM', Validators.required),
      techColumnName: text(strata?.techColumnName),
    }) as unknown as StrataForm;
  }
}

/**
 * Keeps 0, where an || fallback would give null: a processingFrequencyId of 0 comes out as 0 and
 * passes the required check, while a missing one comes out as null and fails it.
 */
function toNumber(value: unknown): number | null {
  return isNil(value) ? null : Number(value);
}
