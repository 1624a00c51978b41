/*
 * Checks that a table's label is its translation, or else the words of its own name.
 */
import { entityNameLabel } from './entity-name';

it.each([
  ['Gear', 'Gears'],
  ['FishingArea', 'Fishing area'],
  ['X', 'X'],
])('labels the table %s as "%s"', (entityName, label) => {
  const texts: Record<string, string> = { 'REFERENTIAL.ENTITY.GEAR': 'Gears' };
  expect(entityNameLabel(entityName, (key) => texts[key] ?? key)).toBe(label);
});
