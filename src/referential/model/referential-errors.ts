import { AppError } from '@core/functions/app-error';
import { ReferentialErrorCodes } from '@core/services/referential-error-codes';

type Name =
  | 'LOAD_REFERENTIAL_ERROR'
  | 'SAVE_REFERENTIAL_ERROR'
  | 'DELETE_REFERENTIAL_ERROR'
  | 'SUBSCRIBE_REFERENTIAL_ERROR'
  | 'LOAD_REFERENTIAL_LEVELS_ERROR';

/** The failures that the services of reference data have in common. */
export function referentialError(name: Name): AppError {
  return { code: ReferentialErrorCodes[name], message: `REFERENTIAL.ERROR.${name}` };
}
