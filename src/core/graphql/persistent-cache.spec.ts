import { provideHttpClient } from '@angular/common/http';
import { TestBed } from '@angular/core/testing';
import { gql } from '@apollo/client/core';
import { sleep } from '@core/functions';
import { FakeConnection } from '@core/network/connection-fixture';
import { ConnectionSequence } from '@core/network/connection-sequence';
import { NetworkService } from '@core/network/network.service';
import { FakeStorage } from '@core/storage/fake-storage';
import { EarlierReadings } from './earlier-readings';
import { GraphqlService } from './graphql.service';
import { ObservableCache } from './observable-cache';
import { CachePersistence } from './persistent-cache';

const OPERATION = gql`
  query Operation($id: Int!) {
    data: operation(id: $id) {
      id
      comments
    }
  }
`;

it('writes after an answer what that has brought, however much was read before', async () => {
  vi.useFakeTimers();
  const connection = new FakeConnection();
  connection.environment = { persistCache: true };
  connection.answer = ({ variables: { id } }) => ({
    data: { __typename: 'OperationVO', id, comments: 'Calm sea. '.repeat(2000) },
  });
  let written = 0;
  const set = connection.stored.set.bind(connection.stored);
  vi.spyOn(connection.stored, 'set').mockImplementation((key, value) => {
    written += JSON.stringify(value).length;
    return set(key, value);
  });
  let graphql: GraphqlService;
  const start = async () => {
    TestBed.resetTestingModule();
    TestBed.configureTestingModule({ providers: [provideHttpClient(), connection.providers()] });
    graphql = TestBed.inject(GraphqlService);
    await TestBed.inject(NetworkService).start();
    await TestBed.inject(ConnectionSequence).settled();
    graphql.setUser('jane');
  };
  const read = (id: number) =>
    graphql.query({ query: OPERATION, variables: { id }, fetchPolicy: 'network-only' });
  const costOf = async (id: number) => {
    await vi.advanceTimersByTimeAsync(2000);
    written = 0;
    await read(id);
    await vi.advanceTimersByTimeAsync(2000);
    return written;
  };

  await start();
  const first = await costOf(1);
  for (let id = 2; id < 300; id++) await read(id);
  const inLongRun = await costOf(300);
  await start();
  const inNextRun = await costOf(301);
  vi.useRealTimers();
  expect(first).toBeGreaterThan(0);
  expect(Math.max(inLongRun, inNextRun)).toBeLessThan(10 * first);
});

function open(storage: FakeStorage) {
  const cache = new ObservableCache({});
  const readings = new EarlierReadings(cache);
  const url = () => 'http://node';
  const parts = new CachePersistence(cache, readings, storage, url, () => true);
  const read = async (count: number) => {
    for (let i = 0; i < count; i++) {
      const id = i % 10;
      const data = { data: { __typename: 'OperationVO', id, comments: `haul ${i}` } };
      cache.writeQuery({ query: OPERATION, variables: { id }, data });
      await parts.write();
    }
  };
  return { cache, readings, parts, read };
}

it('leaves nothing when the application is closed right after a logout', async () => {
  const storage = new FakeStorage();
  const { cache, parts, read } = open(storage);
  parts.follow();
  await read(5);
  storage.writesLeft = 1;
  await cache.reset();
  await vi.waitFor(() => expect(storage.writesLeft).toBeLessThan(1));
  await vi.waitFor(() => expect([...storage.content.keys()]).toEqual([]));
});

it('joins what was written in many parts, and leaves each record once', async () => {
  const storage = new FakeStorage();
  await open(storage).read(201);
  expect(JSON.stringify([...storage.content]).match(/haul/g)).toHaveLength(10);

  const next = open(storage);
  await next.parts.restore();
  next.readings.recall();
  expect(next.cache.readQuery({ query: OPERATION, variables: { id: 9 } })).toMatchObject({
    data: { comments: 'haul 199' },
  });
});

it('gives what was read last, whichever tab has read it', async () => {
  const storage = new FakeStorage();
  const [busy, other] = [open(storage), open(storage)];
  await busy.read(5);
  await sleep(10);
  const data = { data: { __typename: 'OperationVO', id: 4, comments: 'corrected since' } };
  other.cache.writeQuery({ query: OPERATION, variables: { id: 4 }, data });
  await other.parts.write();

  const next = open(storage);
  await next.parts.restore();
  next.readings.recall();
  expect(next.cache.readQuery({ query: OPERATION, variables: { id: 4 } })).toMatchObject(data);
});
