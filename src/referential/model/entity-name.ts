import { changeCaseToUnderscore } from '@core/functions';

const PREFIX = 'REFERENTIAL.ENTITY.';

/** Translation key of a reference table: "TaxonGroup" gives "REFERENTIAL.ENTITY.TAXON_GROUP". */
export function entityNameKey(entityName: string): string {
  return PREFIX + changeCaseToUnderscore<never>(entityName).toUpperCase();
}

/** The translated name of a reference table; for one that the texts don't know, the words of its name. */
export function entityNameLabel(entityName: string, translate: (key: string) => string): string {
  const key = entityNameKey(entityName);
  const label = translate(key);
  if (label !== key) return label;
  const words = key.slice(PREFIX.length).replace(/[_-]+/g, ' ');
  return words.length > 1 ? words[0] + words.slice(1).toLowerCase() : words;
}
