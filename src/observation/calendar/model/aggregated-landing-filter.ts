/*
 * Says which calendar is meant, and turns that into a check of single records. Filters are
 * compared by value, and one without criteria gives no check at all.
 */
import { Dayjs } from 'dayjs';
import { isNil } from '@core/functions';
import { ObjectUtils } from '@core/functions/objects';
import { SynchronizationStatus } from '@data/model/synchronization-status';
import { isSameValue } from '@shared/table/same-value';

type MaybeFilter = AggregatedLandingFilter | null | undefined;

/** Which vessels of which calendar. */
export class AggregatedLandingFilter {
  static readonly equals: (a: MaybeFilter, b: MaybeFilter) => boolean = isSameValue;

  /** Where the records are is no criterion. */
  static isEmpty(filter: MaybeFilter): boolean {
    // Spreading null or undefined gives an empty object, so a missing filter is judged like one
    // without criteria.
    const criteria = { ...filter, synchronizationStatus: undefined };
    return ObjectUtils.isEmpty(criteria, null, { blankStringLikeEmpty: true });
  }

  static searchFilter(
    filter: MaybeFilter,
  ): ((record: { observedLocationId?: number }) => boolean) | undefined {
    if (AggregatedLandingFilter.isEmpty(filter)) return undefined;
    const { observedLocationId } = filter!;
    // Of the criteria only the observed location is compared: with 9, records of 9 pass; without
    // it, every record does.
    return (record) =>
      isNil(observedLocationId) || record.observedLocationId === observedLocationId;
  }

  programLabel?: string;
  observedLocationId?: number;
  /** Of the observed location. */
  locationId?: number;
  synchronizationStatus?: SynchronizationStatus;
  startDate?: Dayjs;
  endDate?: Dayjs;
}
