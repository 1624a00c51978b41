import { BehaviorSubject, from, map, Observable, of, switchMap, tap } from 'rxjs';
import { filterNotNil, isNotNil } from '@core/functions';
import { ListArguments, LoadResult, SortDirection } from '@core/functions/load-result';
import { Entity, EntityUtils } from '@core/model';
import { DataServiceOptions, TableDataService } from '@core/services/data-service';

export interface InMemoryEntitiesServiceOptions<T, F = unknown> {
  onSort?: (entities: T[], sortBy?: string | null, sortDirection?: SortDirection | null) => T[];
  /** Gives the records to show. */
  onLoad?: (entities: T[]) => T[] | Promise<T[]>;
  /** Replaces the filter, which keeps what it hides: hidden records are then up to the hook. */
  onFilter?: (entities: T[], filter?: F | null) => T[] | Promise<T[]>;
  /** Gives a test of one record, or nothing when the filter selects everything. */
  filterFnFactory?: (filter?: F | null) => ((entity: T) => boolean) | null | undefined;
  /** Gives the records to keep. */
  onSave?: (entities: T[]) => T[] | Promise<T[]>;
  /** Finds the records to delete, when the given ones are not those of the list. */
  equals?: (given: T, listed: T) => boolean;
  /** Sorted or filtered, the table leaves the owner's list in its order; new records come last. */
  keepsOrder?: boolean;
}

/**
 * Lets a table edit the list of its owner, an editor for instance: the owner writes and reads `value`, the table loads
 * from it and saves into it. Nothing is sent anywhere.
 */
export class InMemoryEntitiesService<T extends Entity, F = unknown> implements TableDataService<
  T,
  F
> {
  /** The records are put in the order of their rank. */
  hasRankOrder: boolean;

  private readonly published$ = new BehaviorSubject<LoadResult<T> | null>(null);
  private list?: T[] | null;
  /** Also by nothing, which stands for an empty list. */
  private written = false;
  private hidden: T[] = [];
  private changed = false;
  /** The listed record of each one that `onLoad` has made of it. */
  private readonly listed = new WeakMap<T, T>();

  constructor(
    readonly dataType: new () => T,
    private readonly options: InMemoryEntitiesServiceOptions<T, F> = {},
  ) {
    this.hasRankOrder = Object.hasOwn(new dataType(), 'rankOrder');
  }

  /** All records, with those that the filter hides. */
  get value(): T[] | null | undefined {
    return this.list;
  }
  set value(value: T[] | null | undefined) {
    this.list = value;
    this.written = true;
    this.hidden = [];
    this.changed = false;
    this.publish(value ?? [], true);
  }

  /** The table has changed the list since its owner wrote or saved it. */
  get dirty(): boolean {
    return this.changed;
  }

  /** The owner has saved the list as it is. */
  markAsPristine(): void {
    this.changed = false;
  }

  /** There are no pages: offset and size have no effect. */
  watchAll(
    ...[_offset, _size, sortBy, sortDirection, filter]: ListArguments<F, DataServiceOptions>
  ): Observable<LoadResult<T>> {
    if (this.written) {
      this.list = this.list && [...this.list];
      this.publish(this.list ?? []);
    } else {
      console.debug('[memory-data-service] Waiting value to be set...');
      this.published$.next(null);
    }
    return this.connect().pipe(
      switchMap((result) => this.prepare(result, sortBy, sortDirection, filter)),
    );
  }

  async saveAll(entities: T[], _options?: DataServiceOptions): Promise<T[]> {
    if (!this.written) throw new Error('[memory-service] Could not save, because value not set');
    const all = [...entities, ...this.hidden];
    const kept = this.options.onSave ? await this.options.onSave(all) : all;
    this.list = this.options.keepsOrder ? inOrderOf(this.list ?? [], kept) : kept;
    this.changed = true;
    return kept;
  }

  async deleteAll(entities: T[], _options?: DataServiceOptions): Promise<void> {
    if (!this.written) {
      throw new Error('[memory-service] Could not delete, because value not set');
    }
    const before = this.list ?? [];
    const deleted = new Set(entities.flatMap((entity) => this.find(entity, before)));
    if (deleted.size === 0) return;
    this.list = before.filter((entity) => !deleted.has(entity));
    this.changed = true;
    this.publish(this.list);
  }

  /** Sorts the list itself. */
  sort(entities: T[], sortBy?: string | null, sortDirection?: SortDirection | null): T[] {
    const byRank = this.hasRankOrder && (!sortBy || sortBy === 'id');
    return EntityUtils.sort(entities, byRank ? 'rankOrder' : sortBy || 'id', sortDirection);
  }

  filter(entities: T[], filter?: F | null): T[] {
    const accepts = this.options.filterFnFactory?.(filter);
    const visible: T[] = [];
    this.hidden = [];
    for (const entity of entities) {
      (!accepts || accepts(entity) ? visible : this.hidden).push(entity);
    }
    return visible;
  }

  /** Records without identifier are only equal to themselves. */
  equals(a: T, b: T): boolean {
    return a === b || (isNotNil(a.id) && a.id === b.id);
  }

  /** The lists as they are published, before sorting and filtering. */
  connect(): Observable<LoadResult<T>> {
    return filterNotNil(this.published$);
  }

  private publish(data: T[], reset?: boolean): void {
    this.published$.next({ data, total: data.length, ...(reset && { reset }) });
  }

  private prepare(
    { data, total, reset }: LoadResult<T>,
    sortBy?: string | null,
    sortDirection?: SortDirection | null,
    filter?: F | null,
  ): Observable<LoadResult<T>> {
    const { onSort, onLoad, onFilter, keepsOrder } = this.options;
    const list = keepsOrder ? [...data] : data;
    const sorted = onSort
      ? onSort(list, sortBy, sortDirection)
      : this.sort(list, sortBy, sortDirection);
    return whenReady(onLoad ? onLoad(sorted) : sorted).pipe(
      tap((loaded) => this.rememberListed(loaded, sorted)),
      switchMap((loaded) =>
        whenReady(onFilter ? onFilter(loaded, filter) : this.filter(loaded, filter)),
      ),
      map((rows) => ({ data: [...rows], total: total || rows.length, ...(reset && { reset }) })),
    );
  }

  private rememberListed(loaded: T[], listed: T[]): void {
    if (loaded === listed || loaded.length !== listed.length) return;
    loaded.forEach((entity, index) => this.listed.set(entity, listed[index]));
  }

  private find(entity: T, list: T[]): T[] {
    const known = this.listed.get(entity) ?? entity;
    if (list.includes(known)) return [known];
    const equals = this.options.equals ?? this.equals;
    return list.filter((listed) => equals(entity, listed));
  }
}

function inOrderOf<T extends Entity>(before: readonly T[], records: readonly T[]): T[] {
  const places = new Map(before.map(({ id }, index) => [id, index]));
  places.delete(undefined);
  const placeOf = ({ id }: T) => places.get(id) ?? before.length;
  return records.toSorted((a, b) => placeOf(a) - placeOf(b));
}

/** At once, unless it is a promise. */
function whenReady<V>(value: V | Promise<V>): Observable<V> {
  return value instanceof Promise ? from(value) : of(value);
}
