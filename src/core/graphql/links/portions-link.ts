import type { StoreObject } from '@apollo/client/cache';
import { ApolloLink } from '@apollo/client/link';
import { getMainDefinition } from '@apollo/client/utilities';
import type { DocumentNode, FieldNode, OperationDefinitionNode, SelectionNode } from 'graphql';
import {
  BehaviorSubject,
  Observable,
  concat,
  concatMap,
  delayWhen,
  filter,
  finalize,
  from,
  ignoreElements,
  of,
  takeUntil,
  tap,
  timer,
} from 'rxjs';
import type { ObservableCache } from '../observable-cache';

/** A phone writes so many records in a tenth of a second. */
const PORTION = 150;

/**
 * Writes a long list into the cache before its watchers have the answer, in tasks between which the page can react. Answers
 * that come meanwhile wait: the list must not undo what they tell of later changes.
 */
export function portionsLink(cache: ObservableCache): ApolloLink {
  const writing = new BehaviorSubject(0);
  const written = writing.pipe(filter((lists) => lists === 0));
  return new ApolloLink((operation, forward) =>
    forward(operation).pipe(
      concatMap((answer) => {
        const steps = operation.getContext().inPortions ? stepsOf(cache, operation, answer) : [];
        if (!steps.length) return of(answer).pipe(delayWhen(() => written));
        writing.next(writing.value + 1);
        return concat(inTasks(steps).pipe(takeUntil(cache.onReset)), of(answer)).pipe(
          finalize(() => writing.next(writing.value - 1)),
        );
      }),
    ),
  );
}

function inTasks(steps: (() => void)[]): Observable<never> {
  return from(steps).pipe(
    concatMap((step, i) => (i ? pause() : of(undefined)).pipe(tap(step))),
    ignoreElements(),
  );
}

/** Younger browsers go on before they do anything else that can wait. */
function pause(): Observable<unknown> {
  return 'yield' in (globalThis.scheduler ?? {}) ? from(scheduler.yield()) : timer(0);
}

/** The records, then the list of them; nothing for an answer that has no long list. */
function stepsOf(
  cache: ObservableCache,
  { query, variables }: ApolloLink.Operation,
  { data }: ApolloLink.Result,
): (() => void)[] {
  const fields = fieldsOf(query);
  const list = fields.find((field) => data?.[nameOf(field)]?.length > PORTION);
  if (!data || !list?.selectionSet) return [];
  const records: StoreObject[] = data[nameOf(list)];
  const ids = records.map((record) => cache.identify(record));
  if (ids.includes(undefined)) return [];

  const recordQuery = withSelections(query, list.selectionSet.selections);
  // A field without selections is taken as it is.
  const listQuery = withSelections(
    query,
    fields.map((field) => (field === list ? { ...list, selectionSet: undefined } : field)),
  );
  const write = (document: DocumentNode, result: object, dataId = 'ROOT_QUERY') => {
    cache.write({ query: document, variables, result, dataId, broadcast: false });
    // A record that is written by itself would be noted as needed for ever.
    cache.release(dataId);
  };
  const steps: (() => void)[] = [];
  for (let start = 0; start < records.length; start += PORTION) {
    const portion = records.slice(start, start + PORTION);
    steps.push(() => portion.forEach((record, i) => write(recordQuery, record, ids[start + i])));
  }
  return steps.concat(() => {
    write(listQuery, { ...data, [nameOf(list)]: ids.map((__ref) => ({ __ref })) });
    cache.written.add(data);
  });
}

function fieldsOf(query: DocumentNode): readonly FieldNode[] {
  const { selectionSet } = getMainDefinition(query) as OperationDefinitionNode;
  return selectionSet.selections as readonly FieldNode[];
}

function nameOf({ alias, name }: FieldNode): string {
  return (alias ?? name).value;
}

/** The same question, for other fields. */
function withSelections(query: DocumentNode, selections: readonly SelectionNode[]): DocumentNode {
  const operation = getMainDefinition(query) as OperationDefinitionNode;
  const selectionSet = { ...operation.selectionSet, selections };
  const fragments = query.definitions.filter((definition) => definition !== operation);
  return { ...query, definitions: [{ ...operation, selectionSet }, ...fragments] };
}
