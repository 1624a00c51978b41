/*
 * Flattens both nested text files to dotted keys and lists the English ones that French lacks.
 */
import en from '../../assets/i18n/en.json';
import fr from '../../assets/i18n/fr.json';

type Texts = { [key: string]: string | Texts };

/**
 * `{ A: { B: 'x' } }` gives `['A.B']`.
 */
function keysOf(texts: Texts, path = ''): string[] {
  return Object.entries(texts).flatMap(([key, value]) =>
    typeof value === 'string' ? path + key : keysOf(value, `${path}${key}.`),
  );
}

it('has a French text for each English one, which would else stand among the others', () => {
  const french = new Set(keysOf(fr));
  expect(keysOf(en).filter((key) => !french.has(key))).toEqual([]);
});
