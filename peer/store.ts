import { EventEmitter } from 'node:events';
import { mkdirSync, rmSync } from 'node:fs';
import { dirname } from 'node:path';
import Database from 'libsql';

/** One record as it is kept: a JSON document. References to other records are kept as `{ id }` or `…Id`. */
export interface Doc {
  id: number;
  label?: string;
  name?: string;
  statusId?: number;
  levelId?: number;
  creationDate?: string;
  updateDate?: string;
  [field: string]: unknown;
}

/** To another record. */
export interface Reference {
  id: number;
}

export interface Change {
  kind: string;
  id: number;
}

/**
 * Every record of every kind in one table of one SQLite file. A kind is read into memory when it is first asked for;
 * lists are filtered there. Records that it gives are never to be changed: write a new one with `put`.
 */
export class Store {
  private readonly db: Database.Database;
  private readonly insert: Database.Statement;
  private readonly loaded = new Map<string, Map<number, Doc>>();
  private readonly lastRemoved = new Map<string, number>();
  private readonly events = new EventEmitter().setMaxListeners(0);
  private changes: Change[] | null = null;
  /** What has changed since `keepOriginals`, each record as it was then. */
  private originals: Map<string, Change & { doc?: Doc }> | null = null;
  private lastTime = 0;

  constructor(file: string, fresh = false) {
    if (file !== ':memory:') {
      mkdirSync(dirname(file), { recursive: true });
      if (fresh) ['', '-wal', '-shm'].forEach((end) => rmSync(file + end, { force: true }));
    }
    this.db = new Database(file);
    if (file !== ':memory:') this.db.pragma('journal_mode = WAL');
    this.db.exec(
      `CREATE TABLE IF NOT EXISTS record (
         kind TEXT NOT NULL, id INTEGER NOT NULL, json TEXT NOT NULL, PRIMARY KEY (kind, id)
       ) WITHOUT ROWID`,
    );
    this.insert = this.db.prepare(
      'INSERT OR REPLACE INTO record (kind, id, json) VALUES (?, ?, ?)',
    );
  }

  get empty(): boolean {
    return !this.db.prepare('SELECT 1 FROM record LIMIT 1').get();
  }

  /** Every kind that has a record. */
  get kinds(): string[] {
    const rows = this.db.prepare('SELECT DISTINCT kind FROM record').all() as { kind: string }[];
    return rows.map(({ kind }) => kind);
  }

  all<T extends Doc = Doc>(kind: string): T[] {
    return [...this.records(kind).values()] as T[];
  }

  get<T extends Doc = Doc>(kind: string, id: unknown): T | undefined {
    return this.records(kind).get(Number(id)) as T | undefined;
  }

  find<T extends Doc = Doc>(kind: string, test: (doc: T) => boolean): T | undefined {
    return this.all<T>(kind).find(test);
  }

  /** Never that of a deleted record: devices go on naming it. */
  nextId(kind: string): number {
    let last = this.lastRemoved.get(kind) ?? 0;
    for (const id of this.records(kind).keys()) last = Math.max(last, id);
    return last + 1;
  }

  put<T extends Doc>(kind: string, doc: T): T {
    return this.transaction(() => {
      this.keepOriginal(kind, doc.id);
      this.insert.run(kind, doc.id, JSON.stringify(doc));
      this.records(kind).set(doc.id, doc);
      this.changes?.push({ kind, id: doc.id });
      return doc;
    });
  }

  remove(kind: string, id: number): void {
    this.transaction(() => {
      this.keepOriginal(kind, id);
      this.db.prepare('DELETE FROM record WHERE kind = ? AND id = ?').run(kind, id);
      this.records(kind).delete(id);
      this.lastRemoved.set(kind, Math.max(this.lastRemoved.get(kind) ?? 0, id));
      this.changes?.push({ kind, id });
    });
  }

  /** From now on `restoreOriginals` brings back the present records. */
  keepOriginals(): void {
    this.originals = new Map();
  }

  restoreOriginals(): void {
    const changed = [...(this.originals?.values() ?? [])];
    this.transaction(() =>
      changed.forEach(({ kind, id, doc }) => (doc ? this.put(kind, doc) : this.remove(kind, id))),
    );
    // Read anew, so that what had been deleted stands in its old place.
    changed.forEach(({ kind }) => this.loaded.delete(kind));
    this.originals?.clear();
    this.lastRemoved.clear();
  }

  /** All or nothing: a failure undoes every write of the action. Changes are announced once it has succeeded. */
  transaction<T>(action: () => T): T {
    if (this.changes) return action();
    this.changes = [];
    this.db.exec('BEGIN');
    try {
      const result = action();
      this.db.exec('COMMIT');
      const changes = this.changes;
      this.changes = null;
      this.events.emit('change', changes);
      return result;
    } catch (error) {
      this.db.exec('ROLLBACK');
      this.loaded.clear();
      this.changes = null;
      throw error;
    }
  }

  onChange(listener: (changes: Change[]) => void): () => void {
    this.events.on('change', listener);
    return () => this.events.off('change', listener);
  }

  /** The present time, later than any that was given before and than `after`. */
  now(after?: string): string {
    this.lastTime = Math.max(Date.now(), this.lastTime + 1, after ? Date.parse(after) + 1 : 0);
    return new Date(this.lastTime).toISOString();
  }

  close(): void {
    this.db.close();
  }

  private keepOriginal(kind: string, id: number): void {
    const key = `${kind} ${id}`;
    if (!this.originals || this.originals.has(key)) return;
    this.originals.set(key, { kind, id, doc: this.get(kind, id) });
  }

  private records(kind: string): Map<number, Doc> {
    let records = this.loaded.get(kind);
    if (!records) {
      const rows = this.db
        .prepare('SELECT json FROM record WHERE kind = ? ORDER BY id')
        .all(kind) as { json: string }[];
      records = new Map(rows.map((row) => JSON.parse(row.json) as Doc).map((doc) => [doc.id, doc]));
      this.loaded.set(kind, records);
    }
    return records;
  }
}
