/*
 * Holds the GraphQL documents that load and save a single parameter. Both select the same
 * fragment, so the answer to a save has the same shape as a loaded parameter and can be read
 * alike.
 */
import { gql } from '@core/graphql/gql';
import { ReferentialFragments } from '@referential/model/referential-fragments';

export const ParameterQueries = {
  load: gql`
    query Parameter($label: String, $id: Int) {
      parameter(label: $label, id: $id) {
        ...ParameterFragment
      }
    }
    ${ReferentialFragments.fullReferential}
    ${ReferentialFragments.parameter}
  `,
};

export const ParameterMutations = {
  save: gql`
    mutation SaveParameter($parameter: ParameterVOInput) {
      saveParameter(parameter: $parameter) {
        ...ParameterFragment
      }
    }
    ${ReferentialFragments.fullReferential}
    ${ReferentialFragments.parameter}
  `,
};
