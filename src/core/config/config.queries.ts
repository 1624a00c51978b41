/*
 * GraphQL documents for reading and saving the installation's configuration and for looking after
 * the server's caches. Reading and saving share one fragment, so what a save answers has the same
 * fields as what a load gives.
 */
import { gql } from '@core/graphql/gql';

const CONFIG_FRAGMENT = gql`
  fragment ConfigFragment on ConfigurationVO {
    id
    label
    name
    properties
    smallLogo
    largeLogo
    backgroundImages
    partners {
      id
      label
      name
      logo
      siteUrl
      __typename
    }
    updateDate
    creationDate
    statusId
    __typename
  }
`;

/**
 * The alias data names the member that loadDefault() takes out of the answer.
 */
export const CONFIGURATION_QUERY = gql`
  query Configuration {
    data: configuration {
      ...ConfigFragment
    }
  }
  ${CONFIG_FRAGMENT}
`;

export const SAVE_CONFIGURATION_MUTATION = gql`
  mutation SaveConfiguration($config: ConfigurationVOInput) {
    saveConfiguration(config: $config) {
      ...ConfigFragment
    }
  }
  ${CONFIG_FRAGMENT}
`;

export const CLEAR_CACHE_QUERY = gql`
  query ClearCache($name: String) {
    clearCache(name: $name)
  }
`;

export const CACHE_STATISTICS_QUERY = gql`
  query CacheStatistics {
    cacheStatistics
  }
`;
