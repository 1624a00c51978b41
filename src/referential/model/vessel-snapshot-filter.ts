import {
  DateValue,
  isNil,
  isNotNil,
  isNotNilOrBlank,
  ObjectUtils,
  toDateISOString,
} from '@core/functions';
import { EntitySource, EntityUtils } from '@core/model';
import { VesselSnapshot } from './vessel-snapshot';

type Source = EntitySource<VesselSnapshot>;
/** None may be missing in what the server is asked. */
type ServerCriterion = Exclude<keyof VesselSnapshotFilter, 'statusId' | 'synchronizationStatus'>;

/** Chooses vessels. The device keeps one snapshot of each, whatever the date. */
export class VesselSnapshotFilter {
  static isEmpty(filter: VesselSnapshotFilter | null | undefined): boolean {
    const { statusIds, synchronizationStatus: _status, ...others } = filter ?? {};
    return !statusIds?.length && ObjectUtils.isEmpty(others, null, { blankStringLikeEmpty: true });
  }

  /** The filter as the server takes it. */
  static asPodObject(filter: VesselSnapshotFilter | null | undefined): object | undefined {
    if (!filter) return undefined;
    const { programLabel, vesselId, searchText, statusId, statusIds, date } = filter;
    return {
      programLabel,
      vesselId,
      searchText: searchText?.trim(),
      statusIds: isNotNil(statusId) ? [statusId] : statusIds,
      date: toDateISOString(date),
    } satisfies Record<ServerCriterion, unknown>;
  }

  /** A test for snapshots on the device; nothing when the filter lets every vessel pass. */
  static searchFilter(
    filter: VesselSnapshotFilter | null | undefined,
  ): ((snapshot: Source) => boolean) | undefined {
    if (!filter) return undefined;
    const { programLabel, vesselId, statusId, synchronizationStatus } = filter;
    const singleStatus = isNotNil(statusId) ? [statusId] : undefined;
    const statusIds = filter.statusIds?.length ? filter.statusIds : singleStatus;
    const tests = [
      isNotNilOrBlank(programLabel) && (({ program }: Source) => program?.label === programLabel),
      isNotNil(vesselId) && (({ id }: Source) => id === vesselId),
      statusIds && (({ vesselStatusId }: Source) => statusIds.includes(vesselStatusId ?? NaN)),
      synchronizationStatus &&
        ((snapshot: Source) => isLocal(snapshot) === (synchronizationStatus !== 'SYNC')),
      EntityUtils.searchTextFilter<Source>(
        ['name', 'exteriorMarking', 'registrationCode'],
        filter.searchText,
      ),
    ].filter((test) => !!test);
    return tests.length ? (snapshot) => tests.every((test) => test(snapshot)) : undefined;
  }

  programLabel?: string;
  date?: DateValue;
  vesselId?: number;
  searchText?: string;
  statusId?: number;
  statusIds?: number[];
  /** "SYNC" for vessels that the server has; anything else for those made on the device. */
  synchronizationStatus?: string;
}

function isLocal({ id }: Source): boolean {
  return !isNil(id) && id < 0;
}
