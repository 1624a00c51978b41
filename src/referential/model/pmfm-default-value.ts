import { isNil, isNilOrBlank } from '@core/functions';
import { PmfmLike, PmfmUtils } from './pmfm-utils';

/**
 * A strategy's default value as the server keeps it, which is always a number: that of a qualitative value is its
 * identifier. Texts, dates and computed quantities have none.
 */
export function toStoredDefaultValue(
  value: unknown,
  pmfm: PmfmLike & { isComputed?: boolean },
): number | undefined {
  const hasNone = pmfm.isComputed || PmfmUtils.isAlphanumeric(pmfm) || PmfmUtils.isDate(pmfm);
  if (hasNone || isNilOrBlank(value)) return undefined;
  if (value === 'true') return 1;
  if (value === 'false') return 0;
  const stored = typeof value === 'object' ? (value as { id?: number }).id : value;
  const number = isNil(stored) ? NaN : Number(stored);
  return Number.isFinite(number) ? number : undefined;
}
