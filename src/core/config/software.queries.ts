/*
 * Loads and saves a program's options through GraphQL; both operations return one fragment, so a
 * save brings back the same fields as a load.
 */
import { gql } from '@core/graphql/gql';

const SOFTWARE_FRAGMENT = gql`
  fragment SoftwareFragment on SoftwareVO {
    id
    label
    name
    properties
    updateDate
    creationDate
    statusId
    __typename
  }
`;

/**
 * Both variables can be left out: a caller gives the one it searches by.
 */
export const SOFTWARE_QUERY = gql`
  query Software($id: Int, $label: String) {
    software(id: $id, label: $label) {
      ...SoftwareFragment
    }
  }
  ${SOFTWARE_FRAGMENT}
`;

export const SAVE_SOFTWARE_MUTATION = gql`
  mutation SaveConfiguration($software: SoftwareVOInput) {
    saveSoftware(software: $software) {
      ...SoftwareFragment
    }
  }
  ${SOFTWARE_FRAGMENT}
`;
