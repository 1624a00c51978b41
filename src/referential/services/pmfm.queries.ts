/*
 * Holds the GraphQL documents that read and save PMFMs at different depths: light rows, light rows
 * with their five parts, and the full fragment. The rows come back as "data" and a count as
 * "total", so the service can exchange one list document for another without changing how it reads
 * the answer.
 */
import { gql } from '@core/graphql/gql';
import { PAGE_ARGUMENTS, PAGE_PARAMETERS } from '@core/graphql/page-parameters';
import { ReferentialFragments } from '@referential/model/referential-fragments';

/**
 * A GraphQL document must define each fragment that it uses. This set goes with PmfmFragment and
 * is shared by the three documents that select it.
 */
const PMFM_PARTS = gql`
  ${ReferentialFragments.pmfm}
  ${ReferentialFragments.parameter}
  ${ReferentialFragments.referential}
  ${ReferentialFragments.fullReferential}
`;

/**
 * The list documents take the same variables, so one set fits whichever is chosen. With details
 * the total is always counted; with parts it never is.
 */
export const PmfmQueries = {
  load: gql`
    query Pmfm($label: String, $id: Int) {
      data: pmfm(label: $label, id: $id) {
        ...PmfmFragment
      }
    }
    ${PMFM_PARTS}
  `,
  loadAll: gql`
    query Pmfms(${PAGE_PARAMETERS}, $filter: ReferentialFilterVOInput) {
      data: pmfms(filter: $filter, ${PAGE_ARGUMENTS}) {
        ...LightPmfmFragment
      }
    }
    ${ReferentialFragments.lightPmfm}
  `,
  loadAllWithTotal: gql`
    query PmfmsWithTotal(${PAGE_PARAMETERS}, $filter: ReferentialFilterVOInput) {
      data: pmfms(filter: $filter, ${PAGE_ARGUMENTS}) {
        ...LightPmfmFragment
      }
      total: referentialsCount(entityName: "Pmfm", filter: $filter)
    }
    ${ReferentialFragments.lightPmfm}
  `,
  loadAllWithDetails: gql`
    query PmfmsWithDetails(${PAGE_PARAMETERS}, $filter: ReferentialFilterVOInput) {
      data: pmfms(filter: $filter, ${PAGE_ARGUMENTS}) {
        ...PmfmFragment
      }
      total: referentialsCount(entityName: "Pmfm", filter: $filter)
    }
    ${PMFM_PARTS}
  `,
  loadAllWithParts: gql`
    query PmfmsWithParts(${PAGE_PARAMETERS}, $filter: ReferentialFilterVOInput) {
      data: pmfms(filter: $filter, ${PAGE_ARGUMENTS}) {
        ...LightPmfmFragment
        parameter {
          id
          label
          name
          entityName
          __typename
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
        unit {
          ...ReferentialFragment
        }
      }
    }
    ${ReferentialFragments.lightPmfm}
    ${ReferentialFragments.referential}
  `,
};

export const PmfmMutations = {
  save: gql`
    mutation SavePmfm($data: PmfmVOInput!) {
      data: savePmfm(pmfm: $data) {
        ...PmfmFragment
      }
    }
    ${PMFM_PARTS}
  `,
};
