/*
 * Holds the GraphQL documents that list, save and delete persons. The lists and the save select
 * one fragment, so a saved person comes back with the same fields as a listed one.
 */
import { gql } from '@core/graphql/gql';
import { PAGE_ARGUMENTS, PAGE_PARAMETERS } from '@core/graphql/page-parameters';

export const PersonFragments = {
  person: gql`
    fragment PersonFragment on PersonVO {
      id
      firstName
      lastName
      email
      pubkey
      avatar
      statusId
      updateDate
      creationDate
      profiles
      department {
        id
        label
        name
        logo
        __typename
      }
      __typename
    }
  `,
};

/**
 * The two lists differ only in the count, which takes the filter but no page: it tells how many
 * persons match in all. The alias "data" is the name under which the service reads the rows.
 */
export const PersonQueries = {
  loadAll: gql`
    query Persons(${PAGE_PARAMETERS}, $filter: PersonFilterVOInput) {
      data: persons(filter: $filter, ${PAGE_ARGUMENTS}) {
        ...PersonFragment
      }
    }
    ${PersonFragments.person}
  `,
  loadAllWithTotal: gql`
    query PersonsWithTotal(${PAGE_PARAMETERS}, $filter: PersonFilterVOInput) {
      data: persons(filter: $filter, ${PAGE_ARGUMENTS}) {
        ...PersonFragment
      }
      total: personsCount(filter: $filter)
    }
    ${PersonFragments.person}
  `,
};

export const PersonMutations = {
  saveAll: gql`
    mutation savePersons($persons: [PersonVOInput]) {
      savePersons(persons: $persons) {
        ...PersonFragment
      }
    }
    ${PersonFragments.person}
  `,
  deleteAll: gql`
    mutation deletePersons($ids: [Int]) {
      deletePersons(ids: $ids)
    }
  `,
};
