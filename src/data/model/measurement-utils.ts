/*
 * Reads, writes and compares measurements, which hold their value as a text, a number or a
 * qualitative value. The getter and the setter choose the field by the type of the PMFM, whereas
 * `rawValue` knows no type and takes the first field that is filled. Conversion to a map,
 * comparison and `applyValues` rest on `rawValue`. Measurements are changed in place when they are
 * initialised or given values, so whoever holds the same objects sees the change.
 */
import {
  DateValue,
  fromDateISOString,
  isNil,
  isNilOrBlank,
  toDateISOString,
} from '@core/functions';
import { ReferentialRef } from '@core/model';
import { PmfmLike } from '@referential/model/pmfm-utils';
import { PmfmFormValue, PmfmValueUtils } from '@referential/model/pmfm-value-utils';
import { Measurement } from './measurement';
import { MeasurementValues, MeasurementValuesUtils } from './measurement-values-utils';

type Measurements = readonly Measurement[] | null | undefined;

/** What forms and services do with lists of measurements. */
export class MeasurementUtils {
  /** One measurement for each PMFM, in their order. Those of other PMFMs are left out. */
  static initAllMeasurements(
    measurements: Measurements,
    pmfms: readonly PmfmLike[] | null | undefined,
    entityName?: string,
    keepRankOrder?: boolean,
  ): Measurement[] {
    return (pmfms ?? []).map((pmfm, index) => {
      // The measurement found is reused, not copied, and gets its new rank below. If two belong to
      // the same PMFM, only the first is kept.
      const found = measurements?.find(({ pmfmId }) => pmfmId === pmfm.id);
      const measurement = found ?? new Measurement();
      measurement.pmfmId = pmfm.id;
      // Ranks start at 1: the third PMFM gives rank 3, whatever rank its measurement had before.
      if (!keepRankOrder) measurement.rankOrder = index + 1;
      measurement.entityName ||= entityName;
      measurement.__typename ||= Measurement.TYPENAME;
      return measurement;
    });
  }

  static getMeasurementEntityValue(
    measurement: Measurement | null | undefined,
    pmfm: PmfmLike,
  ): PmfmFormValue | null | undefined {
    if (!measurement) return undefined;
    switch (pmfm.type) {
      case 'qualitative_value': {
        const id = measurement.qualitativeValue?.id;
        return isNil(id) ? null : PmfmValueUtils.fromModelValue(id, pmfm);
      }
      case 'integer':
      case 'double':
        return measurement.numericalValue;
      case 'string':
        return measurement.alphanumericalValue;
      case 'boolean':
        // A boolean is stored as 1 or 0. A missing number looks up -1, which has no entry, and so
        // gives undefined rather than false.
        return { 1: true, 0: false }[measurement.numericalValue ?? -1];
      case 'date':
        return fromDateISOString(measurement.alphanumericalValue);
      default:
        throw new Error(`Unknown pmfm.type for getting value of measurement: ${pmfm.type}`);
    }
  }

  static setMeasurementValue(value: unknown, measurement: Measurement, pmfm: PmfmLike): void {
    // Null becomes undefined here, so an emptied field and one never given are treated alike.
    const given = value ?? undefined;
    switch (pmfm.type) {
      case 'qualitative_value':
        measurement.qualitativeValue = given as ReferentialRef;
        break;
      case 'integer':
      case 'double': {
        const text = PmfmValueUtils.toModelValue(given, pmfm);
        // Nil has to be caught first: `Number(undefined)` would store NaN, and `Number(null)` a
        // zero that nobody entered.
        measurement.numericalValue = isNil(text) ? undefined : Number(text);
        break;
      }
      case 'string':
        measurement.alphanumericalValue = given as string;
        break;
      case 'boolean': {
        const text = PmfmValueUtils.toModelValue(given, pmfm);
        measurement.numericalValue = isNil(text) ? undefined : Number(text === 'true');
        break;
      }
      case 'date':
        measurement.alphanumericalValue = toDateISOString(given as DateValue);
        break;
      default:
        throw new Error(`Unknown pmfm.type: ${pmfm.type}`);
    }
  }

  static toModelValue(value: unknown, pmfm: PmfmLike): string | undefined {
    return PmfmValueUtils.toModelValue(value, pmfm);
  }

  static isEmpty(measurement: Measurement | null | undefined): boolean {
    // Zero is a value, and so is a boolean no, which is stored as 0. Blank text and a qualitative
    // value without an id count as empty.
    return (
      isNilOrBlank(measurement?.alphanumericalValue) &&
      isNil(measurement?.numericalValue) &&
      isNil(measurement?.qualitativeValue?.id)
    );
  }

  static isNotEmpty(measurement: Measurement | null | undefined): boolean {
    return !MeasurementUtils.isEmpty(measurement);
  }

  static areEmpty(measurements: Measurements): boolean {
    // A missing list and one without entries are empty too, since `every` holds for no items.
    return (measurements ?? []).every(MeasurementUtils.isEmpty);
  }

  static toMeasurementValues(measurements: readonly Measurement[]): MeasurementValues;
  static toMeasurementValues(measurements: Measurements): MeasurementValues | undefined;
  static toMeasurementValues(measurements: Measurements): MeasurementValues | undefined {
    if (isNil(measurements)) return undefined;
    // A measurement without a value keeps its key, with null. If a PMFM occurs twice, the later
    // measurement wins.
    return Object.fromEntries(measurements.map((item) => [item.pmfmId, rawValue(item)]));
  }

  static fromMeasurementValues(
    values: MeasurementValues | null | undefined,
  ): Measurement[] | undefined {
    if (isNil(values)) return undefined;
    return Object.entries(values).map(([pmfmId, value]) =>
      Measurement.fromObject({ pmfmId: Number(pmfmId), alphanumericalValue: value as string }),
    );
  }

  /** Takes stored values over. A measurement that has its value already stays as it is. */
  static applyValues(
    measurements: readonly Measurement[],
    values: MeasurementValues,
    pmfms: readonly PmfmLike[],
  ): void {
    for (const measurement of measurements) {
      const pmfm = pmfms.find(({ id }) => id === measurement.pmfmId);
      // Undefined stands for an unknown PMFM, whose measurement is skipped. Null stands for a PMFM
      // without a stored value: a measurement that still holds one, say 5, is then cleared.
      const value = pmfm && (values[pmfm.id!] ?? null);
      if (!pmfm || value === rawValue(measurement)) continue;
      const given = isNil(value) ? undefined : PmfmValueUtils.fromModelValue(value, pmfm);
      MeasurementUtils.setMeasurementValue(given, measurement, pmfm);
    }
  }

  static areEquals(a: Measurements, b: Measurements): boolean {
    // The lengths are compared first because the maps hide differences: a measurement without a
    // value counts there like none at all, and two of the same PMFM become one entry. A missing
    // list equals an empty one.
    return (
      (a?.length ?? 0) === (b?.length ?? 0) &&
      MeasurementValuesUtils.equals(
        MeasurementUtils.toMeasurementValues(a ?? []),
        MeasurementUtils.toMeasurementValues(b ?? []),
      )
    );
  }

  static filter(measurements: Measurements, pmfms: readonly PmfmLike[]): Measurement[] {
    return (measurements ?? []).filter(({ pmfmId }) => pmfms.some(({ id }) => id === pmfmId));
  }
}

function rawValue(measurement: Measurement): unknown {
  const { alphanumericalValue, numericalValue, qualitativeValue } = measurement;
  // `??` keeps a 0, which `||` would skip. The order matters if several fields are filled: text
  // comes before number, and number before the qualitative id.
  return alphanumericalValue ?? numericalValue ?? qualitativeValue?.id ?? null;
}
