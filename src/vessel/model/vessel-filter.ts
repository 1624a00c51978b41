import { isNotNil, isNotNilOrBlank } from '@core/functions';
import { EntityUtils } from '@core/model';
import { VesselSnapshotFilter } from '@referential/model/vessel-snapshot-filter';
import { Vessel } from './vessel';

/** Chooses vessels of the register. Only the server knows what they were like on a former day. */
export type VesselFilter = VesselSnapshotFilter;

export const VesselFilter = {
  isEmpty: VesselSnapshotFilter.isEmpty,
  asPodObject: VesselSnapshotFilter.asPodObject,
  searchFilter,
};

/** A test for vessels on the device; nothing when the filter lets every vessel pass. */
function searchFilter(
  filter: VesselFilter | null | undefined,
): ((vessel: Vessel) => boolean) | undefined {
  if (!filter) return undefined;
  const { programLabel, vesselId, statusId, synchronizationStatus } = filter;
  const singleStatus = isNotNil(statusId) ? [statusId] : undefined;
  const statusIds = filter.statusIds?.length ? filter.statusIds : singleStatus;
  const tests = [
    isNotNilOrBlank(programLabel) && ((vessel: Vessel) => vessel.program?.label === programLabel),
    isNotNil(vesselId) && ((vessel: Vessel) => vessel.id === vesselId),
    statusIds && ((vessel: Vessel) => statusIds.includes(vessel.statusId ?? NaN)),
    isNotNilOrBlank(synchronizationStatus) &&
      ((vessel: Vessel) => EntityUtils.isLocal(vessel) === (synchronizationStatus !== 'SYNC')),
    EntityUtils.searchTextFilter<Vessel>(
      ['features.name', 'features.exteriorMarking', 'registration.registrationCode'],
      filter.searchText,
    ),
  ].filter((test) => !!test);
  return tests.length ? (vessel) => tests.every((test) => test(vessel)) : undefined;
}
