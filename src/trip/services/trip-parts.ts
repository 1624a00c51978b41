import { PlainObject } from '@core/model';

/** What a save of a trip names beside the trip itself. All else stays as it is, on the server and on the device. */
export interface TripParts {
  /** The landing, the fishing area, and the lines of the sale. */
  withLanding?: boolean;
  withOperation?: boolean;
  withOperationGroup?: boolean;
}

const LANDED_PARTS = ['landing', 'observedLocationId', 'fishingArea'];
const SALE_PARTS = ['products', 'measurements'];

/** A plain trip without the parts that its save does not name. */
export function withoutUnnamedParts(trip: PlainObject, parts: TripParts): PlainObject {
  const { withLanding, withOperation, withOperationGroup } = parts;
  const left = [
    ...(withOperation ? [] : ['operations']),
    ...(withOperationGroup ? [] : ['operationGroups']),
    ...(withLanding ? [] : LANDED_PARTS),
  ];
  const sale = trip['sale'] as PlainObject | undefined;
  const rest = without(trip, left);
  return sale && !withLanding ? { ...rest, sale: without(sale, SALE_PARTS) } : rest;
}

/** The same trip with these parts as they were kept last. */
export function withKeptParts(
  trip: PlainObject,
  kept: PlainObject | undefined,
  parts: TripParts,
): PlainObject {
  if (!kept) return trip;
  const { withLanding, withOperationGroup } = parts;
  const result = { ...trip };
  if (!withOperationGroup) result['operationGroups'] = kept['operationGroups'];
  if (!withLanding) {
    for (const name of LANDED_PARTS) result[name] = kept[name];
    const [sale, keptSale] = [trip['sale'], kept['sale']] as (PlainObject | undefined)[];
    if (sale && keptSale) {
      result['sale'] = { ...sale, ...only(keptSale, SALE_PARTS) };
    }
  }
  return result;
}

function without(object: PlainObject, names: string[]): PlainObject {
  return Object.fromEntries(Object.entries(object).filter(([name]) => !names.includes(name)));
}

function only(object: PlainObject, names: string[]): PlainObject {
  return Object.fromEntries(Object.entries(object).filter(([name]) => names.includes(name)));
}
