import { HttpErrorResponse } from '@angular/common/http';
import { CombinedGraphQLErrors } from '@apollo/client/errors';
import { AppError, ErrorCodes, ServerErrorCodes } from '@core/functions';

const MESSAGES: Record<number, string> = {
  [ServerErrorCodes.UNAUTHORIZED]: 'ERROR.UNAUTHORIZED',
  [ServerErrorCodes.FORBIDDEN]: 'ERROR.FORBIDDEN',
  [ErrorCodes.UNKNOWN_NETWORK_ERROR]: 'ERROR.UNKNOWN_NETWORK_ERROR',
  [ServerErrorCodes.BAD_UPDATE_DATE]: 'ERROR.BAD_UPDATE_DATE',
  [ServerErrorCodes.DATA_LOCKED]: 'ERROR.DATA_LOCKED',
  [ServerErrorCodes.BAD_APP_VERSION]: 'ERROR.BAD_APP_VERSION',
  [ServerErrorCodes.TOO_LARGE]: 'ERROR.TOO_LARGE',
};

export function getI18nErrorMessageByCode(code: number): string | undefined {
  return MESSAGES[code];
}

export function createAppErrorByCode(code: number): AppError | undefined {
  const message = getI18nErrorMessageByCode(code);
  return message ? { code, message } : undefined;
}

/** Reads an error with a code, which the server may write as JSON text. Gives its message when the code has no own. */
export function toAppError(value: unknown): AppError | string | undefined {
  const record = readRecord(value);
  const code = codeOf(record);
  if (!code) return undefined;
  return createAppErrorByCode(code) ?? (record.message || (record as AppError));
}

/** The request did not get an answer of the server itself, and may get one later. */
export function isNetworkFailure(failure: unknown): failure is HttpErrorResponse {
  return failure instanceof HttpErrorResponse && !isRefusedRequest(failure);
}

/** The server has answered the request with an HTTP error that says why, or what stands before it lets none so large through. */
export function isRefusedRequest(failure: unknown): boolean {
  return (
    failure instanceof HttpErrorResponse && !!(isTooLarge(failure) || toAppError(failure.error))
  );
}

/**
 * What the caller of a failed operation gets: the error that the server names, else the caller's own with the failure
 * as details, else the failure.
 */
export function mapFailure(failure: unknown, defaultError?: AppError): unknown {
  const error = findError(failure);
  logFailure(error);
  if (!defaultError || hasCode(error)) return error;
  const { stack } = (failure ?? {}) as Error;
  const serverCode = codeOf(readRecord(answerOf(failure)));
  return { ...defaultError, details: error, stack, ...(serverCode ? { serverCode } : {}) };
}

function findError(failure: unknown): unknown {
  if (isTooLarge(failure)) return createAppErrorByCode(ServerErrorCodes.TOO_LARGE);
  if (isNetworkFailure(failure)) {
    const { status } = failure;
    const error = createAppErrorByCode(ErrorCodes.UNKNOWN_NETWORK_ERROR);
    return status >= 400 ? { ...error, status } : error;
  }
  const answer = answerOf(failure);
  return (
    toAppError(answer) ?? toAppError(failure) ?? toAppError((failure as Error)?.cause) ?? answer
  );
}

function isTooLarge(failure: unknown): boolean {
  return failure instanceof HttpErrorResponse && failure.status === ServerErrorCodes.TOO_LARGE;
}

/** The part of a failure that the server wrote, else the failure. */
function answerOf(failure: unknown): unknown {
  if (failure instanceof HttpErrorResponse) return failure.error;
  return CombinedGraphQLErrors.is(failure) ? (failure.errors[0] ?? failure) : failure;
}

function readRecord(value: unknown): Partial<AppError> {
  const text = (value as Partial<AppError> | undefined)?.message ?? value;
  if (typeof text === 'string' && /^\s*\{\s*"code"\s*:/.test(text)) {
    try {
      return JSON.parse(text);
    } catch {
      console.error(`[graphql] Unable to parse error as JSON: ${text}`);
    }
  }
  return (value ?? {}) as Partial<AppError>;
}

function codeOf({ code }: Partial<AppError>): number | undefined {
  return Number(code) || undefined;
}

function hasCode(error: unknown): boolean {
  return codeOf((error ?? {}) as Partial<AppError>) !== undefined;
}

function logFailure(error: unknown): void {
  const { message, stack } = (error ?? {}) as Partial<AppError>;
  console.error('[graphql]', message ?? error, stack ?? '');
}
