/*
 * Serves the screens that manage programs, on top of a general service for referentials that does
 * the requests. What it adds is the handling of strategies, which are saved as part of their
 * program, the reading of lists from the device's storage while offline, and the dropping of
 * cached answers. A save passes through `fillDefaultProperties` and `asObject` on its way out and
 * `copyIdAndUpdateDate` on its way back, with the cache cleared before and after.
 */
import { inject, Injectable } from '@angular/core';
import { Observable } from 'rxjs';
import { isNil, ListArguments, LoadResult } from '@core/functions';
import {
  AsObjectOptions,
  EntitySource,
  NOT_MINIFY_OPTIONS,
  PlainObject,
  StatusIds,
} from '@core/model';
import { ReferentialFilter } from '@core/model/referential-filter';
import { EntityListOptions, EntitySaveOptions } from '@core/services/base-entity.service';
import { referentialError } from '@core/services/referential-error-codes';
import { EntitiesStorage } from '@core/storage/entities-storage';
import { ResponseCache } from '@core/storage/response-cache';
import { Program, ProgramSource } from '@referential/model/program';
import { BaseReferentialService } from './base-referential.service';
import { dropCachedPrograms } from './cached-programs';
import { ProgramMutations, ProgramQueries } from './program.queries';
import { ReferentialService } from './referential.service';
import { StrategyService } from './strategy.service';

export type ProgramFilter = ReferentialFilter;

/** Reads and edits whole programs. Data screens read them through `ProgramRefService`, anew after each change. */
@Injectable({ providedIn: 'root' })
export class ProgramService extends BaseReferentialService<Program, ProgramFilter> {
  private readonly entities = inject(EntitiesStorage);
  private readonly referentials = inject(ReferentialService);
  private readonly responseCache = inject(ResponseCache);
  private readonly strategies = inject(StrategyService);

  constructor() {
    super(Program, {
      queries: ProgramQueries,
      mutations: ProgramMutations,
      // The list queries declare `$filter` as required, so a missing filter has to go out as an
      // empty object.
      filterAsObjectFn: (filter) => filter ?? {},
      errors: {
        loadAll: referentialError('LOAD_PROGRAMS_ERROR', 'PROGRAM.ERROR.LOAD_PROGRAMS_ERROR'),
      },
    });
  }

  override watchAll(
    ...args: ListArguments<ProgramFilter, EntityListOptions>
  ): Observable<LoadResult<Program>> {
    const [offset, size, sortBy, sortDirection, filter, options] = args;
    // With `||` an empty sort column falls back to the label too, not just a missing one.
    return super.watchAll(offset, size, sortBy || 'label', sortDirection, filter, options);
  }

  /** Without the total, unless it is asked for. Offline, the programs of this device. */
  override async loadAll(
    ...args: ListArguments<ProgramFilter, EntityListOptions>
  ): Promise<LoadResult<Program>> {
    const [offset, size, sortBy, sortDirection, filter, options] = args;
    const sort = sortBy || 'label';
    // A caller that insists on `network-only` is not given the device's programs, even offline.
    if (this.network.offline && options?.fetchPolicy !== 'network-only') {
      // Storage gets definite values for the page: without offset and size, the first 100 programs
      // by ascending label. A size of 0 counts as not given.
      const { data } = await this.entities.loadAll<ProgramSource>(Program.TYPENAME, {
        offset: offset || 0,
        size: size || 100,
        sortBy: sort,
        sortDirection: sortDirection || 'asc',
        filter: ReferentialFilter.searchFilter(filter),
      });
      return this.convertList({ data: data as EntitySource<Program>[] }, options);
    }
    // Anything but an explicit `true` leaves the total out, and this overrides what the options
    // carry.
    const withTotal = options?.withTotal === true;
    return super.loadAll(offset, size, sort, sortDirection, filter, { ...options, withTotal });
  }

  /** Whether an enabled program has the label. */
  async existsByLabel(
    label: string | null | undefined,
    filter?: ProgramFilter | null,
  ): Promise<boolean> {
    if (isNil(label)) return false;
    // `entityName` comes after the spread, so a filter cannot turn the search to other entities.
    // Exclusions such as `excludedIds` pass through.
    return this.referentials.existsByLabel(label, { ...filter, entityName: 'Program' });
  }

  override async save(program: Program, options?: EntitySaveOptions): Promise<Program> {
    if (!program) return program;
    // Cleared before the save as well: should the save throw, the second clearing is not reached.
    await this.clearCache();
    const saved = await super.save(program, options);
    // A screen may have read the old state while the server was saving.
    await this.clearCache();
    return saved;
  }

  override async delete(program: Program, options?: EntitySaveOptions): Promise<unknown> {
    // A program without an id was never saved, so there is nothing to ask of the server.
    if (isNil(program?.id)) return undefined;
    // Calls the base class directly, because `deleteAll` of this class throws.
    const result = await super.deleteAll([program], options);
    await this.clearCache();
    return result;
  }

  override async deleteAll(_programs: Program[]): Promise<unknown> {
    throw new Error('Not implemented yet!');
  }

  /**
   * Only gaps are filled: a status of 0 stays. For a new program `programId` is still undefined
   * here; `copyIdAndUpdateDate` sets it once the server has given the id.
   */
  override fillDefaultProperties(program: Program): void {
    program.statusId ??= StatusIds.ENABLE;
    program.strategies?.forEach((strategy) => {
      strategy.statusId ??= StatusIds.ENABLE;
      strategy.programId = program.id;
    });
  }

  /** The server deletes the strategies that a given list lacks, and programs are read without theirs. */
  override asObject(program: Program, options?: AsObjectOptions): PlainObject {
    // `NOT_MINIFY_OPTIONS` is spread last and so wins over the caller's options, for the program
    // and its strategies alike.
    const whole = { ...options, ...NOT_MINIFY_OPTIONS };
    const { strategies: _, ...target } = super.asObject(program, whole);
    // The key is left out rather than sent as an empty list, which the server would take as an
    // order to delete every strategy.
    if (!program.strategies?.length) return target;
    return {
      ...target,
      strategies: program.strategies.map((strategy) => this.strategies.asObject(strategy, whole)),
    };
  }

  override copyIdAndUpdateDate(
    saved: EntitySource<Program> | null | undefined,
    program: Program,
  ): void {
    if (!saved) return;
    // Must run first: it gives a new program its id, which is then handed on to the strategies.
    super.copyIdAndUpdateDate(saved, program);
    program.strategies?.forEach((strategy) => (strategy.programId = program.id));
  }

  /** Data screens read programs and strategies from the server again. */
  async clearCache(): Promise<void> {
    await dropCachedPrograms(this.responseCache);
  }
}
