import dayjs, { Dayjs } from 'dayjs';
import { FormGroup } from '@angular/forms';
import { AppFormUtils } from '@core/form/app-form-utils';
import { isNil, isNotNil, toDateISOString } from '@core/functions';
import { AsObjectOptions } from '@core/model';
import { PmfmLike } from '@referential/model/pmfm-utils';
import {
  PmfmFormValue,
  PmfmValueToStringOptions,
  PmfmValueUtils,
} from '@referential/model/pmfm-value-utils';

/**
 * Measured values by the identifier of their PMFM. Stored values are texts; a form holds numbers, dates, references and
 * yes or no. What the server or the device keeps may hold PMFMs that no form shows: they stay.
 */
export type MeasurementValues = Record<number | string, unknown>;

/** A record with measured values. */
export interface Measured {
  measurementValues?: MeasurementValues | null;
}

type MaybeValues = MeasurementValues | null | undefined;
type MaybePmfms = readonly PmfmLike[] | null | undefined;

export class MeasurementValuesUtils {
  /**
   * The stored values as the user has left them in a form. What the form lacks stays, and so does the stored text of a
   * value that was not changed.
   */
  static applyFormValues(
    stored: MaybeValues,
    formValues: MaybeValues,
    pmfms: readonly PmfmLike[],
  ): MeasurementValues {
    const result = { ...stored };
    for (const pmfm of pmfms) {
      const value = formValues?.[pmfm.id!];
      // No control for it.
      if (value === undefined) continue;
      const before = result[pmfm.id!];
      const model = PmfmValueUtils.toModelValue(value, pmfm);
      const shown = PmfmValueUtils.fromModelValue(before, pmfm);
      if (isNotNil(before) && model === PmfmValueUtils.toModelValue(shown, pmfm)) continue;
      if (PmfmValueUtils.isEmpty(model)) delete result[pmfm.id!];
      else result[pmfm.id!] = model;
    }
    return result;
  }

  static valueEquals(a: unknown, b: unknown): boolean {
    if (a === b || (isNil(a) && isNil(b))) return true;
    if (isNil(a) || isNil(b)) return false;
    if (isDate(a) || isDate(b)) return toDateISOString(a as Dayjs) === toDateISOString(b as Dayjs);
    return isNotNil(idOf(a)) && idOf(a) === idOf(b);
  }

  static equals(a: MaybeValues, b: MaybeValues): boolean {
    return haveEqualValues(a, b, Object.keys({ ...a, ...b }));
  }

  static equalsPmfms(a: MaybeValues, b: MaybeValues, pmfms: readonly PmfmLike[]): boolean {
    return haveEqualValues(
      a,
      b,
      pmfms.map(({ id }) => id!),
    );
  }

  static valueToString(value: unknown, options?: PmfmValueToStringOptions) {
    return PmfmValueUtils.valueToString(value, options);
  }

  static normalizeValueToModel(value: unknown, pmfm: PmfmLike): string | undefined {
    return PmfmValueUtils.toModelValue(value, pmfm);
  }

  static normalizeValueToForm(value: unknown, pmfm: PmfmLike): PmfmFormValue | null {
    return PmfmValueUtils.fromModelValue(value, pmfm);
  }

  static normalizeValuesToModel(
    values: MeasurementValues,
    pmfms: readonly PmfmLike[],
    options?: { keepSourceObject?: boolean },
  ): MeasurementValues {
    const target = options?.keepSourceObject ? values : {};
    for (const pmfm of pmfms) {
      target[pmfm.id!] = PmfmValueUtils.toModelValue(values[pmfm.id!], pmfm);
    }
    return target;
  }

  static normalizeValuesToForm(
    values: MeasurementValues,
    pmfms: readonly PmfmLike[],
    options?: { keepSourceObject?: boolean; onlyExistingPmfms?: boolean },
  ): MeasurementValues {
    const shown = options?.onlyExistingPmfms
      ? Object.keys(values)
          .map((id) => pmfms.find((pmfm) => pmfm.id === Number(id)))
          .filter(isNotNil)
      : pmfms;
    const target: MeasurementValues = options?.keepSourceObject ? { ...values } : {};
    for (const pmfm of shown) {
      if (isNil(pmfm.id)) {
        console.warn(
          'Invalid pmfm instance: missing required id. Please make sure to load DenormalizedPmfmStrategy or Pmfm',
          pmfm,
        );
        continue;
      }
      target[pmfm.id] = PmfmValueUtils.fromModelValue(values[pmfm.id], pmfm);
    }
    return target;
  }

  /** Gives the record the values that its form shows. */
  static normalizeEntityToForm(
    entity: Measured | null | undefined,
    pmfms: readonly PmfmLike[],
    form?: FormGroup | null,
    options?: { keepOtherExistingPmfms?: boolean; onlyExistingPmfms?: boolean },
  ): void {
    if (!entity) return;
    let values = entity.measurementValues ?? {};
    if (form) {
      const group = form.get('measurementValues');
      if (!(group instanceof FormGroup)) {
        throw new Error(
          'No measurementValues found in form ! Make sure you use the right validator',
        );
      }
      values = options?.keepOtherExistingPmfms
        ? { ...values, ...AppFormUtils.getFormValueFromEntity(values, group) }
        : AppFormUtils.getFormValueFromEntity(values, group);
    }
    entity.measurementValues = MeasurementValuesUtils.normalizeValuesToForm(values, pmfms, {
      keepSourceObject: form ? options?.keepOtherExistingPmfms === true : true,
      onlyExistingPmfms: options?.onlyExistingPmfms,
    });
  }

  /** Always a new map of texts: it is sent, and kept on the device. */
  static asObject(values: MeasurementValues, options?: AsObjectOptions): Record<string, string>;
  static asObject(
    values: MaybeValues,
    options?: AsObjectOptions,
  ): Record<string, string> | undefined;
  static asObject(values: MaybeValues): Record<string, string> | undefined {
    if (isNil(values)) return undefined;
    const target: Record<string, string> = {};
    for (const [id, value] of Object.entries(values)) {
      if (!PmfmValueUtils.isEmpty(value)) target[id] = toText(value);
    }
    return target;
  }

  /** Nothing for what counts as empty: false, 0 and blank texts too. */
  static getValue(
    values: MaybeValues,
    pmfms: MaybePmfms,
    pmfmId: number | string | null | undefined,
    remove?: boolean,
  ): PmfmFormValue | null | undefined {
    const pmfm = findPmfm(values, pmfms, pmfmId);
    const value = pmfm && values![pmfm.id!];
    if (!pmfm || !value) return undefined;
    if (remove) delete values![pmfm.id!];
    return PmfmValueUtils.fromModelValue(value, pmfm);
  }

  static setValue(
    values: MaybeValues,
    pmfms: MaybePmfms,
    pmfmId: number | string | null | undefined,
    value: unknown,
  ): void {
    const pmfm = findPmfm(values, pmfms, pmfmId);
    if (pmfm) values![pmfm.id!] = PmfmValueUtils.fromModelValue(value, pmfm);
  }

  static isEmpty(values: MaybeValues): boolean {
    return isNil(values) || Object.values(values).every(PmfmValueUtils.isEmpty);
  }
}

function findPmfm(
  values: MaybeValues,
  pmfms: MaybePmfms,
  pmfmId: number | string | null | undefined,
): PmfmLike | undefined {
  if (!values || !pmfms || isNil(pmfmId)) return undefined;
  return pmfms.find(({ id }) => id === Number(pmfmId));
}

function haveEqualValues(a: MaybeValues, b: MaybeValues, ids: (number | string)[]): boolean {
  if (isNil(a) && isNil(b)) return true;
  if (isNil(a) || isNil(b)) return false;
  return ids.every((id) => MeasurementValuesUtils.valueEquals(a[id], b[id]));
}

function idOf(value: unknown): number | undefined {
  return typeof value === 'object' ? (value as { id?: number } | null)?.id : undefined;
}

function isDate(value: unknown): boolean {
  return dayjs.isDayjs(value) || value instanceof Date;
}

function toText(value: unknown): string {
  return isDate(value) ? (toDateISOString(value as Dayjs) ?? '') : String(idOf(value) ?? value);
}
