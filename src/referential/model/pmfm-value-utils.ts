/*
 * Converts measured values according to the type of their quantity. toModelValue gives the text to
 * store, fromModelValue turns a stored value or the default into what a form holds, and
 * valueToString prepares it for display. The three share the helpers below for identifiers,
 * decimal commas and booleans, and throw on a type that they don't know.
 */
import dayjs, { Dayjs } from 'dayjs';
import {
  DateValue,
  fromDateISOString,
  isNil,
  isNilOrBlank,
  joinPropertiesPath,
  toDateISOString,
} from '@core/functions';
import { PmfmLike, PmfmUtils, QualitativeValue } from './pmfm-utils';

/** A measured value as a form holds it. */
export type PmfmFormValue = number | string | boolean | Dayjs | QualitativeValue;

export interface PmfmValueToStringOptions {
  pmfm?: PmfmLike | null;
  /** What to show of a qualitative value. */
  propertyNames?: string[];
}

/** Converts measured values between the text that is stored, the value that a form holds, and what is shown. */
export class PmfmValueUtils {
  static toModelValue(value: unknown, pmfm: PmfmLike | null | undefined): string | undefined {
    if (isNil(value) || !pmfm) return undefined;
    switch (pmfm.type) {
      case 'qualitative_value':
        // Only an object yields an identifier here, so a bare 12 is not stored.
        return idOf(value)?.toString();
      case 'integer':
      case 'double':
        return toNumericText(value);
      case 'string':
        return value as string;
      case 'boolean':
        // Numbers are refused when storing, so 1 gives undefined, though fromModelValue reads it
        // as true.
        return toBooleanValue(value, { acceptNumbers: false })?.toString();
      case 'date':
        return toDateISOString(value as DateValue);
      default:
        throw unknownType(pmfm);
    }
  }

  /** Without a value, the PMFM's default, unless that is a qualitative value which can't be chosen any more. */
  static fromModelValue(value: unknown, pmfm: PmfmLike | null | undefined): PmfmFormValue | null {
    // Without a quantity there is no type to convert by, so the value passes through unchanged.
    if (!pmfm) return value as PmfmFormValue;
    // Only null and undefined call for the default; zero, false and an empty text count as given.
    const stored = value ?? pmfm.defaultValue;
    switch (pmfm.type) {
      case 'qualitative_value':
        // The original value is tested, not the stored one, because a default must be in the list
        // while a measured value may be missing from it.
        return isNil(value)
          ? (findQualitativeValue(stored, pmfm) ?? null)
          : toQualitativeValue(value, pmfm);
      case 'integer':
        // Decimals are cut off, not rounded: "7,9" becomes "7.9" and then 7.
        return nullIfNaN(parseInt(toDecimalPoint(stored), 10));
      case 'double':
        return nullIfNaN(parseFloat(toDecimalPoint(stored)));
      case 'string':
        return (stored as string) || null;
      case 'boolean':
        return toBooleanValue(stored) ?? null;
      case 'date':
        return fromDateISOString(stored as DateValue) ?? null;
      default:
        throw unknownType(pmfm);
    }
  }

  /** Numbers stay numbers. A boolean is shown as an HTML entity. */
  static valueToString(
    value: unknown,
    options?: PmfmValueToStringOptions,
  ): string | number | Dayjs | null {
    const pmfm = options?.pmfm;
    if (isNil(value) || !pmfm) return null;
    switch (pmfm.type) {
      case 'qualitative_value':
        return qualitativeValueToString(value, pmfm, options?.propertyNames);
      case 'integer':
      case 'double':
        return value as number;
      case 'string':
      case 'date':
        return (value as string | Dayjs) || null;
      case 'boolean': {
        const shown = toBooleanValue(value);
        return isNil(shown) ? null : shown ? '&#x2714;' : '&#x2718;';
      }
      default:
        throw unknownType(pmfm);
    }
  }

  static isEmpty(value: unknown): boolean {
    if (isNilOrBlank(value)) return true;
    // A date object has no identifier, so without the Dayjs test it would count as empty.
    return typeof value === 'object' && !dayjs.isDayjs(value) && isNil(idOf(value));
  }
}

function idOf(value: unknown): number | undefined {
  return (value as QualitativeValue).id ?? undefined;
}

/** Forms accept a decimal comma. */
function toDecimalPoint(value: unknown): string {
  // Only the first comma is replaced: "3,14" becomes "3.14". A missing value becomes an empty
  // text, which the parsers turn into NaN.
  return isNil(value) ? '' : String(value).trim().replace(',', '.');
}

function toNumericText(value: unknown): string | undefined {
  const text = toDecimalPoint(value);
  // The empty text needs its own test because Number('') is 0 and would pass as finite. Number
  // also refuses trailing letters, so "12 cm" gives undefined.
  return text && Number.isFinite(Number(text)) ? text : undefined;
}

function nullIfNaN(value: number): number | null {
  return Number.isNaN(value) ? null : value;
}

function toBooleanValue(
  value: unknown,
  { acceptNumbers = true }: { acceptNumbers?: boolean } = {},
): boolean | undefined {
  if (value === true || value === 'true' || (acceptNumbers && value === 1)) return true;
  // False is a result of its own, apart from the undefined that stands for an unreadable value, so
  // callers must test for nil.
  if (value === false || value === 'false' || (acceptNumbers && value === 0)) return false;
  return undefined;
}

function qualitativeIdOf(value: unknown): number | undefined {
  if (isNil(value)) return undefined;
  // Text and numbers are parsed, so "12" and 12 lead to the same identifier, while "M" gives NaN
  // and then undefined.
  const id = typeof value === 'object' ? idOf(value) : parseInt(String(value), 10);
  return Number.isNaN(id) ? undefined : id;
}

function findQualitativeValue(value: unknown, pmfm: PmfmLike): QualitativeValue | undefined {
  const id = qualitativeIdOf(value);
  if (isNil(id)) return undefined;
  return PmfmUtils.getQualitativeValues(pmfm).find((item) => item.id === id);
}

/** A value that was measured stays, though the list may have lost it since: its identifier stands for its name. */
function toQualitativeValue(value: unknown, pmfm: PmfmLike): QualitativeValue | null {
  const listed = findQualitativeValue(value, pmfm);
  if (listed) return listed;
  const id = qualitativeIdOf(value);
  if (isNil(id)) return null;
  // A text or number has no label or name, so 13 becomes { id: 13, label: "13", name: "13" }. An
  // object keeps the texts that it brings.
  const { label, name } = value as QualitativeValue;
  return { id, label: label ?? `${id}`, name: name ?? `${id}` };
}

function qualitativeValueToString(
  value: unknown,
  pmfm: PmfmLike,
  propertyNames?: string[],
): string | null {
  // An object is shown as it stands, without a lookup in the list; an identifier is resolved
  // first.
  const item =
    typeof value === 'object' ? (value as QualitativeValue) : toQualitativeValue(value, pmfm);
  if (!item) return null;
  const text = propertyNames && joinPropertiesPath(item, propertyNames);
  // When the requested properties give no text, the name is shown, then the label.
  return text || item.name || item.label || null;
}

/**
 * Returns the error so that each caller throws it itself, which ends the default branch of its
 * switch.
 */
function unknownType({ type }: PmfmLike): Error {
  return new Error(`Unknown pmfm's type: ${type}`);
}
