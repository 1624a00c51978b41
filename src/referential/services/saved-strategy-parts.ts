import { equalsOrNil, isNil, isNotNil } from '@core/functions';
import { Entity, EntityUtils, ReferentialUtils } from '@core/model';
import { AppliedStrategy } from '@referential/model/applied-strategy';
import { matchParts } from '@referential/model/match-parts';
import { PmfmStrategy } from '@referential/model/pmfm-strategy';

type IsSame<T> = (saved: T, part: T) => boolean;

/** Gives the parts of a strategy the identifiers and dates that the server gave them. */
export function copySavedAppliedStrategies(
  saved: AppliedStrategy[],
  parts: AppliedStrategy[],
): void {
  matchSaved(saved, parts, [(a, b) => ReferentialUtils.equals(a.location, b.location)]);
}

/** One quantity can stand several times at a level, for other gears or taxa. */
export function copySavedPmfmStrategies(saved: PmfmStrategy[], parts: PmfmStrategy[]): void {
  const isSameRank: IsSame<PmfmStrategy> = (a, b) =>
    isSamePlace(a, b) && equalsOrNil(a.rankOrder, b.rankOrder);
  matchSaved(saved, parts, [isSameRank, isSamePlace], (answer, part) => {
    if (answer.pmfm) part.pmfm = answer.pmfm;
  });
}

/** Each saved part serves once: for the part with its identifier, else for a new one that fits the first test it can. */
function matchSaved<T extends Entity>(
  saved: T[],
  parts: T[],
  testsOfNewParts: IsSame<T>[],
  copyMore?: (answer: T, part: T) => void,
): void {
  const tests: IsSame<T>[] = [
    (answer, part) => isNotNil(part.id) && answer.id === part.id,
    ...testsOfNewParts.map<IsSame<T>>((test) => (a, b) => isNil(b.id) && test(a, b)),
  ];
  for (const [part, answer] of matchParts(saved, parts, tests)) {
    EntityUtils.copyIdAndUpdateDate(answer, part);
    copyMore?.(answer, part);
  }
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
