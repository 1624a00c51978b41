/*
 * Holds the GraphQL documents that read light reference records, taxon names and the date of the
 * last change. The paged ones share their arguments through PAGE_PARAMETERS and PAGE_ARGUMENTS,
 * and the fragment that a query spreads is appended at its end, since a document must define what
 * it spreads. Lists come back under the aliases data, total and all, the names by which the
 * service picks them up.
 */
import { gql } from '@core/graphql/gql';
import { PAGE_ARGUMENTS, PAGE_PARAMETERS } from '@core/graphql/page-parameters';
import { ReferentialFragments } from '@referential/model/referential-fragments';

/**
 * The variants with a total cost a second lookup. For taxon names it stops at 1000 rows, so 1500
 * matches would count as 1000.
 */
export const ReferentialRefQueries = {
  loadAll: gql`
    query ReferentialRefs(
      $entityName: String
      ${PAGE_PARAMETERS}
      $filter: ReferentialFilterVOInput
    ) {
      data: referentials(entityName: $entityName, ${PAGE_ARGUMENTS}, filter: $filter) {
        ...ReferentialFragment
      }
    }
    ${ReferentialFragments.referential}
  `,
  loadAllWithTotal: gql`
    query ReferentialRefsWithTotal(
      $entityName: String
      ${PAGE_PARAMETERS}
      $filter: ReferentialFilterVOInput
    ) {
      data: referentials(entityName: $entityName, ${PAGE_ARGUMENTS}, filter: $filter) {
        ...ReferentialFragment
      }
      total: referentialsCount(entityName: $entityName, filter: $filter)
    }
    ${ReferentialFragments.referential}
  `,
  loadTaxonNames: gql`
    query TaxonNames(${PAGE_PARAMETERS}, $filter: TaxonNameFilterVOInput) {
      data: taxonNames(${PAGE_ARGUMENTS}, filter: $filter) {
        ...FullTaxonNameFragment
      }
    }
    ${ReferentialFragments.fullTaxonName}
  `,
  /** The server has no count of these: their numbers tell it. */
  loadTaxonNamesWithTotal: gql`
    query TaxonNamesWithTotal(${PAGE_PARAMETERS}, $filter: TaxonNameFilterVOInput) {
      data: taxonNames(${PAGE_ARGUMENTS}, filter: $filter) {
        ...FullTaxonNameFragment
      }
      all: taxonNames(offset: 0, size: 1000, filter: $filter) {
        id
        entityName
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
