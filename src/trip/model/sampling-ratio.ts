import { roundTwoDecimals } from '@core/functions';

/** As forms and tables show it: 0.29 gives 29, and 5/7 gives 71.43. */
export function toPercent(ratio: number): number {
  return roundTwoDecimals(100 * ratio);
}
