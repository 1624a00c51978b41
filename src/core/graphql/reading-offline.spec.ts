import { provideHttpClient } from '@angular/common/http';
import { Injectable } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { gql } from '@apollo/client/core';
import { firstValueFrom } from 'rxjs';
import { ADDED_FIELD, GRAPHQL_TYPE_POLICIES } from '@core/config/graphql-type-policies';
import { FakeConnection } from '@core/network/connection-fixture';
import { ConnectionSequence } from '@core/network/connection-sequence';
import { NetworkService } from '@core/network/network.service';
import { BaseGraphqlService } from './base-graphql.service';
import { GraphqlService } from './graphql.service';

const tripQuery = (fields: string) => gql`
  query Trip($id: Int!) {
    data: trip(id: $id) {
      id
      updateDate
      comments
      ${fields}
    }
  }
`;
const TRIP = tripQuery('measurementValues');
const TRIPS = gql`
  query Trips($filter: TripFilterVOInput) {
    data: trips(filter: $filter) {
      id
      updateDate
      comments
    }
  }
`;

@Injectable({ providedIn: 'root' })
class TripService extends BaseGraphqlService {
  /** The comments of the listed trips, when the list is opened. */
  async list(): Promise<string[]> {
    const list = this.mutableWatchQuery<{ data: { comments: string }[] }>({
      query: TRIPS,
      arrayFieldName: 'data',
      fetchPolicy: 'cache-and-network',
    });
    return (await firstValueFrom(list)).data.map(({ comments }) => comments);
  }
}

describe('What was read from the server', () => {
  let connection: FakeConnection;
  let graphql: GraphqlService;
  let version: number;

  /** A new run of the application on the same device. */
  async function start(platforms: string[] = []): Promise<void> {
    TestBed.resetTestingModule();
    connection.platforms = platforms;
    TestBed.configureTestingModule({
      providers: [
        provideHttpClient(),
        connection.providers(),
        {
          provide: GRAPHQL_TYPE_POLICIES,
          useValue: { TripVO: { fields: { weather: ADDED_FIELD } } },
        },
      ],
    });
    graphql = TestBed.inject(GraphqlService);
    await TestBed.inject(NetworkService).start();
    await TestBed.inject(ConnectionSequence).settled();
    graphql.setUser('jane');
  }

  async function findNetwork(): Promise<void> {
    connection.changeDevice('wifi');
    // A phone stays offline until its user says otherwise.
    await TestBed.inject(NetworkService).setForceOffline(false);
    await vi.waitFor(() => expect(TestBed.inject(NetworkService).started).toBe(true));
    await TestBed.inject(ConnectionSequence).settled();
  }

  const loseNetwork = () => connection.changeDevice('none');
  const stored = () => new Promise((resolve) => setTimeout(resolve, 20));
  const load = async (id = 12, query = TRIP) =>
    (
      await graphql.query<{ data: Record<string, unknown> }>({
        query,
        variables: { id },
        fetchPolicy: 'cache-and-network',
      })
    ).data;

  beforeEach(() => {
    version = 1;
    connection = new FakeConnection();
    connection.environment = { persistCache: true };
    connection.answer = ({ operationName, variables }) => {
      const trip = (id: unknown) => ({
        id,
        updateDate: `2026-10-0${version}T12:00:00.000Z`,
        comments: `version ${version}`,
        __typename: 'TripVO',
      });
      return operationName === 'Trip'
        ? { data: { ...trip(variables['id']), measurementValues: { [version]: 'measured' } } }
        : { data: [trip(12)] };
    };
  });

  it.each([[[]], [['mobile', 'android']]])(
    'is there in each gap, also after a restart: %s',
    async (platforms) => {
      await start(platforms);
      await load();
      loseNetwork();
      await findNetwork();
      version = 2;
      loseNetwork();
      expect(await load()).toMatchObject({ comments: 'version 1' });

      await stored();
      await start(platforms);
      expect(await load()).toMatchObject({ comments: 'version 1' });
      await findNetwork();
      expect(await load()).toMatchObject({ comments: 'version 2' });
      await stored();
      // Killed while it was online.
      connection.deviceType = 'none';
      await start(platforms);
      expect(await load()).toMatchObject({ comments: 'version 1' });
    },
  );

  it.each([
    (readings: string) => ({ readings }),
    (readings: string) => JSON.parse(readings) as object,
  ])('is there after an update, though former versions kept it under one key', async (toForm) => {
    await start();
    await load();
    loseNetwork();
    await stored();
    const [key, value] = [...connection.stored].find(([name]) => name.startsWith('graphqlCache'))!;
    const { peerUrl, readings } = value as { peerUrl: string; readings: string };
    connection.stored.delete(key);
    connection.stored.set('graphqlCache', { peerUrl, ...toForm(readings) });
    await start();
    expect(await load()).toMatchObject({ comments: 'version 1' });
  });

  it('is asked for anew by a run that starts with a network', async () => {
    await start();
    await load();
    loseNetwork();
    await stored();
    version = 2;
    connection.deviceType = 'wifi';
    await start();
    const { data } = await graphql.query<{ data: unknown }>({ query: TRIP, variables: { id: 12 } });
    expect(data).toMatchObject({ comments: 'version 2' });
  });

  it('shows in lists that are opened again, and then follows the server', async () => {
    await start();
    const trips = TestBed.inject(TripService);
    expect(await trips.list()).toEqual(['version 1']);
    loseNetwork();
    expect(await trips.list()).toEqual(['version 1']);
    version = 2;
    await findNetwork();
    expect(await trips.list()).toEqual(['version 2']);
  });

  it('is there after an update that asks for one more field, unless more is missing', async () => {
    await start();
    await load(12);
    await load(13, tripQuery(''));
    loseNetwork();
    await stored();
    await start();
    const newerQuery = tripQuery('measurementValues weather');
    const trip = await load(12, newerQuery);
    expect(trip).toMatchObject({ comments: 'version 1', measurementValues: { 1: 'measured' } });
    expect(trip).not.toHaveProperty('weather');
    await expect(load(13, newerQuery)).rejects.toMatchObject({
      code: 5,
      message: 'ERROR.NOT_ON_DEVICE',
    });
  });

  it('has a date between the states that it is made of, when only a list has shown the newer one', async () => {
    await start();
    await load();
    loseNetwork();
    await findNetwork();
    version = 2;
    await graphql.query({ query: TRIPS });
    loseNetwork();
    expect(await load()).toMatchObject({
      updateDate: '2026-10-01T12:00:00.001Z',
      comments: 'version 2',
      measurementValues: { 1: 'measured' },
    });
  });

  it('brings back no value that the server has removed', async () => {
    await start();
    await load();
    loseNetwork();
    await findNetwork();
    version = 2;
    await load();
    loseNetwork();
    expect((await load())['measurementValues']).toEqual({ 2: 'measured' });
  });

  it('is gone after a logout', async () => {
    await start();
    graphql.setAuthToken('secret');
    await load();
    loseNetwork();
    await findNetwork();
    graphql.setUser(null);
    graphql.setAuthToken(null);
    loseNetwork();
    await expect(load()).rejects.toMatchObject({ code: 5 });
    await stored();
    await start();
    await expect(load()).rejects.toMatchObject({ code: 5 });
  });

  it('is for nobody else when it comes after the logout of its user', async () => {
    await start();
    let send = (): void => undefined;
    const sent = new Promise<void>((resolve) => (send = resolve));
    const { answer } = connection;
    connection.answer = (request) => sent.then(() => answer(request));
    const late = load();
    await vi.waitFor(() => expect(connection.operations).toEqual(['Trip']));
    graphql.setUser(null);
    await graphql.clearCache();
    send();
    expect(await late).toMatchObject({ comments: 'version 1' });
    graphql.setUser('joe');
    loseNetwork();
    await expect(load()).rejects.toMatchObject({ code: 5 });
  });
});
