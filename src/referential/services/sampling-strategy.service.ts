/*
 * Loads sampling strategies and completes them with two things that the strategy query does not
 * bring: parameter groups and efforts. Both `watchAll` and `loadAll` pass their result through
 * `fillEntities`, which runs the two fills side by side and changes the strategies in place.
 * Efforts are queried by strategy id, page by page, then handed out by strategy label and summed
 * by quarter. Deleting depends on the same efforts, as `requireUnused` must pass before
 * `StrategyService` is asked to delete.
 */
import { inject, Injectable } from '@angular/core';
import { Dayjs } from 'dayjs';
import { map, Observable, of, switchMap } from 'rxjs';
import {
  AppError,
  DateUtils,
  DateValue,
  fromDateISOString,
  isNil,
  isNotNil,
  ListArguments,
  LoadResult,
} from '@core/functions';
import { FetchPolicy } from '@core/graphql/graphql-options';
import { EntityListOptions, EntitySaveOptions } from '@core/services/base-entity.service';
import { ParameterLabelGroups } from '@core/model/model-constants';
import { ReferentialErrorCodes } from '@core/services/referential-error-codes';
import { ReferentialFilter } from '@core/model/referential-filter';
import {
  SamplingStrategy,
  StrategyEffort,
  StrategyEffortSource,
} from '@referential/model/sampling-strategy';
import { BaseReferentialService } from './base-referential.service';
import { PmfmService } from './pmfm.service';
import { ReferentialRefService } from './referential-ref.service';
import { SamplingStrategyQueries } from './sampling-strategy.queries';
import { StrategyFilter, StrategyService } from './strategy.service';

export interface SamplingStrategyListOptions extends EntityListOptions {
  /**
   * Both additions are made unless their option is explicitly false.
   */
  withParameterGroups?: boolean;
  withEffort?: boolean;
}

/** A list is readable without its efforts: what went wrong with them stands in `errors`. */
export interface SamplingStrategyResult extends LoadResult<SamplingStrategy> {
  errors?: unknown[];
}

interface EffortOptions {
  fetchPolicy?: FetchPolicy;
}

/**
 * Also decides when loading ends: a page with fewer rows is taken as the last, so the server must
 * be able to send this many at once.
 */
const EFFORT_PAGE_SIZE = 1000;

/** Sampling strategies with the subjects that they measure, the samples expected and those taken. */
@Injectable({ providedIn: 'root' })
export class SamplingStrategyService extends BaseReferentialService<
  SamplingStrategy,
  StrategyFilter
> {
  private readonly strategies = inject(StrategyService);
  private readonly pmfms = inject(PmfmService);
  private readonly referentialRefs = inject(ReferentialRefService);

  constructor() {
    super(SamplingStrategy, {
      queries: {
        loadAll: SamplingStrategyQueries.loadAll,
        loadAllWithTotal: SamplingStrategyQueries.loadAllWithTotal,
      },
      // The queries declare `$filter` as required, so a missing filter is sent as an empty object.
      filterAsObjectFn: (filter) => ReferentialFilter.asPodObject(filter ?? {}),
    });
  }

  override watchAll(
    ...args: ListArguments<StrategyFilter, SamplingStrategyListOptions>
  ): Observable<SamplingStrategyResult> {
    const [offset, size, sortBy, sortDirection, filter, options] = args;
    // When a newer result arrives while efforts are still loading, `switchMap` drops the older
    // one, which therefore can't overtake it.
    return super
      .watchAll(offset, size, sortBy, sortDirection, filter, options)
      .pipe(switchMap((result) => this.fillEntities(result, options)));
  }

  override async loadAll(
    ...args: ListArguments<StrategyFilter, SamplingStrategyListOptions>
  ): Promise<SamplingStrategyResult> {
    const [offset, size, sortBy, sortDirection, filter, options] = args;
    const result = await super.loadAll(offset, size, sortBy, sortDirection, filter, options);
    return this.fillEntities(result, options);
  }

  override async deleteAll(
    strategies: SamplingStrategy[],
    options?: EntitySaveOptions,
  ): Promise<unknown> {
    // Rejects when a strategy is in use, and then nothing is deleted, not even the unused ones in
    // the array.
    await this.requireUnused(strategies);
    return this.strategies.deleteAll(strategies, options);
  }

  /** Fails when samples were taken for one of them, or when that can't be found out, as after its code has changed. */
  async requireUnused(strategies: SamplingStrategy[]): Promise<void> {
    // `fillEfforts` resets what it fills, so it works on copies and the strategies on display keep
    // their efforts.
    const copies = strategies.map((strategy) => strategy.clone());
    await this.fillEfforts(copies, { fetchPolicy: 'network-only' });
    // Efforts are matched by label. If a strategy was renamed from 'A' to 'B', its rows may still
    // say 'A' and find no owner; the empty list then counts as used, because nothing proves the
    // contrary.
    const used = copies.filter(
      ({ efforts, hasRealizedEffort }) => hasRealizedEffort || !efforts.length,
    );
    if (used.length) throw usedError(used);
  }

  watchPmfmIdsByParameterLabels(labels: string[]): Observable<number[]> {
    // Without any label the server would send all PMFMs.
    if (!labels.length) return of([]);
    const filter = { entityName: 'Pmfm', levelLabels: labels };
    return this.referentialRefs
      .watchAll(0, 1000, 'id', 'asc', filter, { withTotal: false })
      .pipe(map(({ data }) => data.map(({ id }) => id).filter(isNotNil)));
  }

  async hasEffort(strategy: SamplingStrategy, options?: EffortOptions): Promise<boolean> {
    // Refreshes the given strategy itself. Without an id nothing is loaded, and the answer rests
    // on the efforts it already holds.
    await this.fillEfforts([strategy], options);
    return strategy.hasRealizedEffort;
  }

  /** What the strategy expects in the quarter of the date; nothing when it expects nothing then. */
  async loadStrategyEffortByDate(
    programLabel: string,
    strategyLabel: string,
    date: DateValue,
  ): Promise<StrategyEffort | undefined> {
    const day = fromDateISOString(date);
    if (!programLabel || !strategyLabel || !day) throw new Error('Missing a required argument');
    const filter = { label: strategyLabel, levelLabel: programLabel };
    // The program is given as the level of the strategy, and one record is enough. The fetch
    // policy applies to the strategy and to its efforts alike.
    const find = async (fetchPolicy: FetchPolicy) => {
      const { data, errors } = await this.loadAll(0, 1, 'label', 'asc', filter, {
        withEffort: true,
        withTotal: false,
        withParameterGroups: false,
        fetchPolicy,
      });
      // `loadAll` only reports failed efforts beside the data. Without this line a failure would
      // look like a quarter in which nothing is expected.
      if (errors?.length) throw errors[0];
      // Several efforts in the quarter become one. With none, or with no such strategy, the result
      // stays undefined.
      return data[0]?.efforts
        .filter((effort) => isInQuarterOf(effort, day.local()))
        .reduce<StrategyEffort | undefined>(sum, undefined);
    };
    // Who is told that nothing is expected has it planned, and tries again.
    return (await find('cache-first')) ?? find('network-only');
  }

  async fillEntities(
    result: SamplingStrategyResult,
    options?: SamplingStrategyListOptions,
  ): Promise<SamplingStrategyResult> {
    if (!result) return result;
    const { data } = result;
    // Failed efforts come back as a list of errors, but a failure of the parameter groups rejects
    // the whole call. The first outcome is skipped, as that fill only writes to the strategies.
    const [, errors] = await Promise.all([
      options?.withParameterGroups !== false && this.fillParameterGroups(data),
      options?.withEffort !== false ? this.tryToFillEfforts(data, options) : [],
    ]);
    // Adds to the errors that the result already had, on a copy of it.
    return errors.length ? { ...result, errors: [...(result.errors ?? []), ...errors] } : result;
  }

  /** Names the groups of parameters of which the strategies measure something. */
  async fillParameterGroups(strategies: SamplingStrategy[]): Promise<void> {
    const groups = Object.keys(ParameterLabelGroups).filter(
      (name) => name !== 'ANALYTIC_REFERENCE',
    );
    const idsByGroup = await this.pmfms.loadIdsGroupByParameterLabels(ParameterLabelGroups);
    strategies.forEach((strategy) => {
      // A group counts when a measured PMFM is in its list of ids, or when the label of a measured
      // parameter contains the group's name. A strategy without `pmfms` gets an empty array.
      strategy.parameterGroups = groups.filter((group) =>
        strategy.pmfms?.some(
          ({ pmfmId, parameter }) =>
            (isNotNil(pmfmId) && idsByGroup[group]?.includes(pmfmId)) ||
            parameter?.label?.includes(group),
        ),
      );
    });
  }

  /** Replaces the efforts of the strategies by those that the server knows now. */
  async fillEfforts(strategies: SamplingStrategy[], options?: EffortOptions): Promise<void> {
    const ids = strategies.map(({ id }) => id).filter(isNotNil);
    // With no saved strategy there is nothing to ask for, and the efforts are left as they were.
    if (!ids.length) return;
    if (this._debug) {
      console.debug(`${this._logPrefix} Loading effort of ${strategies.length} strategies...`);
    }
    // The ids become strings because the query declares its values as strings.
    const rows = await this.loadEffortRows(ids.map(String), options);
    // Emptied only after the rows have arrived, so a failed request keeps the old efforts, and
    // before they are added, so a second call does not double them.
    strategies.forEach((strategy) => {
      strategy.efforts = [];
      strategy.effortByQuarter = {};
    });
    rows.forEach((row) => this.addEffort(StrategyEffort.fromObject(row), strategies));
  }

  private async tryToFillEfforts(
    strategies: SamplingStrategy[],
    options?: EffortOptions,
  ): Promise<unknown[]> {
    try {
      await this.fillEfforts(strategies, options);
      return [];
    } catch (error) {
      console.error(`${this._logPrefix} ${(error as AppError)?.message}`);
      return [error];
    }
  }

  private async loadEffortRows(
    values: string[],
    options: EffortOptions | undefined,
  ): Promise<StrategyEffortSource[]> {
    const rows: StrategyEffortSource[] = [];
    let received: number;
    // The rows received so far give the next offset. For 2300 rows the offsets are 0, 1000 and
    // 2000, and the last page of 300 ends the loop; exactly 1000 rows take a second, empty page.
    do {
      const { data } = await this.graphql.query<{ data?: StrategyEffortSource[] | null }>({
        query: SamplingStrategyQueries.loadEffort,
        variables: {
          extractionType: 'strat',
          viewSheetName: 'SM',
          offset: rows.length,
          size: EFFORT_PAGE_SIZE,
          sortBy: 'start_date',
          sortDirection: 'asc',
          filterSheetName: 'ST',
          columnName: 'strategy_id',
          operator: 'IN',
          values,
        },
        fetchPolicy: options?.fetchPolicy ?? 'network-only',
      });
      received = data?.length ?? 0;
      rows.push(...(data ?? []));
    } while (received >= EFFORT_PAGE_SIZE);
    return rows;
  }

  private addEffort(effort: StrategyEffort, strategies: SamplingStrategy[]): void {
    // The rows were selected by id but are given out by label, so a label that differs from the
    // server's leaves its rows without an owner.
    const strategy = strategies.find(({ label }) => label === effort.strategyLabel);
    if (!strategy) {
      console.warn(
        `${this._logPrefix} An effort has unknown strategy '${effort.strategyLabel}'. Skipping. Please check GraphQL query 'extraction' of type 'strat'.`,
      );
      return;
    }
    strategy.efforts.push(effort);
    const { quarter } = effort;
    // An effort without a quarter stays in `efforts` but is in no quarterly sum.
    if (!quarter) return;
    // Expected efforts of 3 and 4 in one quarter give 7 here, while `efforts` keeps both.
    strategy.effortByQuarter[quarter] = sum(strategy.effortByQuarter[quarter], effort);
  }
}

/** One effort over the time of both. */
function sum(total: StrategyEffort | undefined, effort: StrategyEffort): StrategyEffort {
  // Works on a clone, so totals never change the single efforts. Fields that are not combined
  // below come from the effort added last.
  const target = effort.clone();
  if (!total) return target;
  target.startDate = DateUtils.min(total.startDate, effort.startDate);
  target.endDate = DateUtils.max(total.endDate, effort.endDate);
  target.expectedEffort = add(total.expectedEffort, effort.expectedEffort);
  target.realizedEffort = add(total.realizedEffort, effort.realizedEffort);
  return target;
}

function add(a: number | undefined, b: number | undefined): number | undefined {
  // A missing number is not a zero: missing and 5 give 5, and two missing ones stay missing.
  return isNil(a) || isNil(b) ? (a ?? b) : a + b;
}

/** Efforts are planned by days, which stand in UTC. */
function isInQuarterOf({ quarter, startDate }: StrategyEffort, day: Dayjs): boolean {
  // Months count from 0, so May is 4 and floor(4 / 3) + 1 gives quarter 2. Read in local time, a
  // start at midnight UTC on 1 January would fall in the previous year west of Greenwich.
  return quarter === Math.floor(day.month() / 3) + 1 && startDate?.utc().year() === day.year();
}

function usedError(strategies: SamplingStrategy[]): AppError {
  // Two or more strategies take the plural message, with their labels joined by commas.
  const name = strategies.length > 1 ? 'STRATEGIES' : 'STRATEGY';
  return {
    code: ReferentialErrorCodes.DELETE_REFERENTIAL_ERROR,
    message: `PROGRAM.STRATEGY.ERROR.${name}_HAS_REALIZED_EFFORT`,
    messageParams: { label: strategies.map(({ label }) => label).join(', ') },
  };
}
