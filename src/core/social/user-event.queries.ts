/*
 * Holds the GraphQL documents for listing, saving and deleting user events, built on a full and a
 * light fragment.
 */
import { gql } from '@core/graphql/gql';

const USER_EVENT_FRAGMENT = gql`
  fragment UserEventFragment on UserEventVO {
    id
    issuer
    updateDate
    creationDate
    eventType
    recipient
    content
    hash
    signature
    readSignature
    __typename
  }
`;

/**
 * Leaves out `content`, `hash` and `signature`, so a list stays small; code that needs them must
 * use the query with content.
 */
const LIGHT_USER_EVENT_FRAGMENT = gql`
  fragment LightUserEventFragment on UserEventVO {
    id
    issuer
    recipient
    updateDate
    creationDate
    eventType
    readSignature
    __typename
  }
`;

export const USER_EVENTS_QUERY = gql`
  query UserEvents($filter: UserEventFilterVOInput, $page: PageInput) {
    userEvents(filter: $filter, page: $page) {
      ...LightUserEventFragment
    }
  }
  ${LIGHT_USER_EVENT_FRAGMENT}
`;

export const USER_EVENTS_WITH_CONTENT_QUERY = gql`
  query UserEventsWithContent($filter: UserEventFilterVOInput, $page: PageInput) {
    userEvents(filter: $filter, page: $page) {
      ...UserEventFragment
    }
  }
  ${USER_EVENT_FRAGMENT}
`;

/**
 * Answers with the full fragment, so the caller gets the event as the server returns it.
 */
export const SAVE_USER_EVENT_MUTATION = gql`
  mutation SaveUserEvent($userEvent: UserEventVOInput) {
    saveUserEvent(userEvent: $userEvent) {
      ...UserEventFragment
    }
  }
  ${USER_EVENT_FRAGMENT}
`;

/**
 * Takes many ids in one request, as integers.
 */
export const DELETE_USER_EVENTS_MUTATION = gql`
  mutation DeleteUserEvents($ids: [Int]) {
    deleteUserEvents(ids: $ids)
  }
`;
