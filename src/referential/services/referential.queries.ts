/*
 * Holds the GraphQL documents for full reference records: paged reads, a count, the types and
 * levels of tables, saving and deleting. One document serves many tables, since the entityName
 * variable picks the table. An import asks its first page with loadAllWithTotal and the following
 * ones with loadAll, so the count is made once.
 */
import { gql } from '@core/graphql/gql';
import { PAGE_ARGUMENTS, PAGE_PARAMETERS } from '@core/graphql/page-parameters';
import { ReferentialFragments } from '@referential/model/referential-fragments';

/**
 * The operation names are sent along, and the spec of the import matches on them, so renaming one
 * breaks it.
 */
export const ReferentialQueries = {
  loadAll: gql`
    query Referentials($entityName: String, ${PAGE_PARAMETERS}, $filter: ReferentialFilterVOInput) {
      data: referentials(entityName: $entityName, ${PAGE_ARGUMENTS}, filter: $filter) {
        ...FullReferentialFragment
      }
    }
    ${ReferentialFragments.fullReferential}
  `,
  loadAllWithTotal: gql`
    query ReferentialsWithTotal(
      $entityName: String
      ${PAGE_PARAMETERS}
      $filter: ReferentialFilterVOInput
    ) {
      data: referentials(entityName: $entityName, ${PAGE_ARGUMENTS}, filter: $filter) {
        ...FullReferentialFragment
      }
      total: referentialsCount(entityName: $entityName, filter: $filter)
    }
    ${ReferentialFragments.fullReferential}
  `,
  count: gql`
    query ReferentialsCount($entityName: String, $filter: ReferentialFilterVOInput) {
      total: referentialsCount(entityName: $entityName, filter: $filter)
    }
  `,
  loadTypes: gql`
    query ReferentialTypes {
      data: referentialTypes {
        id
        level
        __typename
      }
    }
  `,
  loadLevels: gql`
    query ReferentialLevels($entityName: String) {
      data: referentialLevels(entityName: $entityName) {
        ...ReferentialFragment
      }
    }
    ${ReferentialFragments.referential}
  `,
};

/**
 * Saving has no entityName argument, so just the records can tell their table; deleting sends bare
 * identifiers and needs the name beside them.
 */
export const ReferentialMutations = {
  saveAll: gql`
    mutation SaveReferentials($referentials: [ReferentialVOInput]) {
      saveReferentials(referentials: $referentials) {
        ...FullReferentialFragment
      }
    }
    ${ReferentialFragments.fullReferential}
  `,
  deleteAll: gql`
    mutation deleteReferentials($entityName: String, $ids: [Int]) {
      deleteReferentials(entityName: $entityName, ids: $ids)
    }
  `,
};
