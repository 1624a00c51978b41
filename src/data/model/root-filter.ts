import { Dayjs } from 'dayjs';
import {
  DateValue,
  fromDateISOString,
  isNil,
  isNotNilOrBlank,
  ObjectUtils,
  toDateISOString,
} from '@core/functions';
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

/** The test that the value of each criterion makes for records on the device. None may be missing. */
type Criteria<T, F> = {
  [K in keyof F]-?: (value: NonNullable<F[K]>) => Test<T> | undefined;
};

const ROOT_CRITERIA: Criteria<RootDataEntity, Omit<RootFilter, 'startDate' | 'endDate'>> = {
  programLabel:
    (label) =>
    ({ program }) =>
      program?.label === label,
  recorderDepartmentId:
    (id) =>
    ({ recorderDepartment }) =>
      recorderDepartment?.id === id,
  recorderPersonId:
    (id) =>
    ({ recorderPerson }) =>
      recorderPerson?.id === id,
  synchronizationStatus: (status) => (record) =>
    DataRootEntityUtils.isLocal(record) === (status !== 'SYNC'),
};

type OwnCriteria<T, F> = Criteria<T, Omit<F, keyof RootFilter>> &
  Partial<Criteria<T, Pick<RootFilter, 'programLabel'>>>;

/** What a list and its service need of a filter. `listOptions` are fields that are no criteria, and stay here. */
export function defineFilter<T extends RootDataEntity, F extends RootFilter>(
  ownCriteria: OwnCriteria<T, F>,
  periodTestsOf: (filter: F) => Test<T>[],
  listOptions: (keyof F)[] = [],
) {
  const criteria = Object.entries<(value: never) => Test<T> | undefined>({
    ...ROOT_CRITERIA,
    ...ownCriteria,
  });
  const withoutOptions = (filter: F): F => {
    const others = { ...filter };
    // The status says which list is shown.
    for (const name of ['synchronizationStatus' as const, ...listOptions]) delete others[name];
    return others;
  };

  return {
    isEmpty: (filter: F | null | undefined): boolean =>
      !filter || ObjectUtils.isEmpty(withoutOptions(filter), null, { blankStringLikeEmpty: true }),

    /** The filter as the server takes it. */
    asPodObject(filter: F | null | undefined): object | null | undefined {
      if (!filter) return filter;
      const { startDate, endDate } = filter;
      return {
        ...withoutOptions(filter),
        startDate: toDateISOString(startDate),
        endDate: toDateISOString(endDate),
      };
    },

    /** A test for records on the device; nothing when the filter lets every one pass. */
    searchFilter(filter: F | null | undefined): Test<T> | undefined {
      if (!filter) return undefined;
      const tests = criteria
        .map(([name, testOf]) => [filter[name as keyof F], testOf] as const)
        .filter(([value]) => isNotNilOrBlank(value) && !(Array.isArray(value) && !value.length))
        .map(([value, testOf]) => testOf(value as never))
        .concat(periodTestsOf(filter))
        .filter((test) => test !== undefined);
      return tests.length ? (record) => tests.every((test) => test(record)) : undefined;
    },
  };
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
