/*
 * Builds a plain error object whose code and message share one name.
 */
import { AppError, ErrorCodes } from '@core/functions';

export function tableError(name: 'TABLE_READ_ONLY' | 'TABLE_INVALID_ROW_ERROR'): AppError {
  return { code: ErrorCodes[name], message: `ERROR.${name}` };
}
