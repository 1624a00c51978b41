/*
 * Serves the strategy editor: it loads, saves and deletes strategies, checks and numbers their
 * labels, and offers analytic references. Generic work is left to the base class, and the
 * overrides add what is special to strategies. On the way out, serialization names parts by
 * identifier and sends explicit nulls; on the way back, the identifiers given by the server are
 * copied into the object being edited. Writing also drops the cached programs and stored efforts,
 * so that data screens and sampling lists do not go on with old answers.
 */
import { inject, Injectable } from '@angular/core';
import type { ApolloCache } from '@apollo/client/core';
import { Observable } from 'rxjs';
import { AccountService } from '@core/account/account.service';
import { isNil, isNilOrBlank, ListArguments, LoadResult, SortDirection } from '@core/functions';
import { FetchPolicy } from '@core/graphql/graphql-options';
import {
  AsObjectOptions,
  EntitySource,
  PlainObject,
  ReferentialRef,
  ReferentialUtils,
} from '@core/model';
import { EntityListenOptions, EntitySaveOptions } from '@core/services/base-entity.service';
import { ResponseCache } from '@core/storage/response-cache';
import { AppliedStrategy } from '@referential/model/applied-strategy';
import { PmfmStrategy } from '@referential/model/pmfm-strategy';
import { referentialError } from '@core/services/referential-error-codes';
import { ReferentialFilter } from '@core/model/referential-filter';
import { Strategy } from '@referential/model/strategy';
import { toModels } from '@referential/model/to-models';
import { BaseReferentialService } from './base-referential.service';
import { dropCachedPrograms } from './cached-programs';
import { copySaved } from './copy-saved';
import { listQueryVariables } from './list-query-variables';
import { copySavedPmfmStrategies } from './saved-strategy-parts';
import { LOAD_STRATEGY_ERROR } from './strategy-ref.service';
import { StrategyMutations, StrategyQueries, StrategySubscriptions } from './strategy.queries';
import { suggestReferences } from './suggest-references';

/** The level of a strategy is its program. */
export type StrategyFilter = ReferentialFilter;

const LOAD_LABEL_ERROR = referentialError(
  'LOAD_PROGRAM_ERROR',
  'PROGRAM.STRATEGY.ERROR.LOAD_STRATEGY_LABEL_ERROR',
);
const LOAD_ANALYTIC_REFERENCES_ERROR = referentialError(
  'LOAD_STRATEGY_ANALYTIC_REFERENCES_ERROR',
  'PROGRAM.STRATEGY.ERROR.LOAD_STRATEGY_REFERENCES_ERROR',
);

/** Reads and edits the strategies of programs. Data screens read a strategy anew after each change. */
@Injectable({ providedIn: 'root' })
export class StrategyService extends BaseReferentialService<Strategy, StrategyFilter> {
  private readonly account = inject(AccountService);
  private readonly responseCache = inject(ResponseCache);

  constructor() {
    super(Strategy, {
      queries: StrategyQueries,
      mutations: StrategyMutations,
      subscriptions: StrategySubscriptions,
      // The list queries declare their filter as required, so null becomes an empty filter.
      filterAsObjectFn: (filter) => ReferentialFilter.asPodObject(filter ?? {}),
    });
  }

  /** Whether an enabled strategy has the label, in one program or in any. */
  async existsByLabel(
    label: string,
    options?: { programId?: number; excludedIds?: number[]; fetchPolicy?: FetchPolicy },
  ): Promise<boolean> {
    if (isNilOrBlank(label)) throw new Error("Missing argument 'label' ");
    // The program is filtered as levelId. For '2026-BIO-0001' in program 2 without strategy 3 the
    // count is 0, hence false. An editor passes its own identifier this way, or a strategy would
    // clash with itself.
    const { programId: levelId, excludedIds, fetchPolicy } = options ?? {};
    const { total } = await this.graphql.query<{ total?: number | null }>({
      query: StrategyQueries.count,
      variables: { filter: ReferentialFilter.asPodObject({ label, levelId, excludedIds }) },
      fetchPolicy,
      error: LOAD_STRATEGY_ERROR,
    });
    // A missing total counts as 0, so the label is then reported as not in use.
    return Number(total ?? 0) > 0;
  }

  /** The next free label that begins with the prefix, as the server numbers them. */
  async computeNextLabel(
    programId: number,
    labelPrefix: string,
    nbDigit: number,
  ): Promise<string | undefined> {
    if (this._debug) console.debug(`${this._logPrefix} Loading strategy next label...`);
    // Must reach the server, as a label from the cache may have been used since. The answer has no
    // data alias and is read by its field name. Program 2, '2026-BIO-' and 4 digits give, for
    // instance, '2026-BIO-0004'.
    const { strategyNextLabel } = await this.graphql.query<{ strategyNextLabel?: string }>({
      query: StrategyQueries.nextLabel,
      variables: { programId, labelPrefix, nbDigit },
      fetchPolicy: 'network-only',
      error: LOAD_LABEL_ERROR,
    });
    return strategyNextLabel;
  }

  async loadAllAnalyticReferences(
    ...[offset, size, sortBy, sortDirection, filter]: ListArguments<ReferentialFilter>
  ): Promise<LoadResult<ReferentialRef>> {
    // Repeated searches are answered from the Apollo cache. The query selects no total, so the
    // result has none either.
    const { data } = await this.graphql.query<{ data?: EntitySource<ReferentialRef>[] | null }>({
      query: StrategyQueries.analyticReferences,
      variables: {
        ...listQueryVariables(offset, size, sortBy, sortDirection),
        filter: ReferentialFilter.asPodObject(filter),
      },
      fetchPolicy: 'cache-first',
      error: LOAD_ANALYTIC_REFERENCES_ERROR,
    });
    return { data: toModels(ReferentialRef, data) };
  }

  suggestAnalyticReferences(
    value: unknown,
    filter?: ReferentialFilter | null,
    sortBy?: string | null,
    sortDirection?: SortDirection | null,
  ): Promise<LoadResult<ReferentialRef>> {
    // The typed text is spread last and replaces a search text in the given filter, even when
    // nothing was typed and it is undefined.
    return suggestReferences(value, (size, searchText) =>
      this.loadAllAnalyticReferences(0, size, sortBy, sortDirection, { ...filter, searchText }),
    );
  }

  /** The rights are the same for all strategies. */
  canUserWrite(_strategy?: Strategy | null): boolean {
    return this.account.isSupervisor();
  }

  /** Settles when open lists show the strategy, too. */
  override async save(strategy: Strategy, options?: EntitySaveOptions): Promise<Strategy> {
    // Done before writing as well, because a save that fails skips the steps below, and the caches
    // are then already empty.
    await this.clearCache();
    const saved = await super.save(strategy, options);
    // A screen may have read the old state while the server was saving.
    await this.clearCache();
    // Lists may be watched with or without a total, so both documents are read again. This comes
    // after the save, or the lists would still show the former state.
    await this.refetchMutableQuery({
      queries: [StrategyQueries.loadAll, StrategyQueries.loadAllWithTotal],
    });
    return saved;
  }

  override async delete(strategy: Strategy, options?: EntitySaveOptions): Promise<unknown> {
    // When the deletion fails, the error leaves the method here and the caches stay as they are.
    const result = await super.delete(strategy, options);
    await this.clearCache();
    return result;
  }

  /** What comes holds the new date, but not the strategy's parts. */
  override listenChanges(
    id: number,
    options?: EntityListenOptions,
  ): Observable<Strategy | undefined> {
    // An interval of 0 counts as missing and becomes 10. Variables given in the options replace
    // these, as they are spread later.
    const variables = { entityName: 'Strategy', id, interval: options?.interval || 10 };
    return super.listenChanges(id, { variables, ...options });
  }

  /** The server takes PMFMs by their identifier, and works out itself what data forms need of them. */
  override asObject(strategy: Strategy, options?: AsObjectOptions): PlainObject {
    const { denormalizedPmfms: _, ...target } = super.asObject(strategy, options);
    // These plain entries are paired with the model's by index below, so both lists must keep the
    // same order and length.
    const pmfms = target['pmfms'] as EntitySource<PmfmStrategy>[] | undefined;
    // An entry with PMFM 1 is sent with pmfmId 1, one that only has pmfmId 8 keeps 8, and one with
    // neither gets null. Whether a default is empty is read from the model, not from the plain
    // entry: a calculated one with 5 in the model is serialized without a default and must not get
    // a null. A default of 0 is not empty. Without a list of entries, none is made up.
    return {
      ...target,
      // An absent field would keep what the server has: another quantity in the entry would stand beside the former one.
      pmfms: pmfms?.map(({ pmfm, ...others }, index) => ({
        ...others,
        pmfmId: pmfm?.id ?? others.pmfmId ?? null,
        parameter: others.parameter ?? null,
        matrix: others.matrix ?? null,
        fraction: others.fraction ?? null,
        method: others.method ?? null,
        ...(isNil(strategy.pmfms![index].defaultValue) && { defaultValue: null }),
      })),
    };
  }

  override copyIdAndUpdateDate(
    saved: EntitySource<Strategy> | null | undefined,
    strategy: Strategy,
  ): void {
    if (!saved) return;
    // Comes first, because a new strategy has no identifier until then, and the parts below take
    // theirs from it.
    super.copyIdAndUpdateDate(saved, strategy);
    strategy.programId = saved.programId;
    const { id: strategyId, appliedStrategies, pmfms } = strategy;
    // Parts missing from the answer are left alone. Applied strategies are paired by location, as
    // new ones have no identifier to compare.
    if (saved.appliedStrategies) {
      appliedStrategies?.forEach((applied) => (applied.strategyId = strategyId));
      const answers = toModels(AppliedStrategy, saved.appliedStrategies);
      copySaved(answers, appliedStrategies ?? [], [
        (a, b) => ReferentialUtils.equals(a.location, b.location),
      ]);
    }
    // Entries can have the same quantity and level and differ only by gear, so they are matched by
    // a function of their own instead of by one reference.
    if (saved.pmfms) {
      pmfms?.forEach((pmfm) => (pmfm.strategyId = strategyId));
      copySavedPmfmStrategies(toModels(PmfmStrategy, saved.pmfms), pmfms ?? []);
    }
  }

  /** Data screens read programs and strategies from the server again. */
  async clearCache(): Promise<void> {
    await dropCachedPrograms(this.responseCache);
  }

  /**
   * Label and program go together, since another program may use the same label. For NEW-3 in
   * program 1 this gives the label with levelId 1.
   */
  protected override codeFilterOf({ label, programId }: Strategy): StrategyFilter {
    return { label, levelId: programId };
  }

  /**
   * No arguments are named in the eviction, so Apollo forgets the extraction field for all
   * arguments it was asked with.
   */
  protected override onWritten(cache: ApolloCache): void {
    super.onWritten(cache);
    // The efforts of sampling strategies.
    cache.evict({ id: 'ROOT_QUERY', fieldName: 'extraction' });
  }
}
