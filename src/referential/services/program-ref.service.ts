/*
 * Reads a program as a plain record, keeps it under its label, and makes from it the lists that
 * forms need. `watchSource` gives the record, `withStrategy` reads it again if a named strategy is
 * missing, a reader function extracts the part, and models are built last, after the cache.
 * Programs and parts share one cache group, so they can be dropped together. Records from the
 * device travel in `Unkept`, which bars them from the cache. Two WeakSets remember by object
 * identity where a record came from, so a copy of a record loses that mark.
 */
import { inject, Injectable } from '@angular/core';
import type { DocumentNode } from 'graphql';
import {
  BehaviorSubject,
  concat,
  defer,
  EMPTY,
  filter,
  firstValueFrom,
  map,
  Observable,
  of,
  switchMap,
  take,
} from 'rxjs';
import { AccountService } from '@core/account/account.service';
import { isNil, isNilOrBlank, isNotNil, JobOptions, JobUtils, LoadResult } from '@core/functions';
import { FetchPolicy } from '@core/graphql/graphql-options';
import { EntitySource, ReferentialRef, StatusIds } from '@core/model';
import { EntitiesStorage } from '@core/storage/entities-storage';
import { answerOf, ResponseCache, Unkept } from '@core/storage/response-cache';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { LocationLevelIds, TaxonGroupIds } from '@core/model/model-constants';
import { Program, ProgramSource } from '@referential/model/program';
import { ProgramProperties } from '@referential/model/program-options';
import { referentialError } from '@core/services/referential-error-codes';
import { ReferentialFilter } from '@core/model/referential-filter';
import { modelOrPlain } from '@core/services/model-or-plain';
import { TaxonGroup, TaxonName } from '@referential/model/taxon';
import { toModels } from '@referential/model/to-models';
import { BaseReferentialService } from './base-referential.service';
import { dropCachedPrograms, PROGRAM_CACHE_GROUP } from './cached-programs';
import { PROGRAM_REF_QUERIES, PROGRAM_REF_SUBSCRIPTIONS } from './program-ref.queries';
import {
  gearsOf,
  itemsOf,
  PmfmSelection,
  selectPmfms,
  StrategySource,
  strategyOf,
  taxonGroupsOf,
} from './program-strategy';
import { ReferentialRefService } from './referential-ref.service';
import { RenewedPrograms } from './renewed-programs';
import { SharedChanges } from './shared-changes';
import { putCodeFirst, suggestSpecies } from './suggest-species';

export type ProgramRefFilter = ReferentialFilter;

export interface ProgramPartOptions {
  /** False: computed anew, and not kept. */
  cache?: boolean;
  /** False: plain records. */
  toEntity?: boolean;
  /**
   * False silences the log line of `loadProgramPmfms`, even when the service is in debug mode.
   */
  debug?: boolean;
  /** Without it, the program's first strategy. */
  strategyLabel?: string | null;
}

export interface ProgramPmfmsOptions extends ProgramPartOptions, PmfmSelection {}

/**
 * No strategy label here: a program is read with all its strategies, and the choice is made
 * afterwards.
 */
export interface ProgramReadOptions extends Omit<ProgramPartOptions, 'strategyLabel'> {
  /**
   * By default `no-cache`. With `network-only` the server is asked even when the network is off,
   * instead of the imported programs.
   */
  fetchPolicy?: FetchPolicy;
  /** Replaces the document of whole programs; what it reads is not kept. */
  query?: DocumentNode;
}

export interface ProgramTaxonGroupFilter extends ReferentialFilter {
  /** Label of the program whose groups are suggested. */
  program?: string | null;
}

/**
 * The program's own names are used only when both `programLabel` and `taxonGroupId` are given. The
 * levels count only in the search of the reference data.
 */
export interface ProgramTaxonNameFilter {
  programLabel?: string | null;
  taxonGroupId?: number | null;
  levelId?: number;
  levelIds?: number[];
  searchAttribute?: string;
  searchAttributes?: string[];
}

export interface ProgramImportOptions extends JobOptions {
  /** With a single one, only programs that measure something at this level. */
  acquisitionLevels?: string[];
}

/** What tells whether a user may change a record. */
export interface RecordedData {
  id?: number;
  recorderPerson?: { id?: number } | null;
  recorderDepartment?: { id?: number | null } | null;
}

/**
 * Undefined means that no program has the label. An answer in `Unkept` may be passed on, but is
 * not written to the cache.
 */
type ProgramAnswer = ProgramSource | undefined | Unkept<ProgramSource | undefined>;

const STORE = Program.TYPENAME;
/**
 * Options of a program whose values are ids of location levels. The import reads them to learn
 * which places to bring along.
 */
const LOCATION_LEVELS = [
  ProgramProperties.OBSERVED_LOCATION_LOCATION_LEVEL_IDS,
  ProgramProperties.LANDED_TRIP_FISHING_AREA_LOCATION_LEVEL_IDS,
];
/**
 * Used for a reading that fails and for a program that doesn't exist, so callers find the same
 * code in both cases.
 */
const LOAD_PROGRAM_ERROR = referentialError(
  'LOAD_PROGRAM_ERROR',
  'PROGRAM.ERROR.LOAD_PROGRAM_ERROR',
);

/**
 * Programs for data entry: their options, and what a strategy measures and allows. Answers from what the device keeps of
 * the server's answers, from the server, or offline from the imported programs.
 */
@Injectable({ providedIn: 'root' })
export class ProgramRefService extends BaseReferentialService<Program, ProgramRefFilter> {
  private readonly account = inject(AccountService);
  private readonly cache = inject(ResponseCache);
  private readonly entities = inject(EntitiesStorage);
  private readonly referentialRefs = inject(ReferentialRefService);
  /** Programs read from the device: nothing that is made of them may pass for an answer of the server. */
  private readonly localPrograms = new WeakSet<ProgramSource>();
  /** Just read from the server: there is nothing newer. */
  private readonly latestPrograms = new WeakSet<ProgramSource>();
  private readonly renewedPrograms = inject(RenewedPrograms);
  /** By label. */
  private readonly renewals = new Map<string, Promise<ProgramSource | undefined>>();
  /**
   * Calls `super`, because the override in this class goes through `changes` itself and would end
   * up calling this function again.
   */
  private readonly changes = new SharedChanges((id, interval) =>
    super.listenChanges(id, { interval }),
  );

  constructor() {
    super(Program, {
      queries: PROGRAM_REF_QUERIES,
      subscriptions: PROGRAM_REF_SUBSCRIPTIONS,
      filterAsObjectFn: (filter) => ReferentialFilter.asPodObject(filter ?? {}),
    });
  }

  canUserWrite(data: RecordedData | null | undefined): boolean {
    if (!data || !this.account.hasMinProfile('USER')) return false;
    // A record without id has not been saved yet, so any user with the profile may write it.
    if (isNil(data.id)) return true;
    const recorderId = data.recorderPerson?.id;
    // The recorder may write, and otherwise the department decides. Without the nil check, a
    // record with no recorder would match a missing account, as undefined equals undefined.
    return (
      (isNotNil(recorderId) && recorderId === this.account.account?.id) ||
      this.account.canUserWriteDataForDepartment(data.recorderDepartment)
    );
  }

  /**
   * Fails when neither the server nor, without network, the device has a program of that label. One that the device has
   * kept is followed by the server's, where that has changed.
   */
  watchByLabel(label: string, options?: ProgramReadOptions): Observable<Program> {
    // The kept program is shown at once, and the comparison with the server starts after it. When
    // the source gives another program, `switchMap` drops the comparison that was under way for
    // the former one.
    return this.watchSource(label, options).pipe(
      switchMap((program) => concat(of(program), this.watchRenewal(program))),
      map((program) => {
        // Also reached when the program has been deleted since: the renewal then gives undefined,
        // and the page gets the error after the kept program.
        if (!program) throw LOAD_PROGRAM_ERROR;
        return modelOrPlain(Program, program, options);
      }),
    );
  }

  /** Nothing when no program has the label. */
  async loadByLabel(label: string, options?: ProgramReadOptions): Promise<Program | undefined> {
    const load = () => this.loadSource(label, options);
    // Another document may bring only part of a program, so its answer must not be stored under
    // the key of whole ones. `answerOf` takes the program out of `Unkept`.
    const program =
      options?.cache === false || options?.query
        ? answerOf(await load())
        : await this.cache.getOrSet(programKey(label), load, PROGRAM_CACHE_GROUP);
    return program ? modelOrPlain(Program, program, options) : undefined;
  }

  async existsByLabel(label: string | null | undefined): Promise<boolean> {
    if (isNilOrBlank(label)) return false;
    // Only the id matters, so no model is built. The answer goes through the cache like any other
    // reading by label.
    return isNotNil((await this.loadByLabel(label, { toEntity: false }))?.id);
  }

  /** The quantities that a form shows, in their order. */
  watchProgramPmfms(
    programLabel: string,
    options?: ProgramPmfmsOptions,
  ): Observable<DenormalizedPmfmStrategy[]> {
    // For a missing program the inner stream gives undefined, which is held back: a watcher hears
    // nothing, whereas `loadProgramPmfms` fails.
    return this.watchPmfms(programLabel, options).pipe(filter(isNotNil));
  }

  loadProgramPmfms(
    programLabel: string,
    options?: ProgramPmfmsOptions,
  ): Promise<DenormalizedPmfmStrategy[]> {
    if (this._debug && options?.debug !== false) {
      const level = options?.acquisitionLevel;
      console.debug(`${this._logPrefix} Loading ${programLabel} PMFMs on ${level}`);
    }
    // Takes the first list and leaves. Changes that come later reach only those who watch.
    return firstOf(this.watchPmfms(programLabel, options));
  }

  watchGears(programLabel: string, options?: ProgramPartOptions): Observable<ReferentialRef[]> {
    return this.watchGearList(programLabel, options).pipe(filter(isNotNil));
  }

  loadGears(programLabel: string, options?: ProgramPartOptions): Promise<ReferentialRef[]> {
    return firstOf(this.watchGearList(programLabel, options));
  }

  /** Those with the lowest priority level first. */
  watchTaxonGroups(programLabel: string, options?: ProgramPartOptions): Observable<TaxonGroup[]> {
    return this.watchTaxonGroupList(programLabel, options).pipe(filter(isNotNil));
  }

  loadTaxonGroups(programLabel: string, options?: ProgramPartOptions): Promise<TaxonGroup[]> {
    return firstOf(this.watchTaxonGroupList(programLabel, options));
  }

  /** Plain records; groups without names are left out. */
  loadTaxonNamesByTaxonGroupIdMap(
    programLabel: string,
    options?: ProgramPartOptions,
  ): Promise<Record<number, TaxonName[]>> {
    // Indexes the names by group id: groups 5 with two names and 6 with none give a record with
    // the key 5 alone. `suggestTaxonNames` relies on that gap to tell that it must search
    // elsewhere.
    const read = (strategy: StrategySource | undefined) =>
      Object.fromEntries(
        taxonGroupsOf(strategy)
          .filter(({ taxonNames }) => taxonNames?.length)
          .map(({ id, taxonNames }) => [id, taxonNames as TaxonName[]]),
      );
    return firstOf(this.watchPart('programTaxonNameByGroup', programLabel, options, read));
  }

  /** The program's own groups when it has any, else those of the reference data. */
  async suggestTaxonGroups(
    value: unknown,
    filter?: ProgramTaxonGroupFilter | null,
  ): Promise<LoadResult<TaxonGroup | ReferentialRef>> {
    // `program` is taken out because it chooses the source and is no criterion for the reference
    // data.
    const { program, ...others } = filter ?? {};
    if (program) {
      const groups = await this.loadTaxonGroups(program, { toEntity: false });
      // Once the program has groups, they alone are searched, even if none matches what is typed.
      if (groups.length) return suggestSpecies(groups, value, searchedBy(others));
    }
    // `entityName` and `levelId` come after the spread, so the caller's filter can't replace them.
    const found = await this.referentialRefs.suggest(value, {
      ...others,
      entityName: 'TaxonGroup',
      levelId: TaxonGroupIds.FAO,
    });
    return putCodeFirst(found, value);
  }

  /** The names that the program lists for the group, else those of the reference data, if need be of any group. */
  async suggestTaxonNames(
    value: unknown,
    filter: ProgramTaxonNameFilter,
  ): Promise<LoadResult<TaxonName>> {
    const { programLabel, taxonGroupId, levelId, levelIds, searchAttribute, searchAttributes } =
      filter;
    if (programLabel && isNotNil(taxonGroupId)) {
      const names = (await this.loadTaxonNamesByTaxonGroupIdMap(programLabel))[taxonGroupId];
      // A group found here has at least one name. If none matches, the empty result stands and the
      // reference data is not searched.
      if (names) return suggestSpecies(names, value, searchedBy(filter));
    }
    // The criteria without the group, ready for a second search.
    const common = { levelId, levelIds, searchAttribute, searchAttributes };
    const result = await this.referentialRefs.suggestTaxonNames(value, {
      ...common,
      taxonGroupId: taxonGroupId ?? undefined,
    });
    // An empty result is final only when no group was asked for. With group 9999, which doesn't
    // exist, `Solea solea` is found by the second search.
    if (result.data.length || isNil(taxonGroupId)) return result;
    return this.referentialRefs.suggestTaxonNames(value, common);
  }

  /**
   * Replaces the programs on the device. After a failure it keeps those that it had, and always those that have gone out of
   * use: records name them.
   */
  async executeImport(
    progression: BehaviorSubject<number>,
    options?: ProgramImportOptions,
  ): Promise<void> {
    console.info(`${this._logPrefix} Importing programs...`);
    try {
      const filter = this.importFilter(options?.acquisitionLevels);
      // Sorting by id gives the pages a steady order. The records stay plain, as the store takes
      // them, and the pages account for 90 % of the progress, the places for the other 10 %: 90
      // and 10 of a maximum of 100.
      const { data } = await JobUtils.fetchAllPages<ProgramSource>(
        (offset, size) =>
          this.loadAll(offset, size, 'id', 'asc', filter, {
            query: PROGRAM_REF_QUERIES.loadAllWithTotalAndStrategy,
            fetchPolicy: 'no-cache',
            toEntity: false,
            debug: false,
          }) as Promise<LoadResult<ProgramSource>>,
        progression,
        { maxProgression: (options?.maxProgression ?? 100) * 0.9 },
      );
      const inUse = new Set(data.map(({ id }) => id));
      // Whatever the device holds that the server's answer doesn't contain, including programs
      // that the filter left out.
      const before = await this.entities.loadAll<ProgramSource>(STORE, {
        filter: ({ id }) => !inUse.has(id),
      });
      // The final save resets the store, so these must be written again to survive it. They are
      // copied with the disabled status, and the stored records are not altered.
      const outOfUse = before.data.map((each) => ({ ...each, statusId: StatusIds.DISABLE }));
      const levelIds = locationLevelsOf(data);
      // Without further levels there are no places to fetch, and the last tenth of the progress is
      // not reported here.
      if (levelIds.length) {
        const maxProgression = (options?.maxProgression ?? 100) * 0.1;
        const places = { entityName: 'Location', levelIds, maxProgression };
        await this.referentialRefs.executeImportEntity(progression, places);
      }
      // Last: cut off before, a prepared device would have programs without their places.
      await this.entities.saveAll([...data, ...outOfUse], { entityName: STORE, reset: true });
    } catch (error) {
      console.error(`${this._logPrefix} Error during programs importation`, error);
      // Passed on so that the caller knows of the failure. The save is the last step, so an error
      // before it leaves the stored programs as they were.
      throw error;
    }
  }

  /** All who listen to one program share a subscription. */
  override listenChanges(
    id: number,
    options?: { interval?: number },
  ): Observable<Program | undefined> {
    // Thrown at the call itself, not through the observable.
    if (isNil(id)) throw new Error("Missing argument 'id' ");
    return this.changes.listen(id, options?.interval);
  }

  listenChangesByLabel(
    label: string,
    options?: { interval?: number; toEntity?: boolean },
  ): Observable<Program | undefined> {
    if (isNil(label)) throw new Error("Missing argument 'label' ");
    // Opens a subscription by label, apart from the shared ones, which go by id.
    return this.graphql
      .subscribe<{ data?: ProgramSource | null }>({
        query: PROGRAM_REF_SUBSCRIPTIONS.listenChanges,
        variables: { label, interval: options?.interval ?? 10 },
        error: referentialError('SUBSCRIBE_REFERENTIAL_ERROR'),
      })
      .pipe(
        map((result) => {
          // An answer without data stands for a deletion: the listener gets undefined and the
          // stream goes on.
          if (result?.data) return modelOrPlain(Program, result.data, options);
          console.warn(`${this._logPrefix} Deleted on the server: ${label}`);
          return undefined;
        }),
      );
  }

  async clearCache(): Promise<void> {
    console.info(`${this._logPrefix} Clearing program cache...`);
    // Takes away the programs and also the lists made from them, since all are stored in this
    // group.
    await this.cache.clearGroup(PROGRAM_CACHE_GROUP);
  }

  private watchPmfms(
    programLabel: string,
    options?: ProgramPmfmsOptions,
  ): Observable<DenormalizedPmfmStrategy[] | undefined> {
    // Models are built after the cache, so one stored list serves callers who want models and
    // callers who want plain records.
    return this.watchPart('programPmfms', programLabel, options, (strategy) =>
      selectPmfms(strategy, options ?? {}),
    ).pipe(map((pmfms) => convertAll(DenormalizedPmfmStrategy, pmfms, options)));
  }

  private watchGearList(
    programLabel: string,
    options?: ProgramPartOptions,
  ): Observable<ReferentialRef[] | undefined> {
    return this.watchPart('programGears', programLabel, options, gearsOf).pipe(
      map((gears) => convertAll(ReferentialRef, gears, options)),
    );
  }

  private watchTaxonGroupList(
    programLabel: string,
    options?: ProgramPartOptions,
  ): Observable<TaxonGroup[] | undefined> {
    return this.watchPart('programTaxonGroups', programLabel, options, taxonGroupsOf).pipe(
      map((groups) => convertAll(TaxonGroup, groups, options)),
    );
  }

  /** What `read` makes of the strategy; nothing when there is no such program. */
  private watchPart<T extends object>(
    name: string,
    programLabel: string,
    options: ProgramPartOptions | undefined,
    read: (strategy: StrategySource | undefined) => T,
  ): Observable<T | undefined> {
    // These two don't change what is computed, so they stay out of the key. The other options do
    // belong to it.
    const { cache, toEntity: _toEntity, ...others } = options ?? {};
    // A function and not a stream, so that nothing is read unless the cache asks for it.
    const source = (): Observable<T | undefined | Unkept<T | undefined>> =>
      this.watchSource(programLabel).pipe(
        switchMap((program) => this.withStrategy(program, options?.strategyLabel)),
        map((program) => {
          if (!program) return undefined;
          // An unknown label gives no strategy. `read` is still called, and its result is passed
          // on in `Unkept`, so that a strategy created later isn't hidden by a stored empty list.
          const strategy = strategyOf(program, options?.strategyLabel);
          // The part takes the age of its program, and so expires with it instead of starting a
          // new period.
          const part = this.cache.withAgeOf(read(strategy), program);
          return strategy && !this.localPrograms.has(program) ? part : new Unkept(part);
        }),
      );
    if (cache === false) return source().pipe(map(answerOf));
    // For example `programPmfms|SEA-OBS|{"acquisitionLevel":"TRIP"}`. `JSON.stringify` leaves out
    // undefined values, so an option set to undefined shares the entry of one that is not given.
    const key = [name, programLabel, JSON.stringify(others)].join('|');
    return this.cache.watch<T | undefined>(key, source, PROGRAM_CACHE_GROUP);
  }

  /** A strategy may be newer than the program that the device has kept. */
  private async withStrategy(
    program: ProgramSource | undefined,
    strategyLabel: string | null | undefined,
  ): Promise<ProgramSource | undefined> {
    // Without a label the first strategy will do, and without network there is nothing newer to
    // fetch.
    if (!program?.label || !strategyLabel || this.network.offline) return program;
    if (strategyOf(program, strategyLabel)) return program;
    const load = () => this.loadSource(program.label!, undefined);
    // Replaces the kept program, so the next part finds the strategy without a request. A label
    // that the server doesn't know either causes a new reading each time its part is computed.
    return this.cache.renew(programKey(program.label), load, PROGRAM_CACHE_GROUP);
  }

  /** The plain program; nothing when no program has the label. */
  private watchSource(
    label: string,
    options?: ProgramReadOptions,
  ): Observable<ProgramSource | undefined> {
    // Where to read is decided when the source is started, so a later start follows the state of
    // the network at that moment.
    const source = (): Observable<ProgramAnswer> =>
      this.readsLocally(options)
        ? this.entities
            .watchAll<ProgramSource>(STORE, byLabel(label))
            .pipe(map(({ data }) => this.markAsLocal(data[0])))
        : this.graphql
            .watchQuery<{ data?: ProgramSource | null }>({
              ...programQuery(label, options),
              error: referentialError('LOAD_REFERENTIAL_ERROR'),
            })
            .pipe(
              // After a gap, the next page finds out what has changed, and forgets what was made of the former program.
              take(1),
              map((result) => this.markAsLatest(result.data)),
            );
    // Same rule as in `loadByLabel`: only whole programs, read by the usual document, are stored.
    if (options?.cache === false || options?.query) return source().pipe(map(answerOf));
    return this.cache.watch<ProgramSource | undefined>(
      programKey(label),
      source,
      PROGRAM_CACHE_GROUP,
    );
  }

  private watchRenewal(kept: ProgramSource | undefined): Observable<ProgramSource | undefined> {
    // Nothing to compare for a missing program, without network, or for a record that came from
    // the server just now.
    if (!kept?.label || this.network.offline || this.latestPrograms.has(kept)) return EMPTY;
    const { label } = kept;
    return defer(() => {
      // Pages that open the same program together share one comparison. The entry is removed when
      // it ends, so that a later page compares again. `finally` runs asynchronously, hence after
      // the `set` below.
      const renewal =
        this.renewals.get(label) ??
        this.renew(kept, label).finally(() => this.renewals.delete(label));
      this.renewals.set(label, renewal);
      // When nothing has changed this gives the same object as `kept`, and the filter recognizes
      // it by identity.
      return renewal;
    }).pipe(filter((program) => program !== kept));
  }

  /** The kept program itself when it is the latest, or when the server can't tell. */
  private async renew(kept: ProgramSource, label: string): Promise<ProgramSource | undefined> {
    try {
      // Asks for the dates alone, which spares reading the whole program when it is unchanged.
      const { data } = await this.graphql.query<{ data?: ProgramSource | null }>({
        ...programQuery(label, { query: PROGRAM_REF_QUERIES.loadDates }),
        error: LOAD_PROGRAM_ERROR,
      });
      // Without data the program is gone from the server. The method then goes on, and the reading
      // below gives undefined.
      if (data && datesOf(data) === datesOf(kept)) return kept;
      const program = await this.loadSource(label, undefined);
      // The network was lost since.
      if (program instanceof Unkept) return kept;
      // Drop first, store after. The other way round, the new program would be dropped along with
      // the old lists, and `getOrSet` would find the former program still in place.
      await dropCachedPrograms(this.cache);
      await this.cache.getOrSet(programKey(label), async () => program, PROGRAM_CACHE_GROUP);
      // Announced once the cache holds the new program, so that whoever reads again on this signal
      // gets it.
      this.renewedPrograms.next(label);
      return program;
    } catch (error) {
      console.warn(`${this._logPrefix} Cannot tell whether ${label} has changed`, error);
      // A failure here must not take away a program that is already on the screen.
      return kept;
    }
  }

  private async loadSource(
    label: string,
    options: ProgramReadOptions | undefined,
  ): Promise<ProgramAnswer> {
    // The one-time counterpart of `watchSource`: same choice of source and same marks, but a
    // single answer.
    if (this.readsLocally(options)) {
      const { data } = await this.entities.loadAll<ProgramSource>(STORE, byLabel(label));
      return this.markAsLocal(data[0]);
    }
    const { data } = await this.graphql.query<{ data?: ProgramSource | null }>({
      ...programQuery(label, options),
      error: LOAD_PROGRAM_ERROR,
    });
    return this.markAsLatest(data);
  }

  private readsLocally(options: ProgramReadOptions | undefined): boolean {
    // The network state decides, unless the caller insists on the server.
    return this.network.offline && options?.fetchPolicy !== 'network-only';
  }

  /**
   * A missing program is wrapped too, so its absence offline isn't stored as if the server had
   * said so.
   */
  private markAsLocal(program: ProgramSource | undefined): Unkept<ProgramSource | undefined> {
    if (program) this.localPrograms.add(program);
    return new Unkept(program);
  }

  /**
   * Turns null into undefined, so that callers have one value to test. The answer is not wrapped,
   * so even an absence may be stored.
   */
  private markAsLatest(program: ProgramSource | null | undefined): ProgramSource | undefined {
    if (program) this.latestPrograms.add(program);
    return program ?? undefined;
  }

  private importFilter(acquisitionLevels: string[] = []): ProgramRefFilter {
    const filter = { statusIds: [StatusIds.ENABLE, StatusIds.TEMPORARY] };
    // With several levels the filter drops the criterion, and programs of every level are
    // imported.
    if (acquisitionLevels.length > 1) {
      console.warn(`${this._logPrefix} Cannot request on many acquisition level (not implemented)`);
    }
    if (acquisitionLevels.length !== 1) return filter;
    // A single level, for example TRIP, is searched as the label of the acquisition level of a
    // quantity in one of the strategies.
    return {
      ...filter,
      searchJoin: 'strategies/pmfms/acquisitionLevel',
      searchAttribute: 'label',
      searchText: acquisitionLevels[0],
    };
  }
}

/** Where programs let something be recorded, apart from the levels that every device has, or that are too large for it. */
function locationLevelsOf(programs: readonly ProgramSource[]): number[] {
  // Widened to `number[]`, so that `includes` accepts any id.
  const known: number[] = Object.values(LocationLevelIds);
  const chosen = programs.flatMap((source) => {
    // Built only to read the options; the import still saves the plain records.
    const program = Program.fromObject(source);
    return LOCATION_LEVELS.flatMap((option) => program.getPropertyAsNumbers(option) ?? []);
  });
  // Removes duplicates, values that are not numbers and levels already known: 7, 7 and NaN leave
  // 7, if it isn't among the known ones.
  return [...new Set(chosen)].filter((id) => Number.isFinite(id) && !known.includes(id));
}

/**
 * Reading, watching and renewing must use the same key, or they would keep separate copies of one
 * program.
 */
function programKey(label: string): string {
  return `programByLabel|${label}`;
}

/**
 * One text to compare, such as `["D",[[1,"D1"]]]`. An added or removed strategy changes it as well
 * as a new date, and so does another order of the strategies.
 */
function datesOf({ updateDate, strategies }: ProgramSource): string {
  return JSON.stringify([updateDate, itemsOf(strategies).map((it) => [it.id, it.updateDate])]);
}

/**
 * By default `no-cache`, because programs are kept by `ResponseCache`. Only the label is sent, and
 * `$id` stays unset.
 */
function programQuery(label: string, options: ProgramReadOptions | undefined) {
  return {
    query: options?.query ?? PROGRAM_REF_QUERIES.load,
    variables: { label },
    fetchPolicy: options?.fetchPolicy ?? 'no-cache',
  };
}

function byLabel(label: string) {
  // Exact match, first record only. Without a match `data[0]` is undefined, which stands for no
  // such program.
  return { offset: 0, size: 1, filter: (program: ProgramSource) => program.label === label };
}

function convertAll<T extends { fromObject(source: never): unknown }>(
  type: new () => T,
  sources: EntitySource<T>[] | undefined,
  options: ProgramPartOptions | undefined,
): T[] | undefined {
  // Undefined passes through unchanged, so that a missing program stays distinct from an empty
  // list.
  return sources && (options?.toEntity === false ? (sources as T[]) : toModels(type, sources));
}

async function firstOf<T>(parts: Observable<T | undefined>): Promise<T> {
  const part = await firstValueFrom(parts);
  // An empty list is a valid answer; only undefined, the sign of a missing program, becomes an
  // error.
  if (part === undefined) throw LOAD_PROGRAM_ERROR;
  return part;
}

function searchedBy({
  searchAttribute,
  searchAttributes,
}: Pick<ReferentialFilter, 'searchAttribute' | 'searchAttributes'>) {
  // Searches labels and names unless the caller lists other attributes.
  return { searchAttribute, searchAttributes: searchAttributes ?? ['label', 'name'] };
}
