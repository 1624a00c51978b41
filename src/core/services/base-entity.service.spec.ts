/*
 * Runs a small subclass of the entity service against a fake GraphQL service, which records each
 * mutation and calls the `update` callback itself with the answer the test chose. The tests then
 * look at the documents and variables sent, the options handed to the fake and the entities
 * changed in place. The subclass takes its options from a module variable, so `createService` sets
 * that variable before the injector builds the service. Each call also resets the test module,
 * which lets one test use two differently configured services in turn.
 */
import { Injectable } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { gql } from '@apollo/client/core';
import { firstValueFrom, of } from 'rxjs';
import { ENVIRONMENT } from '@core/config/environment';
import { GraphqlService } from '@core/graphql/graphql.service';
import { Referential } from '@core/model';
import { NetworkService } from '@core/network/network.service';
import { PlatformService } from '@core/platform/platform.service';
import {
  BaseEntityQueries,
  BaseEntityService,
  BaseEntityServiceOptions,
} from './base-entity.service';

const list = gql`
  query Gears {
    data
  }
`;
const listWithTotal = gql`
  query GearsWithTotal {
    data
    total
  }
`;
/**
 * The name makes the parsed documents differ, so that a comparison by structure can tell which
 * mutation was sent.
 */
const document = (name: string) => gql(`mutation ${name} { data }`);
const MUTATIONS = {
  save: document('Save'),
  saveAll: document('SaveAll'),
  delete: document('Delete'),
  deleteAll: document('DeleteAll'),
};

const SAVE_ERROR = { code: 202, message: 'ERROR.SAVE_ENTITY_ERROR' };

let options: BaseEntityServiceOptions<Referential>;

@Injectable({ providedIn: 'root' })
class GearService extends BaseEntityService<Referential> {
  constructor() {
    super(Referential, options);
  }
}

interface Mutation {
  fetchPolicy?: string;
  mutation: object;
  variables: Record<string, unknown>;
  update: (cache: null, result: object) => void;
}

/** Answers each mutation with the given data, and tells what was sent and patched. */
function createService(answer?: unknown, mutations: object = MUTATIONS) {
  const queries: BaseEntityQueries = { loadAll: list, loadAllWithTotal: listWithTotal };
  options = {
    queries,
    mutations,
    subscriptions: { listenChanges: list },
    errors: { save: SAVE_ERROR },
  };
  const sent: Pick<Mutation, 'mutation' | 'variables'>[] = [];
  const graphql = {
    mutate: vi.fn(async ({ mutation, variables, update }: Mutation) => {
      sent.push({ mutation, variables });
      // Lets a turn pass before `update` runs, as with a real answer: a save that did not wait for
      // `mutate` would return before the identifier is copied.
      await Promise.resolve();
      // There is no cache behind the callback, so null takes its place. The outer `data` is the
      // client's result, the inner one the field that the document asks for.
      update(null, { data: { data: answer } });
    }),
    watchQueryRef: vi.fn((_: object) => ({})),
    queryRefValuesChanges: () => of({ data: [{ id: 1, label: 'a' }], total: 12 }),
    subscribe: vi.fn((_: object) => of({ data: null })),
    addManyToQueryCache: vi.fn(),
  };
  // An attempt to reconnect gives false, so a test that sets the network offline stays offline.
  const network = { online: true, offline: false, tryOnline: vi.fn(async () => false) };
  TestBed.resetTestingModule();
  TestBed.configureTestingModule({
    providers: [
      { provide: GraphqlService, useValue: graphql },
      { provide: NetworkService, useValue: network },
      { provide: PlatformService, useValue: { ready: async () => undefined, mobile: false } },
      { provide: ENVIRONMENT, useValue: { production: true } },
    ],
  });
  return { service: TestBed.inject(GearService), graphql, network, sent };
}

/**
 * Without the second argument `id` is undefined, and the service takes the entity for a new one.
 */
const gear = (label: string, id?: number) => {
  const entity = new Referential();
  Object.assign(entity, { id, label });
  return entity;
};

describe('BaseEntityService', () => {
  // The service replaces a size of 0 by 100 because 0 is falsy; -1 is truthy and goes out
  // unchanged.
  it.each([
    { size: 0, sent: 100 },
    { size: -1, sent: -1 },
    { size: 20, sent: 20 },
  ])('lists entities by identifier, $sent for a size of $size', async ({ size, sent }) => {
    const { service, graphql } = createService();
    const result = await firstValueFrom(service.watchAll(0, size));
    expect(result).toMatchObject({ total: 12, data: [{ id: 1, label: 'a' }] });
    // The match above compares fields and would also accept plain records, so the class is checked
    // separately.
    expect(result.data[0]).toBeInstanceOf(Referential);
    expect(graphql.watchQueryRef).toHaveBeenCalledWith(
      expect.objectContaining({
        fetchPolicy: 'network-only',
        variables: { offset: 0, size: sent, sortBy: 'id', sortDirection: 'asc', filter: undefined },
      }),
    );
  });

  it('gives a new entity its identifier and shows it in the open lists', async () => {
    const { service, graphql } = createService({ id: 5, updateDate: '2026-01-01T00:00:00.000Z' });
    // Opens a single list, without total, so that the first save has one cached query to add its
    // record to.
    await firstValueFrom(service.watchAll(0, 10, null, null, null, { withTotal: false }));
    const entity = await service.save(gear('new'));
    expect([entity.id, entity.updateDate?.year()]).toEqual([5, 2026]);
    // The entity now has the identifier 5 and is no longer new: the second save must leave the
    // count at one.
    await service.save(entity);
    expect(graphql.addManyToQueryCache).toHaveBeenCalledTimes(1);
  });

  it('tells new entities apart by their order when several are saved', async () => {
    vi.spyOn(console, 'warn').mockImplementation(() => undefined);
    const { service } = createService([{ id: 11 }, { id: 3 }, { id: 12 }]);
    // Entity 3 takes its answer by identifier; the answers left over, 11 and 12, go to 'a' and 'c'
    // by order.
    const entities = [gear('a'), gear('b', 3), gear('c')];
    await service.saveAll(entities);
    expect(entities.map(({ id }) => id)).toEqual([11, 3, 12]);

    // One answer for two new entities: the counts differ, so nothing tells whose identifier 11 is,
    // and both stay without one.
    const { service: other } = createService([{ id: 11 }]);
    const ambiguous = [gear('a'), gear('b')];
    await other.saveAll(ambiguous);
    expect(ambiguous.map(({ id }) => id)).toEqual([undefined, undefined]);
  });

  it('takes a deleted entity out of the lists with and without total', async () => {
    const { service, sent } = createService(true);
    const remove = vi.spyOn(service, 'removeFromMutableCachedQueryByIds').mockReturnValue(1);
    await service.delete(gear('a', 4));
    expect(remove).toHaveBeenCalledExactlyOnceWith(null, {
      queries: [list, listWithTotal],
      ids: [4],
    });
    // Neither call has an identifier to send, so both end early and `sent` holds the first
    // deletion alone.
    await service.delete(gear('not saved'));
    await service.deleteAll([gear('not saved')]);
    expect(sent).toEqual([{ mutation: MUTATIONS.delete, variables: { id: 4 } }]);
  });

  it('saves and deletes one after another where the server takes one at a time', async () => {
    const { save, delete: deleteOne } = MUTATIONS;
    // Without the plural mutations, two entities have to give two single mutations each time, in
    // the order of the array.
    const { service, sent } = createService({ id: 1 }, { save, delete: deleteOne });
    await service.saveAll([gear('a'), gear('b')]);
    await service.deleteAll([gear('a', 1), gear('b', 2)]);
    expect(sent.map(({ mutation }) => mutation)).toEqual([save, save, deleteOne, deleteOne]);

    const { service: readOnly } = createService(null, {});
    await expect(readOnly.save(gear('a'))).rejects.toThrow('Not implemented');
    await expect(readOnly.deleteAll([gear('a', 1)])).rejects.toThrow('Not implemented');
  });

  it('deletes nothing while the server cannot be reached', async () => {
    const { service, network, sent } = createService(true);
    // Changed after the service was built: the network is looked at again for each deletion, not
    // once at creation.
    Object.assign(network, { online: false, offline: true });
    const refusal = { code: expect.any(Number), message: 'ERROR.NETWORK_REQUIRED' };
    await expect(service.delete(gear('a', 1))).rejects.toEqual(refusal);
    await expect(service.deleteAll([gear('a', 1)])).rejects.toEqual(refusal);
    expect(sent).toEqual([]);
  });

  it('names its failures as it was told to, else as those of reference data', async () => {
    const { service, graphql } = createService(true);
    // The options name an error for saving and none for deleting, so the deletion falls back on
    // the default with code 902.
    await service.save(gear('a', 1));
    await service.delete(gear('a', 1));
    expect(graphql.mutate.mock.calls).toMatchObject([
      [{ error: SAVE_ERROR }],
      [{ error: { code: 902, message: 'REFERENTIAL.ERROR.DELETE_REFERENTIAL_ERROR' } }],
    ]);
  });

  it.each(['save', 'saveAll'] as const)(
    '%s takes over only the policy "no-cache"',
    async (name) => {
      // The answer is undefined here, so neither kind of save touches identifiers or lists, and
      // the policy sent is all that counts.
      const { service, graphql } = createService();
      const save = (fetchPolicy: 'no-cache' | 'cache-and-network') =>
        name === 'save'
          ? service.save(gear('a', 1), { fetchPolicy })
          : service.saveAll([gear('a', 1)], { fetchPolicy });
      await save('no-cache');
      // A table hands the options of its list to each save.
      await save('cache-and-network');
      expect(graphql.mutate.mock.calls.map(([{ fetchPolicy }]) => fetchPolicy)).toEqual([
        'no-cache',
        undefined,
      ]);
    },
  );

  it('tells of a deletion on the server', async () => {
    vi.spyOn(console, 'warn').mockImplementation(() => undefined);
    const { service, graphql } = createService();
    // An interval of 0 is falsy and becomes 10. The fake answers with null data, which comes out
    // as undefined.
    expect(await firstValueFrom(service.listenChanges(3, { interval: 0 }))).toBeUndefined();
    expect(graphql.subscribe.mock.calls[0][0]).toMatchObject({
      variables: { id: 3, interval: 10 },
    });
  });
});
