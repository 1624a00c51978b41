import { provideHttpClient } from '@angular/common/http';
import { TestBed } from '@angular/core/testing';
import { gql } from '@apollo/client/core';
import { FakeConnection } from '@core/network/connection-fixture';
import { ConnectionSequence } from '@core/network/connection-sequence';
import { NetworkService } from '@core/network/network.service';
import { Peer } from '@core/network/peer';
import { MutationContext } from './graphql-options';
import { GraphqlService } from './graphql.service';

const LABEL = gql`
  query Label {
    label
  }
`;
const SAVE = gql`
  mutation Save($trip: TripVOInput, $options: SaveOptions) {
    data: saveTrip(trip: $trip, options: $options) {
      id
      updateDate
    }
  }
`;
const TRACKED = 'trackedMutations';

describe('GraphqlService', () => {
  let connection: FakeConnection;
  let graphql: GraphqlService;
  let network: NetworkService;

  /** A new run of the application on the same device. */
  async function start(user?: string): Promise<void> {
    TestBed.resetTestingModule();
    TestBed.configureTestingModule({ providers: [provideHttpClient(), connection.providers()] });
    connection.requests.length = 0;
    graphql = TestBed.inject(GraphqlService);
    network = TestBed.inject(NetworkService);
    await network.start();
    await settle();
    if (user) graphql.setUser(user);
  }

  const settle = () => TestBed.inject(ConnectionSequence).settled();

  function save(context: MutationContext, variables: Record<string, unknown> = {}) {
    const trip = { id: 1, updateDate: 'old' };
    return graphql.mutate<{ data: unknown }>({
      mutation: SAVE,
      variables: { trip, ...variables },
      context: { serializationKey: 'TripVO:1', tracked: true, ...context },
      offlineResponse: { data: { ...trip, __typename: 'TripVO' } },
    });
  }

  async function stored(): Promise<{ contextJSON: string }[]> {
    await vi.advanceTimersByTimeAsync(1000);
    return JSON.parse((connection.stored.get(TRACKED) as string) ?? '[]');
  }

  beforeEach(() => {
    vi.useFakeTimers();
    connection = new FakeConnection();
    connection.answer = ({ operationName, variables }) =>
      operationName === 'Label'
        ? { label: 'text' }
        : { data: { id: 1, updateDate: `after ${variables['comments']}`, __typename: 'TripVO' } };
  });

  afterEach(() => vi.useRealTimers());

  it('sends each credential, the token first, until it is removed', async () => {
    await start();
    graphql.setAuthBasic('basic');
    graphql.setAuthToken('secret');
    await graphql.query({ query: LABEL });
    graphql.setAuthToken(null);
    expect(graphql.cache?.extract()).toEqual({});
    await graphql.query({ query: LABEL });
    graphql.setAuthBasic(undefined);
    await graphql.query({ query: LABEL });
    expect(connection.requests.map(({ authorization }) => authorization)).toEqual([
      ['token secret', 'Basic basic'],
      ['Basic basic'],
      null,
    ]);
  });

  it('forgets data and credentials when it goes to another peer', async () => {
    connection.servers.set('https://other/path', '2.0.0');
    await start();
    const { client } = graphql;
    graphql.setAuthToken('secret');
    await graphql.query({ query: LABEL });
    network.peer = Peer.parseUrl('https://other/path');
    await vi.waitFor(() => expect(network.peer?.dns).toBe('other'));
    await settle();
    await graphql.query({ query: LABEL });
    expect(graphql.client).toBe(client);
    expect(connection.requests.at(-1)).toMatchObject({
      url: 'https://other/path/graphql',
      authorization: null,
    });
  });

  it('sends what is saved before it has started', async () => {
    const started = start();
    const saved = save({});
    await started;
    await expect(saved).resolves.toMatchObject({ data: { id: 1 } });
  });

  it('answers a question asked during a restart after it', async () => {
    await start();
    const restart = graphql.restart();
    await expect(
      graphql.query({ query: LABEL, fetchPolicy: 'cache-and-network' }),
    ).resolves.toEqual({ label: 'text' });
    await restart;
  });

  it('asks a question again when a restart has cut off its answer', async () => {
    await start();
    const answer = graphql.query({ query: LABEL, fetchPolicy: 'network-only' });
    await graphql.restart();
    await expect(answer).resolves.toEqual({ label: 'text' });
  });

  it('looks again for what was not there, and keeps what it finds', async () => {
    await start();
    const query = gql('query Search { data: vessels { id } }');
    const found: number[] = [];
    for (const data of [[], [{ id: 1, __typename: 'VesselVO' }], []]) {
      connection.answer = () => ({ data });
      found.push((await graphql.query<{ data: unknown[] }>({ query })).data.length);
    }
    expect(found).toEqual([0, 1, 1]);
  });

  it('keeps two saved records of one identifier apart when told not to cache them', async () => {
    const periods = ['old', 'new'].map((updateDate) => ({ id: 1, updateDate, __typename: 'V' }));
    connection.answer = () => ({ data: periods });
    await start();
    const update = vi.fn();
    const result = await graphql.mutate({ mutation: SAVE, fetchPolicy: 'no-cache', update });
    expect(result).toMatchObject({ data: periods });
    expect(update.mock.calls[0][1]).toMatchObject({ data: { data: periods } });
  });

  it('gives an offline answer only while offline', async () => {
    await start();
    const offlineResponse = vi.fn(async (context: MutationContext) => {
      context.tracked = true;
      return { data: { id: 1, updateDate: 'offline', __typename: 'TripVO' } };
    });
    const seen: unknown[] = [];
    const saveTrip = () =>
      graphql.mutate<{ data: { updateDate: string } }>({
        mutation: SAVE,
        offlineResponse,
        update: (_cache, { data }) => seen.push(data?.data.updateDate),
      });
    await saveTrip();
    expect(offlineResponse).not.toHaveBeenCalled();
    connection.changeDevice('none');
    const saved = saveTrip();
    await vi.waitFor(() => expect(seen).toEqual(['after undefined', 'offline']));
    connection.changeDevice('wifi');
    await saved;
    expect(seen).toEqual(['after undefined', 'offline', 'after undefined']);
  });

  it.each([
    ['a phone', ['mobile'], true],
    ['a computer that does not keep it', [], false],
  ])('fails a mutation without network at once, on %s', async (_device, platforms, tracked) => {
    connection.platforms = platforms;
    await start();
    connection.changeDevice('none');
    await expect(save({ tracked })).rejects.toMatchObject({ code: 5 });
    expect(await stored()).toEqual([]);
  });

  it("sends a record of another user or server in nobody else's name", async () => {
    await start('jane');
    const owner = 'jane@http://node';
    await save({ tracked: false, owner });
    graphql.setUser('john');
    await expect(save({ tracked: false, owner })).rejects.toMatchObject({ code: 5 });
    expect(connection.operations).toEqual(['Save']);
  });

  it('aborts the sending of a record that gets no answer for two minutes', async () => {
    await start('jane');
    connection.answer = () => new Promise(() => undefined);
    const saving = expect(
      save({ tracked: false, owner: 'jane@http://node' }),
    ).rejects.toMatchObject({ code: 5 });
    await vi.advanceTimersByTimeAsync(120_000);
    await saving;
  });

  describe('on a computer, keeps a tracked mutation', () => {
    async function saveOffline(...saves: [MutationContext, Record<string, unknown>?][]) {
      await start('jane');
      graphql.setAuthToken('secret');
      connection.changeDevice('none');
      // They settle when the server has answered.
      saves.forEach((args) => void save(...args).catch(() => undefined));
      await vi.waitFor(async () => expect(await stored()).toHaveLength(saves.length));
      return stored();
    }

    it('without its credentials, and sends it in the next run of its user', async () => {
      const [{ contextJSON }] = await saveOffline([{}]);
      expect(contextJSON).not.toContain('secret');
      connection.deviceType = 'wifi';
      await start('john');
      expect(connection.operations).toEqual([]);
      graphql.setUser('jane');
      await vi.waitFor(() => expect(connection.operations).toEqual(['Save']));
      expect(await stored()).toEqual([]);
    });

    it('from other servers', async () => {
      await saveOffline([{}]);
      connection.servers.set('http://other', '2.0.0');
      connection.settings.peerUrl = 'http://other';
      connection.deviceType = 'wifi';
      await start('jane');
      await vi.advanceTimersByTimeAsync(10);
      expect(connection.operations).toEqual([]);
      expect(await stored()).toHaveLength(1);
    });

    it('beside another one that does not carry all of it, dated by its answer', async () => {
      const both = await saveOffline([{}, { options: 1 }], [{}, { options: 2 }]);
      expect(both).toHaveLength(2);
      connection.answer = ({ variables }) => ({
        data: { id: 1, updateDate: `after ${variables['options']}`, __typename: 'TripVO' },
      });
      connection.changeDevice('wifi');
      await vi.waitFor(() => expect(connection.operations).toEqual(['Save', 'Save']));
      expect(connection.requests.map(({ variables }) => variables)).toMatchObject([
        { options: 1, trip: { updateDate: 'old' } },
        { options: 2, trip: { updateDate: 'after 1' } },
      ]);
      expect(await stored()).toEqual([]);
    });

    it('that the server refuses, tells the user, and gives up in the third run', async () => {
      connection.answer = () => ({ code: 521, message: 'Changed meanwhile' });
      await saveOffline([{ recordName: 'Trip to Brest' }]);
      const shown = () => connection.toasts.filter(({ type }) => type === 'error');
      connection.changeDevice('wifi');
      await vi.waitFor(() => expect(shown()).toHaveLength(1));
      expect(shown()[0]).toMatchObject({
        message: 'NETWORK.ERROR.CHANGE_REFUSED',
        messageParams: { name: 'Trip to Brest', reason: 'ERROR.BAD_UPDATE_DATE' },
      });
      expect(await stored()).toHaveLength(1);
      await start('jane');
      await vi.waitFor(() => expect(shown()).toHaveLength(2));
      await stored();
      await start('jane');
      await vi.waitFor(() => expect(shown()).toHaveLength(3));
      expect(shown()[2].message).toBe('NETWORK.ERROR.CHANGE_GIVEN_UP');
      expect(await stored()).toEqual([]);
    });

    it('but not one that an earlier version has kept of a refused "Unvalidate"', async () => {
      const [kept] = await saveOffline([{}]);
      connection.stored.set(TRACKED, JSON.stringify([{ ...kept, name: 'UnvalidateTrip' }]));
      connection.deviceType = 'wifi';
      await start('jane');
      await vi.waitFor(async () => expect(await stored()).toEqual([]));
      expect(connection.operations).toEqual([]);
    });

    it('when another kept one is damaged', async () => {
      const [kept] = await saveOffline([{}]);
      const damaged = { ...kept, id: 'damaged', queryJSON: '{' };
      connection.stored.set(TRACKED, JSON.stringify([damaged, kept]));
      connection.deviceType = 'wifi';
      await start('jane');
      await vi.waitFor(() => expect(connection.operations).toEqual(['Save']));
    });
  });

  describe('with its cache kept on the device', () => {
    beforeEach(() => (connection.environment = { persistCache: true }));

    it('answers from it in a run without network, until the user logs out', async () => {
      await start('jane');
      await graphql.query({ query: LABEL });
      await vi.advanceTimersByTimeAsync(1000);
      await start('jane');
      await graphql.query({ query: LABEL });
      expect(connection.operations).toEqual(['Label']);

      await vi.advanceTimersByTimeAsync(1000);
      connection.deviceType = 'none';
      await start('jane');
      await expect(graphql.query({ query: LABEL })).resolves.toEqual({ label: 'text' });
      connection.changeDevice('wifi');
      await vi.advanceTimersByTimeAsync(1000);
      graphql.setUser(null);
      graphql.setAuthToken(null);
      await graphql.query({ query: LABEL });
      await vi.advanceTimersByTimeAsync(1000);
      await start();
      await graphql.query({ query: LABEL });
      expect(connection.operations).toEqual(['Label']);
    });

    it('starts with an empty one when the copy is damaged', async () => {
      await start('jane');
      await graphql.query({ query: LABEL });
      await vi.advanceTimersByTimeAsync(1000);
      const [key] = [...connection.stored.keys()];
      connection.stored.set(key, { peerUrl: 'http://node', data: 1n });
      await start();
      await expect(graphql.query({ query: LABEL })).resolves.toEqual({ label: 'text' });
    });
  });
});
