import { isNil, isNotNil } from '@core/functions';
import { EntityUtils } from '@core/model';
import { matchParts } from '@referential/model/match-parts';

type Saved = Parameters<typeof EntityUtils.copyIdAndUpdateDate>[1];

/**
 * Gives records the identifiers and dates that the server gave them. Each saved one serves once: for the record with its
 * identifier, else for a new one that fits the first test it can. Tells which belong together.
 */
export function copySaved<S extends Saved, T extends Saved>(
  saved: readonly S[],
  records: readonly T[],
  testsOfNewRecords: ((answer: S, record: T) => boolean)[],
): Map<T, S> {
  const matches = matchParts(saved, records, [
    (answer, { id }) => isNotNil(id) && answer.id === id,
    ...testsOfNewRecords.map((test) => (a: S, b: T) => isNil(b.id) && test(a, b)),
  ]);
  matches.forEach((answer, record) => EntityUtils.copyIdAndUpdateDate(answer, record));
  return matches;
}
