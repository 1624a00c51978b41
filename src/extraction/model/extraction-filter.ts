import { isNotEmptyArray, isNotNilOrBlank } from '@core/functions';

export type CriterionOperator =
  | '='
  | '!='
  | '>'
  | '>='
  | '<'
  | '<='
  | 'BETWEEN'
  | 'NULL'
  | 'NOT NULL'
  // Only the server gets these.
  | 'IN'
  | 'NOT IN';

/** A criterion as it travels: between form, address and server. */
export interface Criterion {
  /** `columnName` of the filtered column. */
  name?: string | null;
  operator?: CriterionOperator | null;
  value?: unknown;
  /** Second value of BETWEEN, in the form. */
  endValue?: unknown;
  sheetName?: string | null;
  /** For the server: those of IN, NOT IN and BETWEEN. */
  values?: string[];
}

/** Which rows are asked for. */
export interface ExtractionFilter {
  sheetName?: string | null;
  criteria?: Criterion[] | null;
}

/** False for a row of the form that nobody has filled. */
export function isNotEmptyCriterion({ operator, value, values }: Criterion): boolean {
  return (
    isNotNilOrBlank(value) ||
    isNotEmptyArray(values) ||
    operator === 'NULL' ||
    operator === 'NOT NULL'
  );
}
