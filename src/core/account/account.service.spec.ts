/*
 * Runs the account service against an in-memory server and an in-memory device, with real keys and
 * signatures. Calling start builds one run of the application; calling it again with the same
 * storage plays a restart or a second tab. The tests then log in, lose the network, change servers
 * or log out, and compare the names of the requests, the events and what remains in the storage.
 * Reading names() empties the log, so each comparison covers the requests since the previous one.
 */
import { TestBed } from '@angular/core/testing';
import type { DocumentNode, OperationDefinitionNode } from 'graphql';
import { firstValueFrom, Observable, Subject, throwError } from 'rxjs';
import { ENVIRONMENT } from '@core/config/environment';
import { FileService } from '@core/device/file.service';
import { AppError } from '@core/functions';
import { GraphqlService } from '@core/graphql/graphql.service';
import { StatusIds } from '@core/model';
import { ConnectionSequence } from '@core/network/connection-sequence';
import { NetworkService } from '@core/network/network.service';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { FakeStorage } from '@core/storage/fake-storage';
import { StorageService } from '@core/storage/storage.service';
import { Account } from './account';
import { AccountService } from './account.service';
import { Base58 } from './base58';
import { CryptoService, KeyPair } from './crypto.service';

type AccountRecord = Record<string, unknown>;
/**
 * Queries and mutations share this shape; answer relies on one of the two documents being there.
 */
interface Request {
  query?: DocumentNode;
  mutation?: DocumentNode;
  variables?: Record<string, unknown>;
  error?: AppError;
}

const JANE = { username: 'jane@example.org', password: 'correct horse' };
/**
 * The public key that belongs to JANE's name and password; whoever changes those has to compute it
 * again.
 */
const JANE_KEY = 'BB8jHJVL69vBeryJ3F3FqnW2iahmDUE5pw6yaVNpAySS';
/**
 * A failure of the connection, which the tests set against a refusal by the server.
 */
const UNREACHABLE: AppError = { code: 5, message: 'ERROR.UNKNOWN_NETWORK_ERROR' };

/** A server with one user, seen through the client that speaks to it. */
class FakeServer {
  /**
   * Set once in beforeAll and shared by the instances, so that successive runs meet a server with
   * the same key.
   */
  static keys: KeyPair;
  readonly crypto = new CryptoService();
  /**
   * Null means that the server has no account for the key that logged in.
   */
  account: AccountRecord | null = {
    id: 7,
    pubkey: JANE_KEY,
    email: JANE.username,
    statusId: StatusIds.ENABLE,
    profiles: ['USER'],
    updateDate: '2026-03-01T10:00:00.000Z',
    department: { id: 3 },
  };
  /** Each request, with what the client was told to send along. */
  readonly log: { name: string; token: string | null; basic: string | null }[] = [];
  /**
   * What the client was last told to send; answer copies both values into the log at the moment of
   * each request.
   */
  token: string | null = null;
  basic: string | null = null;
  user: string | null = null;
  /**
   * Counts down with each Auth request: at 1, the first is refused, the count falls to 0 and the
   * next is accepted.
   */
  refusedTokens = 0;
  /**
   * Chooses the text that gets signed; any text but the challenge gives a signature that does not
   * fit it.
   */
  signs = (challenge: string) => challenge;
  /**
   * Keyed by operation name; such a request fails each time until the entry is removed.
   */
  failures: Record<string, AppError> = {};
  saved: AccountRecord | undefined;
  notifications: Observable<unknown> = new Subject();

  setAuthToken = (token: string | null) => (this.token = token);
  setAuthBasic = (basic: string | null) => (this.basic = basic);
  /**
   * Does nothing until the service hands over its own callback, which a test can then call as the
   * client would.
   */
  renewToken: () => Promise<unknown> = async () => undefined;
  setTokenRenewal = (renew: () => Promise<unknown>) => (this.renewToken = renew);
  setUser = (user: string | null) => (this.user = user);
  clearCache = async () => undefined;
  /**
   * Reads the field at the moment of the call, so a test has to set notifications before
   * listenChanges.
   */
  subscribe = () => this.notifications;
  query = (request: Request) => this.answer(request);
  mutate = (request: Request) => this.answer(request);

  names(): string[] {
    return this.log.splice(0).map(({ name }) => name);
  }

  private async answer({ query, mutation, variables }: Request): Promise<unknown> {
    const document = (query ?? mutation)!;
    const name = (document.definitions[0] as OperationDefinitionNode).name!.value;
    // Logged before a failure is thrown, so names() also shows the requests that failed.
    this.log.push({ name, token: this.token, basic: this.basic });
    if (this.failures[name]) throw this.failures[name];
    switch (name) {
      case 'Auth':
        return { authenticate: this.refusedTokens-- <= 0 };
      case 'AuthChallenge': {
        // The length includes the entry just added: the first request of a login gets "challenge
        // 1", and a new one after a refused Auth gets "challenge 3".
        const challenge = `challenge ${this.log.length}`;
        const signature = await this.crypto.sign(this.signs(challenge), FakeServer.keys);
        const pubkey = Base58.encode(FakeServer.keys.publicKey);
        return { authChallenge: { challenge, pubkey, signature } };
      }
      case 'Account':
        return { account: this.account };
      case 'IsEmailExists':
        return { isEmailExists: variables!['email'] === JANE.username };
      default:
        // Going through JSON drops undefined properties, as sending does, so that tests can check
        // what is absent.
        this.saved = JSON.parse(JSON.stringify(variables!['account'])) as AccountRecord;
        // Fields that were not sent, such as the profiles, keep the server's value, while the
        // identifier and the date are the server's own whatever was sent.
        this.account = { ...this.account, ...this.saved, id: 7, updateDate: '2026-03-02' };
        return { createAccount: this.account, saveAccount: this.account };
    }
  }
}

/** One run of the application on the given device. */
function start(storage: FakeStorage, server = new FakeServer()) {
  // The online flag is the single state: offline is derived from it and setForceOffline switches
  // it, so a forced offline mode shows up as online being false.
  const network = {
    online: true,
    get offline() {
      return !this.online;
    },
    peer: { url: 'https://a.example' } as { url: string; pubkey?: string },
    onStart: new Subject<{ url: string }>(),
    ready: async () => undefined,
    setForceOffline: vi.fn(async (value: boolean) => void (network.online = !value)),
  };
  const settings = {
    ready: async () => undefined,
    settings: { accountInheritance: true },
    locale: 'fr',
    latLongFormat: 'DDMM',
    offlineData: false,
    // Looks at offlineData on each call, so a test may change it after the start.
    hasOfflineFeature: () => settings.offlineData,
    clearPageHistory: vi.fn(async () => undefined),
    restoreLocally: vi.fn(async () => undefined),
  };
  // A real sequence, so that connect below can run the authentication step registered in it.
  const sequence = new ConnectionSequence();
  // Without the reset, a second start in the same test would meet a test module that is already in
  // use, and get the first run's service.
  TestBed.resetTestingModule();
  TestBed.configureTestingModule({
    providers: [
      { provide: StorageService, useValue: storage },
      { provide: GraphqlService, useValue: server },
      { provide: NetworkService, useValue: network },
      { provide: LocalSettingsService, useValue: settings },
      { provide: ConnectionSequence, useValue: sequence },
      { provide: FileService, useValue: {} },
      {
        provide: ENVIRONMENT,
        useValue: { production: true, baseUrl: '/', defaultDepartmentId: 1 },
      },
    ],
  });
  const service = TestBed.inject(AccountService);
  // The subscriptions follow in the same turn as the creation, so events of the asynchronous
  // restore are recorded as well.
  const events: string[] = [];
  service.onLogin.subscribe(() => events.push('login'));
  service.onLogout.subscribe(() => events.push('logout'));
  service.onRefused.subscribe(() => events.push('refused'));
  /** The client speaks to a server again: the one it knew, or another. */
  const connect = async (url = network.peer.url) => {
    // The peer is replaced before onStart fires, so that a listener reading it finds the new
    // address. The new peer carries no public key.
    network.online = true;
    network.peer = { url };
    network.onStart.next({ url });
    await sequence['steps'].authentication?.();
  };
  return { service, server, network, settings, events, connect };
}

/**
 * Gives the storage alone; a test starts its own run on it, with a new server and no token in the
 * client.
 */
async function loggedInDevice(): Promise<FakeStorage> {
  const storage = new FakeStorage();
  await start(storage).service.login(JANE);
  return storage;
}

describe('AccountService', () => {
  beforeAll(async () => {
    FakeServer.keys = await new CryptoService().scryptKeypair('server', 'server');
  });

  // Some cases go through warnings on purpose, such as the missing department in
  // canUserWriteDataForDepartment, and would fill the output.
  beforeEach(() => {
    for (const level of ['info', 'warn', 'error'] as const) {
      vi.spyOn(console, level).mockImplementation(() => undefined);
    }
  });

  it('keeps a login across restarts, without a new challenge or a readable secret', async () => {
    const storage = new FakeStorage();
    const first = start(storage);
    const account = await first.service.login(JANE);
    expect(account).toMatchObject({ pubkey: JANE_KEY, mainProfile: 'USER' });
    expect(first.server.names()).toEqual(['AuthChallenge', 'Auth', 'Account']);
    expect(first.server.user).toBe(JANE_KEY);
    // Both the secret key and the token could be used to log in, so neither may be stored in plain
    // form.
    const stored = ['seckey', 'token'].map((key) => storage.content.get(key));
    expect(stored).toEqual([expect.stringMatching(/^enc1:/), expect.stringMatching(/^enc1:/)]);

    const second = start(storage);
    await second.service.ready();
    expect(second.service.isLogin() && second.service.isAuth()).toBe(true);
    expect(second.events).toEqual(['login']);
    // The stored token is offered first and accepted, which is why no AuthChallenge precedes it
    // and the token stays the same.
    expect(second.server.names()).toEqual(['Auth', 'Account']);
    expect(second.server.token).toBe(first.server.token);
  });

  describe('a login that fails leaves nothing behind', () => {
    it.each<{
      name: string;
      prepare: (server: FakeServer) => unknown;
      code: number;
      requests: string[];
    }>([
      {
        name: 'three refused tokens',
        // Three refusals use up the count, so a fourth attempt would succeed: the test also proves
        // that the service stops after the third.
        prepare: (server) => (server.refusedTokens = 3),
        code: 602,
        requests: ['AuthChallenge', 'Auth', 'AuthChallenge', 'Auth', 'AuthChallenge', 'Auth'],
      },
      {
        name: 'a challenge that the server did not sign',
        // The signature does not fit the challenge, so the login has to stop before a token is
        // sent.
        prepare: (server) => (server.signs = () => 'something else'),
        code: 601,
        requests: ['AuthChallenge'],
      },
      {
        name: 'a wrong password',
        // The token is accepted for any key, so just the missing account reveals the wrong
        // password. The question about the address then tells this case, code 2, from an unknown
        // address.
        prepare: (server) => (server.account = null),
        code: 2,
        requests: ['AuthChallenge', 'Auth', 'Account', 'IsEmailExists'],
      },
      {
        name: 'a server that stops answering',
        // A failure is not a missing account, so no question about the address may follow.
        prepare: (server) => (server.failures['Account'] = UNREACHABLE),
        code: 5,
        requests: ['AuthChallenge', 'Auth', 'Account'],
      },
    ])('$name', async ({ prepare, code, requests }) => {
      const storage = new FakeStorage();
      const { service, server, events } = start(storage);
      // This mode sets both a token and a password in the client, so that the check below covers
      // the clearing of each.
      service.tokenType = 'basic-and-token';
      prepare(server);
      await expect(service.login(JANE)).rejects.toMatchObject({ code });
      expect(server.names()).toEqual(requests);
      expect([server.token, server.basic, service.isAuth(), service.isLogin()]).toEqual([
        null,
        null,
        false,
        false,
      ]);
      // Nobody was logged in, so there must not even be a logout event.
      expect([events, storage.content.size]).toEqual([[], 0]);
    });

    it('an unknown e-mail address', async () => {
      const { service, server } = start(new FakeStorage());
      // The account is missing as for a wrong password, but IsEmailExists answers false for this
      // address, which makes it code 3.
      server.account = null;
      const login = service.login({ username: 'joe@example.org', password: 'x' });
      await expect(login).rejects.toMatchObject({ code: 3 });
    });
  });

  it('signs no challenge of a server other than the chosen one', async () => {
    const { service, network, server } = start(new FakeStorage());
    // The server still signs correctly with its own key. It is refused because the chosen peer
    // names another one, and no token follows.
    network.peer.pubkey = JANE_KEY;
    await expect(service.login(JANE)).rejects.toMatchObject({ code: 601 });
    expect(server.names()).toEqual(['AuthChallenge']);
  });

  describe('without network', () => {
    it('logs in with the data on the device, and authenticates once the server is back', async () => {
      const { service, server, network, settings, connect, events } = start(await loggedInDevice());
      settings.offlineData = true;
      network.online = false;
      await service.login(JANE);
      // The user is known to the client although no request was sent and no token is set.
      expect([server.names(), server.token, server.user]).toEqual([[], null, JANE_KEY]);
      const notifications = new Subject();
      server.notifications = notifications;
      service.listenChanges();
      expect(notifications.observed).toBe(false); // the server would refuse, and so end the login
      // The stored token is still good, so authentication needs no new challenge. The wish to
      // listen, made while offline, takes effect now.
      await connect();
      expect(notifications.observed).toBe(true);
      expect(server.names()).toEqual(['Auth', 'Account']);
      expect(server.token).toMatch(JANE_KEY);
      expect(events).toEqual(['login', 'login', 'login']); // restored, logged in, authenticated
    });

    it('refuses a wrong password and changes nothing', async () => {
      const storage = await loggedInDevice();
      // A copy, because the storage changes its map in place and would otherwise be compared with
      // itself.
      const before = new Map(storage.content);
      const { service, settings, network } = start(storage);
      settings.offlineData = true;
      // Asks for an offline login while the network is there, so the last check can show that the
      // failed attempt did not switch it off.
      const login = service.login({ ...JANE, password: 'wrong', offline: true });
      await expect(login).rejects.toMatchObject({ code: 2 });
      expect(storage.content).toEqual(before);
      expect(network.online).toBe(true);
    });
  });

  describe('when the stored login cannot be checked at start', () => {
    // A refusal ends the login, except with offline data: then the login stays, the refusal is
    // told and the device works offline. An unreachable server does not end the login in either
    // case. The number of keys is that of the entries left in the storage: four for a kept login,
    // none after a logout.
    it.each([
      { failure: 'refused', offlineData: false, isLogin: false, events: ['logout'], keys: 0 },
      {
        failure: 'refused',
        offlineData: true,
        isLogin: true,
        events: ['refused', 'login'],
        keys: 4,
      },
      { failure: 'unreachable', offlineData: false, isLogin: true, events: ['login'], keys: 4 },
      { failure: 'unreachable', offlineData: true, isLogin: true, events: ['login'], keys: 4 },
    ])(
      '$failure, offline data: $offlineData',
      async ({ failure, offlineData, isLogin, events, keys }) => {
        const storage = await loggedInDevice();
        const run = start(storage);
        run.settings.offlineData = offlineData;
        // One more than the three that make a login fail, because a restored login offers its
        // stored token first.
        if (failure === 'refused') run.server.refusedTokens = 4;
        else run.server.failures['Auth'] = UNREACHABLE;
        await run.service.ready();
        expect(run.service.isLogin()).toBe(isLogin);
        expect(run.events).toEqual(events);
        expect(storage.content.size).toBe(keys);
        // With offline data both failures force the device offline; without it the network stays
        // on.
        expect(run.network.online).toBe(!offlineData);
        // Of the four cases, just the unreachable server without offline data keeps a token: the
        // login lasts and the device remains online.
        expect(!!run.server.token).toBe(isLogin && !offlineData);

        run.server.failures = {};
        await run.connect();
        // A kept login survives the return of the server, and one whose entries were removed does
        // not come back.
        expect(run.service.isLogin()).toBe(keys > 0);
      },
    );

    it('shows the login meanwhile, and asks again a little later', async () => {
      const run = start(await loggedInDevice());
      run.server.failures['Auth'] = UNREACHABLE;
      // Just setTimeout is faked, and its clock also moves with real time, so that promises and
      // key operations finish normally while the wait for the retry can be skipped.
      vi.useFakeTimers({ toFake: ['setTimeout'], shouldAdvanceTime: true });
      try {
        // Not awaited, so that its place among the events shows that the stored login is available
        // before the first attempt to authenticate is over.
        void run.service.restored().then(() => run.events.push('restored'));
        await run.service.ready();
        expect(run.events).toEqual(['restored', 'login']);
        run.server.failures = {};
        // Empties the log, so that the last check sees the requests of the retry alone.
        run.server.names();
        await vi.advanceTimersByTimeAsync(10_000);
        // The timer merely starts the retry; its requests need further turns before the second
        // login is announced.
        await vi.waitFor(() => expect(run.events).toEqual(['restored', 'login', 'login']));
        expect(run.server.names()).toEqual(['Auth', 'Account']);
      } finally {
        // Belongs in finally, or a failed expectation would leave the faked timer to the tests
        // that follow.
        vi.useRealTimers();
      }
    });

    it('leaves a phone online though the first answer is lost', async () => {
      const run = start(await loggedInDevice());
      run.settings.offlineData = true;
      const { query } = run.server;
      // Just the first call fails; later ones go to the original function, which is an arrow
      // function and so still belongs to its server. Offline data is on, where a lasting failure
      // would have forced the device offline.
      run.server.query = vi.fn(query).mockRejectedValueOnce(UNREACHABLE);
      await run.service.ready();
      expect([run.network.online, run.service.isAuth()]).toEqual([true, true]);
    });

    it('starts logged out when what is stored cannot be read', async () => {
      const storage = await loggedInDevice();
      // Key and token are both unreadable, so nothing is left to log in with. The start still has
      // to complete instead of failing.
      storage.content.set('seckey', 'enc1:damaged');
      storage.content.set('token', 'enc1:damaged');
      const { service } = start(storage);
      await service.ready();
      expect([service.started, service.isLogin()]).toEqual([true, false]);
    });
  });

  it('logs in on a full device, without leaving it to the user before', async () => {
    // The entry of a former user has to go although the new login cannot be written, or the next
    // start would find the wrong person's key.
    const storage = new FakeStorage(new Map([['pubkey', 'somebody else']]));
    // Refuses each key that does not start with a hyphen, which includes those of the login.
    storage.refuses = (key) => !key.startsWith('-');
    const { service } = start(storage);
    const told = vi.fn();
    service.onNotKept.subscribe(told);
    await service.login(JANE);
    expect([service.isLogin(), told.mock.calls.length]).toEqual([true, 1]);
    expect(storage.content.has('pubkey')).toBe(false);
  });

  it('stays logged in on a device that has become full', async () => {
    const storage = await loggedInDevice();
    const run = start(storage);
    run.server.refusedTokens = 1; // so that there is a new one to keep
    // Set after the first login was written, so its entries are there and just the new token
    // cannot be kept.
    storage.refuses = (key) => !key.startsWith('-');
    await run.service.ready();
    expect([run.service.isLogin(), run.events]).toEqual([true, ['login']]);
  });

  it('leaves the login of another tab alone, and follows it', async () => {
    const storage = await loggedInDevice();
    const first = start(storage);
    await first.service.ready();
    // The same storage with another service and another server object is a second tab.
    const second = start(storage);
    await second.service.ready();
    await second.service.logout();
    // After the logout in the second tab, somebody else has logged in on the device.
    storage.content.set('pubkey', 'somebody else');

    // The first tab still holds its own login in memory; writing it now would overwrite the other
    // user's.
    await first.service.saveLocally();
    expect(storage.content.get('pubkey')).toBe('somebody else');
    // Subscribes at once, which has to happen before the event is dispatched, or the value could
    // be missed.
    const ended = firstValueFrom(first.service.onEndedElsewhere);
    // A browser sends this event to the other tabs and not to the one that wrote, so the test
    // dispatches it by hand.
    window.dispatchEvent(new Event('storage'));
    expect(await ended).toEqual({ byAnother: true });
    expect([first.service.isLogin(), first.server.token]).toEqual([false, null]);
    expect(first.events).toEqual(['login', 'logout']);
  });

  it('restores no login that another tab ends meanwhile', async () => {
    const storage = await loggedInDevice();
    const other = start(storage);
    await other.service.ready();
    // Taken before the spy is installed; calling storage.get inside the spy would call the spy
    // again.
    const read = storage.get.bind(storage);
    let goOn = (): void => undefined;
    const isOut = new Promise<void>((resolve) => (goOn = resolve));
    const reading = vi.spyOn(storage, 'get').mockImplementation(async (key) => {
      const value = await read(key);
      // The value has been read by now and is merely held back, so the restore goes on with data
      // that the other tab has removed in the meantime.
      if (key.startsWith('account#')) await isOut;
      return value as never;
    });
    const { service } = start(storage);
    const restoring = service.ready();
    // The logout must come while the restore waits at the gate, not before it has started to read.
    await vi.waitFor(() => expect(reading).toHaveBeenCalledWith(`account#${JANE_KEY}`));
    await other.service.logout();
    window.dispatchEvent(new Event('storage'));
    // A turn of the timer queue gives the handling of the event time to run before the held read
    // is released.
    await new Promise((resolve) => setTimeout(resolve));
    goOn();
    await restoring;
    expect([service.isLogin(), storage.content.has('pubkey')]).toEqual([false, false]);
  });

  it('takes over what older versions stored, and writes it protected', async () => {
    const keys = await new CryptoService().scryptKeypair(JANE.username, JANE.password);
    // The older layout: the secret key as plain Base58, and the account as JSON text under a key
    // that does not name the user.
    const storage = new FakeStorage(
      new Map([
        ['pubkey', JANE_KEY],
        ['seckey', Base58.encode(keys.secretKey)],
        ['account', JSON.stringify({ id: 7, pubkey: JANE_KEY, profiles: ['ADMIN'] })],
      ]),
    );
    const { service } = start(storage);
    await service.restored();
    // ADMIN can come from nothing but the stored account, as the server gives this user the
    // profile USER.
    expect(service.account?.mainProfile).toBe('ADMIN');
    await service.ready();
    expect(storage.content.get('seckey')).toMatch(/^enc1:/);
    expect(storage.content.has('account')).toBe(false);
    expect(storage.content.has(`account#${JANE_KEY}`)).toBe(true);
  });

  // With offline data the token and the account stay on the device for a later login without
  // network. The public and the secret key go in both cases, so that a restart restores nobody.
  it.each([
    { offlineData: true, kept: ['token', `account#${JANE_KEY}`] },
    { offlineData: false, kept: [] },
  ])('at logout, offline data: $offlineData, keeps $kept', async ({ offlineData, kept }) => {
    const storage = await loggedInDevice();
    const { service, server, settings, events } = start(storage);
    await service.ready();
    settings.offlineData = offlineData;
    await service.logout();
    expect([...storage.content.keys()].sort()).toEqual([...kept].sort());
    expect(events).toEqual(['login', 'logout']);
    expect([server.token, server.user, service.account]).toEqual([null, null, undefined]);
  });

  it('logs nobody in again whose login was being written at the logout', async () => {
    const storage = await loggedInDevice();
    const { service } = start(storage);
    await service.ready();
    // Not awaited, so the write is still under way when the logout begins. Entries written after
    // the logout's removal would log the user in again at the next start.
    const writing = service.saveLocally();
    await service.logout();
    await writing;
    expect(storage.content.has('pubkey')).toBe(false);
  });

  it.each(['token', 'basic-and-token'] as const)(
    'shows another server no token of the first one (%s)',
    async (tokenType) => {
      const { service, server, connect } = start(new FakeStorage());
      service.tokenType = tokenType;
      await service.login(JANE);
      // Forgets the login at the first server, so the log below starts with the second one.
      server.names();
      await connect('https://b.example');
      // Read directly, since names() would drop the token and the password that went with each
      // request.
      const [first, ...others] = server.log;
      // The very first request counts: a token cleared just after it would already have been shown
      // to the other server.
      expect(first).toEqual({ name: 'AuthChallenge', token: null, basic: null });
      expect(others.map(({ name }) => name)).toEqual(['Auth', 'Account']);
      expect(service.isLogin()).toBe(true);
    },
  );

  it('is who another server says, once that answers', async () => {
    const storage = await loggedInDevice();
    const { service, server, connect } = start(storage);
    await service.ready();
    expect(service.person?.id).toBe(7);
    // The second server knows the same key as another person with fewer rights.
    server.account = { ...server.account, id: 70, profiles: ['GUEST'] };
    server.failures['Account'] = UNREACHABLE;
    await connect('https://b.example');
    server.failures = {};
    // The address is no longer new at this second attempt, yet the account has to be asked for
    // again, because the first attempt did not get it.
    await connect('https://b.example');
    expect([service.person?.id, service.isUser()]).toEqual([70, false]);
    expect(storage.content.get(`account#${JANE_KEY}`)).toMatchObject({ id: 70 });
    // A third server that has no account for this key ends the login.
    server.account = null;
    await connect('https://c.example');
    expect(service.isLogin()).toBe(false);
  });

  describe('with passwords instead of tokens', () => {
    it('sends them only while a token is obtained, where both are asked for', async () => {
      const { service, server } = start(new FakeStorage());
      service.tokenType = 'basic-and-token';
      await service.login(JANE);
      // HTTP basic authentication encodes name and password as Base64, joined by a colon.
      const basic = btoa(`${JANE.username}:${JANE.password}`);
      // The challenge and the token request carry the password, and the account request after them
      // does not.
      expect(server.log.map((request) => request.basic)).toEqual([basic, basic, null]);
      expect(server.token).toBeTruthy();
    });

    it('keeps them for the same server only, and never on the device', async () => {
      const storage = new FakeStorage();
      const { service, server, connect, events } = start(storage);
      service.tokenType = 'basic';
      await service.ready();
      await service.login(JANE);
      // Called without an address, this reconnects to the same server, for which the password may
      // be used again.
      await connect();
      expect([service.isLogin(), !!server.basic]).toEqual([true, true]);
      expect(JSON.stringify([...storage.content])).not.toContain(server.basic);
      // The password was meant for the first server. Without one for the second, the login has to
      // end.
      await connect('https://b.example');
      expect([events.at(-1), server.basic]).toEqual(['logout', null]);
    });

    it('has them when the server is back after a login without network', async () => {
      const { service, server, network, settings, connect } = start(await loggedInDevice());
      service.tokenType = 'basic';
      settings.offlineData = true;
      network.online = false;
      await service.login(JANE);
      // Nothing may be set for sending while the device is offline; the password typed here is
      // used once the server is back.
      expect(server.basic).toBeNull();
      await connect();
      expect([service.isLogin(), !!server.basic]).toEqual([true, true]);
    });

    it('follows the server when its configuration arrives after the login', async () => {
      const { service, server, events } = start(await loggedInDevice());
      await service.ready();
      // Changing the type has to act by itself on a login that already exists, and it does so
      // asynchronously, hence the waiting.
      service.tokenType = 'basic-and-token';
      await vi.waitFor(() => expect(server.token).toBeTruthy());
      // A login restored from the device has no password, as passwords are not stored, so it
      // cannot go on in this mode.
      service.tokenType = 'basic';
      await vi.waitFor(() => expect(events).toEqual(['login', 'logout']));
      expect(server.token).toBeNull();
    });
  });

  describe('refresh', () => {
    // A lost connection says nothing about the account and leaves the login. A code 401 ends it,
    // and so does a server code 404, even beneath a general code.
    it.each([
      { error: UNREACHABLE, events: ['login'], isLogin: true },
      {
        error: { code: 401, message: 'ERROR.UNAUTHORIZED' },
        events: ['login', 'logout'],
        isLogin: false,
      },
      {
        error: { code: 1, message: 'x', serverCode: 404 },
        events: ['login', 'logout'],
        isLogin: false,
      },
    ])('that fails with $error', async ({ error, events, isLogin }) => {
      const run = start(new FakeStorage());
      await run.service.login(JANE);
      run.server.failures['Account'] = error;
      await expect(run.service.refresh()).rejects.toMatchObject({ code: error.code });
      expect(run.events).toEqual(events);
      expect(!!run.service.person).toBe(isLogin);
    });

    it('follows a notification only when the account has changed', async () => {
      const { service, server, events } = start(new FakeStorage());
      const account = await service.login(JANE);
      server.names();
      const notifications = new Subject();
      server.notifications = notifications;
      service.listenChanges();
      // The same instant as the account's date in another notation, so the dates have to be
      // compared as times and not as text.
      notifications.next({ updateAccount: { updateDate: '2026-03-01T10:00:00.000+00:00' } });
      expect(server.names()).toEqual([]);
      server.account!['lastName'] = 'Doe';
      // The later date in the notification is enough to load the account again.
      notifications.next({ updateAccount: { updateDate: '2026-03-05T10:00:00.000Z' } });
      await vi.waitFor(() => expect(events).toEqual(['login', 'login']));
      // The object that the login gave out is itself updated, so those who hold it see the change.
      expect(account.lastName).toBe('Doe');
    });

    it('brings the rights that were changed while the application was closed', async () => {
      const storage = await loggedInDevice();
      const run = start(storage);
      // The new run has its own server, so the storage still holds the former rights.
      run.server.account!['profiles'] = ['SUPERVISOR'];
      run.server.account!['department'] = { id: 4 };
      await run.service.restored();
      // The stored department is shown first; the server's follows with the second login event.
      expect(run.service.department?.id).toBe(3);
      await vi.waitFor(() => expect(run.events).toEqual(['login', 'login']));
      expect([run.service.isSupervisor(), run.service.department?.id]).toEqual([true, 4]);

      const other = start(storage);
      // This server cannot give the account, so the supervisor's rights must come from what the
      // previous run wrote to the storage.
      other.server.failures['Account'] = UNREACHABLE;
      await other.service.ready();
      expect([other.service.isSupervisor(), other.events]).toEqual([true, ['login']]);
    });

    it('ends the login when the server no longer knows the user', async () => {
      const { service, server, events } = start(new FakeStorage());
      service.onEndedElsewhere.subscribe(({ byServer }) => events.push(`by server: ${byServer}`));
      await service.login(JANE);
      // The subscription fails at once with the server code of a missing account. The logout is
      // expected before the notice that tells why.
      server.notifications = throwError(() => ({ code: 10, message: 'x', serverCode: 404 }));
      service.listenChanges();
      await vi.waitFor(() => expect(events).toEqual(['login', 'logout', 'by server: true']));
    });
  });

  it.each([
    { offlineData: false, event: 'logout', isLogin: false },
    { offlineData: true, event: 'refused', isLogin: true },
  ])(
    'tells who has a new password that the former one is over, offline data: $offlineData',
    async ({ offlineData, event, isLogin }) => {
      const { service, server, settings, events, network } = start(new FakeStorage());
      settings.offlineData = offlineData;
      await service.login(JANE);
      // The server accepts tokens for any key.
      server.account = null;
      // The new token is accepted, so the renewal itself succeeds and just the missing account
      // shows that the old password is over. Offline data then decides between a logout and a
      // refusal that keeps the login.
      await server.renewToken();
      await vi.waitFor(() => expect(events).toEqual(['login', event]));
      expect([service.isLogin(), network.online]).toEqual([isLogin, !offlineData]);
    },
  );

  it('registers, and leaves the rights to the server', async () => {
    const { service, server, events } = start(new FakeStorage());
    // The server merges what is sent into this record, so the answer says GUEST although the
    // caller asked for ADMIN.
    server.account = { profiles: ['GUEST'], statusId: StatusIds.TEMPORARY };
    const account = Account.fromObject({ email: JANE.username, profiles: ['ADMIN'] });
    expect(await service.register({ ...JANE, account })).toMatchObject({ id: 7, pubkey: JANE_KEY });
    // No Account request follows, as the creation has already answered with the account.
    expect(server.names()).toEqual(['CreateAccount', 'AuthChallenge', 'Auth']);
    // The locale comes from the device's settings and the department from the environment's
    // default.
    expect(server.saved).toMatchObject({ settings: { locale: 'fr' }, department: { id: 1 } });
    expect(server.saved).not.toHaveProperty('profiles');
    expect(events).toEqual(['login']);
    // A temporary status is active enough to be a guest, but the profile does not reach USER.
    expect([service.isOnlyGuest(), service.hasMinProfile('USER')]).toEqual([true, false]);
    await expect(service.register({ ...JANE, account })).rejects.toThrow('User already login');
  });

  it('is registered when the answer got lost, and only if the account is there', async () => {
    const { service, server } = start(new FakeStorage());
    const { account: registered } = server;
    // Applies to both attempts below: the creation fails each time, and what differs is whether
    // the account is found afterwards.
    server.failures['CreateAccount'] = UNREACHABLE;
    server.account = null;
    const register = () => service.register({ ...JANE, account: new Account() });
    // Without an account the original error itself is passed on, hence toBe.
    await expect(register()).rejects.toBe(UNREACHABLE);
    expect(service.isLogin()).toBe(false);
    server.account = registered;
    expect(await register()).toMatchObject({ id: 7, pubkey: JANE_KEY });
  });

  it("writes positions as the account says, unless the device doesn't follow it", async () => {
    const { service, server, settings } = start(new FakeStorage());
    server.account!['settings'] = { latLongFormat: 'DD' };
    // Read three times: before the login the device's DDMM, then the account's DD, then DDMM again
    // once inheritance is off, without a new login.
    const formats = [service.latLongFormat];
    await service.login(JANE);
    formats.push(service.latLongFormat);
    settings.settings.accountInheritance = false;
    formats.push(service.latLongFormat);
    expect(formats).toEqual(['DDMM', 'DD', 'DDMM']);
  });

  it('saves the account over the latest copy of the server', async () => {
    const { service, server } = start(new FakeStorage());
    const account = await service.login(JANE);
    // Another device has saved meanwhile, so the account in hand has an older date, which the save
    // must replace before sending.
    server.account!['updateDate'] = '2026-03-09T00:00:00.000Z';
    account.lastName = 'Doe';
    await service.saveRemotely(account);
    expect(server.saved).toMatchObject({ updateDate: '2026-03-09T00:00:00.000Z', lastName: 'Doe' });
    expect(server.saved).not.toHaveProperty('avatar'); // there is none: what is shown instead is no one's own
    // An account that is not the one logged in is rejected.
    await expect(service.saveRemotely(new Account())).rejects.toThrow('Not user account');
  });

  // Status 1 is enabled; status 2 is active enough for hasMinProfile but not for writing. An admin
  // without a department may write data that has none, yet not data of department 3, as the
  // missing department is checked before the profile.
  it.each([
    { profiles: ['GUEST'], statusId: 1, department: 3, own: false, other: false, none: false },
    { profiles: ['USER'], statusId: 1, department: 3, own: true, other: false, none: false },
    { profiles: ['SUPERVISOR'], statusId: 1, department: 3, own: true, other: true, none: false },
    { profiles: ['ADMIN'], statusId: 1, department: 3, own: true, other: true, none: true },
    { profiles: ['ADMIN'], statusId: 1, department: null, own: false, other: false, none: true },
    { profiles: ['ADMIN'], statusId: 2, department: 3, own: false, other: false, none: false },
  ])(
    '$profiles of department $department with status $statusId writes data of its own department: $own, of others: $other, of none: $none',
    async ({ profiles, statusId, department, own, other, none }) => {
      const { service, server } = start(new FakeStorage());
      Object.assign(server.account!, { profiles, statusId, department: { id: department } });
      await service.login(JANE);
      // The three recorders are the user's own department, another one and none, in the order of
      // the expected values.
      const writes = [{ id: 3 }, { id: 4 }, undefined].map((recorder) =>
        service.canUserWriteDataForDepartment(recorder),
      );
      expect(writes).toEqual([own, other, none]);
      const isUser = profiles[0] !== 'GUEST';
      expect(service.hasMinProfile('USER')).toBe(isUser);
      // Differs from hasMinProfile in the last row, where an admin with status 2 has the profile
      // but is not enabled.
      expect(service.isUser()).toBe(isUser && statusId === 1);
    },
  );
});
