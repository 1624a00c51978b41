import {
  isNilOrBlank,
  isString,
  LoadResult,
  suggestFromArray,
  SuggestOptions,
} from '@core/functions';
import { Suggestions } from '@core/form/autocomplete-field-config';

interface Species {
  label?: string;
  name?: string;
}

/** By the beginning of their code, then of any word of their name: "hake" finds the European one. */
export function suggestSpecies<T extends Species>(
  species: readonly T[],
  value: unknown,
  options?: SuggestOptions,
): Suggestions<T> {
  const { data } = suggestFromArray(species, value, options);
  if (!isString(value) || isNilOrBlank(value) || value.includes('*')) return { data };
  const text = value.trim().toUpperCase();
  const byCode = species.filter(({ label }) => label?.toUpperCase().startsWith(text));
  const byWord = species.filter(({ name }) => hasWord(name?.toUpperCase() ?? '', text));
  return putCodeFirst({ data: [...new Set([...byCode, ...data, ...byWord])] }, value);
}

/** Who types a code means it, whatever else contains it. */
export function putCodeFirst<T extends Species>(
  found: LoadResult<T>,
  value: unknown,
): Suggestions<T> {
  const text = isString(value) ? value.trim().toUpperCase() : null;
  const meant = found.data.find(({ label }) => label?.toUpperCase() === text);
  return meant ? { ...found, data: [...new Set([meant, ...found.data])], meant } : found;
}

function hasWord(name: string, beginning: string): boolean {
  return [...name.matchAll(/[\p{L}\p{N}]+/gu)].some(({ index }) =>
    name.startsWith(beginning, index),
  );
}
