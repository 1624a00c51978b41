import { gql } from '@core/graphql/gql';

/** A document that uses one also adds the fragments of locations and of reference records. */
export const VesselSnapshotFragments = {
  lightVesselSnapshot: gql`
    fragment LightVesselSnapshotFragment on VesselSnapshotVO {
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
    }
  `,
  vesselSnapshot: gql`
    fragment VesselSnapshotFragment on VesselSnapshotVO {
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
    }
  `,
};
