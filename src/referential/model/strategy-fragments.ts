import { gql } from '@core/graphql/gql';
import { ReferentialFragments } from './referential-fragments';

/** What every use of a strategy reads of it. */
const STRATEGY = `
  id
  label
  name
  description
  comments
  updateDate
  creationDate
  statusId
  programId
  gears {
    ...ReferentialFragment
  }
  taxonGroups {
    ...TaxonGroupStrategyFragment
  }
  taxonNames {
    ...TaxonNameStrategyFragment
  }
`;
/** Follows `StrategyRefFragment` where a form needs more of the strategy. */
export const STRATEGY_PLACES = `
  appliedStrategies {
    ...AppliedStrategyFragment
  }
  departments {
    ...StrategyDepartmentFragment
  }
`;
const STRATEGY_WITH_PLACES = `
  ${STRATEGY}
  analyticReference
  ${STRATEGY_PLACES}
`;
const LIGHT_STRATEGY = `
  ${STRATEGY_WITH_PLACES}
  pmfms {
    ...LightPmfmStrategyFragment
  }
`;
const PMFM_STRATEGY = `
  id
  acquisitionLevel
  rankOrder
  acquisitionNumber
  isMandatory
  minValue
  maxValue
  defaultValue
  parameter {
    ...ReferentialFragment
  }
  matrix {
    ...ReferentialFragment
  }
  fraction {
    ...ReferentialFragment
  }
  method {
    ...ReferentialFragment
  }
  gearIds
  taxonGroupIds
  referenceTaxonIds
  strategyId
  __typename
`;

/** Each fragment comes without those that it spreads: a document adds them all, also those of `ReferentialFragments`. */
export const StrategyFragments = {
  lightStrategy: gql`
    fragment LightStrategyFragment on StrategyVO {
      ${LIGHT_STRATEGY}
    }
  `,
  strategy: gql`
    fragment StrategyFragment on StrategyVO {
      ${STRATEGY_WITH_PLACES}
      pmfms {
        ...PmfmStrategyFragment
      }
    }
  `,
  appliedStrategy: gql`
    fragment AppliedStrategyFragment on AppliedStrategyVO {
      id
      strategyId
      location {
        ...ReferentialFragment
      }
      appliedPeriods {
        ...AppliedPeriodFragment
      }
      __typename
    }
  `,
  appliedPeriod: gql`
    fragment AppliedPeriodFragment on AppliedPeriodVO {
      appliedStrategyId
      startDate
      endDate
      acquisitionNumber
      __typename
    }
  `,
  strategyDepartment: gql`
    fragment StrategyDepartmentFragment on StrategyDepartmentVO {
      id
      strategyId
      location {
        ...ReferentialFragment
      }
      privilege {
        ...ReferentialFragment
      }
      department {
        ...ReferentialFragment
      }
      __typename
    }
  `,
  lightPmfmStrategy: gql`
    fragment LightPmfmStrategyFragment on PmfmStrategyVO {
      ${PMFM_STRATEGY}
      pmfm {
        ...LightPmfmFragment
      }
    }
  `,
  pmfmStrategy: gql`
    fragment PmfmStrategyFragment on PmfmStrategyVO {
      ${PMFM_STRATEGY}
      pmfm {
        ...PmfmFragment
      }
    }
  `,
  taxonGroupStrategy: gql`
    fragment TaxonGroupStrategyFragment on TaxonGroupStrategyVO {
      strategyId
      priorityLevel
      taxonGroup {
        id
        label
        name
        entityName
        taxonNames {
          ...TaxonNameFragment
        }
      }
      __typename
    }
  `,
  taxonNameStrategy: gql`
    fragment TaxonNameStrategyFragment on TaxonNameStrategyVO {
      strategyId
      priorityLevel
      taxonName {
        ...TaxonNameFragment
      }
      __typename
    }
  `,
  strategyRef: gql`
    fragment StrategyRefFragment on StrategyVO {
      ${STRATEGY}
      denormalizedPmfms {
        ...DenormalizedPmfmStrategyFragment
      }
    }
  `,
  denormalizedPmfmStrategy: gql`
    fragment DenormalizedPmfmStrategyFragment on DenormalizedPmfmStrategyVO {
      id
      label
      name
      completeName
      unitLabel
      type
      minValue
      maxValue
      maximumNumberDecimals
      signifFiguresNumber
      defaultValue
      acquisitionNumber
      isMandatory
      rankOrder
      acquisitionLevel
      parameterId
      matrixId
      fractionId
      methodId
      strategyId
      gearIds
      taxonGroupIds
      referenceTaxonIds
      qualitativeValues {
        id
        label
        name
        statusId
        entityName
        __typename
      }
      __typename
    }
  `,
  samplingStrategyRef: gql`
    fragment SamplingStrategyRefFragment on StrategyVO {
      ${LIGHT_STRATEGY}
    }
  `,
};

/** What every fragment of a strategy spreads. */
export const STRATEGY_PARTS = gql`
  ${StrategyFragments.taxonGroupStrategy}
  ${StrategyFragments.taxonNameStrategy}
  ${ReferentialFragments.referential}
  ${ReferentialFragments.taxonName}
`;
/** Those, and the places and departments of a strategy. */
export const STRATEGY_PARTS_WITH_PLACES = gql`
  ${STRATEGY_PARTS}
  ${StrategyFragments.appliedStrategy}
  ${StrategyFragments.appliedPeriod}
  ${StrategyFragments.strategyDepartment}
`;
/** Those, and what a light strategy measures. */
export const LIGHT_STRATEGY_PARTS = gql`
  ${STRATEGY_PARTS_WITH_PLACES}
  ${StrategyFragments.lightPmfmStrategy}
  ${ReferentialFragments.lightPmfm}
`;
