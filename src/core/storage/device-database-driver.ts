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
/** For each call, the way to the database takes several times the length of its texts in memory. */
const ROWS_PER_CALL = 8;
const LENGTH_PER_CALL = 2_000_000;

interface Row {
  key: string;
  part: number;
  value: string;
}

/** Keeps values as JSON texts in a database of the phone, which the system does not clear to gain room. */
export class DeviceDatabaseDriver implements StorageDriver {
  readonly name = 'DeviceDatabase';
  private connection?: Promise<void>;
  /** One that takes several calls. Those that come later wait for it. */
  private lastLongWrite: Promise<unknown> = Promise.resolve();
  /** Counts them. */
  private writes = 0;

  constructor(
    private readonly database: string,
    private readonly plugin: Database = CapacitorSQLite,
  ) {}

  async get(key: string): Promise<unknown> {
    const { writes } = this;
    const texts: string[] = [];
    let rows: Row[];
    do {
      const statement = `SELECT value FROM item WHERE key = ? AND part >= ? ORDER BY part LIMIT ${ROWS_PER_CALL}`;
      rows = await this.query<Row>(statement, key, texts.length);
      rows.forEach(({ value }) => texts.push(value));
    } while (rows.length === ROWS_PER_CALL);
    // Parts of before and after a write don't belong together.
    if (texts.length >= ROWS_PER_CALL && writes !== this.writes) return this.get(key);
    return texts.length ? JSON.parse(texts.join('')) : undefined;
  }

  set(key: string, value: unknown): Promise<void> {
    return this.setAll(new Map([[key, value ?? null]]));
  }

  remove(key: string): Promise<void> {
    return this.setAll(new Map([[key, undefined]]));
  }

  setAll(values: ReadonlyMap<string, unknown>): Promise<void> {
    const removals = [...values.keys()].map((key) => ({
      statement: 'DELETE FROM item WHERE key = ?',
      values: [key],
    }));
    const calls = inCalls([...values].flatMap(([key, value]) => rowsOf(key, value)));
    if (calls.length < 2) {
      const insertions = calls.flat().map((row) => insertionOf('item', row));
      return this.lastLongWrite.then(() => this.run([...removals, ...insertions]));
    }
    const written = this.lastLongWrite.then(() => this.writeInCalls(removals, calls));
    this.lastLongWrite = written.catch(() => undefined);
    return written;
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

  /** The rows gather beside the others, and take their place in a last step. */
  private async writeInCalls(removals: capSQLiteSet[], calls: Row[][]): Promise<void> {
    const clearing = { statement: 'DELETE FROM incoming', values: [] };
    try {
      for (const rows of calls) await this.run(rows.map((row) => insertionOf('incoming', row)));
      const move = 'INSERT INTO item (key, part, value) SELECT key, part, value FROM incoming';
      await this.run([...removals, { statement: move, values: [] }, clearing]);
    } catch (error) {
      await this.run([clearing]).catch(() => undefined);
      throw error;
    }
  }

  /** All of the statements, or none. */
  private async run(set: capSQLiteSet[]): Promise<void> {
    await this.connect();
    await this.plugin.executeSet({ database: this.database, set, transaction: true });
    this.writes++;
  }

  private async query<T>(statement: string, ...values: (string | number)[]): Promise<T[]> {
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
    const columns = '(key TEXT, part INTEGER, value TEXT, PRIMARY KEY (key, part))';
    const statements = [
      `CREATE TABLE IF NOT EXISTS item ${columns}`,
      `CREATE TABLE IF NOT EXISTS incoming ${columns}`,
      // Of a write that was cut off.
      'DELETE FROM incoming',
    ].join(';\n');
    await this.plugin.execute({ database, statements });
  }
}

function rowsOf(key: string, value: unknown): Row[] {
  const texts = value === undefined ? [] : (JSON.stringify(value).match(PARTS) ?? []);
  return texts.map((text, part) => ({ key, part, value: text }));
}

function inCalls(rows: Row[]): Row[][] {
  const calls: Row[][] = [];
  let length = LENGTH_PER_CALL;
  for (const row of rows) {
    length += row.value.length;
    if (length > LENGTH_PER_CALL) {
      calls.push([]);
      length = row.value.length;
    }
    calls.at(-1)!.push(row);
  }
  return calls;
}

function insertionOf(table: 'item' | 'incoming', { key, part, value }: Row): capSQLiteSet {
  const statement = `INSERT INTO ${table} (key, part, value) VALUES (?, ?, ?)`;
  return { statement, values: [key, part, value] };
}
