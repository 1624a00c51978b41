import { Directive, Type } from '@angular/core';
import type { ApolloCache } from '@apollo/client/core';
import { Observable } from 'rxjs';
import { isNilOrBlank, isNotNil, ListArguments, LoadResult } from '@core/functions';
import { EntitySource, Referential } from '@core/model';
import {
  BaseEntityService,
  BaseEntityServiceOptions,
  EntityListOptions,
  EntityLoadOptions,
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
    super(dataType, { equalsFn: (saved, entity) => this.equals(saved, entity), ...options });
  }

  override watchAll(
    ...[offset, size, sortBy, sortDirection, filter, options]: ListArguments<F, EntityListOptions>
  ): Observable<LoadResult<T>> {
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
    if (options?.query || this.queries.load) return super.load(id, options);
    if (!this.queries.loadAll) throw new Error('Not implemented');
    const filter = { id } as F;
    const { data } = await this.loadAll(0, 1, null, null, filter, { ...options, withTotal: false });
    return data[0];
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
    return (isNotNil(a.id) && a.id === b.id) || (!isNilOrBlank(a.label) && a.label === b.label);
  }

  protected override onWritten(cache: ApolloCache): void {
    dropCachedReferenceLists(cache);
  }
}
