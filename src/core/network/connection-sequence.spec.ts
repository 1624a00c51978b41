/*
 * Plays whole connections through the real network, GraphQL and sequence services, with only the
 * HTTP backend and the device faked. `start` builds the services, joins a small login step and
 * waits until the first connection has ended; the tests then change the device or the servers and
 * look at the order of requests and at what subscribers receive. The nested group runs on
 * simulated time and watches a page that retries its reading until it gets an answer.
 */
import { HttpErrorResponse, provideHttpClient } from '@angular/common/http';
import { TestBed } from '@angular/core/testing';
import { gql } from '@apollo/client/core';
import { defer } from 'rxjs';
import { GraphqlService } from '@core/graphql/graphql.service';
import { FakeConnection } from './connection-fixture';
import { ConnectionSequence } from './connection-sequence';
import { NetworkService } from './network.service';

/**
 * The alias `data` nests the list one level deeper: the server's body is { data: { data: [...] }
 * }, which is why the answers below carry a `data` key of their own.
 */
const TRIPS = gql`
  query Trips {
    data: trips {
      id
      comments
    }
  }
`;
const SAVE_TRIP = gql`
  mutation SaveTrip($trip: TripVOInput) {
    data: saveTrip(trip: $trip) {
      id
      updateDate
    }
  }
`;

describe('Going offline and coming back', () => {
  let connection: FakeConnection;
  let network: NetworkService;
  let graphql: GraphqlService;
  let trips: { id: number; comments: string; __typename: string }[];

  // Device type, servers and answers have to be set before the call, as the first connection runs
  // inside it. Platforms and settings are filled in before the services are built.
  async function start(platforms: string[] = []): Promise<void> {
    connection.platforms = platforms;
    connection.settings.offlineFeatures = [{ name: 'trips' }];
    TestBed.configureTestingModule({ providers: [provideHttpClient(), connection.providers()] });
    graphql = TestBed.inject(GraphqlService);
    network = TestBed.inject(NetworkService);
    const sequence = TestBed.inject(ConnectionSequence);
    // Takes the place of the account service. It has to join before `network.start()`, otherwise
    // the first connection would pass without a login. The token is dropped first, so the login
    // request goes out without it.
    sequence.join('authentication', async () => {
      graphql.setAuthToken(null);
      if (network.online) await graphql.query({ query: gql('query Auth { authenticate }') });
      graphql.setAuthToken('abc');
      graphql.setUser('jane');
    });
    await network.start();
    // `start` of the network may end while later steps still run; without this wait their requests
    // could mix with those of the test.
    await sequence.settled();
  }

  // The returned promise may stay open until the mutation is really sent, so callers collect it
  // rather than await it while offline.
  function saveOffline(comments: string): Promise<unknown> {
    const trip = { id: 1, comments, updateDate: 'old' };
    return graphql.mutate({
      mutation: SAVE_TRIP,
      variables: { trip },
      offlineResponse: async (context) => {
        // Both saves of the trip carry the same key, by which the newer one replaces the older one
        // among those held back.
        Object.assign(context, { tracked: true, serializationKey: 'TripVO:1' });
        return { data: { ...trip, __typename: 'TripVO' } };
      },
    });
  }

  beforeEach(() => {
    connection = new FakeConnection();
    trips = [{ id: 1, comments: 'first', __typename: 'TripVO' }];
    // `trips` is read at each request, so a test changes later answers by assigning a new list.
    connection.answer = ({ operationName }) => {
      if (operationName === 'Auth') return { authenticate: true };
      if (operationName === 'Trips') return { data: trips };
      return { data: { id: 1, updateDate: 'new', __typename: 'TripVO' } };
    };
  });

  it.each([
    ['computer', []],
    ['phone', ['mobile']],
  ])('authenticates, then asks open lists again, on a %s', async (_device, platforms) => {
    await start(platforms);
    const seen: string[] = [];
    // The subscription stays open for the whole test, which makes this the open list that is asked
    // again on return.
    graphql
      .watchQuery<{ data: typeof trips }>({ query: TRIPS, fetchPolicy: 'network-only' })
      .subscribe(({ data }) => seen.push(data.map(({ comments }) => comments).join()));
    await vi.waitFor(() => expect(seen).toEqual(['first']));

    connection.changeDevice('none');
    expect(network.offline).toBe(true);
    connection.pressed = 'refresh';
    // The device still has no network, so pressing 'refresh' fails and gives false. The press is
    // used up by this toast and has to be set anew further down.
    expect(await network.showOfflineToast({ showRetryLoadingToast: false })).toBe(false);

    trips = [...trips, { id: 2, comments: 'second', __typename: 'TripVO' }];
    // Emptied so that the final check sees only the requests of the return.
    connection.requests.length = 0;
    connection.changeDevice('wifi');
    // On a computer the change of the device is enough to come back; on a phone the test takes the
    // way through the toast.
    if (platforms.length) {
      connection.pressed = 'refresh';
      expect(await network.showOfflineToast({ showRetryLoadingToast: false })).toBe(true);
    }
    await vi.waitFor(() => expect(seen.at(-1)).toBe('first,second'));
    // The order matters: asked before the login, the list would go out without the new token.
    // Request 1 is the list, and it carries the token set after `Auth`.
    expect(connection.operations).toEqual(['Auth', 'Trips']);
    expect(connection.requests[1].authorization).toEqual(['token abc']);
  });

  it('sends what was held back last, once, in its newest form', async () => {
    await start();
    connection.changeDevice('none');
    // Not awaited here, since both promises are awaited only after the network is back.
    const saves = [saveOffline('older'), saveOffline('newer')];
    // Waits until the newer save has reached the store, so the return does not overtake it. The
    // limit is raised above the default of one second.
    await vi.waitFor(() => expect(connection.stored.get('trackedMutations')).toContain('newer'), {
      timeout: 2000,
    });

    connection.requests.length = 0;
    connection.changeDevice('wifi');
    await Promise.all(saves);
    // Two saves lead to a single `SaveTrip`, sent after the login. No list is open, so nothing
    // stands between them.
    expect(connection.operations).toEqual(['Auth', 'SaveTrip']);
    expect(connection.requests[1].variables['trip']).toMatchObject({ comments: 'newer' });
    await vi.waitFor(() => expect(connection.stored.get('trackedMutations')).toBe('[]'), {
      timeout: 2000,
    });
  });

  it('knows peer, client and login when it starts without network', async () => {
    connection.deviceType = 'none';
    // Offline, the login step skips its request but still sets token and user.
    await start();
    expect(network.peer?.url).toBe('http://node');
    expect(network.offline).toBe(true);
    await expect(graphql.query({ query: TRIPS })).rejects.toMatchObject({ code: 5 });

    connection.changeDevice('wifi');
    // The return brings the login alone, as there is neither an open list nor a held mutation. The
    // query after it then succeeds.
    await vi.waitFor(() => expect(connection.operations).toEqual(['Auth']));
    expect(await graphql.query({ query: TRIPS })).toMatchObject({ data: trips });
  });

  it('goes offline when the server does not answer, and asks it only once', async () => {
    await start();
    connection.servers.clear();
    // With `no-cache` the answers can't come from Apollo's cache. The queries are expected to
    // fail, hence `allSettled` below, which does not reject.
    const queries = [1, 2, 3].map(() => graphql.query({ query: TRIPS, fetchPolicy: 'no-cache' }));
    await Promise.allSettled(queries);
    await vi.waitFor(() => expect(network.offline).toBe(true));
    // Three failures lead to one toast, not three.
    expect(connection.toasts.map(({ message }) => message)).toEqual(['NETWORK.INFO.OFFLINE_HELP']);
  });

  describe('on a poor line, a page', () => {
    const sizes: number[] = [];

    /** As pages do. The device has one trip. */
    async function openPage(platforms: string[] = []): Promise<void> {
      // Time is faked before `start`, so timers set while the services start are under control
      // too.
      vi.useFakeTimers();
      sizes.length = 0;
      await start(platforms);
      const ofDevice = { data: trips.slice(0, 1) };
      // `defer` runs its function again for each retry, so the choice between device and server
      // follows the state at that moment.
      defer(async () =>
        network.offline
          ? ofDevice
          : graphql.query<{ data: object[] }>({ query: TRIPS, fetchPolicy: 'network-only' }),
      )
        .pipe(TestBed.inject(ConnectionSequence).retryWhenReadable(() => undefined))
        .subscribe(({ data }) => sizes.push(data.length));
    }

    // Runs after the outer `beforeEach`, which leaves one trip. The server now has two and the
    // device one, so a size of 2 tells that the server answered and 1 that the device did.
    beforeEach(() => (trips = [...trips, { ...trips[0], id: 2 }]));
    afterEach(() => vi.useRealTimers());

    it('asks again after lost answers, while the server is there', async () => {
      const { answer } = connection;
      let lost = 3;
      connection.answer = (request) => {
        // The count falls only for `Trips`: 3, 2 and 1 lose the answer, and the fourth request
        // finds 0 and is answered. One entry in `sizes` shows that the losses reached no
        // subscriber.
        if (request.operationName === 'Trips' && lost-- > 0) {
          throw new HttpErrorResponse({ status: 0 });
        }
        return answer(request);
      };
      await openPage();
      await vi.advanceTimersByTimeAsync(10_000);
      expect([network.online, sizes]).toEqual([true, [2]]);
    });

    it('asks again when the first answer after a gap gets lost', async () => {
      const { answer } = connection;
      let isLost = true;
      connection.answer = (request) => {
        if (request.operationName !== 'Trips' || !isLost) return answer(request);
        isLost = false;
        throw new HttpErrorResponse({ status: 0 });
      };
      vi.useFakeTimers();
      await start();
      connection.changeDevice('none');
      await vi.advanceTimersByTimeAsync(1000);
      const seen: number[] = [];
      defer(() => graphql.query<{ data: object[] }>({ query: TRIPS, fetchPolicy: 'network-only' }))
        .pipe(TestBed.inject(ConnectionSequence).retryWhenReadable(() => undefined))
        .subscribe(({ data }) => seen.push(data.length));
      // Lets the first attempt fail offline before the network returns, so the page is already
      // waiting for its next chance.
      await vi.advanceTimersByTimeAsync(0);
      connection.changeDevice('wifi');
      await vi.advanceTimersByTimeAsync(10_000);
      // `isLost` being false proves that an answer was lost on the way; the 2 then comes from a
      // further attempt.
      expect([isLost, seen]).toEqual([false, [2]]);
    });

    it('goes on with what the device has when the server falls silent, and what is being saved is not cut off', async () => {
      const { answer } = connection;
      let save = (): void => undefined;
      // The save stays open until the test calls `save`, and `Trips` is never answered at all,
      // which is silence rather than an error.
      connection.answer = (request) =>
        request.operationName === 'SaveTrip'
          ? new Promise((resolve) => (save = () => resolve(answer(request))))
          : request.operationName === 'Trips'
            ? new Promise(() => undefined)
            : answer(request);
      await openPage(['mobile']);
      const saved = graphql.mutate({ mutation: SAVE_TRIP, variables: { trip: { id: 1 } } });
      await vi.advanceTimersByTimeAsync(9000);
      // The fake looks for a server when a request comes in, so the save already accepted can
      // still be answered, while new requests and probes fail.
      connection.servers.clear();
      await vi.advanceTimersByTimeAsync(6000);
      // The page got the single trip of the device. Only now is the save answered, which shows
      // that going offline did not cancel it.
      expect([network.offline, sizes]).toEqual([true, [1]]);
      save();
      expect(await saved).toMatchObject({ data: { updateDate: 'new' } });
    });
  });
});
