import { isNil, isNilOrBlank, isString, toBoolean } from '@core/functions';

/** Options are kept as texts; these functions read them as what they stand for. */
export function optionAsBoolean(value: unknown): boolean | undefined {
  return toBoolean(value);
}

export function optionAsInt(value: unknown): number | undefined {
  return isNil(value) ? undefined : parseInt(String(value), 10);
}

/** Texts separated by ",". */
export function optionAsNumbers(value: unknown): number[] | undefined {
  if (isNil(value)) return undefined;
  return isString(value) ? value.split(',').map(parseFloat) : [parseFloat(String(value))];
}

/** Texts separated by ",", with or without blanks beside it. */
export function optionAsStrings(value: unknown): string[] | undefined {
  if (isNil(value) || value === '') return undefined;
  return String(value)
    .split(',')
    .map((text) => text.trim());
}

/** The number that the whole text stands for; the default when it stands for none. */
export function optionAsNumber(value: unknown, defaultValue: number): number {
  const number = isNilOrBlank(value) ? NaN : Number(value);
  return Number.isFinite(number) ? number : defaultValue;
}
