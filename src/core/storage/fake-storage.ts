import { KeyValueStorage } from './key-value-storage';

/** A device store for tests. It can refuse writes, or stop for good as when the application is killed. */
export class FakeStorage extends KeyValueStorage {
  /** Every write, in order: the key, with "-" before it for a removal. */
  readonly writes: string[] = [];
  /** Says which writes are refused, as on a full device. */
  refuses: (key: string, writeNumber: number) => boolean = () => false;
  /** How many writes still take effect; later ones never end. */
  writesLeft = Infinity;

  constructor(readonly content = new Map<string, unknown>()) {
    super();
  }

  async ready(): Promise<void> {
    // Always open.
  }

  async get<T>(key: string): Promise<T | null> {
    return structuredClone((this.content.get(key) as T | undefined) ?? null);
  }

  set<T>(key: string, value: T): Promise<void> {
    return this.setAll(new Map([[key, value]]));
  }

  remove(key: string): Promise<void> {
    return this.setAll(new Map([[key, undefined]]));
  }

  async setAll(values: ReadonlyMap<string, unknown>): Promise<void> {
    const copies = structuredClone(values);
    const names = [...copies].map(([key, value]) => (value === undefined ? `-${key}` : key));
    const refused = names.filter((name) => this.refuses(name, this.writes.push(name)));
    if (refused.length) throw new Error(`Cannot write ${refused}`);
    if (this.writesLeft-- <= 0) await new Promise(() => undefined);
    for (const [key, value] of copies) {
      if (value === undefined) this.content.delete(key);
      else this.content.set(key, value);
    }
  }

  async keys(): Promise<string[]> {
    return [...this.content.keys()];
  }
}
