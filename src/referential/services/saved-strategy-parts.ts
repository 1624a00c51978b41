import { equalsOrNil } from '@core/functions';
import { ReferentialUtils } from '@core/model';
import { PmfmStrategy } from '@referential/model/pmfm-strategy';
import { copySaved } from './copy-saved';

/**
 * Gives what a strategy measures the identifiers and dates that the server gave it. One quantity can stand several times
 * at a level, for other gears or taxa.
 */
export function copySavedPmfmStrategies(saved: PmfmStrategy[], parts: PmfmStrategy[]): void {
  const isSameRank = (a: PmfmStrategy, b: PmfmStrategy) =>
    isSamePlace(a, b) && equalsOrNil(a.rankOrder, b.rankOrder);
  copySaved(saved, parts, [isSameRank, isSamePlace]).forEach(({ pmfm }, part) => {
    if (pmfm) part.pmfm = pmfm;
  });
}

function isSamePlace(a: PmfmStrategy, b: PmfmStrategy): boolean {
  return (
    a.acquisitionLevelLabel === b.acquisitionLevelLabel &&
    equalsOrNil(pmfmIdOf(a), pmfmIdOf(b)) &&
    ReferentialUtils.equals(a.parameter, b.parameter) &&
    (['gearIds', 'taxonGroupIds', 'referenceTaxonIds'] as const).every(
      (field) => keyOf(a[field]) === keyOf(b[field]),
    )
  );
}

function pmfmIdOf({ pmfm, pmfmId }: PmfmStrategy): number | undefined {
  return pmfm?.id ?? pmfmId;
}

function keyOf(ids: number[] | undefined): string {
  return [...(ids ?? [])].sort((a, b) => a - b).join();
}
