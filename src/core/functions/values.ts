/** Neither set nor null: model values can be absent in both ways. */
export function isNil(value: unknown): value is null | undefined {
  return value === undefined || value === null;
}

export function isNotNil<T>(value: T): value is NonNullable<T> {
  return !isNil(value);
}

export function isNilOrBlank(value: unknown): value is null | undefined | '' {
  return isNil(value) || (typeof value === 'string' && value.trim() === '');
}

export function isNotNilOrBlank<T>(value: T): value is NonNullable<T> {
  return !isNilOrBlank(value);
}

export function isNotNilOrNaN<T>(value: T): value is NonNullable<T> {
  return isNotNil(value) && !Number.isNaN(value);
}

export function isString(value: unknown): value is string {
  return typeof value === 'string';
}

/** A number, or the text of one: without plus sign, exponent or comma. */
export function isNumber(value: unknown): boolean {
  return isNotNil(value) && /^-?\d+(\.\d+)?$/.test(String(value));
}

/** The text of a range (10-20) or of a bound (>=30). */
export function isNumberRange(value: unknown): boolean {
  return isNotNil(value) && /^(\d+-\d+|[<>=]*\d+)$/.test(String(value));
}

export function equalsOrNil(a: unknown, b: unknown): boolean {
  return a === b || (isNil(a) && isNil(b));
}

export function toNotNil<T>(value: T | null | undefined, defaultValue: T): T {
  return value ?? defaultValue;
}

export function nullIfUnset<T>(value: T | undefined): T | null {
  return value === undefined ? null : value;
}

export function trimEmptyToNull(text: string | null | undefined): string | null {
  return text?.trim() || null;
}

export function toBoolean<D extends boolean | null | undefined = undefined>(
  value: unknown,
  defaultValue?: D,
): boolean | D {
  if (isNil(value)) return defaultValue as D;
  return value !== 'false' && !!value;
}

/** Converts the whole value: NaN for a text that is not a number. */
export function toNumber<D extends number | null | undefined = undefined>(
  value: unknown,
  defaultValue?: D,
): number | D {
  return isNil(value) ? (defaultValue as D) : Number(value);
}

/** Reads the decimal number with which the text begins. */
export function toFloat<D extends number | null | undefined = undefined>(
  value: unknown,
  defaultValue?: D,
): number | D {
  return isNil(value) ? (defaultValue as D) : parseFloat(String(value));
}

/** Reads the whole number with which the text begins, in base 16 after "0x". */
export function toInt<D extends number | null | undefined = undefined>(
  value: unknown,
  defaultValue?: D,
): number | D {
  if (isNil(value)) return defaultValue as D;
  // The text of a very small or very large number has an exponent.
  return typeof value === 'number' ? Math.trunc(value) : parseInt(String(value));
}

/** Rounds halves up, also those that binary numbers can't hold (1.005). Anything but a number stays as it is. */
export function roundTwoDecimals(value: number): number;
export function roundTwoDecimals<T>(value: T): T;
export function roundTwoDecimals(value: unknown): unknown {
  if (typeof value !== 'number' || isNaN(value)) return value;
  // 0.75 * 2.9 is 2.1749999999999998.
  return Math.round(Number((value * 100).toPrecision(14))) / 100;
}
