import { LoadResult } from './load-result';
import { getPropertyByPath } from './objects';
import { searchPattern } from './search-pattern';
import { isNilOrBlank, isNotNil } from './values';

export interface SuggestOptions {
  searchAttribute?: string | null;
  searchAttributes?: readonly string[] | null;
}

/** The items that match what was typed in an autocomplete field, or the item already chosen there. */
export function suggestFromArray<T>(
  items: readonly T[] | null | undefined,
  value: unknown,
  options?: SuggestOptions,
): LoadResult<T> {
  if (isNotNil(value) && typeof value === 'object') return { data: [value as T] };
  if (typeof value !== 'string' || value === '*' || isNilOrBlank(value)) {
    return { data: (items ?? []) as T[] };
  }

  const search = value.trim().toUpperCase();
  const pattern = search.includes('*') ? new RegExp(searchPattern(search)) : undefined;
  const attributes = options?.searchAttribute
    ? [options.searchAttribute]
    : (options?.searchAttributes ?? ['label']);
  const matches = (item: T) =>
    attributes.some((attribute) => {
      const text = textOf(getPropertyByPath(item, attribute)).toUpperCase();
      return pattern ? pattern.test(text) : text.startsWith(search);
    });
  return { data: (items ?? []).filter(matches) };
}

function textOf(value: unknown): string {
  return value ? String(value) : '';
}
