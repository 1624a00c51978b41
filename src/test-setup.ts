import dayjs from 'dayjs';
import 'fake-indexeddb/auto';

// Long enough for a busy computer: only failures take all of it.
vi.setConfig({ testTimeout: 60_000, hookTimeout: 60_000 });
const { waitFor } = vi;
vi.waitFor = (callback, options = 20_000) => waitFor(callback, options);

// Files of tests share what is global, and whichever ran before may have chosen another language.
beforeEach(() => void dayjs.locale('en'));

// Here nothing is laid out, and so nothing scrolls.
Element.prototype.scrollIntoView = () => undefined;
