import { CapacitorSQLite, CapacitorSQLitePlugin, capSQLiteSet } from '@capacitor-community/sqlite';
import { StorageDriver } from './storage-driver';

type Database = Pick<
  CapacitorSQLitePlugin,
  | 'closeConnection'
  | 'createConnection'
  | 'open'
  | 'execute'
  | 'executeSet'
  | 'query'
  | 'deleteDatabase'
>;

/** Android cannot read a row of more than a few megabytes: longer texts are kept in several rows. */
const PARTS = /[^]{1,250000}/gu;

/** Keeps values as JSON texts in a database of the phone, which the system does not clear to gain room. */
export class DeviceDatabaseDriver implements StorageDriver {
  readonly name = 'DeviceDatabase';
  private connection?: Promise<void>;

  constructor(
    private readonly database: string,
    private readonly plugin: Database = CapacitorSQLite,
  ) {}

  async get(key: string): Promise<unknown> {
    const statement = 'SELECT value FROM item WHERE key = ? ORDER BY part';
    const parts = await this.query<{ value: string }>(statement, key);
    return parts.length ? JSON.parse(parts.map(({ value }) => value).join('')) : undefined;
  }

  set(key: string, value: unknown): Promise<void> {
    return this.run([removalOf(key), ...insertionsOf(key, value)]);
  }

  remove(key: string): Promise<void> {
    return this.run([removalOf(key)]);
  }

  setAll(values: ReadonlyMap<string, unknown>): Promise<void> {
    return this.run(
      [...values].flatMap(([key, value]) => [
        removalOf(key),
        ...(value === undefined ? [] : insertionsOf(key, value)),
      ]),
    );
  }

  async keys(): Promise<string[]> {
    const rows = await this.query<{ key: string }>('SELECT DISTINCT key FROM item');
    return rows.map(({ key }) => key);
  }

  async drop(): Promise<void> {
    await this.connect();
    this.connection = undefined;
    await this.plugin.deleteDatabase({ database: this.database });
  }

  /** All of the statements, or none. */
  private async run(set: capSQLiteSet[]): Promise<void> {
    await this.connect();
    await this.plugin.executeSet({ database: this.database, set, transaction: true });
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
    // After a reload of the page, the plugin still holds the connection from before; else it has none to close.
    await this.plugin.closeConnection({ database }).catch(() => undefined);
    await this.plugin.createConnection({ database, version: 1, mode: 'no-encryption' });
    await this.plugin.open({ database });
    const statements =
      'CREATE TABLE IF NOT EXISTS item (key TEXT, part INTEGER, value TEXT, PRIMARY KEY (key, part))';
    await this.plugin.execute({ database, statements });
  }
}

function insertionsOf(key: string, value: unknown): capSQLiteSet[] {
  const parts = JSON.stringify(value ?? null).match(PARTS) ?? [];
  return parts.map((text, part) => ({
    statement: 'INSERT INTO item (key, part, value) VALUES (?, ?, ?)',
    values: [key, part, text],
  }));
}

function removalOf(key: string): capSQLiteSet {
  return { statement: 'DELETE FROM item WHERE key = ?', values: [key] };
}
