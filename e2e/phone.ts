import { existsSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { BrowserContext, Page } from '@playwright/test';
import { DatabaseOptions, PhoneDatabase } from './phone-database';
import { capacitorScript } from './phone-plugins';

/** Of the page. */
declare const androidBridge: { onmessage(event: { data: string }): void };
declare const Capacitor: { triggerEvent(name: string, target: string): void };

interface Call {
  callbackId: string;
  pluginId: string;
  methodName: string;
  options: Record<string, unknown>;
}

/** Where the web view finds the application. */
const ORIGIN = 'https://localhost';
const APP = 'dist/browser';

/** For `test.use`. */
export const WEB_VIEW = {
  viewport: { width: 390, height: 844 },
  isMobile: true,
  hasTouch: true,
  userAgent:
    'Mozilla/5.0 (Linux; Android 14; Pixel 8 Build/UD1A.231105.004; wv) AppleWebKit/537.36 (KHTML, like Gecko) Version/4.0 Chrome/142.0.0.0 Mobile Safari/537.36',
  // Else the browser would ask before the page reaches a server on this computer.
  permissions: ['geolocation', 'local-network-access'],
  geolocation: { latitude: 50.75, longitude: 1.5 },
};

/**
 * The packaged application without Android: a page of the browser finds Capacitor's real bridge, and behind it this
 * computer in place of the phone.
 */
export class Phone {
  /** The application has gone behind the others by itself. */
  isMinimized = false;
  private readonly folder = mkdtempSync(join(tmpdir(), 'brenthal-phone-'));
  private readonly database = new PhoneDatabase(this.folder);
  private connectionType = 'wifi';
  private listeners: Call[] = [];
  private page?: Page;

  constructor(private readonly context: BrowserContext) {}

  async prepare(): Promise<void> {
    const { context } = this;
    await context.exposeBinding('callPhone', (_source, text: string) => this.receive(text));
    await context.route(`${ORIGIN}/**`, async (route) => {
      const { pathname } = new URL(route.request().url());
      const isPage = !pathname.split('/').pop()!.includes('.');
      const path = join(APP, isPage ? 'index.html' : pathname);
      await route.fulfill(existsSync(path) ? { path } : { status: 404 });
    });
  }

  /** Starts the application's process, as an earlier version if that lacked a plugin. */
  async start({ without = [] as string[] } = {}): Promise<Page> {
    const page = await this.context.newPage();
    this.page = page;
    await page.addInitScript(`if (window === top) {
      window.androidBridge = {
        postMessage: (text) => callPhone(text).then((data) => data && androidBridge.onmessage({ data })),
      };
      ${capacitorScript(without)}
    }`);
    await page.goto(ORIGIN);
    return page;
  }

  /** Ends the process, as the system does without a word. The database stays. */
  async kill(): Promise<void> {
    await this.page?.close({ runBeforeUnload: false });
    this.database.close();
    this.listeners = [];
  }

  async remove(): Promise<void> {
    await this.kill();
    rmSync(this.folder, { recursive: true });
  }

  /** Capacitor's web view goes back by itself only when nobody listens. */
  async pressBack(): Promise<void> {
    if (await this.notify('App', 'backButton', { canGoBack: true })) {
      await this.page!.evaluate(() => Capacitor.triggerEvent('backbutton', 'document'));
    } else await this.page!.goBack();
  }

  async setNetwork(connectionType: 'wifi' | 'cellular' | 'none'): Promise<void> {
    this.connectionType = connectionType;
    await this.context.setOffline(connectionType === 'none');
    await this.notify('Network', 'networkStatusChange', this.networkStatus);
  }

  /** Another application comes to the front. */
  async leave(): Promise<void> {
    await this.page!.evaluate(() => {
      Object.defineProperty(document, 'visibilityState', { value: 'hidden' });
      Object.defineProperty(document, 'hidden', { value: true });
      document.dispatchEvent(new Event('visibilitychange'));
    });
  }

  private get networkStatus() {
    return { connected: this.connectionType !== 'none', connectionType: this.connectionType };
  }

  /** True when somebody listens. */
  private async notify(pluginId: string, eventName: string, data: object): Promise<boolean> {
    const heard = this.listeners.filter(
      ({ pluginId: id, options }) => id === pluginId && options['eventName'] === eventName,
    );
    for (const { callbackId, methodName } of heard) {
      const message = { save: true, success: true, callbackId, pluginId, methodName, data };
      await this.page!.evaluate(
        (text) => androidBridge.onmessage({ data: text }),
        JSON.stringify(message),
      );
    }
    return heard.length > 0;
  }

  /** Gives the answer, nothing to who listens from now on. */
  private receive(text: string): string | undefined {
    const call: Call = JSON.parse(text);
    const { callbackId, pluginId, methodName, options } = call;
    if (methodName === 'addListener') {
      this.listeners.push(call);
      return undefined;
    }
    if (methodName === 'removeListener') {
      this.listeners = this.listeners.filter((one) => one.callbackId !== options['callbackId']);
      return undefined;
    }
    const answer = { save: false, callbackId, pluginId, methodName };
    try {
      return JSON.stringify({ ...answer, success: true, data: this.answer(call) });
    } catch (failure) {
      const error = { message: (failure as Error).message };
      return JSON.stringify({ ...answer, success: false, error });
    }
  }

  /** Most methods have nothing to tell. */
  private answer({ pluginId, methodName, options }: Call): object | undefined {
    if (pluginId === 'CapacitorSQLite') {
      return this.database.call(methodName, options as unknown as DatabaseOptions);
    }
    switch (`${pluginId}.${methodName}`) {
      case 'Network.getStatus':
        return this.networkStatus;
      case 'Keyboard.hide':
        throw new Error("Can't close keyboard, not currently focused");
      case 'App.minimizeApp':
        this.isMinimized = true;
    }
    return undefined;
  }
}
