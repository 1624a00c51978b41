/*
 * Holds the GraphQL documents that read strategies for reference and follow those of one program.
 * The operations select the same fragment with the places, so a strategy has one shape whether it
 * is loaded, listed or pushed by the server. Answers come under the aliases data and total.
 */
import { gql } from '@core/graphql/gql';
import { PAGE_ARGUMENTS, PAGE_PARAMETERS } from '@core/graphql/page-parameters';
import {
  STRATEGY_PARTS_WITH_PLACES,
  STRATEGY_PLACES,
  StrategyFragments,
} from '@referential/model/strategy-fragments';

/**
 * A document must define the fragments it spreads, and those that these spread in turn, so the
 * operations append this block after their own text.
 */
const STRATEGY_REF_PARTS = gql`
  ${StrategyFragments.strategyRef}
  ${StrategyFragments.denormalizedPmfmStrategy}
  ${STRATEGY_PARTS_WITH_PLACES}
`;

export const StrategyRefQueries = {
  load: gql`
    query StrategyRef($id: Int!) {
      data: strategy(id: $id) {
        ...StrategyRefFragment
        ${STRATEGY_PLACES}
      }
    }
    ${STRATEGY_REF_PARTS}
  `,
  loadAll: gql`
    query StrategyRefs($filter: StrategyFilterVOInput!, ${PAGE_PARAMETERS}) {
      data: strategies(filter: $filter, ${PAGE_ARGUMENTS}) {
        ...StrategyRefFragment
        ${STRATEGY_PLACES}
      }
    }
    ${STRATEGY_REF_PARTS}
  `,
  loadAllWithTotal: gql`
    query StrategyRefWithTotal($filter: StrategyFilterVOInput!, ${PAGE_PARAMETERS}) {
      data: strategies(filter: $filter, ${PAGE_ARGUMENTS}) {
        ...StrategyRefFragment
        ${STRATEGY_PLACES}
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
        ${STRATEGY_PLACES}
      }
    }
    ${STRATEGY_REF_PARTS}
  `,
};
