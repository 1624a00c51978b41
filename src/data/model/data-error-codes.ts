import { AppError } from '@core/functions';

/** Failures of the services of collected data. */
export const DataErrorCodes = {
  LOAD_ENTITY_ERROR: 200,
  LOAD_ENTITIES_ERROR: 201,
  SAVE_ENTITY_ERROR: 202,
  SAVE_ENTITIES_ERROR: 203,
  SUBSCRIBE_ENTITY_ERROR: 204,
  CONTROL_ENTITY_ERROR: 205,
  TERMINATE_ENTITY_ERROR: 206,
  VALIDATE_ENTITY_ERROR: 207,
  UNVALIDATE_ENTITY_ERROR: 208,
  QUALIFY_ENTITY_ERROR: 209,
  SYNCHRONIZE_ENTITY_ERROR: 210,
  /** The message says what its user can do. */
  UP_TO_USER: 211,
} as const;

/** The failure as services give it to the network and to their callers. */
export function dataError(name: keyof typeof DataErrorCodes): AppError {
  return { code: DataErrorCodes[name], message: `ERROR.${name}` };
}

/** Nobody knows whether the server has the record. The outbox looks for it, and sends it again when it is not there. */
export const FOLLOWS_BY_ITSELF: AppError = { code: 0, message: 'NETWORK.INFO.FOLLOWS_BY_ITSELF' };

/** A full device can't note that a record leaves: it would send it twice. */
export const FOLLOWS_WITH_SPACE: AppError = { code: 0, message: 'NETWORK.INFO.FOLLOWS_WITH_SPACE' };

export function isFollowing(error: unknown): error is AppError {
  return error === FOLLOWS_BY_ITSELF || error === FOLLOWS_WITH_SPACE;
}

/** Its user has sent the record as complete. */
export const CHANGED_SINCE_SENT: AppError = {
  code: 0,
  message: 'QUALITY.ERROR.CHANGED_SINCE_SENT',
};

/** A record of the device leaves in the name of who is logged in: refused there, or found as arrived, it would be theirs. */
export const OF_OTHERS: AppError = {
  code: DataErrorCodes.UP_TO_USER,
  message: 'QUALITY.ERROR.OF_OTHERS',
};

/** What a page still shows has been sent or deleted since. */
export const NO_LONGER_ON_DEVICE: AppError = { code: 0, message: 'ERROR.NO_LONGER_ON_DEVICE' };
