import { isNilOrBlank } from '@core/functions';
import { PmfmStrategy } from '@referential/model/pmfm-strategy';

const ID_LISTS = ['gearIds', 'taxonGroupIds', 'referenceTaxonIds'] as const;

/** Chooses entries of a strategy by their level, and by the gears and taxa to which they are restricted. */
export class PmfmStrategyFilter {
  static isEmpty(filter: PmfmStrategyFilter | null | undefined): boolean {
    return Object.values(filter ?? {}).every((value) =>
      Array.isArray(value) ? value.length === 0 : isNilOrBlank(value),
    );
  }

  /** Entries belong to one strategy: it hides none. */
  static searchFilter(
    filter: PmfmStrategyFilter | null | undefined,
  ): ((entry: PmfmStrategy) => boolean) | undefined {
    if (!filter || PmfmStrategyFilter.isEmpty(filter)) return undefined;
    const { acquisitionLevel } = filter;
    return (entry) =>
      (isNilOrBlank(acquisitionLevel) || entry.acquisitionLevelLabel === acquisitionLevel) &&
      ID_LISTS.every((list) => sharesOne(filter[list], entry[list]));
  }

  strategyId?: number;
  /** Label of the level. */
  acquisitionLevel?: string;
  gearIds?: number[];
  taxonGroupIds?: number[];
  referenceTaxonIds?: number[];
}

function sharesOne(wanted: number[] | undefined, ids: number[] | undefined): boolean {
  return !wanted?.length || wanted.some((id) => ids?.includes(id));
}
