import { gql } from '@core/graphql/gql';
import { PAGE_ARGUMENTS, PAGE_PARAMETERS } from '@core/graphql/page-parameters';
import { ReferentialFragments } from '@referential/model/referential-fragments';
import { StrategyFragments } from '@referential/model/strategy-fragments';

const SAMPLING_STRATEGY_PARTS = gql`
  ${StrategyFragments.samplingStrategyRef}
  ${StrategyFragments.appliedStrategy}
  ${StrategyFragments.appliedPeriod}
  ${StrategyFragments.lightPmfmStrategy}
  ${StrategyFragments.strategyDepartment}
  ${StrategyFragments.taxonGroupStrategy}
  ${StrategyFragments.taxonNameStrategy}
  ${ReferentialFragments.lightPmfm}
  ${ReferentialFragments.referential}
  ${ReferentialFragments.taxonName}
`;

export const SamplingStrategyQueries = {
  loadAll: gql`
    query DenormalizedStrategies($filter: StrategyFilterVOInput!, ${PAGE_PARAMETERS}) {
      data: strategies(filter: $filter, ${PAGE_ARGUMENTS}) {
        ...SamplingStrategyRefFragment
      }
      total: strategiesCount(filter: $filter)
    }
    ${SAMPLING_STRATEGY_PARTS}
  `,
  loadAllWithTotal: gql`
    query DenormalizedStrategiesWithTotal($filter: StrategyFilterVOInput!, ${PAGE_PARAMETERS}) {
      data: strategies(filter: $filter, ${PAGE_ARGUMENTS}) {
        ...SamplingStrategyRefFragment
      }
      total: strategiesCount(filter: $filter)
    }
    ${SAMPLING_STRATEGY_PARTS}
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
