import { gql } from '@core/graphql/gql';

const VESSEL_SNAPSHOT = `
  id
  name
  exteriorMarking
  registrationCode
  basePortLocation {
    ...LocationFragment
  }
  vesselType {
    ...ReferentialFragment
  }
  vesselStatusId
`;

/** A document that uses one also adds the fragments of locations and of reference records. */
export const VesselSnapshotFragments = {
  lightVesselSnapshot: gql`
    fragment LightVesselSnapshotFragment on VesselSnapshotVO {
      ${VESSEL_SNAPSHOT}
    }
  `,
  vesselSnapshot: gql`
    fragment VesselSnapshotFragment on VesselSnapshotVO {
      ${VESSEL_SNAPSHOT}
    }
  `,
};
