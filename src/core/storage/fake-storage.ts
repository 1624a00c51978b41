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

  async set<T>(key: string, value: T): Promise<void> {
    const copy = structuredClone(value);
    await this.write(key, () => this.content.set(key, copy));
  }

  async remove(key: string): Promise<void> {
    await this.write(`-${key}`, () => this.content.delete(key));
  }

  async keys(): Promise<string[]> {
    return [...this.content.keys()];
  }

  private async write(name: string, task: () => unknown): Promise<void> {
    this.writes.push(name);
    if (this.refuses(name, this.writes.length)) throw new Error(`Cannot write ${name}`);
    if (this.writesLeft-- <= 0) await new Promise(() => undefined);
    task();
  }
}
