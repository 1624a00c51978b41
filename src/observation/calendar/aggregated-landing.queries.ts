/*
 * Holds the GraphQL documents that read and write calendars of vessels with their activities. The
 * query and the mutation both select the same fragment, which nests the activity fragment, so a
 * row has the same fields whether it was loaded or has just been saved.
 */
import { gql } from '@core/graphql/gql';
import { ReferentialFragments } from '@referential/model/referential-fragments';
import { VesselSnapshotFragments } from '@referential/model/vessel-snapshot-fragments';

const VesselActivityFragment = gql`
  fragment VesselActivityFragment on VesselActivityVO {
    __typename
    date
    rankOrder
    comments
    measurementValues
    metiers {
      ...ReferentialFragment
    }
    observedLocationId
    landingId
    tripId
  }
  ${ReferentialFragments.referential}
`;

/**
 * A spread such as ...VesselActivityFragment needs its definition in the same document, which is
 * why fragments are also interpolated at the end.
 */
const AggregatedLandingFragment = gql`
  fragment AggregatedLandingFragment on AggregatedLandingVO {
    __typename
    id
    vesselSnapshot {
      ...LightVesselSnapshotFragment
    }
    vesselActivities {
      ...VesselActivityFragment
    }
  }
  ${VesselSnapshotFragments.lightVesselSnapshot}
  ${ReferentialFragments.location}
  ${VesselActivityFragment}
`;

export const AggregatedLandingQueries = {
  loadAll: gql`
    query AggregatedLandings($filter: AggregatedLandingFilterVOInput) {
      aggregatedLandings(filter: $filter) {
        ...AggregatedLandingFragment
      }
    }
    ${AggregatedLandingFragment}
  `,
};

export const AggregatedLandingMutations = {
  saveAll: gql`
    mutation SaveAggregatedLandings(
      $aggregatedLandings: [AggregatedLandingVOInput]
      $filter: AggregatedLandingFilterVOInput
    ) {
      saveAggregatedLandings(aggregatedLandings: $aggregatedLandings, filter: $filter) {
        ...AggregatedLandingFragment
      }
    }
    ${AggregatedLandingFragment}
  `,
};
