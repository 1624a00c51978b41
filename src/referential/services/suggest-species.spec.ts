/*
 * Checks which species a typed text offers, in which order, and which one it means.
 */
import { suggestSpecies } from './suggest-species';

const SPECIES = [
  { label: 'HKE', name: 'European hake' },
  { label: 'SOLX', name: 'Razor shells' },
  { label: 'LEM', name: 'Lemon sole (Microstomus kitt)' },
  { label: 'SOL', name: 'Common sole' },
];

// Typing "sol" equals a code, so SOL comes before SOLX, which is listed earlier; "ake" begins no
// word and finds nothing.
it.each([
  ['hake', ['HKE'], undefined],
  ['sol', ['SOL', 'SOLX', 'LEM'], 'SOL'],
  ['lemon s', ['LEM'], undefined],
  ['micro', ['LEM'], undefined],
  ['ake', [], undefined],
  ['*', ['HKE', 'SOLX', 'LEM', 'SOL'], undefined],
])('finds species by "%s"', (text, labels, meant) => {
  const found = suggestSpecies(SPECIES, text, { searchAttributes: ['label', 'name'] });
  expect(found.data.map(({ label }) => label)).toEqual(labels);
  expect(found.meant?.label).toBe(meant);
});
