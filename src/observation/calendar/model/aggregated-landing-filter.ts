import { Dayjs } from 'dayjs';
import { isNil } from '@core/functions';
import { ObjectUtils } from '@core/functions/objects';
import { SynchronizationStatus } from '@data/model/synchronization-status';

type MaybeFilter = AggregatedLandingFilter | null | undefined;

/** Which vessels of which calendar. */
export class AggregatedLandingFilter {
  static equals(a: MaybeFilter, b: MaybeFilter): boolean {
    if (isNil(a) || isNil(b)) return isNil(a) && isNil(b);
    return (
      a.programLabel === b.programLabel &&
      a.observedLocationId === b.observedLocationId &&
      a.locationId === b.locationId &&
      a.synchronizationStatus === b.synchronizationStatus &&
      a.startDate?.valueOf() === b.startDate?.valueOf() &&
      a.endDate?.valueOf() === b.endDate?.valueOf()
    );
  }

  /** Where the records are is no criterion. */
  static isEmpty(filter: MaybeFilter): boolean {
    const criteria = { ...filter, synchronizationStatus: undefined };
    return ObjectUtils.isEmpty(criteria, null, { blankStringLikeEmpty: true });
  }

  static searchFilter(
    filter: MaybeFilter,
  ): ((record: { observedLocationId?: number }) => boolean) | undefined {
    if (AggregatedLandingFilter.isEmpty(filter)) return undefined;
    const { observedLocationId } = filter!;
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
