import { Dayjs } from 'dayjs';
import { DateValue, fromDateISOString, isNil, isNotNil, isNotNilOrBlank } from '@core/functions';
import { DataRootEntityUtils } from './data-root-entity-utils';
import { RootDataEntity } from './root-data-entity';

/** What all lists of root records can be filtered by. */
export interface RootFilter {
  programLabel?: string | null;
  startDate?: DateValue | null;
  endDate?: DateValue | null;
  recorderDepartmentId?: number | null;
  recorderPersonId?: number | null;
  /** "SYNC" for records of the server; anything else for those of the device. */
  synchronizationStatus?: string | null;
}

type Test<T> = (record: T) => boolean;

/** The tests that the criteria make for records on the device. */
export function rootFilterTests<T extends RootDataEntity>(filter: RootFilter): Test<T>[] {
  const { programLabel, recorderDepartmentId, recorderPersonId } = filter;
  const { synchronizationStatus } = filter;
  const tests: (Test<T> | false)[] = [
    isNotNilOrBlank(programLabel) && (({ program }) => program?.label === programLabel),
    isNotNil(recorderDepartmentId) &&
      (({ recorderDepartment }) => recorderDepartment?.id === recorderDepartmentId),
    isNotNil(recorderPersonId) && (({ recorderPerson }) => recorderPerson?.id === recorderPersonId),
    isNotNilOrBlank(synchronizationStatus) &&
      ((record) => DataRootEntityUtils.isLocal(record) === (synchronizationStatus !== 'SYNC')),
  ];
  return tests.filter((test) => test !== false);
}

/** Whether a record lies between two days, of which the last counts whole. */
export function periodTests<T>(
  { startDate, endDate }: RootFilter,
  startOf: (record: T) => DateValue | null | undefined,
  endOf: (record: T) => DateValue | null | undefined = startOf,
): Test<T>[] {
  const start = fromDateISOString(startDate);
  const nextDay = fromDateISOString(endDate)?.startOf('day').add(1, 'day');
  const isBefore = (value: DateValue | null | undefined, limit: Dayjs) =>
    isNil(value) ? undefined : fromDateISOString(value)?.isBefore(limit);
  const tests: (Test<T> | undefined)[] = [
    start && ((record) => isBefore(endOf(record) ?? startOf(record), start) === false),
    nextDay && ((record) => isBefore(startOf(record), nextDay) === true),
  ];
  return tests.filter((test) => test !== undefined);
}
