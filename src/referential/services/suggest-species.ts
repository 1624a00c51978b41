import { isNilOrBlank, isString, suggestFromArray, SuggestOptions } from '@core/functions';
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
  const codeOf = ({ label }: T) => label?.toUpperCase() ?? '';
  const byCode = species.filter((one) => codeOf(one).startsWith(text));
  const byWord = species.filter(({ name }) => hasWord(name?.toUpperCase() ?? '', text));
  return {
    data: [...new Set([...byCode, ...data, ...byWord])],
    meant: byCode.find((one) => codeOf(one) === text),
  };
}

function hasWord(name: string, beginning: string): boolean {
  return [...name.matchAll(/[\p{L}\p{N}]+/gu)].some(({ index }) =>
    name.startsWith(beginning, index),
  );
}
