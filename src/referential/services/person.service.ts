/*
 * Turns list arguments into GraphQL queries for persons, and the answers into models or plain
 * objects. Reading goes to the server, or to the storage on the device when loadAll is called
 * offline; executeImport fills that storage. Saving and deleting wait for the online check before
 * they send anything, and drop cached reference lists in the update of the mutation. One function
 * builds the query for watching, loading and importing, so all three treat sort and filter alike.
 */
import { inject, Injectable } from '@angular/core';
import { BehaviorSubject, map, Observable } from 'rxjs';
import {
  AppError,
  appError,
  isNil,
  isNotNil,
  JobOptions,
  JobUtils,
  ListArguments,
  LoadResult,
  ServerErrorCodes,
} from '@core/functions';
import { BaseGraphqlService } from '@core/graphql/base-graphql.service';
import { EntitySource, Person, PlainObject, StatusIds, UserProfileLabels } from '@core/model';
import { NetworkService } from '@core/network/network.service';
import { requireOnline } from '@core/network/require-online';
import { ListDataService, TableDataService } from '@core/services/data-service';
import { modelsOrPlain } from '@core/services/model-or-plain';
import { EntitiesStorage } from '@core/storage/entities-storage';
import { PersonFilter } from '@referential/model/person-filter';
import { dropCachedReferenceLists } from './cached-reference-lists';
import { copySaved } from './copy-saved';
import { listQueryVariables } from './list-query-variables';
import { PersonMutations, PersonQueries } from './person.queries';
import { ReferentialReadOptions } from './referential.service';
import { suggestReferences } from './suggest-references';

type Source = EntitySource<Person>;
/**
 * The total is absent when the document without a count was used.
 */
interface ListResult {
  data?: Source[] | null;
  total?: number;
}

const LOAD_ERROR = appError('LOAD_PERSONS_ERROR');
const SAVE_ERROR: AppError = { code: 101, message: 'REFERENTIAL.ERROR.SAVE_PERSONS_ERROR' };
const DELETE_ERROR: AppError = { code: 102, message: 'REFERENTIAL.ERROR.DELETE_PERSONS_ERROR' };

/** Reads and edits persons, and takes those who may stand in data onto the device. */
@Injectable({ providedIn: 'root' })
export class PersonService
  extends BaseGraphqlService
  implements TableDataService<Person, PersonFilter>, ListDataService<Person, PersonFilter>
{
  private readonly network = inject(NetworkService);
  private readonly entities = inject(EntitiesStorage);

  watchAll(
    ...args: ListArguments<PersonFilter, ReferentialReadOptions>
  ): Observable<LoadResult<Person>> {
    const [offset, size, sortBy, sortDirection, filter, options] = args;
    // The total is left out only on an explicit false. listQuery decides by the same rule, and the
    // two must agree: otherwise totalFieldName would name a field that the document doesn't ask
    // for.
    const withTotal = options?.withTotal !== false;
    // The fetch policy stands after the spread and so replaces the one from listQuery: unless the
    // caller chooses, a cached list shows first and the server's answer follows.
    return this.mutableWatchQuery<ListResult>({
      ...listQuery(offset, size, sortBy, sortDirection, filter, options),
      queryName: withTotal ? 'LoadAllWithTotal' : 'LoadAll',
      arrayFieldName: 'data',
      totalFieldName: withTotal ? 'total' : undefined,
      fetchPolicy: options?.fetchPolicy ?? 'cache-and-network',
    }).pipe(map((result) => modelsOrPlain(Person, result, options)));
  }

  async loadAll(
    ...args: ListArguments<PersonFilter, ReferentialReadOptions>
  ): Promise<LoadResult<Person>> {
    const [offset, size, sortBy, sortDirection, filter, options] = args;
    // A caller who insists on "network-only" wants the server's answer or an error, so offline
    // data must not take its place.
    if (this.network.offline && options?.fetchPolicy !== 'network-only') {
      return this.loadAllLocally(offset, size, sortBy, sortDirection, filter, options);
    }
    const result = await this.graphql.query<ListResult>(
      listQuery(offset, size, sortBy, sortDirection, filter, options),
    );
    return modelsOrPlain(Person, result, options);
  }

  async loadAllLocally(
    ...args: ListArguments<PersonFilter, ReferentialReadOptions>
  ): Promise<LoadResult<Person>> {
    const [offset, size, sortBy, sortDirection, filter, options] = args;
    // The default sort is the same as in listQuery, so a list keeps its order when the network
    // goes.
    const result = await this.entities.loadAll<Source>(Person.TYPENAME, {
      ...listQueryVariables(offset, size, sortBy || 'lastName', sortDirection),
      filter: PersonFilter.searchFilter(filter),
    });
    return modelsOrPlain(Person, result, options);
  }

  suggest(value: unknown, filter?: PersonFilter | null): Promise<LoadResult<Person>> {
    // Only enabled persons are suggested unless the filter names statuses; even an empty list of
    // statuses replaces the default. The typed text is spread after the filter and so overrides a
    // searchText in it.
    const statusIds = filter?.statusIds ?? [StatusIds.ENABLE];
    return suggestReferences<Person>(value, (size, searchText) =>
      this.loadAll(0, size, null, null, { ...filter, searchText, statusIds }),
    );
  }

  /** The persons receive the identifiers and dates that the server gave them. */
  async saveAll(persons: Person[]): Promise<Person[]> {
    // A missing list is handed back before the online check, so it causes neither an error nor a
    // request.
    if (isNil(persons)) return persons;
    await requireOnline(this.network);
    await this.graphql
      .mutate<{ savePersons?: Source[] | null }>({
        mutation: PersonMutations.saveAll,
        variables: { persons: persons.map((person) => this.asObject(person)) },
        error: SAVE_ERROR,
        // The answer is matched to the caller's own objects, which are changed in place. Persons
        // without an address are kept out of the comparison by e-mail, since two missing addresses
        // would otherwise count as equal.
        update: (cache, result) => {
          // A new person has no identifier yet, but an e-mail address of its own.
          copySaved(result.data?.savePersons ?? [], persons, [
            (answer, person) => isNotNil(emailOf(person)) && emailOf(answer) === emailOf(person),
          ]);
          dropCachedReferenceLists(cache);
        },
      })
      .catch(rethrowWithReason);
    return persons;
  }

  async deleteAll(persons: Person[]): Promise<unknown> {
    // Persons without an identifier above 0 are left out: 5, undefined and -3 become just 5.
    const ids = persons.map(({ id }) => id).filter((id) => isNotNil(id) && id > 0);
    await requireOnline(this.network);
    return this.graphql.mutate({
      mutation: PersonMutations.deleteAll,
      variables: { ids },
      error: DELETE_ERROR,
      update: dropCachedReferenceLists,
    });
  }

  /** Replaces the persons on the device by all who can be chosen as observers. */
  async executeImport(progression: BehaviorSubject<number>, options?: JobOptions): Promise<void> {
    console.info(`${this._logPrefix} Importing persons...`);
    const { SUPERVISOR, USER, GUEST } = UserProfileLabels;
    const filter: PersonFilter = {
      statusIds: [StatusIds.ENABLE, StatusIds.TEMPORARY],
      userProfiles: [SUPERVISOR, USER, GUEST],
    };
    // The download may use nine tenths of the progress, by default up to 90 of 100, or up to 45 if
    // the caller allows 50. The rest is left for writing to the device.
    const { data } = await JobUtils.fetchAllPages<Source>(
      async (offset, size) => {
        // The count is asked with the first page only; the later ones use the lighter document.
        const options = { fetchPolicy: 'no-cache', withTotal: offset === 0 } as const;
        // Sorting by identifier keeps the pages stable: with names, an edit during the import
        // could move a person across a page border, to be missed or fetched twice.
        const page = await this.graphql.query<ListResult>(
          listQuery(offset, size, 'id', null, filter, options),
        );
        return { ...page, data: page.data ?? [] };
      },
      progression,
      { maxProgression: (options?.maxProgression ?? 100) * 0.9 },
    );
    // Runs after the last page has arrived. If a page fails, the persons of the previous import
    // stay on the device.
    await this.entities.saveAll(data, { entityName: Person.TYPENAME, reset: true });
  }

  /** The person as the server takes it. */
  asObject(person: Source): PlainObject {
    const model = Person.fromObject(person);
    // mainProfile is taken out here so that it isn't sent; the remaining fields go on as they are.
    const { mainProfile: _mainProfile, ...target } = model.asObject();
    // An emptied key is none: an empty one would count as the same for several persons.
    return { ...target, pubkey: model.pubkey || null, department: model.department?.asObject() };
  }
}

/**
 * The count is included unless withTotal is false, so a caller who passes no options gets a total.
 */
function listQuery(...args: ListArguments<PersonFilter, ReferentialReadOptions>) {
  const [offset, size, sortBy, sortDirection, filter, options] = args;
  const { loadAll, loadAllWithTotal } = PersonQueries;
  return {
    query: options?.withTotal === false ? loadAll : loadAllWithTotal,
    variables: {
      ...listQueryVariables(offset, size, sortBy || 'lastName', sortDirection),
      filter: PersonFilter.asPodObject(filter),
    },
    fetchPolicy: options?.fetchPolicy,
    error: LOAD_ERROR,
  };
}

/** Only another address helps against a taken one. */
function rethrowWithReason(error: AppError): never {
  // The copy keeps the code and the other fields and changes only the message. Other errors are
  // thrown on untouched.
  const isTaken = error.serverCode === ServerErrorCodes.ACCOUNT_ALREADY_EXISTS;
  throw isTaken ? { ...error, message: 'ERROR.EMAIL_ALREADY_REGISTERED' } : error;
}

/**
 * Trimmed and in lower case, so that a person is still recognised if the answer spells the address
 * with other capitals or without surrounding spaces.
 */
function emailOf({ email }: Source): string | undefined {
  return email?.trim().toLowerCase();
}
