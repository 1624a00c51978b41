import { Dayjs } from 'dayjs';
import { AppError, isNil } from '@core/functions';
import { Operation } from '@trip/model/operation';

/** At sea, an operation may be saved before its end. Once the observer has left the trip, nobody else can tell it. */
export function requireEnds(
  operations: readonly Operation[],
  toText: (start: Dayjs | undefined) => string,
): void {
  const open = operations.filter(
    ({ endDateTime, endPosition }) => !endDateTime || isNil(endPosition?.latitude),
  );
  if (!open.length) return;
  const names = open.map(
    ({ rankOrderOnPeriod, startDateTime }) => `#${rankOrderOnPeriod} (${toText(startDateTime)})`,
  );
  throw {
    code: 0,
    message: 'TRIP.ERROR.OPERATIONS_WITHOUT_END',
    messageParams: { operations: names.join(', ') },
  } as AppError;
}
