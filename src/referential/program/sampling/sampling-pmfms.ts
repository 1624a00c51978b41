import { isNil, isNotNil } from '@core/functions';
import { EntitySource, ReferentialUtils } from '@core/model';
import { AcquisitionLevelCodes, ParameterLabelGroups, PmfmIds } from '@core/model/model-constants';
import { PmfmStrategy } from '@referential/model/pmfm-strategy';
import { Strategy } from '@referential/model/strategy';
import { matchParts } from '@referential/model/match-parts';
import { SamplingChoices } from './sampling-choices';

type PmfmKind = 'WEIGHT' | 'LENGTH' | 'SEX' | 'MATURITY' | 'AGE' | 'CALCIFIED_PART' | 'MORSE_CODE';

/** What the form shows an entry as, if it shows it. */
export function kindOf(entry: PmfmStrategy): PmfmKind | undefined {
  if (entry.acquisitionLevel !== AcquisitionLevelCodes.SAMPLE) return undefined;
  const pmfmId = pmfmIdOf(entry);
  for (const kind of ['SEX', 'AGE', 'MORSE_CODE'] as const) {
    if (pmfmId === PmfmIds[kind]) return kind;
  }
  const { parameter, matrix, fraction, method } = entry;
  const label = (parameter ?? entry.pmfm?.parameter)?.label;
  for (const kind of ['WEIGHT', 'LENGTH', 'MATURITY'] as const) {
    if (isNotNil(label) && ParameterLabelGroups[kind].includes(label)) return kind;
  }
  const hasFractionAlone = fraction && isNil(pmfmId) && !parameter && !matrix && !method;
  return hasFractionAlone ? 'CALCIFIED_PART' : undefined;
}

/**
 * What the strategy measures after the user's choices. Entries that are still chosen, or that the form doesn't show, are
 * the strategy's own. Ranks change only when a shown entry comes or goes.
 */
export function mergePmfms(strategy: Strategy, choices: SamplingChoices): PmfmStrategy[] {
  const stored = strategy.pmfms ?? [];
  const chosen = choosePmfms(strategy, choices);
  const added = chosen.filter((entry) => !stored.includes(entry));
  const isUnchanged =
    added.every((entry) => kindOf(entry) === 'MORSE_CODE') &&
    stored.every((entry) => !kindOf(entry) || chosen.includes(entry));

  const isOfSamples = ({ acquisitionLevel }: PmfmStrategy) =>
    acquisitionLevel === AcquisitionLevelCodes.SAMPLE;
  const samples = stored.filter(isOfSamples);
  if (isUnchanged) {
    const lastRank = Math.max(0, ...samples.map(({ rankOrder }) => rankOrder ?? 0));
    added.forEach((entry, index) => (entry.rankOrder = lastRank + index + 1));
    return withStrategyLabel([...stored, ...added], strategy);
  }
  const numbered = [...chosen, ...samples.filter((entry) => !kindOf(entry))];
  numbered.forEach((entry, index) => (entry.rankOrder = index + 1));
  const others = stored.filter((entry) => !isOfSamples(entry));
  return withStrategyLabel([...others, ...numbered], strategy);
}

/** The entries that the form shows, in its order. */
function choosePmfms(strategy: Strategy, choices: SamplingChoices): PmfmStrategy[] {
  const { weights, lengths, maturities, fractions, sex, age } = choices;
  const parts = fractions.filter(ReferentialUtils.isNotEmpty).map((fraction) => ({ fraction }));
  return [
    ...chooseRows(strategy, 'WEIGHT', weights.filter(isFilled)),
    ...chooseRows(strategy, 'LENGTH', lengths.filter(isFilled)),
    ...(sex ? storedOrNew(strategy, 'SEX') : []),
    ...chooseDependent(strategy, 'SEX', sex, 'MATURITY', maturities.filter(isFilled)),
    ...(age ? storedOrNew(strategy, 'AGE') : []),
    ...chooseDependent(strategy, 'AGE', age, 'CALCIFIED_PART', parts),
    ...storedOrNew(strategy, 'MORSE_CODE'),
  ];
}

/** What depends on a yes goes when that becomes a no. It stays where there never was a yes. */
function chooseDependent(
  strategy: Strategy,
  answer: 'SEX' | 'AGE',
  isYes: boolean | undefined,
  kind: PmfmKind,
  rows: EntitySource<PmfmStrategy>[],
): PmfmStrategy[] {
  if (isYes) return chooseRows(strategy, kind, rows);
  if (entriesOf(strategy, answer).length) return [];
  return chooseRows(strategy, kind, rows).filter((entry) => strategy.pmfms?.includes(entry));
}

/** The strategy's own entry for each row that it has one for, with its bounds and restrictions; else a new one. */
function chooseRows(
  strategy: Strategy,
  kind: PmfmKind,
  rows: EntitySource<PmfmStrategy>[],
): PmfmStrategy[] {
  const matches = matchParts(entriesOf(strategy, kind), rows, [
    (entry, row) => isNotNil(row.id) && entry.id === row.id && isSameQuantity(entry, row),
    isSameQuantity,
  ]);
  return rows.map((row) => {
    const { pmfm, parameter, fraction } = row;
    return matches.get(row) ?? createSampleEntry(strategy, { pmfm, parameter, fraction });
  });
}

function storedOrNew(strategy: Strategy, kind: 'SEX' | 'AGE' | 'MORSE_CODE'): PmfmStrategy[] {
  const stored = entriesOf(strategy, kind);
  return stored.length ? stored : [createSampleEntry(strategy, { pmfm: { id: PmfmIds[kind] } })];
}

function entriesOf({ pmfms }: Strategy, kind: PmfmKind): PmfmStrategy[] {
  return (pmfms ?? []).filter((entry) => kindOf(entry) === kind);
}

function createSampleEntry(strategy: Strategy, source: EntitySource<PmfmStrategy>): PmfmStrategy {
  return createEntry(strategy, AcquisitionLevelCodes.SAMPLE, source);
}

/** Landings name their strategy by the value of this PMFM. */
function withStrategyLabel(entries: PmfmStrategy[], strategy: Strategy): PmfmStrategy[] {
  const { STRATEGY_LABEL } = PmfmIds;
  if (entries.some((entry) => pmfmIdOf(entry) === STRATEGY_LABEL)) return entries;
  const source = { pmfm: { id: STRATEGY_LABEL }, isMandatory: true, rankOrder: 1 };
  return [...entries, createEntry(strategy, AcquisitionLevelCodes.LANDING, source)];
}

function createEntry(
  { id: strategyId }: Strategy,
  acquisitionLevel: string,
  source: EntitySource<PmfmStrategy>,
): PmfmStrategy {
  const defaults = { strategyId, acquisitionLevel, acquisitionNumber: 1, isMandatory: false };
  return PmfmStrategy.fromObject({ ...defaults, ...source });
}

function isSameQuantity(a: EntitySource<PmfmStrategy>, b: EntitySource<PmfmStrategy>): boolean {
  return (
    pmfmIdOf(a) === pmfmIdOf(b) &&
    ReferentialUtils.equals(a.parameter, b.parameter) &&
    ReferentialUtils.equals(a.fraction, b.fraction)
  );
}

/** A row that names nothing to measure yet is no choice. */
export function isFilled(row: PmfmStrategy): boolean {
  return isNotNil(pmfmIdOf(row)) || ReferentialUtils.isNotEmpty(row.parameter);
}

function pmfmIdOf({ pmfm, pmfmId }: EntitySource<PmfmStrategy>): number | undefined {
  return pmfm?.id ?? pmfmId ?? undefined;
}
