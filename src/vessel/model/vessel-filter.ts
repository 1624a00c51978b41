import { VesselSnapshot } from '@referential/model/vessel-snapshot';
import { VesselSnapshotFilter } from '@referential/model/vessel-snapshot-filter';
import { Vessel } from './vessel';

/** Chooses vessels of the register. Only the server knows what they were like on a former day. */
export type VesselFilter = VesselSnapshotFilter;

export const VesselFilter = {
  isEmpty: VesselSnapshotFilter.isEmpty,
  asPodObject: VesselSnapshotFilter.asPodObject,

  /** A test for vessels on the device; nothing when the filter lets every vessel pass. */
  searchFilter(filter: VesselFilter | null | undefined): ((vessel: Vessel) => boolean) | undefined {
    const test = VesselSnapshotFilter.searchFilter(filter);
    return (
      test && ((vessel) => test({ ...VesselSnapshot.fromVessel(vessel), program: vessel.program }))
    );
  },
};
