import { isNilOrBlank, SortDirection } from '@core/functions';
import { EntityUtils } from '@core/model';
import { Operation } from './operation';

/** Numbers the operations of a whole trip by their ends. Without a sort column, the list follows these numbers. */
export function rankOperations(
  operations: Operation[],
  sortBy?: string | null,
  sortDirection?: SortDirection | null,
): void {
  const timeOf = ({ endDateTime, startDateTime }: Operation) =>
    (endDateTime ?? startDateTime)?.valueOf() ?? 0;
  operations
    .toSorted((a, b) => timeOf(a) - timeOf(b))
    .forEach((operation, index) => (operation.rankOrderOnPeriod = index + 1));
  if (isNilOrBlank(sortBy) || sortBy === 'id') {
    EntityUtils.sort(operations, 'rankOrderOnPeriod', sortDirection);
  }
}
