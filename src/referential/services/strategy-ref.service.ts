/*
 * Finds a strategy by its label for screens that enter data, and follows the changes of a program.
 * Watching and loading by label share one path, which goes through the response cache unless told
 * not to, and reads imported programs when offline or the server otherwise. Plain records travel
 * along that path, and become models only at its end, as the options of the caller ask. What is
 * kept goes into one cache group, which can be emptied as a whole.
 */
import { inject, Injectable } from '@angular/core';
import { filter, firstValueFrom, map, Observable } from 'rxjs';
import { isNil, isNotNil, toNumber } from '@core/functions';
import { FetchPolicy } from '@core/graphql/graphql-options';
import { EntitiesStorage } from '@core/storage/entities-storage';
import { answerOf, ResponseCache, Unkept } from '@core/storage/response-cache';
import { Program, ProgramSource } from '@referential/model/program';
import { referentialError } from '@core/services/referential-error-codes';
import { ReferentialFilter } from '@core/model/referential-filter';
import { modelOrPlain } from '@core/services/model-or-plain';
import { Strategy } from '@referential/model/strategy';
import { toModels } from '@referential/model/to-models';
import { BaseReferentialService } from './base-referential.service';
import { STRATEGY_CACHE_GROUP } from './cached-programs';
import { itemsOf, StrategySource } from './program-strategy';
import { SharedChanges } from './shared-changes';
import { StrategyRefQueries, StrategyRefSubscriptions } from './strategy-ref.queries';

export interface StrategyReadOptions {
  /** Labels are unique in one program only. */
  programId?: number | string | null;
  /** False: read anew, and not kept. */
  cache?: boolean;
  /** False: plain records. */
  toEntity?: boolean;
  /**
   * Counts only when the server is asked; without it the query runs with 'no-cache'.
   */
  fetchPolicy?: FetchPolicy;
  debug?: boolean;
}

export const LOAD_STRATEGY_ERROR = referentialError('LOAD_STRATEGY_ERROR', 'ERROR.LOAD_ERROR');

/** Strategies for data entry. Offline they come from the imported programs. */
@Injectable({ providedIn: 'root' })
export class StrategyRefService extends BaseReferentialService<Strategy> {
  private readonly cache = inject(ResponseCache);
  private readonly entities = inject(EntitiesStorage);
  /**
   * Opens the server subscription for a program and an interval. It is one field of a single root
   * service, since listeners can share a subscription only when they go through the same object.
   */
  private readonly changes = new SharedChanges((programId, interval) =>
    this.graphql
      .subscribe<{ data?: StrategySource[] | null }>({
        query: StrategyRefSubscriptions.listenChangesByProgram,
        variables: { programId, interval },
        error: referentialError('SUBSCRIBE_REFERENTIAL_ERROR'),
      })
      .pipe(map((result) => toModels(Strategy, result?.data))),
  );

  constructor() {
    super(Strategy, {
      queries: StrategyRefQueries,
      // The list queries declare their filter as required, so a missing one is replaced by an
      // empty one.
      filterAsObjectFn: (filter) => ReferentialFilter.asPodObject(filter ?? {}),
    });
  }

  watchByLabel(label: string, options?: StrategyReadOptions): Observable<Strategy> {
    // An unknown label gives no value here, so a watcher just waits until the strategy exists.
    return this.watchSource(label, options).pipe(
      filter(isNotNil),
      map((strategy) => modelOrPlain(Strategy, strategy, options)),
    );
  }

  /** Nothing when no strategy has the label. */
  async loadByLabel(label: string, options?: StrategyReadOptions): Promise<Strategy | undefined> {
    // Takes the first answer and stops watching. Unlike the watching method, it lets an undefined
    // answer through, or the promise could wait for a label that nobody uses.
    const strategy = await firstValueFrom(this.watchSource(label, options));
    return strategy && modelOrPlain(Strategy, strategy, options);
  }

  /** The strategies of the program that have changed. All who listen to one program share a subscription. */
  listenChangesByProgram(
    programId: number,
    options?: { interval?: number },
  ): Observable<Strategy[]> {
    // Thrown at the call itself, not sent through the observable.
    if (isNil(programId)) throw new Error("Missing argument 'programId' ");
    return this.changes.listen(programId, options?.interval);
  }

  async clearCache(): Promise<void> {
    console.info(`${this._logPrefix} Clearing strategy cache...`);
    await this.cache.clearGroup(STRATEGY_CACHE_GROUP);
  }

  private watchSource(
    label: string,
    options: StrategyReadOptions | undefined,
  ): Observable<StrategySource | undefined> {
    const programId = toNumber(options?.programId);
    // A function, so that the network state is looked at when the reading starts.
    const read = (): Observable<StrategySource | undefined | Unkept<StrategySource | undefined>> =>
      this.network.offline
        ? this.watchLocally(label, programId)
        : this.watchRemotely(label, programId, options?.fetchPolicy);
    if (options?.cache === false) return read().pipe(map(answerOf));
    // The program belongs in the key because two programs may use one label. The fetch policy and
    // the wish for models do not: callers that differ only in these share an entry.
    const key = ['strategyByLabel', label, programId].join('|');
    return this.cache.watch<StrategySource | undefined>(key, read, STRATEGY_CACHE_GROUP);
  }

  private watchLocally(
    label: string,
    programId: number | undefined,
  ): Observable<Unkept<StrategySource | undefined>> {
    // Without a program identifier all imported programs are searched, and the first strategy with
    // the label wins.
    const programs = {
      filter: ({ id }: ProgramSource) => isNil(programId) || id === programId,
    };
    return this.entities.watchAll<ProgramSource>(Program.TYPENAME, programs).pipe(
      map(({ data }) => {
        const strategies = data.flatMap((program) => itemsOf(program.strategies));
        return new Unkept(strategies.find((strategy) => strategy.label === label));
      }),
    );
  }

  private watchRemotely(
    label: string,
    programId: number | undefined,
    fetchPolicy: FetchPolicy = 'no-cache',
  ): Observable<StrategySource | undefined> {
    // One record is enough, so the page size is 1. The program goes into the filter as levelId,
    // and an empty or null list becomes undefined.
    return this.graphql
      .watchQuery<{ data?: StrategySource[] | null }>({
        query: StrategyRefQueries.loadAll,
        variables: { offset: 0, size: 1, filter: { label, levelId: programId } },
        fetchPolicy,
        error: LOAD_STRATEGY_ERROR,
      })
      .pipe(map(({ data }) => data?.[0] ?? undefined));
  }
}
