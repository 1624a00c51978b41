import { gql } from '@core/graphql/gql';
import { PAGE_ARGUMENTS, PAGE_PARAMETERS } from '@core/graphql/page-parameters';
import { ReferentialFragments } from '@referential/model/referential-fragments';
import { StrategyFragments } from '@referential/model/strategy-fragments';

const STRATEGY_REF_PARTS = gql`
  ${StrategyFragments.strategyRef}
  ${StrategyFragments.appliedStrategy}
  ${StrategyFragments.appliedPeriod}
  ${StrategyFragments.strategyDepartment}
  ${StrategyFragments.denormalizedPmfmStrategy}
  ${StrategyFragments.taxonGroupStrategy}
  ${StrategyFragments.taxonNameStrategy}
  ${ReferentialFragments.referential}
  ${ReferentialFragments.taxonName}
`;

export const StrategyRefQueries = {
  load: gql`
    query StrategyRef($id: Int!) {
      data: strategy(id: $id) {
        ...StrategyRefFragment
        appliedStrategies {
          ...AppliedStrategyFragment
        }
        departments {
          ...StrategyDepartmentFragment
        }
      }
    }
    ${STRATEGY_REF_PARTS}
  `,
  loadAll: gql`
    query StrategyRefs($filter: StrategyFilterVOInput!, ${PAGE_PARAMETERS}) {
      data: strategies(filter: $filter, ${PAGE_ARGUMENTS}) {
        ...StrategyRefFragment
        appliedStrategies {
          ...AppliedStrategyFragment
        }
        departments {
          ...StrategyDepartmentFragment
        }
      }
    }
    ${STRATEGY_REF_PARTS}
  `,
  loadAllWithTotal: gql`
    query StrategyRefWithTotal($filter: StrategyFilterVOInput!, ${PAGE_PARAMETERS}) {
      data: strategies(filter: $filter, ${PAGE_ARGUMENTS}) {
        ...StrategyRefFragment
        appliedStrategies {
          ...AppliedStrategyFragment
        }
        departments {
          ...StrategyDepartmentFragment
        }
      }
      total: strategiesCount(filter: $filter)
    }
    ${STRATEGY_REF_PARTS}
  `,
};

export const StrategyRefSubscriptions = {
  listenChangesByProgram: gql`
    subscription UpdateProgramStrategies($programId: Int!, $interval: Int) {
      data: updateProgramStrategies(programId: $programId, interval: $interval) {
        ...StrategyRefFragment
        appliedStrategies {
          ...AppliedStrategyFragment
        }
        departments {
          ...StrategyDepartmentFragment
        }
      }
    }
    ${STRATEGY_REF_PARTS}
  `,
};
