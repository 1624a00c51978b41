import { InjectionToken } from '@angular/core';
import { FieldPolicy, TypePolicies } from '@apollo/client';

/** How the GraphQL client's cache tells the records of each server type apart. */
export const GRAPHQL_TYPE_POLICIES = new InjectionToken<TypePolicies>('graphqlTypePolicies');

/**
 * For a field that a version adds to a query. Without network, what earlier versions have read is then still there: the
 * field is absent, and a save leaves it out. A server that empties what it isn't sent must make an exception for it.
 */
export const ADDED_FIELD: FieldPolicy = { read: (value) => value };

const BY_ENTITY_NAME = { keyFields: ['entityName', 'id'] };

export const REFERENTIAL_GRAPHQL_TYPE_POLICIES: TypePolicies = {
  MetierVO: BY_ENTITY_NAME,
  PmfmVO: BY_ENTITY_NAME,
  TaxonGroupVO: BY_ENTITY_NAME,
  TaxonNameVO: BY_ENTITY_NAME,
  LocationVO: BY_ENTITY_NAME,
  ReferentialVO: BY_ENTITY_NAME,
  TaxonGroupStrategyVO: {
    keyFields: ['__typename', 'strategyId', 'taxonGroup', ['entityName', 'id']],
  },
  TaxonNameStrategyVO: {
    keyFields: ['__typename', 'strategyId', 'taxonName', ['entityName', 'id']],
  },
  // One PMFM can stand several times in a strategy, at one level but for other gears: the copies have no key of their own.
  DenormalizedPmfmStrategyVO: { keyFields: false },
};

/** Types that are computed when they are asked for can share one identifier. */
const BY_LABEL = { keyFields: ['category', 'label'] };

export const EXTRACTION_GRAPHQL_TYPE_POLICIES: TypePolicies = {
  ExtractionTypeVO: BY_LABEL,
  AggregationTypeVO: BY_LABEL,
};
