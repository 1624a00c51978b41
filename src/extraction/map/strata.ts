import { isNotNil } from '@core/functions';
import { AggregationStrata } from '@extraction/model/aggregation-strata';
import { AggregationType } from '@extraction/model/aggregation-type';

/** The layers of a product whose sheet it has. */
function strataOf({ stratum, sheetNames }: AggregationType): AggregationStrata[] {
  return stratum.filter(({ sheetName }) => isNotNil(sheetName) && sheetNames?.includes(sheetName));
}

export function sheetNamesOf(type: AggregationType): string[] {
  return [...new Set(strataOf(type).map(({ sheetName }) => sheetName!))];
}

/** What a sheet shows first. A sheet without any layer gives way to the default one of the product. */
export function findStrata(
  type: AggregationType,
  sheetName: string | undefined,
): AggregationStrata | undefined {
  const all = strataOf(type);
  const own = all.filter((strata) => strata.sheetName === sheetName);
  const candidates = own.length ? own : all;
  return candidates.find(({ isDefault }) => isDefault) ?? candidates[0];
}
