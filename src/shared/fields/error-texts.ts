import { ValidationErrors } from '@angular/forms';
import { TranslateService } from '@ngx-translate/core';
import { decimalMark } from '@core/functions';

/** Error name to translation key. */
export type ErrorKeys = Readonly<Record<string, string>>;

/** The text of each validation error. Of several errors, a field shows the one that stands first here. */
export const ERROR_KEYS: ErrorKeys = {
  // An unreadable text counts as no value: "required" would be misleading.
  pattern: 'ERROR.FIELD_NOT_VALID_PATTERN',
  digits: 'ERROR.FIELD_NOT_VALID_DIGITS',
  integer: 'ERROR.FIELD_NOT_VALID_INTEGER',
  latitude: 'ERROR.FIELD_NOT_VALID_LATITUDE',
  longitude: 'ERROR.FIELD_NOT_VALID_LONGITUDE',
  validDate: 'ERROR.FIELD_NOT_VALID_DATE',
  required: 'ERROR.FIELD_REQUIRED',
  dateIsAfter: 'ERROR.FIELD_NOT_VALID_DATE_AFTER',
  dateRange: 'ERROR.FIELD_NOT_VALID_DATE_RANGE',
  dateMaxDuration: 'ERROR.FIELD_NOT_VALID_DATE_MAX_DURATION',
  dateMinDuration: 'ERROR.FIELD_NOT_VALID_DATE_MIN_DURATION',
  min: 'ERROR.FIELD_MIN',
  max: 'ERROR.FIELD_MAX',
  numberRange: 'ERROR.FIELD_NOT_VALID_NUMBER_RANGE',
  sumMaxValue: 'ERROR.FIELD_SUM_MAX',
  maxDecimals: 'ERROR.FIELD_MAXIMUM_DECIMALS',
  minlength: 'ERROR.FIELD_MIN_LENGTH',
  maxlength: 'ERROR.FIELD_MAX_LENGTH',
  email: 'ERROR.FIELD_NOT_VALID_EMAIL',
  pubkey: 'ERROR.FIELD_NOT_VALID_PUBKEY',
  unique: 'ERROR.FIELD_NOT_UNIQUE',
  uniqueEntity: 'ERROR.FIELD_NOT_UNIQUE',
  entity: 'ERROR.FIELD_INVALID',
  object: 'ERROR.FIELD_INVALID',
};

/** The error that holds a text of its form, in place of details. */
const OWN_TEXT = 'msg';

/** What a field says about its errors. Empty when none of them has a text: its host may show one of its own. */
export function firstErrorText(
  errors: ValidationErrors | null | undefined,
  translate: TranslateService,
  keys = ERROR_KEYS,
  missingParams?: Record<string, unknown>,
): string {
  const name = Object.keys(keys).find((key) => errors?.[key]);
  if (!name) return errors?.[OWN_TEXT] ?? '';
  return textOf(keys[name], errors![name], translate, missingParams);
}

/** For lists of errors: one text for each. */
export function allErrorTexts(errors: ValidationErrors, translate: TranslateService): string[] {
  return Object.entries(errors).map(([name, details]) =>
    name === OWN_TEXT
      ? String(details)
      : textOf(ERROR_KEYS[name] ?? 'ERROR.FIELD_INVALID', details, translate),
  );
}

function textOf(
  key: string,
  details: unknown,
  translate: TranslateService,
  missingParams?: Record<string, unknown>,
): string {
  const params = typeof details === 'object' ? (details as Record<string, unknown>) : undefined;
  const length = params?.['requiredLength'];
  const shown = {
    ...missingParams,
    ...(length !== undefined && { minLength: length, maxLength: length }),
    ...params,
  };
  return translate.instant(key, Object.fromEntries(Object.entries(shown).map(asTyped)));
}

/** A limit of 12.5 reads 12,5 where one types it so. */
function asTyped([name, value]: [string, unknown]): [string, unknown] {
  return [name, typeof value === 'number' ? String(value).replace('.', decimalMark()) : value];
}
