import { CapacitorSQLite, CapacitorSQLitePlugin } from '@capacitor-community/sqlite';
import { StorageDriver } from './storage-driver';

type Database = Pick<
  CapacitorSQLitePlugin,
  'createConnection' | 'open' | 'execute' | 'run' | 'query' | 'deleteDatabase'
>;

/** Keeps values as JSON texts in a database of the phone, which the system does not clear to gain room. */
export class DeviceDatabaseDriver implements StorageDriver {
  readonly name = 'DeviceDatabase';
  private connection?: Promise<void>;

  constructor(
    private readonly database: string,
    private readonly plugin: Database = CapacitorSQLite,
  ) {}

  async get(key: string): Promise<unknown> {
    const [row] = await this.query<{ value: string }>('SELECT value FROM item WHERE key = ?', key);
    return row && JSON.parse(row.value);
  }

  set(key: string, value: unknown): Promise<void> {
    const text = JSON.stringify(value ?? null);
    return this.run('INSERT OR REPLACE INTO item (key, value) VALUES (?, ?)', key, text);
  }

  remove(key: string): Promise<void> {
    return this.run('DELETE FROM item WHERE key = ?', key);
  }

  async keys(): Promise<string[]> {
    return (await this.query<{ key: string }>('SELECT key FROM item')).map(({ key }) => key);
  }

  async drop(): Promise<void> {
    await this.connect();
    this.connection = undefined;
    await this.plugin.deleteDatabase({ database: this.database });
  }

  private async run(statement: string, ...values: string[]): Promise<void> {
    await this.connect();
    await this.plugin.run({ database: this.database, statement, values });
  }

  private async query<T>(statement: string, ...values: string[]): Promise<T[]> {
    await this.connect();
    const answer = await this.plugin.query({ database: this.database, statement, values });
    return answer.values ?? [];
  }

  private connect(): Promise<void> {
    this.connection ??= this.open().catch((error) => {
      this.connection = undefined;
      throw error;
    });
    return this.connection;
  }

  private async open(): Promise<void> {
    const { database } = this;
    await this.plugin.createConnection({ database, version: 1, mode: 'no-encryption' });
    await this.plugin.open({ database });
    const statements = 'CREATE TABLE IF NOT EXISTS item (key TEXT PRIMARY KEY, value TEXT)';
    await this.plugin.execute({ database, statements });
  }
}
