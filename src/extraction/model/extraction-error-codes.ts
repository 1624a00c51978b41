/*
 * Pairs each kind of failure with a fixed number and builds the error that carries it.
 */
import { AppError } from '@core/functions';

/** Failures of the services of extractions and products. */
export const ExtractionErrorCodes = {
  LOAD_EXTRACTION_TYPES_ERROR: 300,
  LOAD_EXTRACTION_ROWS_ERROR: 301,
  DOWNLOAD_EXTRACTION_FILE_ERROR: 302,
  LOAD_EXTRACTION_MIN_MAX_TECH_ERROR: 303,
  LOAD_EXTRACTION_GEO_TYPES_ERROR: 304,
  LOAD_EXTRACTION_GEO_JSON_ERROR: 305,
  LOAD_EXTRACTION_TECH_ERROR: 306,
  SAVE_AGGREGATION_ERROR: 400,
} as const;

/**
 * The name must be a key of the table: LOAD_EXTRACTION_TECH_ERROR gives an error with code 306.
 */
export function extractionError(
  name: keyof typeof ExtractionErrorCodes,
  message: string,
): AppError {
  return { code: ExtractionErrorCodes[name], message };
}
