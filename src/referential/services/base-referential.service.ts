/*
 * Adds to the general entity service what records with a code need: ordering by the searched
 * attribute, loading by id through the list, suggestions, and comparison by id or label. save()
 * looks up the code before and after a failed attempt, to recognise a record that was stored
 * although its answer was lost. Those lookups go through loadAll() and load(), so a subclass needs
 * a list query for them. After writes, cached reference lists are dropped.
 */
import { Directive, Type } from '@angular/core';
import type { ApolloCache } from '@apollo/client/core';
import { Observable } from 'rxjs';
import {
  AppError,
  ErrorCodes,
  isNil,
  isNilOrBlank,
  isNotNil,
  ListArguments,
  LoadResult,
} from '@core/functions';
import { EntitySource, Referential } from '@core/model';
import {
  BaseEntityService,
  BaseEntityServiceOptions,
  EntityListOptions,
  EntityLoadOptions,
  EntitySaveOptions,
} from '@core/services/base-entity.service';
import { ReferentialFilter } from '@core/model/referential-filter';
import { dropCachedReferenceLists } from './cached-reference-lists';
import { suggestReferences } from './suggest-references';

/** Base of the services of one kind of reference record that has a class of its own: programs, strategies. */
@Directive()
export abstract class BaseReferentialService<
  T extends Referential,
  F extends ReferentialFilter = ReferentialFilter,
> extends BaseEntityService<T, F> {
  constructor(dataType: Type<T>, options: BaseEntityServiceOptions<T, F>) {
    // The options come last, so a subclass can bring its own `equalsFn`. The arrow function puts
    // off the use of `this`, which isn't available until super() returns.
    super(dataType, { equalsFn: (saved, entity) => this.equals(saved, entity), ...options });
  }

  override watchAll(
    ...[offset, size, sortBy, sortDirection, filter, options]: ListArguments<F, EntityListOptions>
  ): Observable<LoadResult<T>> {
    // An empty order counts as none: with the search attribute 'name' the list is ordered by name.
    const sort = sortBy || filter?.searchAttribute;
    return super.watchAll(offset, size, sort, sortDirection, filter, options);
  }

  override loadAll(
    ...[offset, size, sortBy, sortDirection, filter, options]: ListArguments<F, EntityListOptions>
  ): Promise<LoadResult<T>> {
    const sort = sortBy || filter?.searchAttribute;
    return super.loadAll(offset, size, sort, sortDirection, filter, options);
  }

  override async load(id: number, options?: EntityLoadOptions): Promise<T | undefined> {
    // A query from the caller or the service goes the direct way; the list is the fallback.
    if (options?.query || this.queries.load) return super.load(id, options);
    if (!this.queries.loadAll) throw new Error('Not implemented');
    const filter = { id } as F;
    // One record is enough and its total isn't needed, so `withTotal` overrides the caller's
    // option. An empty list gives undefined.
    const { data } = await this.loadAll(0, 1, null, null, filter, { ...options, withTotal: false });
    return data[0];
  }

  /** A new one may be there though its answer got lost: its code would be refused at the next try, and another one taken. */
  override async save(entity: T, options?: EntitySaveOptions): Promise<T> {
    const isNew = isNil(entity.id);
    // Has to be asked before saving: a record found later can be taken for this one only if the
    // code was free. A failed lookup counts as not free, so saving goes on but without recovery.
    const wasFree = isNew && (await this.findByCode(entity).then(isNil, () => false));
    try {
      return await super.save(entity, options);
    } catch (error) {
      // Any other error is an actual answer and is passed on.
      const isUnanswered = (error as AppError).code === ErrorCodes.UNKNOWN_NETWORK_ERROR;
      const isLookedFor = wasFree && isUnanswered;
      // If this lookup fails as well, the caller gets the error of the save, not that of the
      // lookup.
      const saved = isLookedFor && (await this.findByCode(entity).catch(() => undefined));
      if (!saved) throw error;
      // The caller's object becomes the saved record. A next save then has an id and counts as an
      // update.
      this.copyIdAndUpdateDate(saved, entity);
      return entity;
    }
  }

  /** Within what the code must be unique in. */
  protected codeFilterOf({ label }: T): ReferentialFilter {
    return { label };
  }

  /**
   * Finds the id through the list, then reads the record itself. Undefined when the code is not in
   * use.
   */
  private async findByCode(entity: T): Promise<EntitySource<T> | undefined> {
    const filter = this.codeFilterOf(entity) as F;
    const { data } = await this.loadAll(0, 1, 'id', 'asc', filter, { withTotal: false });
    // The record is read from the server, not from the cache, and stays plain as it is only a
    // source of id and date.
    const plain = { toEntity: false, fetchPolicy: 'network-only' } as const;
    return data.length ? ((await this.load(data[0].id!, plain)) as EntitySource<T>) : undefined;
  }

  suggest(value: unknown, filter?: F | null): Promise<LoadResult<T>> {
    return suggestReferences(value, (size, searchText) =>
      this.loadAll(0, size, null, null, { ...filter, searchText } as F),
    );
  }

  equals(
    a: EntitySource<Referential> | null | undefined,
    b: EntitySource<Referential> | null | undefined,
  ): boolean {
    if (!a || !b) return false;
    // Different ids don't exclude a match: { id: 1, label: 'A' } equals { id: 2, label: 'A' }.
    // Blank labels never match.
    return (isNotNil(a.id) && a.id === b.id) || (!isNilOrBlank(a.label) && a.label === b.label);
  }

  protected override onWritten(cache: ApolloCache): void {
    dropCachedReferenceLists(cache);
  }
}
