/*
 * Keeps a parameter and its values in step with the server. Loading notes which values the user
 * has got; saving first reads the stored values again and adds those never seen, then sends
 * everything, copies the server's identifiers back and takes a new note. The notes live in the
 * memory of this service, so the merge works for parameters that were loaded or saved through it.
 */
import { inject, Injectable } from '@angular/core';
import { EMPTY, Observable } from 'rxjs';
import { isNil, isNotNil } from '@core/functions';
import { BaseGraphqlService } from '@core/graphql/base-graphql.service';
import { EntitySource, EntityUtils, Referential, StatusIds } from '@core/model';
import { DataServiceOptions, EditorDataService } from '@core/services/data-service';
import { ResponseCache } from '@core/storage/response-cache';
import { Parameter } from '@referential/model/parameter';
import { ReferentialFilter } from '@core/model/referential-filter';
import { referentialError } from '@core/services/referential-error-codes';
import { dropCachedPrograms } from './cached-programs';
import { dropCachedReferenceLists } from './cached-reference-lists';
import { copySaved } from './copy-saved';
import { ParameterMutations, ParameterQueries } from './parameter.queries';
import { ReferentialService } from './referential.service';

type Source = EntitySource<Parameter>;

/** Reads one parameter with its qualitative values, and saves both together. */
@Injectable({ providedIn: 'root' })
export class ParameterService extends BaseGraphqlService implements EditorDataService<Parameter> {
  private readonly referentials = inject(ReferentialService);
  private readonly responseCache = inject(ResponseCache);
  /** The values of each parameter that the user has seen. Others are missing by no wish of theirs. */
  private readonly seenValues = new Map<number, Set<number | undefined>>();

  async existsByLabel(
    label: string | null | undefined,
    filter?: ReferentialFilter | null,
  ): Promise<boolean> {
    if (isNil(label)) return false;
    // The entity name comes after the filter's own fields, so no filter can turn the question to
    // another kind of entity.
    return this.referentials.existsByLabel(label, { ...filter, entityName: Parameter.TYPENAME });
  }

  async load(id: number, options?: DataServiceOptions): Promise<Parameter | undefined> {
    const loaded = await this.request(id, options);
    if (loaded) this.markAsSeen(loaded);
    return loaded;
  }

  /** The parameter and its values receive the identifiers and dates that the server gave. */
  async save(parameter: Parameter): Promise<Parameter> {
    this.fillDefaultProperties(parameter);
    // Must run before asObject() below, because it changes the list of values that is sent. If its
    // query fails, the save ends here and nothing is written.
    await this.addValuesOfOthers(parameter);
    await this.graphql.mutate<{ saveParameter?: Source | null }>({
      mutation: ParameterMutations.save,
      variables: { parameter: parameter.asObject() },
      error: referentialError('SAVE_REFERENTIAL_ERROR'),
      update: (cache, result) => {
        this.copyIdAndUpdateDate(result.data?.saveParameter, parameter);
        dropCachedReferenceLists(cache);
      },
    });
    // Has to follow the copying of identifiers. Otherwise a value created by this save and deleted
    // by the user later would count as someone else's and be added again.
    this.markAsSeen(parameter);
    await dropCachedPrograms(this.responseCache);
    return parameter;
  }

  delete(parameter: Parameter): Promise<unknown> {
    parameter.entityName = Parameter.TYPENAME;
    return this.referentials.deleteAll([parameter]);
  }

  listenChanges(id: number): Observable<Parameter> {
    console.warn(`${this._logPrefix} Changes of parameter #${id} on the server are not followed`);
    return EMPTY;
  }

  fillDefaultProperties(parameter: Parameter): void {
    // Fills a missing status only; one that is already set stays, even if it is 0.
    parameter.statusId ??= StatusIds.ENABLE;
  }

  copyIdAndUpdateDate(saved: Source | null | undefined, parameter: Parameter): void {
    if (!saved) return;
    EntityUtils.copyIdAndUpdateDate(saved, parameter);
    const values = parameter.qualitativeValues ?? [];
    // Comes after the parameter's own identifier is copied: a new parameter has none before that,
    // and its values would point to nothing.
    values.forEach((value) => (value.levelId = parameter.id));
    // A new value has no identifier yet: it is known by its code, else by its place.
    copySaved((saved.qualitativeValues ?? []).filter(isNotNil), values, [
      (answer, value) => answer.label === value.label,
      () => true,
    ]);
  }

  /**
   * Shared by load and by the merge before a save. It must not mark values as seen itself: a
   * colleague's new value would then look like one that the user has deleted.
   */
  private async request(id: number, options?: DataServiceOptions): Promise<Parameter | undefined> {
    const { parameter } = await this.graphql.query<{ parameter?: Source | null }>({
      query: ParameterQueries.load,
      variables: { id },
      fetchPolicy: options?.fetchPolicy,
      error: referentialError('LOAD_REFERENTIAL_ERROR'),
    });
    return Parameter.fromObject(parameter);
  }

  private markAsSeen({ id, qualitativeValues = [] }: Parameter): void {
    this.seenValues.set(id!, new Set(qualitativeValues.map((value) => value.id)));
  }

  /** The server deletes what a parameter is saved without. */
  private async addValuesOfOthers(parameter: Parameter): Promise<void> {
    // A new parameter, or one never loaded here, has no note and is sent as it stands, without
    // another query.
    const seen = this.seenValues.get(parameter.id!);
    if (!seen) return;
    // A cached answer could lack just the values that others have added, so the cache is bypassed.
    const stored = await this.request(parameter.id!, { fetchPolicy: 'no-cache' });
    const values = parameter.qualitativeValues ?? [];
    // With 1 and 2 seen, only 2 left in the list and 1, 2 and 3 stored, 1 and 2 are known and 3 is
    // not, so the parameter is saved with 2 and 3.
    const isKnown = ({ id }: Referential) =>
      seen.has(id) || values.some((value) => value.id === id);
    const added = stored?.qualitativeValues?.filter((value) => !isKnown(value)) ?? [];
    parameter.qualitativeValues = [...values, ...added];
  }
}
