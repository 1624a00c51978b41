import 'fake-indexeddb/auto';

// Long enough for a busy computer: only failures take all of it.
vi.setConfig({ testTimeout: 60_000, hookTimeout: 60_000 });
