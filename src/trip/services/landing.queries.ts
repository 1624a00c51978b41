import { gql } from '@core/graphql/gql';
import { PAGE_ARGUMENTS, PAGE_PARAMETERS } from '@core/graphql/page-parameters';
import { ReferentialFragments } from '@referential/model/referential-fragments';
import { VesselSnapshotFragments } from '@referential/model/vessel-snapshot-fragments';
import { DataFragments, ROOT_RECORD, RootRecordParts } from '@trip/model/data-fragments';

const LightLandingFragment = gql`
  fragment LightLandingFragment on LandingVO {
    ${ROOT_RECORD}
    dateTime
    location {
      ...LocationFragment
    }
    rankOrder
    observedLocationId
    tripId
    rankOrderOnVessel
    vesselSnapshot {
      ...VesselSnapshotFragment
    }
    measurementValues
  }
  ${RootRecordParts}
  ${ReferentialFragments.referential}
  ${VesselSnapshotFragments.vesselSnapshot}
`;

export const LandingFragment = gql`
  fragment LandingFragment on LandingVO {
    ...LightLandingFragment
    samples {
      ...SampleFragment
    }
  }
  ${LightLandingFragment}
  ${DataFragments.sample}
`;

export const LandingQueries = {
  load: gql`
    query Landing($id: Int!) {
      data: landing(id: $id) {
        ...LandingFragment
      }
    }
    ${LandingFragment}
  `,
  loadAll: gql`
    query LightLandings($filter: LandingFilterVOInput!, ${PAGE_PARAMETERS}) {
      data: landings(filter: $filter, ${PAGE_ARGUMENTS}) {
        ...LightLandingFragment
      }
    }
    ${LightLandingFragment}
  `,
  loadAllWithTotal: gql`
    query LightLandingsWithTotal($filter: LandingFilterVOInput!, ${PAGE_PARAMETERS}) {
      data: landings(filter: $filter, ${PAGE_ARGUMENTS}) {
        ...LightLandingFragment
      }
      total: landingsCount(filter: $filter)
    }
    ${LightLandingFragment}
  `,
  loadAllFullWithTotal: gql`
    query Landings($filter: LandingFilterVOInput!, ${PAGE_PARAMETERS}) {
      data: landings(filter: $filter, ${PAGE_ARGUMENTS}) {
        ...LandingFragment
      }
      total: landingsCount(filter: $filter)
    }
    ${LandingFragment}
  `,
};

export const LandingMutations = {
  save: gql`
    mutation SaveLanding($data: LandingVOInput!) {
      data: saveLanding(landing: $data) {
        ...LandingFragment
      }
    }
    ${LandingFragment}
  `,
  saveAll: gql`
    mutation SaveLandings($data: [LandingVOInput!]!) {
      data: saveLandings(landings: $data) {
        ...LandingFragment
      }
    }
    ${LandingFragment}
  `,
  deleteAll: gql`
    mutation DeleteLandings($ids: [Int!]!) {
      deleteLandings(ids: $ids)
    }
  `,
};

export const LandingSubscriptions = {
  listenChanges: gql`
    subscription UpdateLanding($id: Int!, $interval: Int) {
      data: updateLanding(id: $id, interval: $interval) {
        ...LandingFragment
      }
    }
    ${LandingFragment}
  `,
};
