import { GraphQLError } from 'graphql';

/** Codes that the application understands. */
export const Codes = {
  BAD_REQUEST: 400,
  UNAUTHORIZED: 401,
  FORBIDDEN: 403,
  NOT_FOUND: 404,
  DATA_LOCKED: 520,
  BAD_UPDATE_DATE: 521,
  DENY_DELETION: 522,
  INVALID_EMAIL_CONFIRMATION: 550,
  ACCOUNT_ALREADY_EXISTS: 552,
};

/** A failure whose code reaches the application: its message is JSON text that begins with the code. */
export function codedError(code: number, message: string): GraphQLError {
  return new GraphQLError(JSON.stringify({ code, message }));
}
