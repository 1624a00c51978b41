/*
 * Holds the GraphQL documents that read vessel snapshots, one vessel at a time or in pages. All of
 * them select the same light fragment, so rows and single records look alike.
 */
import { gql } from '@core/graphql/gql';
import { PAGE_ARGUMENTS, PAGE_PARAMETERS } from '@core/graphql/page-parameters';
import { ReferentialFragments } from '@referential/model/referential-fragments';
import { VesselSnapshotFragments } from '@referential/model/vessel-snapshot-fragments';

const LIGHT_VESSEL_SNAPSHOT = gql`
  ${VesselSnapshotFragments.lightVesselSnapshot}
  ${ReferentialFragments.location}
  ${ReferentialFragments.referential}
`;

/**
 * Loading one vessel uses the list field too, filtered by vessel or by features, so its data is a
 * list as well. The total comes from a separate field, vesselsCount, and must get the same filter
 * as the page.
 */
export const VesselSnapshotQueries = {
  load: gql`
    query VesselSnapshot($vesselId: Int, $vesselFeaturesId: Int) {
      data: vesselSnapshots(filter: { vesselId: $vesselId, vesselFeaturesId: $vesselFeaturesId }) {
        ...LightVesselSnapshotFragment
      }
    }
    ${LIGHT_VESSEL_SNAPSHOT}
  `,
  loadAll: gql`
    query VesselSnapshots(${PAGE_PARAMETERS}, $filter: VesselFilterVOInput) {
      data: vesselSnapshots(${PAGE_ARGUMENTS}, filter: $filter) {
        ...LightVesselSnapshotFragment
      }
    }
    ${LIGHT_VESSEL_SNAPSHOT}
  `,
  loadAllWithTotal: gql`
    query VesselSnapshotsWithTotal(${PAGE_PARAMETERS}, $filter: VesselFilterVOInput) {
      data: vesselSnapshots(${PAGE_ARGUMENTS}, filter: $filter) {
        ...LightVesselSnapshotFragment
      }
      total: vesselsCount(filter: $filter)
    }
    ${LIGHT_VESSEL_SNAPSHOT}
  `,
};
