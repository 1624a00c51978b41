import { changeCaseToUnderscore } from '@core/functions';

/** Translation key of a reference table: "TaxonGroup" gives "REFERENTIAL.ENTITY.TAXON_GROUP". */
export function entityNameKey(entityName: string): string {
  return `REFERENTIAL.ENTITY.${changeCaseToUnderscore<never>(entityName).toUpperCase()}`;
}
