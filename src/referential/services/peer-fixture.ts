/*
 * Runs a development peer as a child process and builds an Angular test injector that talks to it
 * over the network. Starting spawns the process and reads its address and password; opening resets
 * the injector, connects and logs in, and may be repeated against the same process; closing ends
 * it. The storage belongs to the fixture and not to the injector, so a test can play a device that
 * restarts with its data.
 */
import { provideHttpClient, withXhr } from '@angular/common/http';
import { EnvironmentProviders, Provider } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { AccountService } from '@core/account/account.service';
import {
  GRAPHQL_TYPE_POLICIES,
  REFERENTIAL_GRAPHQL_TYPE_POLICIES,
} from '@core/config/graphql-type-policies';
import { FileService } from '@core/device/file.service';
import { FakeConnection } from '@core/network/connection-fixture';
import { ConnectionSequence } from '@core/network/connection-sequence';
import { NetworkService } from '@core/network/network.service';
import { PlatformService } from '@core/platform/platform.service';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { FakeStorage } from '@core/storage/fake-storage';
import { KeyValueStorage } from '@core/storage/key-value-storage';
import { ResponseCache } from '@core/storage/response-cache';
import { StorageService } from '@core/storage/storage.service';
import { TAB_LOCKS } from '@core/storage/tab-lock';

interface PeerProcess {
  stdout: { once(event: 'data', listener: (line: unknown) => void): void };
  once(event: 'exit', listener: () => void): void;
  kill(): void;
}
/**
 * The few parts of Node that are used here. getBuiltinModule() hands out Node's modules at run
 * time, without an import statement.
 */
interface NodeModules {
  process: {
    execPath: string;
    cwd(): string;
    getBuiltinModule(name: 'child_process'): {
      spawn(command: string, args: string[], options: object): PeerProcess;
    };
    getBuiltinModule(name: 'module'): {
      createRequire(path: string): (name: string) => { WebSocket: typeof WebSocket };
    };
  };
}

/** What the development peer has received: see peer/switches.ts. */
export interface LogEntry {
  operation: string;
  variables: Record<string, unknown>;
}

/** For tests: the application's services against a development peer in a process beside them. */
export class PeerFixture {
  /** What the device keeps; it stays when the application starts again. */
  storage = new FakeStorage();

  /**
   * How many entries of the peer's log have been handed out already.
   */
  private taken = 0;

  /**
   * Private because the address and password are known only once the process runs: start() is the
   * way to get a fixture.
   */
  private constructor(
    readonly url: string,
    private readonly password: string,
    private readonly child: PeerProcess,
  ) {}

  static async start(): Promise<PeerFixture> {
    const { process } = globalThis as unknown as NodeModules;
    // Node's own sockets refuse the events of the simulated browser.
    const load = process.getBuiltinModule('module').createRequire(`${process.cwd()}/package.json`);
    vi.stubGlobal('WebSocket', load('ws').WebSocket);
    // Port 0 lets the operating system choose a free port, so fixtures can run side by side. The
    // real address must therefore be read from the process.
    const args = ['--import', 'tsx', 'peer/main.ts', '--port', '0', '--test', '--data', ':memory:'];
    // Output is piped because the address arrives there; errors go straight to the output of the
    // test run.
    const child = process
      .getBuiltinModule('child_process')
      .spawn(process.execPath, args, { stdio: ['ignore', 'pipe', 'inherit'] });
    // The first chunk must be the whole JSON object with url and password. Anything the peer
    // printed before it would break the parsing below.
    const line = await new Promise((resolve) => child.stdout.once('data', resolve));
    const { url, password } = JSON.parse(String(line));
    return new PeerFixture(url, password, child);
  }

  /** What an application that has ended still writes stays on its own device. */
  renewDevice(): void {
    this.storage = new FakeStorage();
  }

  async close(): Promise<void> {
    // Listens before the kill, so that the exit can't pass unnoticed.
    const ended = new Promise<void>((resolve) => this.child.once('exit', resolve));
    this.child.kill();
    await ended;
  }

  /** Starts the application anew and logs in. Screens need more providers than services do. */
  async open(
    username = 'admin@example.org',
    storage = this.storage,
    providers: (Provider | EnvironmentProviders)[] = [],
  ): Promise<void> {
    const connection = new FakeConnection();
    connection.servers.clear();
    connection.settings.peerUrl = this.url;
    // Hands out the very object that received the peer's address above, so the services and the
    // connection see the same settings.
    const settings = {
      ready: async () => connection.settings,
      apply: async () => undefined,
      settings: connection.settings,
      hasOfflineFeature: () => true,
      isOnFieldMode: () => false,
      getFieldDisplayAttributes: (_field: string, attributes: string[]) => attributes,
    };
    // Angular refuses new providers once something has been injected, so a second open() needs
    // this reset.
    TestBed.resetTestingModule();
    // Both storage tokens share one object. The caller's providers stand last because the last
    // provider of a token wins, which lets a test replace any of those above.
    TestBed.configureTestingModule({
      providers: [
        connection.providers(),
        provideHttpClient(withXhr()),
        { provide: StorageService, useValue: storage },
        { provide: KeyValueStorage, useValue: storage },
        { provide: ResponseCache, useClass: ResponseCache },
        { provide: TAB_LOCKS, useValue: null },
        { provide: FileService, useValue: {} },
        { provide: LocalSettingsService, useValue: settings },
        { provide: PlatformService, useValue: { ready: async () => undefined } },
        { provide: GRAPHQL_TYPE_POLICIES, useValue: REFERENTIAL_GRAPHQL_TYPE_POLICIES },
        ...providers,
      ],
    });
    // The order matters: the network is started and the connection settled, then the response
    // cache is bound to the peer, and only then does the login go out.
    const account = TestBed.inject(AccountService);
    await TestBed.inject(NetworkService).start();
    await TestBed.inject(ConnectionSequence).settled();
    await TestBed.inject(ResponseCache).usePeer(this.url);
    await account.login({ username, password: this.password });
  }

  /**
   * The promise settles once the peer has answered, so a test should await it before the operation
   * that the switches are meant for.
   */
  async set(switches: Record<string, unknown>): Promise<void> {
    await fetch(`${this.url}/test/switches`, { method: 'POST', body: JSON.stringify(switches) });
  }

  /** The operations received since the last call. */
  async takeLog(): Promise<LogEntry[]> {
    // The peer returns its log from the beginning. With 3 entries taken and 5 in the log, the call
    // returns the last 2 and remembers 5. Calling it just before an action sets aside what came
    // earlier.
    const log: LogEntry[] = await (await fetch(`${this.url}/test/log`)).json();
    const entries = log.slice(this.taken);
    this.taken = log.length;
    return entries;
  }
}
