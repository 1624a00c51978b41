import { BrowserContext, chromium, Page, Request, Route } from '@playwright/test';
import { cp, mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Cut } from './steps';
import type { DeviceComponent } from './main';

type Device = Omit<DeviceComponent, 'constructor'>;
declare const device: Device;
type Calls = {
  [K in keyof Device]: Device[K] extends (...args: infer A) => infer R ? [A, R] : never;
};

/** Parts of a browser that was killed may write for a moment still. */
const REMOVAL = { recursive: true, force: true, maxRetries: 10 };
const FAILED = { errors: [{ message: '{"code":500,"message":"Internal error"}' }] };
/** For good: other failures of a proxy are tried again. */
const TOO_LARGE = 413;
/** Longer than any form waits. */
const PATIENCE_MS = 30_000;

/** A browser with what it stores, which survives when it is killed. Its messages to the server can be cut off. */
export class BrowserOfUser {
  private folder = makeFolder();
  private readonly files = new Map<string, Promise<{ body: Buffer; contentType: string }>>();
  private context?: BrowserContext;
  private pid = 0;
  private tabs: (Page | undefined)[] = [];
  private isOffline = false;
  private cut?: Cut;
  private messages = 0;
  private hitting?: Promise<void>;
  /** Messages that the page waits for. */
  private held: Route[] = [];
  /** Messages with which the server is busy still. */
  private pending: Promise<unknown>[] = [];
  /** Those of them that complete a record. */
  private completing: Promise<unknown>[] = [];
  /** The comments of records that a proxy has kept from being completed, which their user was told. */
  leftOpen: string[] = [];

  constructor(
    private readonly url: string,
    private readonly user: { username: string; password: string },
  ) {}

  /** Logs in, and takes along what work without network needs: what each journey begins with. */
  async prepare(): Promise<string> {
    await this.call('prepare', []);
    await this.context!.close();
    return this.folder;
  }

  /** Begins anew with what another one has prepared. */
  async reset(prepared: string): Promise<void> {
    await this.kill();
    this.cut = undefined;
    this.leftOpen = [];
    this.isOffline = false;
    await rm(await this.folder, REMOVAL);
    // The former browser may write into its own for a moment still.
    this.folder = makeFolder();
    await cp(prepared, await this.folder, { recursive: true });
  }

  /** Calls the application, which is started before if it has ended. Fails when it ends meanwhile. */
  async call<K extends keyof Calls>(
    name: K,
    args: Calls[K][0],
    tab = 0,
  ): Promise<Awaited<Calls[K][1]>> {
    const page = await this.tab(tab);
    const call = page.evaluate(
      async ([method, given]) => {
        try {
          return await (device[method] as (...all: unknown[]) => unknown)(...given);
        } catch (error) {
          // The application's own errors are plain objects, which would arrive without their content.
          throw error instanceof Error ? error : new Error(JSON.stringify(error));
        }
      },
      [name, args] as const,
    );
    const silence = new Promise<never>((_, reject) => {
      setTimeout(() => reject(new Error(`No end of "${name}"`)), PATIENCE_MS).unref();
    });
    return (await Promise.race([call, silence])) as Awaited<Calls[K][1]>;
  }

  isOpen(tab = 0): boolean {
    return !!this.tabs[tab] && !this.tabs[tab].isClosed();
  }

  async setOffline(isOffline: boolean): Promise<void> {
    this.isOffline = isOffline;
    await this.context?.setOffline(isOffline);
  }

  /** The cut hits one of the next messages, or else what follows them. Gives whether there was anything to hit. */
  async cutDuring(cut: Cut | undefined, work: () => Promise<void>): Promise<boolean> {
    if (cut?.write) await this.call('endAfterWrite', [cut.write]);
    this.cut = cut;
    this.messages = 0;
    await work();
    const isLate = !!this.cut && cut!.then !== 'goes on';
    const wasHit = !!cut && (isLate || !this.cut);
    this.cut = undefined;
    if (isLate) await this.end(cut!);
    // What the cut does to the device is part of this step.
    await this.hitting;
    return wasHit;
  }

  /** The server has done all that it was sent. */
  async settled(): Promise<void> {
    while (this.pending.length) await this.pending.pop();
  }

  /** The server has completed all that it was told to, also by a device that has ended since. */
  async completed(): Promise<void> {
    while (this.completing.length) await this.completing.pop();
  }

  async closePages(): Promise<void> {
    // A page that is closed first would let its message go, and the server would get it twice.
    await Promise.all(this.held.map((route) => route.abort('connectionreset').catch(ignore)));
    this.held = [];
    await Promise.all(this.tabs.map((page) => page?.close()));
    this.tabs = [];
  }

  async close(): Promise<void> {
    await this.context?.close();
    await rm(await this.folder, REMOVAL);
  }

  private async open(): Promise<BrowserContext> {
    if (this.context) return this.context;
    const context = await chromium.launchPersistentContext(await this.folder, {
      executablePath: process.env['CHROMIUM_PATH'],
      handleSIGINT: false,
      handleSIGTERM: false,
    });
    this.context = context;
    await context.setOffline(this.isOffline);
    await context.exposeFunction('endDevice', () => {
      this.cut = undefined;
      this.hitting = this.kill();
    });
    await context.route(`${this.url}/**`, (route, request) => this.answer(route, request));
    const session = await context.browser()!.newBrowserCDPSession();
    const { processInfo } = await session.send('SystemInfo.getProcessInfo');
    this.pid = processInfo.find(({ type }) => type === 'browser')!.id;
    return context;
  }

  private async tab(index: number): Promise<Page> {
    if (this.isOpen(index)) return this.tabs[index]!;
    const context = await this.open();
    const page = await context.newPage();
    this.tabs[index] = page;
    await page.goto(this.url);
    await page.waitForFunction(() => 'device' in window);
    await page.evaluate((user) => device.start(user), this.user);
    return page;
  }

  private async kill(): Promise<void> {
    const { context } = this;
    if (!context) return;
    const closed = new Promise((resolve) => context.once('close', resolve));
    process.kill(this.pid, 'SIGKILL');
    await closed;
    this.context = undefined;
    this.tabs = [];
  }

  private async end({ then, ms }: Cut): Promise<void> {
    if (then === 'goes on') return;
    await new Promise((resolve) => setTimeout(resolve, ms));
    if (then === 'loses the network') await this.setOffline(true);
    else if (then === 'is killed') await this.kill();
    else await this.closePages();
  }

  /** The application itself is on the device, so it comes without network, too. */
  private async answer(route: Route, request: Request): Promise<void> {
    const path = new URL(request.url()).pathname;
    const isFile = !/^\/(graphql|api)/.test(path);
    if (isFile) return route.fulfill(await this.readFile(path)).catch(ignore);
    if (this.isOffline) return route.abort('internetdisconnected').catch(ignore);
    const isMessage = /"query":"mutation (Save(?!User)|Delete|Control|Terminate|Validate)/i.test(
      request.postData() ?? '',
    );
    const { cut } = this;
    if (!isMessage || !cut || ++this.messages !== cut.message)
      return route.continue().catch(ignore);
    this.cut = undefined;
    const hitting = this.hit(cut, route, request);
    if (cut.fate !== 'is answered late') this.hitting = hitting;
    return hitting;
  }

  private async hit(cut: Cut, route: Route, request: Request): Promise<void> {
    const forward = () =>
      fetch(request.url(), {
        method: 'POST',
        headers: { ...request.headers(), connection: 'close' },
        body: request.postData(),
      }).then(async (answer) => ({ status: answer.status, body: await answer.text() }));
    const { fate, status } = cut;
    const isCompletion = /"query":"mutation (Control|Terminate)/i.test(request.postData() ?? '');
    if (fate === 'is refused by a proxy') {
      if (isCompletion && status === TOO_LARGE)
        this.leftOpen.push(request.postDataJSON().variables.data.comments);
      const page = { status, contentType: 'text/html', body: `<h1>${status}</h1>` };
      return route.fulfill(page).catch(ignore);
    }
    if (fate === 'is saved by a server that fails then') {
      await forward();
      return route.fulfill({ json: FAILED }).catch(ignore);
    }
    this.held.push(route);
    const isBusy = fate === 'arrives late' || fate === 'is answered late';
    const busy = new Promise((resolve) => setTimeout(resolve, isBusy ? cut.busyMs : 0));
    const arrival = fate === 'gets lost' ? undefined : busy.then(forward);
    if (isBusy) this.pending.push(arrival!);
    if (isBusy && isCompletion) this.completing.push(arrival!);
    const answer = fate === 'arrives late' ? undefined : await arrival;
    if (answer && fate !== 'arrives') {
      await route.fulfill({ ...answer, contentType: 'application/json' }).catch(ignore);
    }
    await this.end(cut);
    await route.abort('connectionreset').catch(ignore);
  }

  private readFile(path: string): Promise<{ body: Buffer; contentType: string }> {
    const read = async () => {
      const answer = await fetch(this.url + path);
      const body = Buffer.from(await answer.arrayBuffer());
      return { body, contentType: answer.headers.get('content-type') ?? '' };
    };
    if (!this.files.has(path)) this.files.set(path, read());
    return this.files.get(path)!;
  }
}

function makeFolder(): Promise<string> {
  return mkdtemp(join(tmpdir(), 'brenthal-interruptions-'));
}

/** The page that asked is gone. */
function ignore(): void {}
