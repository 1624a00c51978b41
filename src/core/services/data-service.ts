import { Observable } from 'rxjs';
import { ListArguments, LoadResult } from '@core/functions/load-result';
import type { FetchPolicy } from '@core/graphql/graphql-options';
import type { PlainObject } from '@core/model/entity';

/** Options that a screen hands through to its service; services add their own keys. */
export interface DataServiceOptions {
  fetchPolicy?: FetchPolicy;
  /** Of a form that saves: the same object at each try to save one record. */
  form?: object;
  [key: string]: unknown;
}

/** What a table asks of the service behind it, wherever the records are kept. */
export interface TableDataService<T, F = unknown> {
  watchAll(...args: ListArguments<F, DataServiceOptions>): Observable<LoadResult<T>>;
  saveAll(entities: T[], options?: DataServiceOptions): Promise<T[]>;
  deleteAll(entities: T[], options?: DataServiceOptions): Promise<unknown>;
}

/** A service whose lists can also be read once. */
export interface ListDataService<T, F = unknown> {
  loadAll(...args: ListArguments<F, DataServiceOptions>): Promise<LoadResult<T>>;
}

/** What an entity editor asks of its service. */
export interface EditorDataService<T> {
  load(id: number, options?: DataServiceOptions): Promise<T | null | undefined>;
  save(entity: T, options?: DataServiceOptions): Promise<T>;
  delete(entity: T, options?: DataServiceOptions): Promise<unknown>;
  /** Gives nothing once the entity is deleted. */
  listenChanges(id: number, options?: DataServiceOptions): Observable<T | null | undefined>;
  /** As it is sent. */
  asObject?(entity: T): PlainObject;
}
