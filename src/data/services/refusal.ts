import { AppError, ErrorCodes, ServerErrorCodes } from '@core/functions';
import { createAppErrorByCode } from '@core/graphql/error-mapping';
import { DataErrorCodes } from '@data/model/data-error-codes';

/** Changed or validated: by others, since the device has read the record. */
export type Refusal = 'changed' | 'validated' | 'other';

export const UNANSWERED = createAppErrorByCode(ErrorCodes.UNKNOWN_NETWORK_ERROR)!;
export const CHANGED = createAppErrorByCode(ServerErrorCodes.BAD_UPDATE_DATE)!;

export function refusalOf({ code, serverCode = code }: AppError): Refusal {
  if (serverCode === ServerErrorCodes.BAD_UPDATE_DATE) return 'changed';
  return serverCode === ServerErrorCodes.DATA_LOCKED ? 'validated' : 'other';
}

/** Nobody knows whether the server has the record. */
export function isUnanswered(error: unknown): boolean {
  return (error as Partial<AppError> | null)?.code === UNANSWERED.code;
}

export function isLoggedOut(error: unknown): boolean {
  return (error as Partial<AppError> | null)?.code === ServerErrorCodes.UNAUTHORIZED;
}

/** The server may have saved the record all the same. */
export function hasFailed({ code, serverCode = code }: AppError): boolean {
  return serverCode === ServerErrorCodes.INTERNAL_SERVER_ERROR;
}

/** Administrators can't help where a user only has to do something else first, nor can they be sent what is too large. */
export function isBeyondHelp(error: unknown): boolean {
  const { code, serverCode = code } = (error ?? {}) as Partial<AppError>;
  return serverCode === DataErrorCodes.UP_TO_USER || serverCode === ServerErrorCodes.TOO_LARGE;
}

/** The server no longer has the record. */
export function isGone({ code, serverCode = code }: AppError): boolean {
  return serverCode === ServerErrorCodes.NOT_FOUND;
}
