import { TranslateService } from '@ngx-translate/core';
import { AppError, escapeHtml, isNotNil, isNotNilOrBlank } from '@core/functions';

/** Tells why the application could not start, as markup: what comes from the error itself is escaped. */
export function startupErrorMessage(error: unknown, translate: TranslateService): string {
  const { code, message, details } = (error ?? {}) as Partial<AppError>;
  const key = String(message ?? error);
  const text = translate.instant(key);
  const cause = (details as Partial<AppError> | undefined)?.message ?? details;
  return [
    text === key ? escapeHtml(key) : text,
    isNotNil(code) ? ` {code: ${escapeHtml(code)}}` : '',
    isNotNilOrBlank(cause) ? `<br/><small>${escapeHtml(cause)}</small>` : '',
  ].join('');
}
