import { gql } from '@core/graphql/gql';
import { PAGE_ARGUMENTS, PAGE_PARAMETERS } from '@core/graphql/page-parameters';
import { ReferentialFragments } from '@referential/model/referential-fragments';
import { VesselSnapshotFragments } from '@referential/model/vessel-snapshot-fragments';
import {
  DataCommonFragments,
  DataFragments,
  OperationGroupFragments,
  PhysicalGearFragments,
  ROOT_RECORD,
  RootRecordParts,
  SaleFragments,
} from '@trip/model/data-fragments';

const TRIP_PARTS = `
  gears {
    ...PhysicalGearFragment
  }
  measurements {
    ...MeasurementFragment
  }
  metiers {
    ...MetierFragment
  }
`;

const LightTripFragment = gql`
  fragment LightTripFragment on TripVO {
    ${ROOT_RECORD}
    departureDateTime
    returnDateTime
    qualityFlagId
    departureLocation {
      ...LocationFragment
    }
    returnLocation {
      ...LocationFragment
    }
    vesselSnapshot {
      ...LightVesselSnapshotFragment
    }
  }
  ${RootRecordParts}
  ${ReferentialFragments.referential}
  ${VesselSnapshotFragments.lightVesselSnapshot}
`;

const TripFragment = gql`
  fragment TripFragment on TripVO {
    ...LightTripFragment
    sale {
      ...LightSaleFragment
    }
    ${TRIP_PARTS}
  }
  ${LightTripFragment}
  ${SaleFragments.lightSale}
  ${PhysicalGearFragments.physicalGear}
  ${DataCommonFragments.measurement}
  ${ReferentialFragments.metier}
`;

const LandedTripFragment = gql`
  fragment LandedTripFragment on TripVO {
    ...LightTripFragment
    landing {
      id
      rankOrderOnVessel
    }
    observedLocationId
    ${TRIP_PARTS}
    operationGroups {
      ...OperationGroupFragment
    }
    sale {
      ...SaleFragment
    }
    fishingArea {
      ...FishingAreaFragment
    }
  }
  ${LightTripFragment}
  ${PhysicalGearFragments.physicalGear}
  ${DataCommonFragments.measurement}
  ${ReferentialFragments.metier}
  ${OperationGroupFragments.operationGroup}
  ${SaleFragments.sale}
  ${DataFragments.fishingArea}
`;

export const TripQueries = {
  load: gql`
    query Trip($id: Int!) {
      data: trip(id: $id) {
        ...TripFragment
        observedLocationId
      }
    }
    ${TripFragment}
  `,
  loadLandedTrip: gql`
    query Trip($id: Int!) {
      data: trip(id: $id) {
        ...LandedTripFragment
      }
    }
    ${LandedTripFragment}
  `,
  loadAll: gql`
    query Trips(${PAGE_PARAMETERS}, $trash: Boolean, $filter: TripFilterVOInput) {
      data: trips(filter: $filter, ${PAGE_ARGUMENTS}, trash: $trash) {
        ...LightTripFragment
        observedLocationId
      }
    }
    ${LightTripFragment}
  `,
  loadAllWithTotal: gql`
    query Trips(${PAGE_PARAMETERS}, $trash: Boolean, $filter: TripFilterVOInput) {
      data: trips(filter: $filter, ${PAGE_ARGUMENTS}, trash: $trash) {
        ...LightTripFragment
        observedLocationId
      }
      total: tripsCount(filter: $filter, trash: $trash)
    }
    ${LightTripFragment}
  `,
};

/** All answer the whole trip: the device keeps it as the newest state. */
export const TripMutations = {
  save: gql`
    mutation saveTrip($trip: TripVOInput!, $options: TripSaveOptionsInput!) {
      data: saveTrip(trip: $trip, options: $options) {
        ...LandedTripFragment
      }
    }
    ${LandedTripFragment}
  `,
  deleteAll: gql`
    mutation DeleteTrips($ids: [Int]!) {
      deleteTrips(ids: $ids)
    }
  `,
  terminate: gql`
    mutation ControlTrip($data: TripVOInput!) {
      data: controlTrip(trip: $data) {
        ...LandedTripFragment
      }
    }
    ${LandedTripFragment}
  `,
  validate: gql`
    mutation ValidateTrip($data: TripVOInput!) {
      data: validateTrip(trip: $data) {
        ...LandedTripFragment
      }
    }
    ${LandedTripFragment}
  `,
  qualify: gql`
    mutation QualifyTrip($data: TripVOInput!) {
      data: qualifyTrip(trip: $data) {
        ...LandedTripFragment
      }
    }
    ${LandedTripFragment}
  `,
  unvalidate: gql`
    mutation UnvalidateTrip($data: TripVOInput!) {
      data: unvalidateTrip(trip: $data) {
        ...LandedTripFragment
      }
    }
    ${LandedTripFragment}
  `,
};

export const TripSubscriptions = {
  listenChanges: gql`
    subscription UpdateTrip($id: Int!, $interval: Int) {
      data: updateTrip(id: $id, interval: $interval) {
        ...TripFragment
      }
    }
    ${TripFragment}
  `,
};
