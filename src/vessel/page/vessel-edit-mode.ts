/** What the user is changing on a vessel: what it is like now, or what it is like from a day on. */
export type VesselEditMode =
  'editFeatures' | 'newFeatures' | 'editRegistration' | 'newRegistration' | 'editStatus';

/** The controls that each mode leaves open. */
export const EDITED_CONTROLS: Readonly<Record<VesselEditMode, readonly string[]>> = {
  editFeatures: ['vesselType', 'features'],
  newFeatures: ['vesselType', 'features'],
  editRegistration: ['registration'],
  newRegistration: ['registration'],
  editStatus: ['statusId'],
};
