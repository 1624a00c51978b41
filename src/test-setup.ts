import dayjs from 'dayjs';
import 'fake-indexeddb/auto';

// Long enough for a busy computer: only failures take all of it.
vi.setConfig({ testTimeout: 60_000, hookTimeout: 60_000 });
const { waitFor } = vi;
vi.waitFor = (callback, options = 20_000) => waitFor(callback, options);

// Files of tests share what is global: whichever ran before may have chosen another language, or muted the console.
beforeEach(() => void dayjs.locale('en'));
afterAll(() => void vi.restoreAllMocks());

// They share the window, too: a tab of an earlier test would follow what a later one stores, and log its user out.
const tabs: (() => void)[] = [];
for (const target of [window, document] as EventTarget[]) {
  const listen = target.addEventListener;
  target.addEventListener = (...args: Parameters<typeof listen>) => {
    listen.apply(target, args);
    if (args[0] === 'storage' || args[0] === 'visibilitychange')
      tabs.push(() => target.removeEventListener(...args));
  };
  afterAll(() => void (target.addEventListener = listen));
}
afterEach(() => tabs.splice(0).forEach((close) => close()));

// Newer versions of Node have a storage of their own, closed by default, which hides that of the simulated browser.
const { jsdom } = globalThis as unknown as { jsdom: { window: Window } };
const { localStorage, sessionStorage } = jsdom.window;
for (const [name, value] of Object.entries({ localStorage, sessionStorage }))
  Object.defineProperty(globalThis, name, { value, configurable: true, writable: true });

// Here nothing is laid out, and so nothing scrolls or changes its size.
Element.prototype.scrollIntoView = () => undefined;
globalThis.ResizeObserver ??= class {
  observe(): void {}
  unobserve(): void {}
  disconnect(): void {}
};

// Those of the simulated browser stop for all later files when a test replaces the clock while one is due.
globalThis.requestAnimationFrame = (draw) => Number(setTimeout(() => draw(performance.now()), 16));
globalThis.cancelAnimationFrame = (frame) => clearTimeout(frame);

// What the application notes of its steps. Warnings and errors stay: a test that provokes one takes it.
console.debug = console.info = () => undefined;
