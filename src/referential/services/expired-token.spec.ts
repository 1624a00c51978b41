/*
 * Checks against a running peer that an expired token is renewed without logging the user out.
 * Each test starts from a fresh login, lets expire() invalidate the token, and then reads the
 * peer's log to see which operations the application sent. The cases cover refused requests, a
 * missing credential, the return from offline mode, lost answers and a reopened socket.
 */
import { TestBed } from '@angular/core/testing';
import { AccountService } from '@core/account/account.service';
import { ErrorCodes } from '@core/functions';
import { GraphqlTransport } from '@core/graphql/graphql-transport';
import { ConnectionSequence } from '@core/network/connection-sequence';
import { NetworkService } from '@core/network/network.service';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { PeerFixture } from './peer-fixture';
import { PersonService } from './person.service';
import { ReferentialService } from './referential.service';

describe('Once the token of the login has expired', () => {
  let peer: PeerFixture;

  beforeAll(async () => (peer = await PeerFixture.start()), 60_000);
  afterAll(() => peer.close());
  beforeEach(() => peer.open('user@example.org'), 60_000);

  // Moves the peer's time limit for tokens just past the present, so the token from beforeEach()
  // is older. The log is fetched and dropped, so that later checks start after this point.
  async function expire(): Promise<void> {
    await peer.set({ tokensSince: Date.now() + 1 });
    await peer.takeLog();
  }

  // Fetches the log anew at each call, so what one call returns has to be kept if it is needed
  // later.
  const operations = async () => (await peer.takeLog()).map(({ operation }) => operation);
  const loadGears = (size: number) =>
    TestBed.inject(ReferentialService).loadAll(0, size, 'id', 'asc', { entityName: 'Gear' });

  it('requests that are refused renew it, and are sent again', async () => {
    await expire();
    // The different sizes make these two separate queries, sent at the same time with the same
    // expired token.
    const [one, two] = await Promise.all([loadGears(1), loadGears(2)]);
    expect([one.data.length, two.data.length]).toEqual([1, 2]);
    // Both requests share one renewal.
    expect((await operations()).filter((name) => name === 'AuthChallenge')).toHaveLength(1);
  });

  it('so are questions asked before the server knew the login, as after a start without network', async () => {
    // Takes the token from the transport alone; the account itself stays logged in.
    TestBed.inject(GraphqlTransport).setCredential('authToken', undefined);
    expect((await TestBed.inject(PersonService).loadAll(0, 1)).data).toHaveLength(1);
  });

  it('the application comes back online', async () => {
    const network = TestBed.inject(NetworkService);
    // The token expires while the application is offline, so the renewal falls into the connection
    // sequence that follows.
    await network.setForceOffline(true);
    await expire();
    await network.setForceOffline(false);
    await TestBed.inject(ConnectionSequence).settled();
    expect([network.online, await operations()]).toEqual([
      true,
      expect.arrayContaining(['AuthChallenge']),
    ]);
  });

  it('a line that breaks before it is renewed logs nobody out', async () => {
    // With the offline feature reported as absent, the login can't survive because of it.
    vi.spyOn(TestBed.inject(LocalSettingsService), 'hasOfflineFeature').mockReturnValue(false);
    const accounts = TestBed.inject(AccountService);
    await expire();
    await peer.set({ lostAnswers: ['authChallenge', 'authChallenge'] });
    // A lost answer has to surface as a network error, which says nothing about the validity of
    // the login.
    await expect(accounts.refresh()).rejects.toMatchObject({
      code: ErrorCodes.UNKNOWN_NETWORK_ERROR,
    });
    expect(accounts.isLogin()).toBe(true);
  });

  it('a socket that opens anew logs nobody out', async () => {
    const accounts = TestBed.inject(AccountService);
    const changes = accounts.listenChanges();
    // The first subscription has to reach the peer before the token expires, or it would be
    // counted below.
    await vi.waitFor(async () => expect(await operations()).toContain('updateAccount'));
    await expire();
    await fetch(`${peer.url}/test/close-sockets`, { method: 'POST' });
    // Each poll takes entries out of the peer's log, so they are gathered here: two subscriptions
    // may turn up in different polls.
    const log: string[] = [];
    await vi.waitFor(async () => {
      log.push(...(await operations()));
      expect(log.filter((name) => name === 'updateAccount')).toHaveLength(2);
    });
    expect(accounts.isLogin()).toBe(true);
    // Ends the subscription so that it doesn't reach into another test.
    changes.unsubscribe();
  });
});
