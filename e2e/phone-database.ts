import { join } from 'node:path';
import { DatabaseSync, SQLInputValue } from 'node:sqlite';

export interface DatabaseOptions {
  database: string;
  statement: string;
  statements: string;
  values: SQLInputValue[];
  set: { statement: string; values: SQLInputValue[] }[];
}

/** A real database behind the plugin for it, which answers as its Java code does, as far as the application asks. */
export class PhoneDatabase {
  /** Nothing for a connection that isn't open yet. */
  private readonly connections = new Map<string, DatabaseSync | undefined>();

  constructor(private readonly folder: string) {}

  call(method: string, options: DatabaseOptions): object | undefined {
    const { database } = options;
    if (method === 'createConnection') {
      if (this.connections.has(database)) throw new Error(`Connection ${database} already exists`);
      this.connections.set(database, undefined);
      return undefined;
    }
    if (!this.connections.has(database)) throw new Error(`No available connection for ${database}`);
    if (method === 'open') {
      const file = join(this.folder, `${database}SQLite.db`);
      this.connections.set(database, this.connections.get(database) ?? new DatabaseSync(file));
      return undefined;
    }
    const db = this.connections.get(database);
    if (method === 'closeConnection') {
      db?.close();
      this.connections.delete(database);
      return undefined;
    }
    if (!db) throw new Error(`Database ${database} not opened`);
    return this.ask(db, method, options);
  }

  /** As when the process ends. */
  close(): void {
    for (const db of this.connections.values()) db?.close();
    this.connections.clear();
  }

  private ask(db: DatabaseSync, method: string, options: DatabaseOptions): object {
    switch (method) {
      case 'query':
        return { values: db.prepare(options.statement).all(...options.values) };
      case 'execute':
        return changesOf(db, () => db.exec(options.statements));
      case 'executeSet':
        return changesOf(db, () => {
          for (const { statement, values } of options.set) db.prepare(statement).run(...values);
        });
      default:
        throw new Error(`The phone of the tests can't ${method} yet`);
    }
  }
}

/** All of them, or none. */
function changesOf(db: DatabaseSync, action: () => void): object {
  const total = () => Number(db.prepare('SELECT total_changes() AS total').get()!['total']);
  const before = total();
  db.exec('BEGIN EXCLUSIVE');
  try {
    action();
    db.exec('COMMIT');
  } catch (error) {
    db.exec('ROLLBACK');
    throw error;
  }
  return { changes: { changes: total() - before } };
}
