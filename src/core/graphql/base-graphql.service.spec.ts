import { provideHttpClient } from '@angular/common/http';
import { Injectable } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { gql } from '@apollo/client/core';
import { firstValueFrom } from 'rxjs';
import { FakeConnection } from '@core/network/connection-fixture';
import { ConnectionSequence } from '@core/network/connection-sequence';
import { NetworkService } from '@core/network/network.service';
import { GraphqlService } from './graphql.service';
import { BaseGraphqlService, MutableWatchQueryOptions } from './base-graphql.service';

interface Row {
  id: number;
  name: string;
  __typename?: string;
}
interface Result {
  data: Row[];
  total: number;
}

const TRIPS = gql`
  query Trips($offset: Int, $sortBy: String, $filter: TripFilterVOInput) {
    data: trips(offset: $offset, sortBy: $sortBy) {
      id
      name
    }
    total: tripsCount(filter: $filter)
  }
`;

const LIGHT_TRIPS = gql`
  query LightTrips($offset: Int, $sortBy: String) {
    data: trips(offset: $offset, sortBy: $sortBy) {
      id
    }
    total: tripsCount
  }
`;

const SAVE = gql`
  mutation Save {
    saved
  }
`;

@Injectable()
class TripService extends BaseGraphqlService {
  entries = () => this.findMutableWatchQueries({ query: TRIPS }).map(({ id }) => id);
  find = this.findMutableWatchQueries.bind(this);
}

describe('Lists watched through a service', () => {
  let connection: FakeConnection;
  let service: TripService;
  let answers: Row[];

  const row = (id: number, name = `trip ${id}`): Row => ({ id, name, __typename: 'TripVO' });

  /** The names seen at each change. */
  function watch(options: Partial<MutableWatchQueryOptions<Row>> = {}): string[] {
    const seen: string[] = [];
    service
      .mutableWatchQuery<Result, Record<string, unknown>, Row>({
        query: TRIPS,
        queryName: 'LoadAll',
        arrayFieldName: 'data',
        totalFieldName: 'total',
        variables: { offset: 0, sortBy: 'name' },
        ...options,
      })
      .subscribe(({ data, total }) =>
        seen.push([...data.map(({ name }) => name), total].join(' ')),
      );
    return seen;
  }

  beforeEach(async () => {
    connection = new FakeConnection();
    answers = [row(1, 'b')];
    connection.answer = () => ({ data: answers, total: answers.length });
    TestBed.configureTestingModule({
      providers: [provideHttpClient(), connection.providers(), TripService],
    });
    service = TestBed.inject(TripService);
    await TestBed.inject(NetworkService).start();
    await TestBed.inject(ConnectionSequence).settled();
  });

  it('show at once what is saved or deleted, where it belongs', async () => {
    const all = watch();
    const sorted = watch({ variables: { offset: 0, sortBy: 'id' } });
    const some = watch({ variables: { filter: 1 }, insertFilterFn: ({ name }) => name !== 'a' });
    await vi.waitFor(() => expect([all, sorted, some]).toEqual([['b 1'], ['b 1'], ['b 1']]));

    service.insertIntoMutableCachedQuery(null, { queryName: 'LoadAll', data: row(2, 'a') });
    await vi.waitFor(() => expect([all.at(-1), sorted.at(-1)]).toEqual(['a b 2', 'b a 2']));
    service.insertIntoMutableCachedQuery(null, { query: TRIPS, data: [row(2, 'a'), row(3, 'c')] });
    await vi.waitFor(() => expect([all.at(-1), some.at(-1)]).toEqual(['a b c 3', 'b c 2']));

    expect(service.removeFromMutableCachedQueryByIds(null, { query: TRIPS, ids: [1, 3] })).toBe(6);
    await vi.waitFor(() => expect([all.at(-1), some.at(-1)]).toEqual(['a 1', '0']));
    expect(sorted.at(-1)).toBe('a 1');
    expect(
      service.removeFromMutableCachedQueryByIds(null, { queryName: 'Other', ids: 1 }),
    ).toBeUndefined();
    expect(connection.requests).toHaveLength(3);
  });

  it('share one query, which asks again when told to', async () => {
    const first = watch();
    await vi.waitFor(() => expect(first).toEqual(['b 1']));
    answers = [row(1, 'b'), row(2, 'c')];
    const second = watch({ fetchPolicy: 'network-only' });
    await vi.waitFor(() => expect([first.at(-1), second.at(-1)]).toEqual(['b c 2', 'b c 2']));
    expect(service.entries()).toHaveLength(1);
  });

  it('bring the fields of their own document, whatever was watched under the same name', async () => {
    const light = watch({ query: LIGHT_TRIPS });
    await vi.waitFor(() => expect(light).toEqual([' 1']));
    const full = watch();
    await vi.waitFor(() => expect(full).toEqual(['b 1']));
  });

  it("don't begin with what the user before has read", async () => {
    const options = { query: TRIPS, arrayFieldName: 'data' };
    const names = () =>
      firstValueFrom(service.mutableWatchQuery<Result>(options)).then(({ data }) => data[0].name);
    expect(await names()).toBe('b');
    await TestBed.inject(GraphqlService).clearCache();
    answers = [row(2, 'c')];
    expect(await names()).toBe('c');
  });

  describe('that are long', () => {
    let graphql: GraphqlService;
    const variables = { offset: 0 };

    beforeEach(() => {
      graphql = TestBed.inject(GraphqlService);
      answers = Array.from({ length: 400 }, (_, i) => row(i + 1));
    });

    it('are kept like short ones', async () => {
      const seen = watch({ variables });
      await vi.waitFor(() => expect(seen).toEqual([expect.stringMatching(/^trip 1 .* 400 400$/)]));
      const kept = graphql.cache?.extract();
      await graphql.clearCache();
      await graphql.query({ query: TRIPS, variables });
      expect(graphql.cache?.extract()).toEqual(kept);
    });

    it('show what is saved while they arrive', async () => {
      const seen = watch({ variables });
      const data = row(401, 'saved');
      await graphql.mutate({
        mutation: SAVE,
        update: (cache) =>
          service.insertIntoMutableCachedQuery(cache, { queryName: 'LoadAll', data }),
      });
      await vi.waitFor(() => expect(seen.at(-1)).toMatch(/^trip 1 .* 400 saved 401$/));
    });

    it('are whole though the cache is emptied while they arrive', async () => {
      const seen = watch({ variables });
      const begun = () => expect(graphql.cache?.extract()).toHaveProperty(['TripVO:1']);
      await vi.waitFor(begun, { interval: 1 });
      expect(seen).toEqual([]);
      await graphql.clearCache();
      await vi.waitFor(() => expect(seen.at(-1)).toMatch(/^trip 1 .* 400 400$/));
    });
  });

  it('recover from a failure when watched again', async () => {
    connection.servers.clear();
    const options = { query: TRIPS, arrayFieldName: 'data', error: { code: 1, message: 'ERROR' } };
    const error = vi.fn();
    service.mutableWatchQuery(options).subscribe({ error });
    await vi.waitFor(() =>
      expect(error).toHaveBeenCalledWith(expect.objectContaining({ code: 5 })),
    );
    connection.servers.set('http://node', '2.0.0');
    const next = vi.fn();
    service.mutableWatchQuery(options).subscribe({ next });
    await vi.waitFor(() =>
      expect(next).toHaveBeenCalledWith(expect.objectContaining({ total: 1 })),
    );
  });

  it('are forgotten when there are too many, the oldest first', () => {
    for (const offset of [0, 10, 20, 30]) watch({ variables: { offset } });
    expect(service.entries()).toHaveLength(3);
    expect(console.warn).toHaveBeenCalledWith(
      expect.stringMatching(
        /^\[trip-service\] Removing older .*max of 3\): LoadAll\|data\|{"offset":0}$/,
      ),
    );
  });

  it('are found by name, not by the beginning of one', () => {
    watch({ queryName: 'LoadAllWithTotal', variables: undefined });
    expect(service.find({ queryName: 'LoadAll' })).toEqual([]);
    expect(service.find({ queryNames: ['LoadAllWithTotal'] })[0].id).toMatch(
      /^LoadAllWithTotal\|data\|$/,
    );
    expect(() => service.find({})).toThrow('Invalid options: only one property must be set');
  });
});
