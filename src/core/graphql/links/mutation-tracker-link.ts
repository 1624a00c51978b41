import { ApolloLink } from '@apollo/client/link';
import { Observable, Subject, debounce, race, tap, timer } from 'rxjs';
import { pageHidden } from '@core/device/page-hidden';
import { uniqueText } from '@core/functions';
import { isRefusedRequest } from '../error-mapping';
import { TrackedMutationStorage, TrackedQuery } from '../tracked-mutation-storage';
import { Mutation, replaces, serializationKey } from './mutation-record';

/** A mutation that the server refused so often is given up. */
const MAX_REFUSALS = 3;
/** Earlier versions tracked these. Whoever was refused one decides anew: it must not succeed unasked. */
const NO_LONGER_TRACKED = /^Unvalidate/;

export interface RefusedMutation {
  /** How the user knows the record. */
  recordName: string;
  error: unknown;
  /** It was refused for the last time, and is forgotten. */
  givenUp: boolean;
}

interface TrackedEntry {
  query: TrackedQuery;
  mutation: Mutation;
  /** On its way to the server; otherwise it waits to be sent again. */
  underWay: boolean;
  /** Refused in this run: tried again in the next one. */
  refused?: boolean;
}

/**
 * Keeps tracked mutations on the device until the server has accepted them, so that closing the application loses none.
 * One that could not be sent is sent again when its user is back online; one that the server refuses is announced, and
 * tried again in later runs a few times.
 */
export class MutationTrackerLink extends ApolloLink {
  private readonly entries = new Map<string, TrackedEntry>();
  /** Mutations that are done or were refused: the device learns it a little later. */
  private readonly changes = new Subject<void>();
  private readonly refusals = new Subject<RefusedMutation>();
  private readonly restored = new Subject<void>();
  readonly onRefused = this.refusals.asObservable();
  readonly onRestored = this.restored.asObservable();

  constructor(
    private readonly storage: TrackedMutationStorage,
    private readonly owner: () => string,
  ) {
    super();
    this.changes
      .pipe(debounce(() => race(timer(1000), pageHidden)))
      .subscribe(() => this.persist());
  }

  /** Takes up what earlier runs left. */
  restore(): void {
    this.storage
      .takeOver((queries) => {
        const tracked = queries.filter(({ name }) => !NO_LONGER_TRACKED.test(name));
        tracked.forEach((query) => this.restoreOne(query));
        if (tracked.length < queries.length) this.changes.next();
        this.restored.next();
      })
      .catch(logRestoreFailure);
  }

  /** The current user's mutations that wait to be sent again, oldest first. */
  waiting(): Mutation[] {
    const owner = this.owner();
    return [...this.entries.values()]
      .filter(({ query, underWay, refused }) => !underWay && !refused && query.owner === owner)
      .map(({ query, mutation }) => ({
        query: mutation.query,
        variables: mutation.variables,
        getContext: () => ({ ...JSON.parse(query.contextJSON), trackedId: query.id }),
      }));
  }

  override request(
    operation: ApolloLink.Operation,
    forward: ApolloLink.ForwardFunction,
  ): Observable<ApolloLink.Result> {
    if (operation.getContext()['tracked'] !== true) return forward(operation);
    const entry = this.track(operation);
    return forward(operation).pipe(
      tap({
        next: ({ errors }) => (errors?.length ? this.refuse(entry, errors[0]) : this.remove(entry)),
        error: (error) => (isRefusedRequest(error) ? this.refuse(entry, error) : this.rest(entry)),
      }),
    );
  }

  private restoreOne(query: TrackedQuery): void {
    try {
      const context = JSON.parse(query.contextJSON);
      const mutation = {
        query: JSON.parse(query.queryJSON),
        variables: JSON.parse(query.variablesJSON),
        getContext: () => context,
      };
      const id = this.entries.has(query.id) ? toUniqueId(query.id) : query.id;
      this.entries.set(id, { query: { ...query, id }, mutation, underWay: false });
    } catch (error) {
      logRestoreFailure(error);
    }
  }

  private track(mutation: ApolloLink.Operation): TrackedEntry {
    const known = this.entries.get(mutation.getContext()['trackedId']);
    if (known) return Object.assign(known, { mutation, underWay: true });
    const query = toTrackedQuery(this.idFor(mutation), mutation, this.owner());
    const entry = { query, mutation, underWay: true };
    this.entries.delete(query.id);
    this.entries.set(query.id, entry);
    this.persist();
    return entry;
  }

  /** Two mutations of one record share an identifier only when the newer one carries all of the older one. */
  private idFor(mutation: Mutation): string {
    const key = serializationKey(mutation);
    if (!key) return uniqueText();
    const last = [...this.entries.values()].findLast(
      (entry) => serializationKey(entry.mutation) === key,
    );
    if (!last) return key;
    const replaced = last.query.owner === this.owner() && replaces(mutation, last.mutation);
    return replaced ? last.query.id : toUniqueId(key);
  }

  private remove(entry: TrackedEntry): void {
    if (!this.isCurrent(entry)) return;
    this.entries.delete(entry.query.id);
    this.changes.next();
  }

  private refuse(entry: TrackedEntry, error: unknown): void {
    if (!this.isCurrent(entry)) return;
    const refusals = Number(entry.query.refusals ?? 0) + 1;
    const givenUp = refusals >= MAX_REFUSALS;
    entry.query.refusals = String(refusals);
    entry.refused = true;
    this.rest(entry);
    if (givenUp) this.entries.delete(entry.query.id);
    this.changes.next();
    this.refusals.next({ recordName: nameOf(entry), error, givenUp });
  }

  private rest(entry: TrackedEntry): void {
    entry.underWay = false;
  }

  /** A newer mutation may have taken the place of this one. */
  private isCurrent(entry: TrackedEntry): boolean {
    return this.entries.get(entry.query.id) === entry;
  }

  private persist(): void {
    this.storage
      .save([...this.entries.values()].map(toStored))
      .catch((error) => console.error('[graphql] Failed to store tracked queries: ', error));
  }
}

function toUniqueId(key: string): string {
  return `${key}#${uniqueText()}`;
}

/** The context is taken before the credentials join it. */
function toTrackedQuery(id: string, operation: ApolloLink.Operation, owner: string): TrackedQuery {
  const context = { ...operation.getContext(), optimisticResponse: null, cache: null };
  return {
    id,
    name: operation.operationName ?? '',
    queryJSON: JSON.stringify(operation.query),
    variablesJSON: JSON.stringify(operation.variables),
    contextJSON: JSON.stringify(context),
    owner,
  };
}

/** While a mutation waits, its record takes the date of the answer before it. */
function toStored({ query, mutation }: TrackedEntry): TrackedQuery {
  return { ...query, variablesJSON: JSON.stringify(mutation.variables) };
}

function nameOf({ query, mutation }: TrackedEntry): string {
  return mutation.getContext().recordName ?? serializationKey(mutation) ?? query.name;
}

function logRestoreFailure(error: unknown): void {
  const message = error instanceof Error ? error.message : error;
  console.error(`[graphql] Failed to restore tracked queries from storage: ${message}`);
}
