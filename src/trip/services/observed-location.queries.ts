import { gql } from '@core/graphql/gql';
import { PAGE_ARGUMENTS, PAGE_PARAMETERS } from '@core/graphql/page-parameters';
import { ROOT_RECORD, RootRecordParts } from '@trip/model/data-fragments';
import { LandingFragment } from './landing.queries';

const LightObservedLocationFragment = gql`
  fragment LightObservedLocationFragment on ObservedLocationVO {
    ${ROOT_RECORD}
    startDateTime
    endDateTime
    location {
      ...LocationFragment
    }
  }
  ${RootRecordParts}
`;

const ObservedLocationFragment = gql`
  fragment ObservedLocationFragment on ObservedLocationVO {
    ...LightObservedLocationFragment
    measurementValues
  }
  ${LightObservedLocationFragment}
`;

export const ObservedLocationQueries = {
  load: gql`
    query ObservedLocation($id: Int!) {
      data: observedLocation(id: $id) {
        ...ObservedLocationFragment
      }
    }
    ${ObservedLocationFragment}
  `,
  loadAll: gql`
    query ObservedLocations(
      $filter: ObservedLocationFilterVOInput
      ${PAGE_PARAMETERS}
      $trash: Boolean
    ) {
      data: observedLocations(filter: $filter, ${PAGE_ARGUMENTS}, trash: $trash) {
        ...LightObservedLocationFragment
      }
    }
    ${LightObservedLocationFragment}
  `,
  loadAllWithTotal: gql`
    query ObservedLocations(
      $filter: ObservedLocationFilterVOInput
      ${PAGE_PARAMETERS}
      $trash: Boolean
    ) {
      data: observedLocations(filter: $filter, ${PAGE_ARGUMENTS}, trash: $trash) {
        ...LightObservedLocationFragment
      }
      total: observedLocationsCount(filter: $filter, trash: $trash)
    }
    ${LightObservedLocationFragment}
  `,
};

export const ObservedLocationMutations = {
  save: gql`
    mutation SaveObservedLocation(
      $data: ObservedLocationVOInput!
      $options: ObservedLocationSaveOptionsInput!
    ) {
      data: saveObservedLocation(observedLocation: $data, options: $options) {
        ...ObservedLocationFragment
      }
    }
    ${ObservedLocationFragment}
  `,
  saveWithLandings: gql`
    mutation SaveObservedLocationWithLandings(
      $data: ObservedLocationVOInput!
      $options: ObservedLocationSaveOptionsInput!
    ) {
      data: saveObservedLocation(observedLocation: $data, options: $options) {
        ...ObservedLocationFragment
        landings {
          ...LandingFragment
        }
      }
    }
    ${ObservedLocationFragment}
    ${LandingFragment}
  `,
  deleteAll: gql`
    mutation DeleteObservedLocations($ids: [Int]!) {
      deleteObservedLocations(ids: $ids)
    }
  `,
  terminate: gql`
    mutation TerminateObservedLocation($data: ObservedLocationVOInput!) {
      data: controlObservedLocation(observedLocation: $data) {
        ...ObservedLocationFragment
      }
    }
    ${ObservedLocationFragment}
  `,
  validate: gql`
    mutation ValidateObservedLocation($data: ObservedLocationVOInput!) {
      data: validateObservedLocation(observedLocation: $data) {
        ...ObservedLocationFragment
      }
    }
    ${ObservedLocationFragment}
  `,
  unvalidate: gql`
    mutation UnvalidateObservedLocation($data: ObservedLocationVOInput!) {
      data: unvalidateObservedLocation(observedLocation: $data) {
        ...ObservedLocationFragment
      }
    }
    ${ObservedLocationFragment}
  `,
  qualify: gql`
    mutation QualifyObservedLocation($data: ObservedLocationVOInput!) {
      data: qualifyObservedLocation(observedLocation: $data) {
        ...ObservedLocationFragment
      }
    }
    ${ObservedLocationFragment}
  `,
};

export const ObservedLocationSubscriptions = {
  listenChanges: gql`
    subscription UpdateObservedLocation($id: Int!, $interval: Int) {
      data: updateObservedLocation(id: $id, interval: $interval) {
        ...ObservedLocationFragment
      }
    }
    ${ObservedLocationFragment}
  `,
};
