import { uniqueText } from '@core/functions';
import { KeyValueStorage } from '@core/storage/key-value-storage';

/** Where the device keeps the mutations that no server has accepted yet, as one JSON text. */
export const TRACKED_MUTATIONS_STORAGE_KEY = 'trackedMutations';

/** A mutation as the device keeps it; all fields are texts. */
export interface TrackedQuery {
  id: string;
  name: string;
  queryJSON: string;
  variablesJSON: string;
  contextJSON: string;
  /** Public key of the user who made it, "@" and the address of the server it is for. */
  owner: string;
  /** How many times the server has refused it. */
  refusals?: string;
}

type StoredQuery = TrackedQuery & { run: string };

/**
 * The device's list of tracked mutations, which all open tabs share. Each run of the application writes only its own
 * ones, and takes over those of a run that has ended: a mutation is neither erased nor sent by another tab.
 */
export class TrackedMutationStorage {
  private readonly run = uniqueText();
  private lastAccess: Promise<unknown> = Promise.resolve();

  constructor(
    private readonly storage: KeyValueStorage,
    /** Nothing where the browser has none: other tabs then count as ended. */
    private readonly locks: LockManager | null,
  ) {
    // Held until the tab is closed, which tells the others that this run has ended.
    void locks?.request(lockOf(this.run), () => new Promise(() => undefined));
  }

  save(queries: TrackedQuery[]): Promise<void> {
    return this.access(async () => {
      const others = (await this.read()).filter(({ run }) => run !== this.run);
      await this.write([...others, ...queries.map((query) => ({ ...query, run: this.run }))]);
    });
  }

  /** Hands over what each earlier run has left: soon, or when its tab is closed. */
  async takeOver(adopt: (queries: TrackedQuery[]) => void): Promise<void> {
    const runs = new Set((await this.access(() => this.read())).map(({ run }) => run));
    const adoptions = [...runs].map((run) => {
      const takeOverRun = async () => adopt(await this.claim(run));
      return this.locks ? this.locks.request(lockOf(run), takeOverRun) : takeOverRun();
    });
    await Promise.all(adoptions);
  }

  private claim(run: string): Promise<TrackedQuery[]> {
    return this.access(async () => {
      const stored = await this.read();
      const claimed = stored.filter((query) => query.run === run);
      claimed.forEach((query) => (query.run = this.run));
      await this.write(stored);
      return claimed;
    });
  }

  /** One reading and writing at a time, in this tab and in the others. */
  private access<T>(work: () => Promise<T>): Promise<T> {
    const { locks } = this;
    const exclusive = () =>
      locks ? (locks.request(TRACKED_MUTATIONS_STORAGE_KEY, work) as Promise<T>) : work();
    const access = this.lastAccess.then(exclusive, exclusive);
    this.lastAccess = access;
    return access;
  }

  private async read(): Promise<StoredQuery[]> {
    const text = await this.storage.get<string>(TRACKED_MUTATIONS_STORAGE_KEY);
    try {
      return text ? JSON.parse(text) : [];
    } catch (error) {
      console.error('[graphql] Unable to read the tracked mutations: ', error);
      return [];
    }
  }

  private write(queries: StoredQuery[]): Promise<void> {
    return this.storage.set(TRACKED_MUTATIONS_STORAGE_KEY, JSON.stringify(queries));
  }
}

function lockOf(run: string): string {
  return `${TRACKED_MUTATIONS_STORAGE_KEY}-${run}`;
}
