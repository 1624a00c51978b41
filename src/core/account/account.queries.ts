/*
 * Holds the GraphQL documents for authentication and accounts. Loading, creating and saving share
 * one fragment, so all three answer with the same account fields.
 */
import { gql } from '@core/graphql/gql';

/**
 * Saving copies the identifiers and update dates of both the account and its settings from here,
 * so they have to stay selected.
 */
const ACCOUNT_FRAGMENT = gql`
  fragment AccountFragment on AccountVO {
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
    settings {
      id
      locale
      latLongFormat
      content
      nonce
      updateDate
      __typename
    }
    department {
      id
      label
      name
      __typename
    }
    __typename
  }
`;

export const AUTH_QUERY = gql`
  query Auth($token: String) {
    authenticate(token: $token)
  }
`;

export const AUTH_CHALLENGE_QUERY = gql`
  query AuthChallenge {
    authChallenge {
      challenge
      pubkey
      signature
    }
  }
`;

/**
 * The fragment's definition has to be part of each document that spreads it. It follows the
 * operation, because the spec's server reads the operation's name from the first definition.
 */
export const ACCOUNT_QUERY = gql`
  query Account {
    account {
      ...AccountFragment
    }
  }
  ${ACCOUNT_FRAGMENT}
`;

/**
 * Both variables may be left out; AccountRequests sends the address.
 */
export const IS_EMAIL_EXISTS_QUERY = gql`
  query IsEmailExists($email: String, $hash: String) {
    isEmailExists(email: $email, hash: $hash)
  }
`;

export const SAVE_ACCOUNT_MUTATION = gql`
  mutation SaveAccount($account: AccountVOInput) {
    saveAccount(account: $account) {
      ...AccountFragment
    }
  }
  ${ACCOUNT_FRAGMENT}
`;

export const CREATE_ACCOUNT_MUTATION = gql`
  mutation CreateAccount($account: AccountVOInput) {
    createAccount(account: $account) {
      ...AccountFragment
    }
  }
  ${ACCOUNT_FRAGMENT}
`;

export const SEND_CONFIRMATION_EMAIL_MUTATION = gql`
  mutation sendAccountConfirmationEmail($email: String, $locale: String) {
    sendAccountConfirmationEmail(email: $email, locale: $locale)
  }
`;

export const CONFIRM_EMAIL_MUTATION = gql`
  mutation confirmAccountEmail($email: String, $code: String) {
    confirmAccountEmail(email: $email, code: $code)
  }
`;

/**
 * Carries no account data, so a listener has to load the account to see what changed.
 */
export const UPDATE_ACCOUNT_SUBSCRIPTION = gql`
  subscription updateAccount($interval: Int) {
    updateAccount(interval: $interval) {
      id
      updateDate
    }
  }
`;
