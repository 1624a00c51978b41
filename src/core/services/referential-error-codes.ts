/*
 * Builds errors whose code and default message both come from one name, checked by the compiler.
 */
import { AppError } from '@core/functions';

/** Codes of the failures of reference data services. */
export const ReferentialErrorCodes = {
  LOAD_REFERENTIAL_ERROR: 900,
  SAVE_REFERENTIAL_ERROR: 901,
  DELETE_REFERENTIAL_ERROR: 902,
  SUBSCRIBE_REFERENTIAL_ERROR: 903,
  LOAD_REFERENTIAL_LEVELS_ERROR: 904,
  LOAD_VESSELS_ERROR: 905,
  LOAD_PROGRAM_ERROR: 910,
  LOAD_PROGRAMS_ERROR: 911,
  LOAD_STRATEGY_ERROR: 920,
  LOAD_STRATEGY_ANALYTIC_REFERENCES_ERROR: 921,
  LOAD_SOFTWARE_ERROR: 930,
  SAVE_SOFTWARE_ERROR: 931,
} as const;

/**
 * `SAVE_REFERENTIAL_ERROR` alone gives the code 901 and the message
 * `REFERENTIAL.ERROR.SAVE_REFERENTIAL_ERROR`; a second argument replaces the message but not the
 * code.
 */
export function referentialError(
  name: keyof typeof ReferentialErrorCodes,
  message: string = `REFERENTIAL.ERROR.${name}`,
): AppError {
  return { code: ReferentialErrorCodes[name], message };
}
