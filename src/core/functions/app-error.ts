import { ErrorCodes, ServerErrorCodes } from './error-codes';

/** A failure that the user may see. `message` is a translation key. */
export interface AppError {
  code: number;
  message: string;
  /** For the translation, as they are: whoever shows the message escapes them. */
  messageParams?: Record<string, unknown>;
  details?: unknown;
  /** The server's own code, when no message goes with it. */
  serverCode?: number;
  /** The HTTP error with which something else has answered in the place of the server. */
  status?: number;
  stack?: string;
  /** The record, when it was saved all the same, and only something that belongs to it was not. */
  saved?: unknown;
}

export function appError(
  name: keyof typeof ErrorCodes,
  message: string = `ERROR.${name}`,
): AppError {
  return { code: ErrorCodes[name], message };
}

/** False for what the browser or a library has thrown: its text says nothing to the user. */
export function isAppError(error: unknown): error is AppError {
  if (error instanceof Error) return false;
  const { code, message } = (error ?? {}) as Partial<AppError>;
  return typeof code === 'number' && !!message;
}

/** The translation key or text that tells the user why something failed. */
export function messageOf(error: unknown): string {
  const { message, serverCode } = (error ?? {}) as Partial<AppError>;
  // The caller only knows what it could not do, and the server says why in its own language.
  if (serverCode === ServerErrorCodes.DENY_DELETION) return 'ERROR.DENY_DELETION';
  if (serverCode === ServerErrorCodes.NOT_FOUND) return 'ERROR.DATA_NO_FOUND';
  return message || String(error);
}
