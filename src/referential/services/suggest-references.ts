import { isNotNilOrBlank, LoadResult } from '@core/functions';
import { ReferentialUtils } from '@core/model';

/**
 * What a reference field offers: the chosen record alone, else the first 10 that match the typed text, or 30 when there
 * is none.
 */
export async function suggestReferences<T extends { id?: number }>(
  value: unknown,
  load: (size: number, searchText: string | undefined) => Promise<LoadResult<T>>,
): Promise<LoadResult<T>> {
  if (ReferentialUtils.isNotEmpty(value as T | null | undefined)) return { data: [value as T] };
  const isText = typeof value === 'string' && value !== '*' && isNotNilOrBlank(value);
  return isText ? load(10, value) : load(30, undefined);
}
