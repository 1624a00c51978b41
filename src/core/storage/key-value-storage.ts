/**
 * What the device keeps, by key. Values are JSON-compatible. `ready()` includes opening the store and moving an older
 * one into it; the other operations wait for it. Writes of one key take effect in the order of the calls.
 */
export abstract class KeyValueStorage {
  abstract ready(): Promise<void>;
  abstract get<T>(key: string): Promise<T | null>;
  abstract set<T>(key: string, value: T): Promise<void>;
  abstract remove(key: string): Promise<void>;
  /**
   * All of the values or none; undefined removes a key. Unlike the other writes, it settles only when even an empty
   * battery can't undo it.
   */
  abstract setAll(values: ReadonlyMap<string, unknown>): Promise<void>;
  abstract keys(): Promise<string[]>;
}
