import { isNil, isNotNil } from '@core/functions';

/** Chooses the operations of one trip. */
export interface OperationFilter {
  /** Every list needs it. */
  tripId?: number;
  excludeId?: number;
}

interface OfTrip {
  id?: number;
  tripId?: number | null;
}

export const OperationFilter = { searchFilter };

/** A test for operations; nothing when the filter lets every one pass. */
function searchFilter(
  filter: OperationFilter | null | undefined,
): ((operation: OfTrip) => boolean) | undefined {
  const { tripId, excludeId } = filter ?? {};
  if (isNil(tripId) && isNil(excludeId)) return undefined;
  return (operation) =>
    !(isNotNil(excludeId) && operation.id === Number(excludeId)) &&
    !(isNotNil(tripId) && operation.tripId !== tripId);
}
