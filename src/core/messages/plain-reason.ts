import { TranslateService } from '@ngx-translate/core';
import { AppError, isAppError, messageOf } from '@core/functions';

/** Why something failed, for use inside another message: its own markup would show there. */
export function plainReasonOf(error: unknown, translate: TranslateService): string {
  const { details } = (error ?? {}) as Partial<AppError>;
  const cause = typeof details === 'string' || isAppError(details) ? details : error;
  const key = typeof cause === 'string' ? cause : messageOf(cause);
  const text: string = translate.instant(key, (cause as Partial<AppError>)?.messageParams);
  return text
    .replace(/<[^>]*>/g, ' ')
    .replace(/\s+/g, ' ')
    .trim();
}
