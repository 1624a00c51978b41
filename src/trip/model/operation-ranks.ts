import { isNilOrBlank, SortDirection } from '@core/functions';
import { EntityUtils } from '@core/model';
import { Operation } from './operation';

/** Numbers the operations of a whole trip by their ends, or else by their starts. Without a sort column, the list follows these numbers. */
export function rankOperations(
  operations: Operation[],
  sortBy?: string | null,
  sortDirection?: SortDirection | null,
): void {
  const startOf = ({ startDateTime }: Operation) => startDateTime?.valueOf() ?? 0;
  const endOf = (operation: Operation) => operation.endDateTime?.valueOf() ?? startOf(operation);
  operations
    .toSorted((a, b) => endOf(a) - endOf(b) || startOf(a) - startOf(b))
    .forEach((operation, index) => (operation.rankOrderOnPeriod = index + 1));
  if (isNilOrBlank(sortBy) || sortBy === 'id') {
    EntityUtils.sort(operations, 'rankOrderOnPeriod', sortDirection);
  }
}
