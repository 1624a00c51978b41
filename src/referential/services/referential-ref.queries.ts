import { gql } from '@core/graphql/gql';
import { ReferentialFragments } from '@referential/model/referential-fragments';

export const ReferentialRefQueries = {
  loadAll: gql`
    query ReferentialRefs(
      $entityName: String
      $offset: Int
      $size: Int
      $sortBy: String
      $sortDirection: String
      $filter: ReferentialFilterVOInput
    ) {
      data: referentials(
        entityName: $entityName
        offset: $offset
        size: $size
        sortBy: $sortBy
        sortDirection: $sortDirection
        filter: $filter
      ) {
        ...ReferentialFragment
      }
    }
    ${ReferentialFragments.referential}
  `,
  loadAllWithTotal: gql`
    query ReferentialRefsWithTotal(
      $entityName: String
      $offset: Int
      $size: Int
      $sortBy: String
      $sortDirection: String
      $filter: ReferentialFilterVOInput
    ) {
      data: referentials(
        entityName: $entityName
        offset: $offset
        size: $size
        sortBy: $sortBy
        sortDirection: $sortDirection
        filter: $filter
      ) {
        ...ReferentialFragment
      }
      total: referentialsCount(entityName: $entityName, filter: $filter)
    }
    ${ReferentialFragments.referential}
  `,
  loadTaxonNames: gql`
    query TaxonNames(
      $offset: Int
      $size: Int
      $sortBy: String
      $sortDirection: String
      $filter: TaxonNameFilterVOInput
    ) {
      data: taxonNames(
        offset: $offset
        size: $size
        sortBy: $sortBy
        sortDirection: $sortDirection
        filter: $filter
      ) {
        ...FullTaxonNameFragment
      }
    }
    ${ReferentialFragments.fullTaxonName}
  `,
  lastUpdateDate: gql`
    query LastUpdateDate {
      lastUpdateDate
    }
  `,
};
