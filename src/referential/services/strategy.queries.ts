/*
 * Holds the GraphQL documents with which strategies are edited, listed, counted and followed.
 * Loading one strategy and saving it return the same whole fragment, so an editor can go on with
 * the answer to a save as with a loaded record. Lists use a light fragment instead, and must not
 * be taken for complete strategies. Counting uses the same filter type as the lists.
 */
import { gql } from '@core/graphql/gql';
import { PAGE_ARGUMENTS, PAGE_PARAMETERS } from '@core/graphql/page-parameters';
import { ReferentialFragments } from '@referential/model/referential-fragments';
import {
  LIGHT_STRATEGY_PARTS,
  STRATEGY_PARTS_WITH_PLACES,
  StrategyFragments,
} from '@referential/model/strategy-fragments';

/**
 * Has to define the fragments that the whole strategy spreads, directly or through its parts. A
 * fragment missing here would make both the load and the save document invalid.
 */
const WHOLE_STRATEGY = gql`
  ${StrategyFragments.strategy}
  ${STRATEGY_PARTS_WITH_PLACES}
  ${StrategyFragments.pmfmStrategy}
  ${ReferentialFragments.pmfm}
  ${ReferentialFragments.parameter}
  ${ReferentialFragments.fullReferential}
`;

/**
 * Shared by the lists with and without a total, so that their rows hold the same fields.
 */
const LIGHT_STRATEGY = gql`
  ${StrategyFragments.lightStrategy}
  ${LIGHT_STRATEGY_PARTS}
`;

export const StrategyQueries = {
  load: gql`
    query Strategy($id: Int!) {
      data: strategy(id: $id) {
        ...StrategyFragment
      }
    }
    ${WHOLE_STRATEGY}
  `,
  loadAll: gql`
    query Strategies($filter: StrategyFilterVOInput!, ${PAGE_PARAMETERS}) {
      data: strategies(filter: $filter, ${PAGE_ARGUMENTS}) {
        ...LightStrategyFragment
      }
    }
    ${LIGHT_STRATEGY}
  `,
  loadAllWithTotal: gql`
    query StrategiesWithTotal($filter: StrategyFilterVOInput!, ${PAGE_PARAMETERS}) {
      data: strategies(filter: $filter, ${PAGE_ARGUMENTS}) {
        ...LightStrategyFragment
      }
      total: strategiesCount(filter: $filter)
    }
    ${LIGHT_STRATEGY}
  `,
  count: gql`
    query StrategyCount($filter: StrategyFilterVOInput!) {
      total: strategiesCount(filter: $filter)
    }
  `,
  nextLabel: gql`
    query StrategyNextLabelQuery($programId: Int!, $labelPrefix: String, $nbDigit: Int) {
      strategyNextLabel(programId: $programId, labelPrefix: $labelPrefix, nbDigit: $nbDigit)
    }
  `,
  analyticReferences: gql`
    query AnalyticReferencesQuery(${PAGE_PARAMETERS}, $filter: ReferentialFilterVOInput) {
      data: analyticReferences(${PAGE_ARGUMENTS}, filter: $filter) {
        ...ReferentialFragment
      }
    }
    ${ReferentialFragments.referential}
  `,
};

/**
 * Saving takes the whole input and answers with the stored strategy, from which the identifiers of
 * new parts are read. Deleting selects no fields of the strategy.
 */
export const StrategyMutations = {
  save: gql`
    mutation SaveStrategy($data: StrategyVOInput!) {
      data: saveStrategy(strategy: $data) {
        ...StrategyFragment
      }
    }
    ${WHOLE_STRATEGY}
  `,
  delete: gql`
    mutation DeleteAllStrategies($id: Int!) {
      deleteStrategy(id: $id)
    }
  `,
};

export const StrategySubscriptions = {
  /** Tells when a strategy has changed, not what it holds. */
  listenChanges: gql`
    subscription UpdateReferential($entityName: String!, $id: Int!, $interval: Int) {
      data: updateReferential(entityName: $entityName, id: $id, interval: $interval) {
        ...ReferentialFragment
        updateDate
      }
    }
    ${ReferentialFragments.referential}
  `,
};
