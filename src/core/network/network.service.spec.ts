/*
 * Runs the real NetworkService against a FakeConnection, whose servers, device type, platforms,
 * settings and environment are changed to bring about an outage, a return or an old version. A
 * test fills the fixture, creates and starts the service, then moves a faked clock where probes,
 * refreshes or growing waits have to pass. Results are read mainly from the addresses in `starts`,
 * the types in `statuses`, the recorded toasts and the count of probes. Many cases turn on who may
 * end the offline mode: the user, the server's next answer or the device.
 */
import { provideHttpClient } from '@angular/common/http';
import { TestBed } from '@angular/core/testing';
import { ModalController, ModalOptions } from '@ionic/angular';
import { Observable } from 'rxjs';
import { FakeConnection } from './connection-fixture';
import { ConnectionSequence } from './connection-sequence';
import { ConnectionType, NetworkService } from './network.service';
import { PeerFinder } from './peer-finder';
import { Peer } from './peer';

describe('NetworkService', () => {
  let connection: FakeConnection;
  let network: NetworkService;
  let starts: string[];
  let statuses: (ConnectionType | null)[];

  // Platforms must be set before this runs, because the service works out whether it is on a
  // phone, and so its refresh period, while it is constructed. The subscriptions come before
  // start(), as `onStart` replays nothing to late listeners. The status does give its current
  // value at once, so the lists of statuses below open with null.
  function create(): void {
    TestBed.configureTestingModule({ providers: [provideHttpClient(), connection.providers()] });
    network = TestBed.inject(NetworkService);
    starts = [];
    statuses = [];
    network.onStart.subscribe(({ url }) => starts.push(url));
    network.on<ConnectionType | null>('statusChanged', (type) => statuses.push(type));
  }

  const messages = () => connection.toasts.map(({ message }) => message);

  beforeEach(() => {
    // The clock has to be faked before the service sets its timers. Date is faked along with it,
    // so durations that the service measures follow the same clock.
    vi.useFakeTimers();
    connection = new FakeConnection();
  });

  afterEach(() => vi.useRealTimers());

  describe('chooses the peer', () => {
    const own = `${location.protocol}//${location.host}`;

    it.each([
      ['used last, without asking it', { peerUrl: 'http://used:81' }, 'http://used:81'],
      ['of the build when none was used', {}, 'http://built'],
      ['of the build when the one used last is no address', { peerUrl: 'used' }, 'http://built'],
    ])('%s', async (_rule, settings, url) => {
      connection.environment = { defaultPeer: { dns: 'built' } };
      // Cleared first, because the row with {} assigns nothing and would leave an address from the
      // fixture in place.
      connection.settings.peerUrl = undefined;
      Object.assign(connection.settings, settings);
      create();
      await network.start();
      expect(starts).toEqual([url]);
      expect(connection.settings.peerUrl).toBe(url);
      expect(connection.probes).toBe(0);
    });

    it('that serves the page, when it answers', async () => {
      connection.settings.peerUrl = undefined;
      connection.servers.set(own, '2.0.0');
      create();
      await network.start();
      expect(starts).toEqual([own]);
    });

    it('by asking the user until there is one', async () => {
      connection.settings.peerUrl = undefined;
      create();
      // Two answers are queued: undefined for a dialog that ends without a choice, then a peer.
      // The start may not settle for the first.
      const ask = vi.spyOn(TestBed.inject(PeerFinder), 'ask').mockResolvedValueOnce(undefined);
      ask.mockResolvedValueOnce(Peer.parseUrl('http://picked'));
      await network.start();
      expect(starts).toEqual(['http://picked']);
      expect(ask).toHaveBeenCalledWith({ canCancel: false, allowSelectDownPeer: false });
    });

    it.each([
      ['which may only have been silent for a moment', [], [own, 'http://known']],
      ['but not on a phone, where that is the phone itself', ['capacitor'], ['http://known']],
    ])("from those known and the page's own, %s", async (_reason, platforms, offered) => {
      const offers: string[][] = [];
      // Shadows the outer create() and takes the place of the modal controller's method. It
      // records each list that the dialog is offered, and its dismissal never resolves, so the
      // choice stays open.
      const create = async ({ componentProps }: ModalOptions) => {
        const { peers } = componentProps as { peers: Observable<Peer[]> };
        peers.subscribe((list) => offers.push(list.map(({ url }) => url)));
        return {
          present: async () => undefined,
          onWillDismiss: () => new Promise(() => undefined),
        };
      };
      connection.platforms = platforms;
      connection.environment = { defaultPeers: [{ dns: 'known' }] };
      connection.settings.peerUrl = undefined;
      connection.servers.clear();
      // The modal controller is listed last because, of several providers for one token, Angular
      // uses the last.
      TestBed.configureTestingModule({
        providers: [
          provideHttpClient(),
          connection.providers(),
          { provide: ModalController, useValue: { create } },
        ],
      });
      // Not awaited: the start hangs on a dialog that nobody closes.
      void TestBed.inject(NetworkService).start();
      await vi.waitFor(() => expect(offers).toEqual([offered]));
    });
  });

  // The first three calls share one pending start. The fourth finds the service started and
  // resolves at once, so a second address in `starts` would mean that the promise was not shared.
  it('starts once for several callers', async () => {
    create();
    await Promise.all([network.ready(), network.start(), network.ready()]);
    await network.ready();
    expect(starts).toHaveLength(1);
  });

  // Names are lowercased and anything beginning with "cell" is shortened, so "CELLULAR" gives
  // "cell". An empty name becomes "unknown", which still differs from the unset type and is
  // therefore announced.
  it.each([
    ['CELLULAR', 'cell'],
    ['', 'unknown'],
    ['wifi', 'wifi'],
  ])('knows the device type "%s" as %s', async (deviceType, connectionType) => {
    connection.deviceType = deviceType;
    create();
    await network.start();
    expect(network.connectionType).toBe(connectionType);
    expect(statuses).toEqual([null, connectionType]);
  });

  // Repeating the current value returns before anything is announced. Leaving the mode restarts on
  // the peer, hence the second start, and `showToast: false` silences the message but not the
  // status.
  it('announces forced offline mode once, and connects anew when a toggle leaves it', async () => {
    create();
    await network.start();
    await network.setForceOffline(true);
    await network.setForceOffline(true);
    expect(network.offline).toBe(true);
    expect(messages()).toEqual(['NETWORK.INFO.OFFLINE_HELP']);
    await network.setForceOffline(false);
    await network.setForceOffline(true, { showToast: false });
    expect(messages()).toHaveLength(1);
    expect(statuses).toEqual([null, 'wifi', 'none', 'wifi', 'none']);
    expect(starts).toHaveLength(2);
  });

  it('leaves it to the page to say that it is offline, where the page does', async () => {
    create();
    await network.start();
    // Any object will do, since the service asks only whether the set is empty.
    network.offlineNotices.add(network);
    await network.setForceOffline(true);
    expect(messages()).toEqual([]);
  });

  describe('on the way back online', () => {
    // Offline by the user's choice, which the refresh timer respects. What brings the application
    // back in these tests is therefore the call under test.
    async function goOffline(): Promise<void> {
      create();
      await network.start();
      await network.setForceOffline(true, { showToast: false });
    }

    it('lets the loading message be read, and waits for login and hooks', async () => {
      await goOffline();
      const steps: string[] = [];
      const sequence = TestBed.inject(ConnectionSequence);
      sequence.join('authentication', async () => steps.push('authentication'));
      network.on<boolean>('beforeTryOnlineFinish', async (online) => steps.push(`hook ${online}`));
      // A rejecting hook is logged and must neither stop the others nor make tryOnline() fail.
      network.on('beforeTryOnlineFinish', () => Promise.reject(new Error('ignored')));
      const start = Date.now();
      const result = network.tryOnline();
      await vi.runOnlyPendingTimersAsync();
      expect(await result).toBe(true);
      expect(Date.now() - start).toBeGreaterThanOrEqual(2000);
      expect(steps).toEqual(['authentication', 'hook true']);
      expect(messages()).toEqual(['NETWORK.INFO.RETRY_TO_CONNECT', 'NETWORK.INFO.ONLINE']);
      expect(starts).toHaveLength(2);
    });

    it.each([
      ['silent', {}, undefined, undefined],
      ['too old', { peerMinVersion: '2.1.0' }, '2.0.0', 'NETWORK.ERROR.NOT_COMPATIBLE_PEER'],
    ])('refuses a server that is %s', async (_fault, environment, version, shown) => {
      connection.environment = environment;
      await goOffline();
      if (!version) connection.servers.clear();
      const result = network.tryOnline({ showLoadingToast: false });
      // Runs the clock up to the last timer pending now. The refresh timer is among them, so the
      // second question, 2000 ms after the first, is also asked before this ends.
      await vi.runOnlyPendingTimersAsync();
      expect(await result).toBe(false);
      expect(messages().at(-1)).toBe(shown);
      expect(network.offline).toBe(true);
    });

    it('comes back though the first answer is lost', async () => {
      await goOffline();
      connection.servers.clear();
      const result = network.tryOnline({ showLoadingToast: false });
      // Lets the first question pass while no server is there. The server then returns in time for
      // the second one at 2000 ms.
      await vi.advanceTimersByTimeAsync(10);
      connection.servers.set('http://node', '2.0.0');
      await vi.runOnlyPendingTimersAsync();
      expect(await result).toBe(true);
    });

    // Here false means that there was nothing to bring back, not that the attempt failed.
    it('shows nothing while nothing is wrong', async () => {
      create();
      await network.start();
      expect(await network.tryOnline()).toBe(false);
      expect(await network.showOfflineToast()).toBeUndefined();
      expect(connection.toasts).toEqual([]);
    });

    it('offers to retry', async () => {
      await goOffline();
      const onRetrySuccess = vi.fn();
      expect(await network.showOfflineToast({ onRetrySuccess })).toBe(false);
      connection.pressed = 'refresh';
      // Without the loading toast there is no reading pause to wait out, so the promise settles
      // although the clock stands still. The callback is put off with setTimeout and needs the
      // timers run below.
      const retried = network.showOfflineToast({ onRetrySuccess, showRetryLoadingToast: false });
      expect(await retried).toBe(true);
      expect(onRetrySuccess).not.toHaveBeenCalled();
      vi.runOnlyPendingTimers();
      expect(onRetrySuccess).toHaveBeenCalled();
    });

    it('takes back that there is no network', async () => {
      await goOffline();
      void network.showOfflineToast();
      const dismiss = vi.fn();
      // Presents the toast by hand, since the service gets hold of it in this callback and can
      // dismiss it only from then on.
      connection.toasts.at(-1)!.onWillPresent!({
        dismiss,
      } as Partial<HTMLIonToastElement> as never);
      expect(dismiss).not.toHaveBeenCalled();
      await network.setForceOffline(false);
      expect(dismiss).toHaveBeenCalled();
    });
  });

  // Silence counts only from a server that has answered a probe. The first refresh, at 300 s, gets
  // no answer, but its second question at 302 s does, which makes the server known. The refresh at
  // 900 s and its second question at 902 s then both fail and the application goes offline. The
  // first wait of 10 s finds the server again.
  it('follows the server on a computer: offline when it stops answering, online when it is back', async () => {
    create();
    await network.start();
    connection.servers.clear();
    await vi.advanceTimersByTimeAsync(300_000);
    expect(network.online).toBe(true);
    connection.servers.set('http://node', '2.0.0');
    await vi.advanceTimersByTimeAsync(300_000);
    connection.servers.clear();
    await vi.advanceTimersByTimeAsync(302_000);
    expect(network.offline).toBe(true);
    connection.servers.set('http://node', '2.0.0');
    await vi.advanceTimersByTimeAsync(10_000);
    expect(network.online).toBe(true);
    expect(starts).toHaveLength(2);
  });

  // checkPeerAlive() only reports and changes no status. It is `untilAnswer` that starts the waits
  // for a return, the first of them 10 s long.
  it('comes back after an outage that only another probe saw', async () => {
    create();
    await network.start();
    connection.servers.clear();
    await network.checkPeerAlive();
    await network.setForceOffline(true, { untilAnswer: true });
    connection.servers.set('http://node', '2.0.0');
    await vi.advanceTimersByTimeAsync(300_000);
    expect(network.online).toBe(true);
  });

  // The 600 s span two refreshes, and both end before they probe. tryOnline() does not look at
  // that choice, as it is the user asking.
  it('leaves a user offline who has chosen so', async () => {
    create();
    await network.start();
    await network.setForceOffline(true);
    await vi.advanceTimersByTimeAsync(600_000);
    expect(network.offline).toBe(true);
    expect(await network.tryOnline({ showLoadingToast: false })).toBe(true);
  });

  // Each row holds one argument, itself a list, hence the triple brackets. Losing the device while
  // forced offline halts the service, and ending the mode without a device cannot restart it. The
  // return of Wi-Fi must do so, on the peer that is still known.
  it.each([[[]], [['mobile']]])(
    'connects anew when its user has ended the offline mode before the network was back: %s',
    async (platforms) => {
      connection.platforms = platforms;
      create();
      await network.start();
      await network.setForceOffline(true);
      connection.changeDevice('none');
      await network.setForceOffline(false);
      expect(network.offline).toBe(true);
      connection.changeDevice('wifi');
      await vi.advanceTimersByTimeAsync(0);
      expect([network.online, starts.length]).toEqual([true, 2]);
    },
  );

  // The three probes are the one at the start, caused by the required version, and the refreshes
  // at 300 s and 600 s. An old version starts no short waits, and the restart after the upgrade
  // does not probe again because the server is known by then.
  it('refuses a server that is too old as soon as it answers', async () => {
    connection.environment = { peerMinVersion: '2.1.0' };
    create();
    await network.start();
    await vi.waitFor(() => expect(network.offline).toBe(true));
    expect(messages()[0]).toBe('NETWORK.ERROR.NOT_COMPATIBLE_PEER');
    connection.servers.set('http://node', '2.1.0');
    await vi.advanceTimersByTimeAsync(600_000);
    expect(connection.probes).toBe(3);
  });

  // The rows hold functions because the table is built before beforeEach has assigned `connection`
  // and `network`.
  it.each([
    ['a failed check of the login', () => network.setForceOffline(true, { untilAnswer: true })],
    [
      'an old version, once that is upgraded',
      async () => {
        connection.servers.set('http://node', '1.0.0');
        await vi.advanceTimersByTimeAsync(300_000);
        connection.servers.set('http://node', '2.0.0');
      },
    ],
  ])('comes back after %s, though the server has always answered', async (_fault, goOffline) => {
    connection.environment = { peerMinVersion: '2.0.0' };
    create();
    await network.start();
    await goOffline();
    expect(network.offline).toBe(true);
    await vi.advanceTimersByTimeAsync(300_000);
    expect(network.online).toBe(true);
  });

  // The first return comes after 10 s, and its loop goes on to a wait of 20 s. The second failure
  // falls within a minute of that return, so it starts no loop of its own and is ended by the
  // running one: still offline at 19 s, online at 20 s.
  it('comes back soon after a failed check of the login, and ever later while that goes on failing', async () => {
    create();
    await network.start();
    const fail = () => network.setForceOffline(true, { untilAnswer: true });
    await fail();
    await vi.advanceTimersByTimeAsync(10_000);
    expect(network.online).toBe(true);
    await fail();
    await vi.advanceTimersByTimeAsync(19_000);
    expect(network.offline).toBe(true);
    await vi.advanceTimersByTimeAsync(1000);
    expect(network.online).toBe(true);
  });

  // Both questions fail within 2 s, which forces offline mode. A device that reconnects in that
  // state triggers a refresh at once, so 100 ms suffice where the next wait would take 10 s.
  it('comes back with its Wi-Fi, when it has asked for the server before that was there', async () => {
    create();
    await network.start();
    connection.servers.clear();
    void network.checkPeer();
    await vi.advanceTimersByTimeAsync(2000);
    expect(network.offline).toBe(true);
    connection.changeDevice('none');
    connection.servers.set('http://node', '2.0.0');
    connection.changeDevice('wifi');
    await vi.advanceTimersByTimeAsync(100);
    expect(network.online).toBe(true);
  });

  // Losing the device stops the refresh timer here, and its return does not probe either. The 1200
  // s would otherwise hold two refreshes of 600 s each.
  it('leaves a phone that is prepared for it offline until its user asks', async () => {
    connection.platforms = ['mobile'];
    connection.settings.offlineFeatures = [{ name: 'trips' }];
    create();
    await network.start();
    connection.changeDevice('none');
    connection.changeDevice('wifi');
    await vi.advanceTimersByTimeAsync(1_200_000);
    expect(network.offline).toBe(true);
    expect(connection.probes).toBe(0);
    expect(await network.tryOnline({ showLoadingToast: false })).toBe(true);
  });

  // For the lost server, the waits double from 10 s to 320 s and sum up to 630 s, so they are over
  // well before 1800 s. What finds the server afterwards is the refresh timer, which a phone
  // without offline features keeps running.
  it.each([
    [
      'its connection',
      () => connection.changeDevice('none'),
      () => connection.changeDevice('wifi'),
    ],
    [
      'its server',
      () => connection.servers.clear(),
      () => connection.servers.set('http://node', '2.0.0'),
    ],
  ])('brings a phone without data of its own back with %s', async (_lost, lose, find) => {
    connection.platforms = ['mobile'];
    create();
    await network.start();
    lose();
    void network.checkPeer();
    await vi.advanceTimersByTimeAsync(1_800_000);
    expect(network.offline).toBe(true);
    find();
    await vi.advanceTimersByTimeAsync(600_000);
    expect(network.online).toBe(true);
  });

  it('reads resources of the peer', async () => {
    create();
    await network.start();
    expect(await network.get('api/node/info')).toEqual({ softwareVersion: '2.0.0' });
    connection.servers.clear();
    // The leading slash is stripped, so this asks for the same address as the call above.
    await expect(network.get('/api/node/info')).rejects.toEqual({
      code: 0,
      message: 'ERROR.UNKNOWN_NETWORK_ERROR',
    });
  });

  // Listeners are told through asapScheduler, after the current work, so the test has to wait for
  // them. One call out of two shows that the first stayed silent.
  it('announces emptied caches after the current work, unless told not to', async () => {
    create();
    const listener = vi.fn();
    network.on('resetCache', listener);
    await network.clearCache({ emitEvent: false });
    await network.clearCache();
    await vi.waitFor(() => expect(listener).toHaveBeenCalledTimes(1));
  });
});
