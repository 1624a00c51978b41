import { StatusIds } from '@core/model';
import {
  LocationLevelIds,
  TaxonGroupTypeIds,
  TaxonomicLevelIds,
} from '@core/model/model-constants';
import { ReferentialFilter } from '@core/model/referential-filter';

/** What is taken onto the device for work without the network, in this order. */
export const IMPORTED_ENTITY_NAMES = [
  'Location',
  'Gear',
  'Metier',
  'MetierTaxonGroup',
  'TaxonGroup',
  'TaxonName',
  'Department',
  'QualityFlag',
  'SaleType',
  'VesselType',
  'DistanceToCoastGradient',
];

/** Rectangles are too many for the device: they can be chosen with network alone. */
export function importFilter(entityName: string, statusIds: number[]): ReferentialFilter {
  switch (entityName) {
    case 'Location': {
      const { ICES_RECTANGLE, ...levels } = LocationLevelIds;
      return { entityName, statusIds, levelIds: Object.values(levels) };
    }
    case 'MetierTaxonGroup':
      return { entityName: 'Metier', searchJoin: 'TaxonGroup', statusIds };
    case 'TaxonGroup':
      return { entityName, statusIds, levelIds: [TaxonGroupTypeIds.FAO] };
    case 'TaxonName':
      return { entityName, statusIds: [StatusIds.ENABLE], levelIds: speciesLevelIds() };
    default:
      return { entityName, statusIds };
  }
}

export function speciesLevelIds(): number[] {
  return [TaxonomicLevelIds.SPECIES, TaxonomicLevelIds.SUBSPECIES];
}
