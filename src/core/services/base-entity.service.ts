/*
 * Turns the calls of tables and editors into GraphQL operations for one entity class, and the
 * answers back into entities. Reads end in `convert` or `convertList`. Writes send what `asObject`
 * gives; their `update` callbacks then copy identifiers into the caller's own entities and patch
 * the open lists made by `watchAll`. The single and plural forms of a save or deletion stand in
 * for each other, so a service may offer just one; writing an entity with neither throws.
 */
import { Directive, inject, Type } from '@angular/core';
import type { ApolloCache, OperationVariables } from '@apollo/client/core';
import type { DocumentNode } from 'graphql';
import { map, Observable } from 'rxjs';
import {
  AppError,
  chainPromises,
  isNil,
  isNotNil,
  ListArguments,
  LoadResult,
} from '@core/functions';
import { BaseGraphqlService } from '@core/graphql/base-graphql.service';
import { CachedItem } from '@core/graphql/cached-lists';
import { FetchPolicy, GraphqlMutateOptions, MutationUpdate } from '@core/graphql/graphql-options';
import { AsObjectOptions, Entity, EntitySource, EntityUtils, PlainObject } from '@core/model';
import { NetworkService } from '@core/network/network.service';
import { requireOnline } from '@core/network/require-online';
import { PlatformService } from '@core/platform/platform.service';
import { referentialError } from './referential-error-codes';
import { ReferentialFilter } from '@core/model/referential-filter';
import {
  DataServiceOptions,
  EditorDataService,
  ListDataService,
  TableDataService,
} from './data-service';

/** Every document names its result `data`, and the number of all matching entities `total`. */
export interface BaseEntityQueries {
  load?: DocumentNode;
  loadAll?: DocumentNode;
  loadAllWithTotal?: DocumentNode;
}

export interface BaseEntityMutations {
  save?: DocumentNode;
  saveAll?: DocumentNode;
  delete?: DocumentNode;
  deleteAll?: DocumentNode;
}

export interface BaseEntitySubscriptions {
  listenChanges?: DocumentNode;
}

export interface BaseEntityServiceOptions<T extends Entity, F = ReferentialFilter> {
  queries: BaseEntityQueries;
  mutations?: BaseEntityMutations;
  subscriptions?: BaseEntitySubscriptions;
  /** The filter as the server takes it. By default that of reference data. */
  filterAsObjectFn?: (filter: F | null | undefined) => unknown;
  /** Whether a saved entity belongs to a list watched with the filter. */
  filterFnFactory?: (filter: F | null | undefined) => ((entity: T) => boolean) | undefined;
  /** Whether an answer of `saveAll` is that of the entity. By default they have the same identifier. */
  equalsFn?: (saved: EntitySource<T>, entity: T) => boolean;
  /** By default those of reference data. */
  errors?: Partial<EntityServiceErrors>;
}

/** What stands for a failure that has no code of its own. */
export interface EntityServiceErrors {
  load: AppError;
  loadAll: AppError;
  save: AppError;
  delete: AppError;
  subscribe: AppError;
}

export interface EntityLoadOptions extends DataServiceOptions {
  /** Replaces the service's own document. */
  query?: DocumentNode;
  /**
   * Lists fall back on `network-only`; for a single record an absent policy is passed on as
   * undefined.
   */
  fetchPolicy?: FetchPolicy;
  /** False: plain records, as the server sent them. */
  toEntity?: boolean;
}

export interface EntityListOptions extends EntityLoadOptions {
  /**
   * Counts as true unless it is exactly false, and chooses between the two list documents.
   */
  withTotal?: boolean;
  /** Those of the service's own document, beside the page and the filter. */
  variables?: OperationVariables;
  /** Of a watched list: called with each answer that the server gives now, not with what the cache has. */
  onNewAnswer?: (answer: unknown) => void;
  /**
   * False silences the timing that `loadAll` logs in debug mode.
   */
  debug?: boolean;
}

export interface EntitySaveOptions extends DataServiceOptions {
  refetchQueries?: GraphqlMutateOptions<unknown>['refetchQueries'];
  awaitRefetchQueries?: boolean;
  /** The answer of a save stays out of the client's cache, which would merge two records of one identifier. */
  fetchPolicy?: FetchPolicy;
  /** Called after the service's own work on the cache. */
  update?: MutationUpdate<never>;
}

export interface EntityListenOptions extends DataServiceOptions {
  /**
   * Replace the default variables as a whole: a caller who gives them must include `id`, and
   * `interval` is then ignored.
   */
  variables?: OperationVariables;
  /** How often the server looks for changes. */
  interval?: number;
  query?: DocumentNode;
  toEntity?: boolean;
}

/**
 * The part of the save options that is passed on as it is. `update` is not among them, because the
 * service calls it from its own callback.
 */
type SendingOptions = Pick<
  GraphqlMutateOptions<unknown>,
  'fetchPolicy' | 'refetchQueries' | 'awaitRefetchQueries'
>;
type Result<T> = { data?: T | null };
type ListResult<T> = Result<T[]> & { total?: number };

const REFERENTIAL_ERRORS: EntityServiceErrors = {
  load: referentialError('LOAD_REFERENTIAL_ERROR'),
  loadAll: referentialError('LOAD_REFERENTIAL_ERROR'),
  save: referentialError('SAVE_REFERENTIAL_ERROR'),
  delete: referentialError('DELETE_REFERENTIAL_ERROR'),
  subscribe: referentialError('SUBSCRIBE_REFERENTIAL_ERROR'),
};

/** Base of the data services of one entity class: lists, loads, saves and deletes it on the server. */
@Directive()
export abstract class BaseEntityService<T extends Entity, F = ReferentialFilter>
  extends BaseGraphqlService
  implements TableDataService<T, F>, ListDataService<T, F>, EditorDataService<T>
{
  protected readonly platform = inject(PlatformService);
  protected readonly network = inject(NetworkService);
  protected readonly queries: BaseEntityQueries;
  protected readonly mutations: BaseEntityMutations;
  protected readonly subscriptions: BaseEntitySubscriptions;
  protected readonly filterAsObjectFn: (filter: F | null | undefined) => unknown;
  protected readonly filterFnFactory: (
    filter: F | null | undefined,
  ) => ((entity: T) => boolean) | undefined;
  protected readonly equalsFn: (saved: EntitySource<T>, entity: T) => boolean;
  protected readonly errors: EntityServiceErrors;

  /**
   * Fills in what the options leave out. The default filter functions cast `F` to
   * `ReferentialFilter` without a check, so a service with another filter type has to give its own
   * two.
   */
  constructor(
    protected readonly dataType: Type<T>,
    options: BaseEntityServiceOptions<T, F>,
  ) {
    super();
    this.queries = options.queries;
    this.mutations = options.mutations ?? {};
    this.subscriptions = options.subscriptions ?? {};
    this.filterAsObjectFn =
      options.filterAsObjectFn ??
      ((filter) => ReferentialFilter.asPodObject(filter as ReferentialFilter | null | undefined));
    this.filterFnFactory =
      options.filterFnFactory ??
      ((filter) => ReferentialFilter.searchFilter(filter as ReferentialFilter | null | undefined));
    this.equalsFn = options.equalsFn ?? ((saved, entity) => idOf(saved) === entity.id);
    // Replaced key by key: options that name just `save` keep the reference data errors for
    // loading, deleting and subscribing.
    this.errors = { ...REFERENTIAL_ERRORS, ...options.errors };
    // `mobile` is read once the platform is ready. Until then, and on mobile devices, the count
    // set by the base class applies.
    void this.platform.ready().then(() => {
      if (!this.platform.mobile) this._mutableWatchQueriesMaxCount = -1;
    });
  }

  /**
   * Emits undefined when an answer has no record. A missing document throws at the call itself,
   * whereas in `load`, which is async, it rejects the promise.
   */
  watch(id: number, options?: EntityLoadOptions): Observable<T | undefined> {
    return this.graphql
      .watchQuery<Result<EntitySource<T>>>(this.loadQuery(id, options))
      .pipe(map((result) => this.convert(result?.data, options)));
  }

  async load(id: number, options?: EntityLoadOptions): Promise<T | undefined> {
    const result = await this.graphql.query<Result<EntitySource<T>>>(this.loadQuery(id, options));
    return this.convert(result?.data, options);
  }

  /**
   * The filter is used twice: as variables for the server, and as a function that tells whether a
   * record saved later belongs in this list. Both must agree, or a new record would show up in a
   * list that loses it at the next reading.
   */
  watchAll(
    ...[offset, size, sortBy, sortDirection, filter, options]: ListArguments<F, EntityListOptions>
  ): Observable<LoadResult<T>> {
    const withTotal = options?.withTotal !== false;
    return this.mutableWatchQuery<ListResult<EntitySource<T>>, OperationVariables, T>({
      queryName: withTotal ? 'LoadAllWithTotal' : 'LoadAll',
      query: this.listQuery(withTotal, options),
      arrayFieldName: 'data',
      totalFieldName: withTotal ? 'total' : undefined,
      insertFilterFn: this.filterFnFactory(filter),
      variables: this.listVariables(offset, size, sortBy, sortDirection, filter, options),
      fetchPolicy: options?.fetchPolicy ?? 'network-only',
      onNewAnswer: options?.onNewAnswer,
      error: this.errors.loadAll,
    }).pipe(map((result) => this.convertList(result, options)));
  }

  /**
   * Uses the same documents and variables as `watchAll`, but gives a single answer that later
   * saves and deletions do not patch.
   */
  async loadAll(
    ...[offset, size, sortBy, sortDirection, filter, options]: ListArguments<F, EntityListOptions>
  ): Promise<LoadResult<T>> {
    const startTime = Date.now();
    const result = await this.graphql.query<ListResult<EntitySource<T>>>({
      query: this.listQuery(options?.withTotal !== false, options),
      variables: this.listVariables(offset, size, sortBy, sortDirection, filter, options),
      fetchPolicy: options?.fetchPolicy ?? 'network-only',
      error: this.errors.loadAll,
    });
    if (this._debug && options?.debug !== false) {
      console.debug(`${this._logPrefix} Loaded in ${Date.now() - startTime}ms`);
    }
    return this.convertList(result, options);
  }

  /**
   * With the plural mutation, the array handed in is also the result, its entities changed in
   * place before the promise resolves. An empty or missing array comes back before the documents
   * are looked at, so it does not throw even where saving is not implemented.
   */
  async saveAll(entities: T[], options?: EntitySaveOptions): Promise<T[]> {
    if (!entities?.length) return entities;
    const { saveAll, save } = this.mutations;
    if (!saveAll) {
      if (!save) throw new Error('Not implemented');
      // Hands over functions instead of promises, so that a save starts when its turn comes.
      // Calling `save` directly in `map` would start them all at once.
      return chainPromises(entities.map((entity) => () => this.save(entity, options)))!;
    }
    // Taken before the mutation, because `update` writes the new identifiers into these same
    // entities. Read afterwards, new records would count as known and miss the lists. With
    // entities of identifiers undefined and 3, and answers 11 and 3, just 11 is added.
    const knownIds = new Set(entities.map(idOf));
    await this.graphql.mutate<Result<EntitySource<T>[]>>({
      mutation: saveAll,
      variables: { data: entities.map((entity) => this.toSavedObject(entity)) },
      ...mutationOptions(options),
      error: this.errors.save,
      update: (cache, result) => {
        const saved = result.data?.data;
        // An answer without records skips the copying and the lists, but `onWritten` and the
        // caller's `update` still run.
        if (saved) {
          this.copyAllIdsAndUpdateDates(saved, entities);
          const added = saved.filter((answer) => !knownIds.has(idOf(answer)));
          this.insertIntoLists(cache, added);
        }
        this.onWritten(cache);
        options?.update?.(cache, result as Result<never>);
      },
    });
    return entities;
  }

  /**
   * Returns the entity it was given, with identifier and update date copied in. `save` and
   * `saveAll` call each other when a document is missing; this cannot go round in circles, since
   * each hands over only after finding the other's document.
   */
  async save(entity: T, options?: EntitySaveOptions): Promise<T> {
    const { saveAll, save } = this.mutations;
    if (!save) {
      if (!saveAll) throw new Error('Not implemented');
      const [saved] = await this.saveAll([entity], options);
      return saved;
    }
    const data = this.toSavedObject(entity);
    // Decided from the object to be sent, before the answer arrives: once `update` has run, the
    // entity has its identifier and would no longer look new.
    const isNew = isNil(data['id']);
    await this.graphql.mutate<Result<EntitySource<T>>>({
      mutation: save,
      variables: { data },
      ...mutationOptions(options),
      error: this.errors.save,
      update: (cache, result) => {
        const saved = result.data?.data;
        this.copyIdAndUpdateDate(saved, entity);
        // A record that already had an identifier may belong to a page that is not open, so it is
        // not added to the lists.
        if (saved && isNew) this.insertIntoLists(cache, [saved]);
        this.onWritten(cache);
        options?.update?.(cache, result as Result<never>);
      },
    });
    return entity;
  }

  async deleteAll(entities: T[], options?: EntitySaveOptions): Promise<unknown> {
    const { deleteAll, delete: deleteOne } = this.mutations;
    if (!deleteAll) {
      if (!deleteOne) throw new Error('Not implemented');
      return chainPromises(entities.map((entity) => () => this.delete(entity, options)));
    }
    // Entities never saved have no identifier and are left out: 4 and undefined give `[4]`. When
    // none remains, nothing is sent and the result is undefined, even without a network.
    const ids = entities.map(({ id }) => id).filter(isNotNil);
    if (!ids.length) return undefined;
    return this.sendDeletion(deleteAll, { ids }, ids, options);
  }

  async delete(entity: T, options?: EntitySaveOptions): Promise<unknown> {
    const { deleteAll, delete: deleteOne } = this.mutations;
    if (!deleteOne) {
      if (!deleteAll) throw new Error('Not implemented');
      return this.deleteAll([entity], options);
    }
    const id = entity?.id;
    // Ends before the network is asked for, so dropping an unsaved entity also works offline.
    if (isNil(id)) return undefined;
    return this.sendDeletion(deleteOne, { id }, [id], options);
  }

  /** Gives nothing when the entity has been deleted. */
  listenChanges(id: number, options?: EntityListenOptions): Observable<T | undefined> {
    // This and the missing document below are thrown at the call, before there is a stream, so an
    // error handler on the observable does not see them.
    if (isNil(id)) throw new Error("Missing argument 'id' ");
    const query = options?.query ?? this.subscriptions.listenChanges;
    if (!query) throw new Error('Not implemented!');
    return this.graphql
      .subscribe<Result<EntitySource<T>>>({
        query,
        variables: options?.variables ?? { id, interval: options?.interval || 10 },
        error: this.errors.subscribe,
      })
      .pipe(
        map((result) => {
          // An answer without data stands for a deletion. It is logged and passed on as undefined;
          // the stream is not ended here.
          if (!result?.data) console.warn(`${this._logPrefix} Deleted on the server: ${id}`);
          return this.convert(result?.data, options);
        }),
      );
  }

  /**
   * Both kinds of save write back through this method, so a subclass that needs more fields from
   * the answer can override this one place.
   */
  copyIdAndUpdateDate(saved: EntitySource<T> | null | undefined, entity: T): void {
    EntityUtils.copyIdAndUpdateDate(saved as EntitySource<Entity>, entity);
  }

  /**
   * The entity class must be constructible without arguments. A missing source gives undefined,
   * not an empty entity.
   */
  fromObject(source: EntitySource<T> | null | undefined): T | undefined {
    if (!source) return undefined;
    const target = new this.dataType();
    target.fromObject(source as EntitySource<Entity>);
    return target;
  }

  /** Called before each save. */
  fillDefaultProperties(_entity: T): void {
    // Nothing by default.
  }

  asObject(entity: T, options?: AsObjectOptions): PlainObject {
    return entity.asObject(options);
  }

  /** Called in the cache update of each successful save or deletion. */
  protected onWritten(_cache: ApolloCache): void {
    // Nothing by default.
  }

  protected loadQuery(id: number, options?: EntityLoadOptions) {
    const query = options?.query ?? this.queries.load;
    if (!query) throw new Error('Not implemented');
    return { query, variables: { id }, fetchPolicy: options?.fetchPolicy, error: this.errors.load };
  }

  /**
   * Lists with and without total can be open at the same time, so each write patches both
   * documents; one that the service lacks is left out.
   */
  private get listQueries(): DocumentNode[] {
    return [this.queries.loadAll, this.queries.loadAllWithTotal].filter(isNotNil);
  }

  /**
   * A document from the options wins over the service's own. `withTotal` then has no say here,
   * though `watchAll` still uses it to decide whether to name a `total` field.
   */
  private listQuery(withTotal: boolean, options?: EntityListOptions): DocumentNode {
    const query =
      options?.query ?? (withTotal ? this.queries.loadAllWithTotal : this.queries.loadAll);
    if (!query) throw new Error('Not implemented');
    return query;
  }

  private listVariables(
    ...[offset, size, sortBy, sortDirection, filter, options]: ListArguments<F, EntityListOptions>
  ): OperationVariables {
    // `||` also replaces 0, so a size of 0 asks for 100 entities while -1 is sent as it is. The
    // caller's variables come last and can override the page, the order or the filter.
    return {
      offset: offset || 0,
      size: size || 100,
      sortBy: sortBy || 'id',
      sortDirection: sortDirection || 'asc',
      filter: this.filterAsObjectFn(filter),
      ...options?.variables,
    };
  }

  /**
   * Null becomes undefined in both forms. A plain record is merely cast to `T`: it has the fields
   * of the answer but none of the entity's methods.
   */
  protected convert(
    source: EntitySource<T> | null | undefined,
    options?: { toEntity?: boolean },
  ): T | undefined {
    return options?.toEntity === false ? ((source ?? undefined) as T) : this.fromObject(source);
  }

  /**
   * A missing answer gives an empty list. `total` stays undefined when the document did not ask
   * for it.
   */
  protected convertList(
    result: ListResult<EntitySource<T>> | null | undefined,
    options?: { toEntity?: boolean },
  ): LoadResult<T> {
    const data = (result?.data ?? []).map((source) => this.convert(source, options) as T);
    return { data, total: result?.total };
  }

  private toSavedObject(entity: T): PlainObject {
    // Writes into the caller's entity itself and must come before the conversion, or the defaults
    // would not be sent. They stay in the entity even if the mutation fails.
    this.fillDefaultProperties(entity);
    return this.asObject(entity);
  }

  /** New entities have nothing in common with their answers but the order. */
  private copyAllIdsAndUpdateDates(saved: EntitySource<T>[], entities: T[]): void {
    // A copy, because matched answers are cut out of it below while `saveAll` still needs the full
    // `saved` to find the records to add to the lists.
    const answers = [...saved];
    // The filter also does the first pass of the copying. Each matched answer is removed, so it
    // cannot serve two entities. An entity that has an identifier but got no answer is neither
    // copied to nor counted as new.
    const unmatched = entities.filter((entity) => {
      const index = answers.findIndex((answer) => this.equalsFn(answer, entity));
      if (index >= 0) this.copyIdAndUpdateDate(answers.splice(index, 1)[0], entity);
      return index < 0 && isNil(entity.id);
    });
    // Order is trusted only when the counts agree. For entities new, 8, new and answers 8, 20, 21,
    // the first pass takes 8; two and two remain, so the new ones get 20 and 21.
    if (unmatched.length === answers.length) {
      unmatched.forEach((entity, i) => this.copyIdAndUpdateDate(answers[i], entity));
    } else {
      console.warn(
        `${this._logPrefix} ${unmatched.length} new entities, but ${answers.length} answers: no identifier copied`,
      );
    }
  }

  private insertIntoLists(cache: Parameters<MutationUpdate>[0], data: EntitySource<T>[]): void {
    this.insertIntoMutableCachedQuery(cache, {
      queries: this.listQueries,
      data: data as CachedItem[],
    });
  }

  /**
   * Common end of both deletions. `ids` is given beside `variables` because the documents name
   * their variable `id` or `ids`, while the lists are patched with an array in either case.
   */
  private async sendDeletion(
    mutation: DocumentNode,
    variables: OperationVariables,
    ids: number[],
    options?: EntitySaveOptions,
  ): Promise<unknown> {
    // Rejects without a connection, before the mutation is handed over, so no record leaves the
    // lists while the server still has it. Saves make no such check here.
    await requireOnline(this.network);
    return this.graphql.mutate({
      mutation,
      variables,
      error: this.errors.delete,
      update: (cache, result) => {
        this.removeFromMutableCachedQueryByIds(cache, { queries: this.listQueries, ids });
        this.onWritten(cache);
        options?.update?.(cache, result as Result<never>);
      },
    });
  }
}

/** A table hands the same options to its reading and its saving: other policies are for reading. */
function mutationOptions({
  fetchPolicy,
  refetchQueries,
  awaitRefetchQueries = false,
}: EntitySaveOptions = {}): SendingOptions {
  // `cache-and-network`, for example, becomes undefined, while `no-cache` passes through. Options
  // left out count as empty.
  return {
    fetchPolicy: fetchPolicy === 'no-cache' ? fetchPolicy : undefined,
    refetchQueries,
    awaitRefetchQueries,
  };
}

/**
 * Takes `unknown` so that entities and plain answers can both be read; the source itself must not
 * be null or undefined.
 */
function idOf(source: unknown): number | null | undefined {
  return (source as { id?: number | null }).id;
}
