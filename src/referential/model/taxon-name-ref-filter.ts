import { isNotNil } from '@core/functions';
import { ReferentialFilter } from '@core/model/referential-filter';
import { TaxonName } from './taxon';

/** Chooses scientific names, also by the taxon groups that hold them. */
export class TaxonNameRefFilter extends ReferentialFilter {
  static override searchFilter<T extends object = TaxonName>(
    filter: TaxonNameRefFilter | null | undefined,
  ): ((record: T) => boolean) | undefined {
    const groupIds = taxonGroupIdsOf(filter);
    const isFound = ReferentialFilter.searchFilter<T>(filter);
    if (!groupIds?.length) return isFound;
    return (name) =>
      groupIds.some((id) => (name as Partial<TaxonName>).taxonGroupIds?.includes(id)) &&
      (!isFound || isFound(name));
  }

  taxonGroupId?: number;
  taxonGroupIds?: number[];
}

export function taxonGroupIdsOf(
  filter: TaxonNameRefFilter | null | undefined,
): number[] | undefined {
  return isNotNil(filter?.taxonGroupId) ? [filter.taxonGroupId] : filter?.taxonGroupIds;
}
