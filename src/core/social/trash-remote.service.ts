/*
 * Reads and removes the server's copies of deleted entities through GraphQL. Both requests address
 * a copy by entity name and id, and the numeric id is sent as text because the schema declares it
 * as `String`.
 */
import { Injectable } from '@angular/core';
import { gql } from '@core/graphql/gql';
import { appError } from '@core/functions';
import { BaseGraphqlService } from '@core/graphql/base-graphql.service';
import { PlainObject } from '@core/model';

/**
 * The field has no selection of its own: the copy arrives as one JSON text.
 */
const TRASH_ENTITY_QUERY = gql`
  query TrashEntity($entityName: String, $id: String) {
    trashEntity(entityName: $entityName, id: $id)
  }
`;

const DELETE_TRASH_ENTITY_MUTATION = gql`
  mutation DeleteTrashEntity($entityName: String, $id: String) {
    deleteTrashEntity(entityName: $entityName, id: $id)
  }
`;

/** Copies that the server keeps of deleted data, by the entity's name without "VO". */
@Injectable({ providedIn: 'root' })
export class TrashRemoteService extends BaseGraphqlService {
  /** A plain record: callers make their model of it. */
  async load<T = PlainObject>(entityName: string, id: number): Promise<T | undefined> {
    if (this._debug) console.debug(`[trash-service] Loading ${entityName}#${id}`);
    // Bypasses the cache, so each call asks the server and leaves no copy behind.
    const answer = await this.graphql.query<{ trashEntity?: string | null }>({
      query: TRASH_ENTITY_QUERY,
      variables: { entityName, id: String(id) },
      fetchPolicy: 'no-cache',
      error: appError('LOAD_TRASH_ENTITY_ERROR'),
    });
    // A missing or empty answer gives `undefined`; a text that is not JSON makes the call reject.
    return answer?.trashEntity ? JSON.parse(answer.trashEntity) : undefined;
  }

  async delete(entityName: string, id: number): Promise<void> {
    if (this._debug) console.debug(`[trash-service] Deleting ${entityName}#${id}`);
    await this.graphql.mutate({
      mutation: DELETE_TRASH_ENTITY_MUTATION,
      variables: { entityName, id: String(id) },
      error: appError('DELETE_TRASH_ENTITY_ERROR'),
    });
  }

  /** One after another; stops at the first failure. */
  async deleteAll(entityName: string, ids: number[]): Promise<void> {
    // If the second of three ids fails, the first is already deleted and the third untouched.
    for (const id of ids) await this.delete(entityName, id);
  }
}
