import { gql } from '@core/graphql/gql';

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

export const PersonQueries = {
  loadAll: gql`
    query Persons(
      $offset: Int
      $size: Int
      $sortBy: String
      $sortDirection: String
      $filter: PersonFilterVOInput
    ) {
      data: persons(
        filter: $filter
        offset: $offset
        size: $size
        sortBy: $sortBy
        sortDirection: $sortDirection
      ) {
        ...PersonFragment
      }
    }
    ${PersonFragments.person}
  `,
  loadAllWithTotal: gql`
    query PersonsWithTotal(
      $offset: Int
      $size: Int
      $sortBy: String
      $sortDirection: String
      $filter: PersonFilterVOInput
    ) {
      data: persons(
        filter: $filter
        offset: $offset
        size: $size
        sortBy: $sortBy
        sortDirection: $sortDirection
      ) {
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
