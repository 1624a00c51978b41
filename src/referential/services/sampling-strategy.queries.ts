/*
 * Holds the GraphQL documents for sampling strategies: pages of strategies with their count, and
 * pages of extraction rows that carry their efforts. The aliases `data` and `total` give the
 * answers the shape of a list result.
 */
import { gql } from '@core/graphql/gql';
import { PAGE_ARGUMENTS, PAGE_PARAMETERS } from '@core/graphql/page-parameters';
import { LIGHT_STRATEGY_PARTS, StrategyFragments } from '@referential/model/strategy-fragments';

/**
 * Both list queries append this, since a document must define the fragments that it spreads.
 */
const SAMPLING_STRATEGY = gql`
  ${StrategyFragments.samplingStrategyRef}
  ${LIGHT_STRATEGY_PARTS}
`;

/**
 * In `loadEffort` the extraction has no selection of fields, so its rows arrive whole. Sheet,
 * column and operator are variables, which leaves the choice of the rows to the caller.
 */
export const SamplingStrategyQueries = {
  loadAll: gql`
    query DenormalizedStrategies($filter: StrategyFilterVOInput!, ${PAGE_PARAMETERS}) {
      data: strategies(filter: $filter, ${PAGE_ARGUMENTS}) {
        ...SamplingStrategyRefFragment
      }
      total: strategiesCount(filter: $filter)
    }
    ${SAMPLING_STRATEGY}
  `,
  loadAllWithTotal: gql`
    query DenormalizedStrategiesWithTotal($filter: StrategyFilterVOInput!, ${PAGE_PARAMETERS}) {
      data: strategies(filter: $filter, ${PAGE_ARGUMENTS}) {
        ...SamplingStrategyRefFragment
      }
      total: strategiesCount(filter: $filter)
    }
    ${SAMPLING_STRATEGY}
  `,
  loadEffort: gql`
    query StrategyEffort(
      $extractionType: String!
      ${PAGE_PARAMETERS}
      $viewSheetName: String!
      $filterSheetName: String!
      $columnName: String!
      $operator: String!
      $values: [String!]!
    ) {
      data: extraction(
        type: { label: $extractionType }
        offset: $offset
        size: $size
        sortBy: $sortBy
        sortDirection: $sortDirection
        filter: {
          sheetName: $viewSheetName
          criteria: [
            { sheetName: $filterSheetName, name: $columnName, operator: $operator, values: $values }
          ]
        }
      )
    }
  `,
};
