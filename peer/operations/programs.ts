/*
 * Reads and saves programs with their strategies, reports changes to them and compares expected
 * with realized efforts. Saving a program can replace its set of strategies, and this goes through
 * the same saveStrategy and deleteStrategy that are offered as operations, so both ways follow the
 * same rules. A strategy is written twice when it is saved, because its parts can refer to it only
 * once it has an id. Deleting a strategy also renews the shared deletion record. The extraction
 * joins the periods of strategies with samples from two sources.
 */
import { PmfmIds } from '../../src/core/model/model-constants';
import type { Context } from '../context';
import { Codes, codedError } from '../errors';
import { filterOf, pageOf, type ListFilter, type Page } from '../lists';
import { changes, changesOf } from '../notifications';
import { byIdOrLabel, remove, requireFreeLabel, save, type Input } from '../records';
import type { Doc, Store } from '../store';
import type { Landing } from './landings';
import type { AppliedStrategy, PmfmStrategy, Strategy } from './strategy';

type Filter = ListFilter & { searchJoin?: string };
type ListArgs = Page & { filter?: Filter };

export function strategiesOf({ store }: Context, programId: number): Strategy[] {
  return store.all<Strategy>('Strategy').filter((strategy) => strategy.programId === programId);
}

/** The one join that is asked for is the acquisition levels at which a program measures something. */
function selectPrograms(context: Context, filter: Filter = {}): Doc[] {
  const { store } = context;
  const { searchJoin, searchText, ...others } = filter;
  // With a join, searchText names an acquisition level and not a part of a label, so it is held
  // back from the ordinary filter. Otherwise programs would also have to contain that text
  // themselves.
  const programs = store
    .all('Program')
    .filter(filterOf(store, 'Program', searchJoin ? others : filter));
  if (!searchJoin) return programs;
  if (searchJoin !== 'strategies/pmfms/acquisitionLevel') {
    throw codedError(Codes.BAD_REQUEST, `Programs have no join "${searchJoin}"`);
  }
  // The level must be equal to the search text, and one matching PMFM in one strategy is enough. A
  // program without strategies never passes here.
  return programs.filter(({ id }) =>
    strategiesOf(context, id).some(({ pmfms }) =>
      pmfms?.some(({ acquisitionLevel }) => acquisitionLevel === searchText),
    ),
  );
}

function selectStrategies({ store }: Context, filter?: Filter): Strategy[] {
  return store.all<Strategy>('Strategy').filter(filterOf(store, 'Strategy', filter));
}

/** Gives every part of a strategy its strategy, and an identifier to the new ones. */
function withPartIds(strategy: Strategy, { store }: Context): Strategy {
  const strategyId = strategy.id;
  // Numbers the parts held in one field. An absent field stays undefined, so it is not turned into
  // an empty list.
  const number = (field: string) => {
    const parts = strategy[field] as { id?: number | null }[] | undefined;
    if (!parts) return undefined;
    // Ids are counted over the parts of all strategies, not just this one, so that new parts do
    // not take an id used elsewhere. If the highest id is 7, parts with ids 3, none and none
    // become 3, 8 and 9.
    const held = store
      .all('Strategy')
      .flatMap((other) => (other[field] ?? []) as { id?: number }[]);
    let last = Math.max(0, ...[...held, ...parts].map(({ id }) => id ?? 0));
    return parts.map((part) => ({ ...part, id: part.id ?? ++last, strategyId }));
  };
  // These parts get the id of their strategy but no number of their own.
  const own = (field: string) =>
    (strategy[field] as object[] | undefined)?.map((part) => ({ ...part, strategyId }));
  // Numbering comes first, since the periods below copy the id of their applied strategy and a new
  // one would have none yet.
  const appliedStrategies = number('appliedStrategies') as AppliedStrategy[] | undefined;
  return {
    ...strategy,
    pmfms: number('pmfms') as PmfmStrategy[] | undefined,
    departments: number('departments'),
    taxonGroups: own('taxonGroups'),
    taxonNames: own('taxonNames'),
    appliedStrategies: appliedStrategies?.map((applied) => ({
      ...applied,
      appliedPeriods: applied.appliedPeriods?.map((period) => ({
        ...period,
        appliedStrategyId: applied.id,
      })),
    })),
  };
}

/**
 * Makes the given list the full set for the program. With strategies 4 and 5 stored, sending 5 and
 * one without an id deletes 4, updates 5 and adds the new one. The deletions run before the saves,
 * and programId overrides whatever program a sent strategy names.
 */
function replaceStrategies(context: Context, programId: number, strategies: Input[]): void {
  const ids = strategies.map(({ id }) => id);
  strategiesOf(context, programId)
    .filter(({ id }) => !ids.includes(id))
    .forEach(({ id }) => programOperations.deleteStrategy({ id }, context));
  strategies.forEach((strategy) =>
    programOperations.saveStrategy({ strategy: { ...strategy, programId } }, context),
  );
}

export const programOperations = {
  program: byIdOrLabel('Program'),

  programs: ({ filter, ...page }: ListArgs, context: Context) =>
    pageOf(context.store, selectPrograms(context, filter), page),

  programsCount: ({ filter }: ListArgs, context: Context) => selectPrograms(context, filter).length,

  strategy: ({ id }: { id: number }, { store }: Context) => store.get('Strategy', id),

  strategies: ({ filter, ...page }: ListArgs, context: Context) =>
    pageOf(context.store, selectStrategies(context, filter), page),

  strategiesCount: ({ filter }: ListArgs, context: Context) =>
    selectStrategies(context, filter).length,

  // Proposes the label after the highest number in use: with prefix "A", labels "A01" and "A07"
  // and two digits, it gives "A08". Gaps are not filled. Without a matching label the number is 1,
  // and a number longer than nbDigit is not cut.
  strategyNextLabel(
    args: { programId: number; labelPrefix?: string; nbDigit?: number },
    context: Context,
  ): string {
    const prefix = args.labelPrefix ?? '';
    // A label whose rest is not a number yields NaN, which is never greater than the highest so
    // far and so drops out of the reduction.
    const last = strategiesOf(context, args.programId)
      .filter(({ label }) => label?.startsWith(prefix))
      .map(({ label }) => Number(label!.slice(prefix.length)))
      .reduce((highest, number) => (number > highest ? number : highest), 0);
    return prefix + String(last + 1).padStart(args.nbDigit ?? 0, '0');
  },

  analyticReferences: ({ filter, ...page }: ListArgs, { store }: Context) =>
    pageOf(
      store,
      store.all('AnalyticReference').filter(filterOf(store, 'AnalyticReference', filter)),
      page,
    ),

  saveProgram({ program }: { program: Input }, context: Context): Doc {
    const { strategies, ...input } = program as Input & { strategies?: Input[] | null };
    requireFreeLabel(context, 'Program', input);
    const saved = save(context, 'Program', { ...input, entityName: 'Program' });
    // An empty list deletes all strategies of the program, while null or a missing list leaves
    // them alone. The program must be saved first so that a new one has an id to give them.
    if (strategies) replaceStrategies(context, saved.id, strategies);
    return saved;
  },

  saveStrategy({ strategy }: { strategy: Input }, context: Context): Strategy {
    // The denormalized PMFMs are derived from the strategy for reading, so a copy that a client
    // sends back is not stored.
    const { denormalizedPmfms: _computed, ...input } = strategy as Input & Partial<Strategy>;
    const stored = context.store.get<Strategy>('Strategy', input.id);
    // An update may leave out the program: the stored strategy then provides it, which keeps the
    // label check below within the right program.
    const programId = input.programId ?? input.levelId ?? stored?.programId;
    // Only a new strategy has to name a program that exists.
    if (input.id == null && !context.store.get('Program', programId)) {
      throw codedError(Codes.BAD_REQUEST, 'A strategy belongs to a program');
    }
    // The program is held both as programId and as levelId, and the two must stay equal:
    // strategiesOf reads the first, while checks within a level need the second.
    if (programId != null) Object.assign(input, { programId, levelId: programId });
    requireFreeLabel(context, 'Strategy', input, { withinLevel: true });
    const saved = save<Strategy>(context, 'Strategy', { ...input, entityName: 'Strategy' });
    // The parts need the id that save has just given, hence this second write; the returned
    // strategy carries the numbered parts.
    return context.store.put('Strategy', withPartIds(saved, context));
  },

  deleteStrategy({ id }: { id: number }, context: Context): boolean {
    remove(context, 'Strategy', id);
    // There is one deletion record, always with id 1, so a new deletion overwrites the time of the
    // previous one.
    context.store.put('Deletion', { id: 1, updateDate: context.store.now() });
    return true;
  },

  updateProgram(args: { id?: number; label?: string }, context: Context) {
    const { id } = programOperations.program(args, context) ?? {};
    return changesOf(context.store, 'updateProgram', 'Program', id);
  },

  updateProgramStrategies({ programId }: { programId: number }, context: Context) {
    // A deleted strategy can no longer be found through its program, so the ids seen last are
    // remembered. If 4 and 5 were known and 4 is deleted, the change to 4 still matches through
    // this list. A new strategy matches through the fresh lookup instead.
    let known = strategiesOf(context, programId).map(({ id }) => id);
    return changes(
      context.store,
      ({ kind, id }) =>
        kind === 'Strategy' &&
        (known.includes(id) || strategiesOf(context, programId).some((item) => item.id === id)),
      (found) => {
        const strategies = strategiesOf(context, programId);
        known = strategies.map(({ id }) => id);
        // A deleted strategy is not among the current ones, so a deletion alone is announced with
        // an empty list.
        const changed = strategies.filter(({ id }) => found.some((change) => change.id === id));
        return { updateProgramStrategies: changed };
      },
    );
  },

  /** The expected and realized efforts of sampling strategies, one row for each period. */
  extraction(args: Page & ExtractionArgs, { store }: Context) {
    if (args.type?.label !== 'strat') {
      throw codedError(Codes.BAD_REQUEST, `No extraction "${args.type?.label}"`);
    }
    // Criteria carry ids as text, which is why they are compared with String(id) below. Without
    // this criterion all strategies are extracted.
    const ids = args.filter?.criteria?.find(({ name }) => name === 'strategy_id')?.values;
    const realized = [
      ...store.all<RealizedEffort & Doc>('RealizedEffort'),
      ...samplesOfLandings(store),
    ];
    // Strategies without periods give no row. Both ends of a period count, and dates are compared
    // as text. Two entries within the period with numbers 2 and 3 give a realized effort of 5, and
    // none gives 0.
    const rows = store
      .all<Strategy>('Strategy')
      .filter(({ id }) => !ids || ids.includes(String(id)))
      .flatMap((strategy) =>
        (strategy.appliedStrategies ?? []).flatMap(({ appliedPeriods }) =>
          (appliedPeriods ?? []).map(({ startDate, endDate, acquisitionNumber }) => ({
            id: strategy.id,
            strategy: strategy.label,
            startDate,
            endDate,
            expectedEffort: acquisitionNumber,
            realizedEffort: realized
              .filter(
                ({ strategyId, date }) =>
                  strategyId === strategy.id && startDate <= date && date <= endDate,
              )
              .reduce((sum, { number }) => sum + number, 0),
          })),
        ),
      );
    // Clients may sort by column names with underscores, while the rows use camel case:
    // "start_date" becomes "startDate".
    const sortBy = args.sortBy?.replace(/_(\w)/g, (_, letter: string) => letter.toUpperCase());
    return pageOf(store, rows, { ...args, sortBy });
  },
};

interface ExtractionArgs {
  type?: { label?: string };
  filter?: { criteria?: { name?: string; operator?: string; values?: string[] }[] };
}

/** Samples taken for a strategy. The store has those that were recorded elsewhere. */
interface RealizedEffort {
  /**
   * Missing when a landing matches no strategy; such an effort is added to no row.
   */
  strategyId?: number;
  date: string;
  number: number;
}

/** A landing names its strategy by the code, which is unique within its program. */
function samplesOfLandings(store: Store): RealizedEffort[] {
  // The space keeps the two parts apart: program 1 with label "2A" and program 12 with label "A"
  // would otherwise share the key "12A".
  const keyOf = (programId: unknown, label: unknown) => `${programId} ${label}`;
  const strategies = new Map(
    store.all<Strategy>('Strategy').map((it) => [keyOf(it.programId, it.label), it.id]),
  );
  // A landing without a date gets an empty text, which sorts before any real start date and so
  // falls in no period. One without samples counts as 0.
  return store.all<Landing>('Landing').map(({ program, dateTime = '', ...landing }) => {
    const values = landing['measurementValues'] as Record<number, string> | undefined;
    const key = keyOf(program?.id, values?.[PmfmIds.STRATEGY_LABEL]);
    const samples = (landing['samples'] ?? []) as unknown[];
    return { strategyId: strategies.get(key), date: dateTime, number: samples.length };
  });
}
