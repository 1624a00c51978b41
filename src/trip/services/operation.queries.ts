import { gql } from '@core/graphql/gql';
import { PAGE_ARGUMENTS, PAGE_PARAMETERS } from '@core/graphql/page-parameters';
import { DataCommonFragments, DataFragments } from '@trip/model/data-fragments';

const { lightDepartment, metier, referential, position, measurement } = DataCommonFragments;

const OPERATION = `
  id
  startDateTime
  endDateTime
  fishingStartDateTime
  fishingEndDateTime
  rankOrderOnPeriod
  tripId
  comments
  hasCatch
  updateDate
  physicalGearId
  physicalGear {
    id
    rankOrder
    gear {
      ...ReferentialFragment
    }
  }
  metier {
    ...MetierFragment
  }
`;

export const OperationFragments = {
  lightOperation: gql`
    fragment LightOperationFragment on OperationVO {
      ${OPERATION}
      positions {
        id
        dateTime
        latitude
        longitude
        updateDate
        qualityFlagId
        __typename
      }
    }
    ${metier}
    ${referential}
  `,
  operation: gql`
    fragment OperationFragment on OperationVO {
      ${OPERATION}
      recorderDepartment {
        ...LightDepartmentFragment
      }
      positions {
        ...PositionFragment
      }
      measurements {
        ...MeasurementFragment
      }
      gearMeasurements {
        ...MeasurementFragment
      }
      samples {
        ...SampleFragment
      }
      batches {
        ...BatchFragment
      }
      fishingAreas {
        ...FishingAreaFragment
      }
    }
    ${lightDepartment}
    ${metier}
    ${referential}
    ${position}
    ${measurement}
    ${DataFragments.sample}
    ${DataFragments.batch}
    ${DataFragments.fishingArea}
  `,
};

export const OperationQueries = {
  loadNumbers: gql`
    query OperationNumbers($filter: OperationFilterVOInput!, ${PAGE_PARAMETERS}) {
      data: operations(filter: $filter, ${PAGE_ARGUMENTS}) {
        id
      }
    }
  `,
  loadAllLight: gql`
    query Operations($filter: OperationFilterVOInput!, ${PAGE_PARAMETERS}) {
      data: operations(filter: $filter, ${PAGE_ARGUMENTS}) {
        ...LightOperationFragment
      }
    }
    ${OperationFragments.lightOperation}
  `,
  loadAll: gql`
    query Operations($filter: OperationFilterVOInput!, ${PAGE_PARAMETERS}) {
      data: operations(filter: $filter, ${PAGE_ARGUMENTS}) {
        ...OperationFragment
      }
    }
    ${OperationFragments.operation}
  `,
  load: gql`
    query Operation($id: Int!) {
      operation(id: $id) {
        ...OperationFragment
      }
    }
    ${OperationFragments.operation}
  `,
};

export const OperationMutations = {
  saveAll: gql`
    mutation saveOperations($operations: [OperationVOInput]!) {
      saveOperations(operations: $operations) {
        ...OperationFragment
      }
    }
    ${OperationFragments.operation}
  `,
  deleteAll: gql`
    mutation deleteOperations($ids: [Int]!) {
      deleteOperations(ids: $ids)
    }
  `,
};

export const OperationSubscriptions = {
  listenChanges: gql`
    subscription updateOperation($id: Int!, $interval: Int) {
      updateOperation(id: $id, interval: $interval) {
        ...OperationFragment
      }
    }
    ${OperationFragments.operation}
  `,
};
