/** One place on the device that can keep values by key. */
export interface StorageDriver {
  readonly name: string;
  /** Nothing for a key that holds no value. */
  get(key: string): Promise<unknown>;
  set(key: string, value: unknown): Promise<void>;
  remove(key: string): Promise<void>;
  /** All of the values or none, and for good; undefined removes a key. */
  setAll(values: ReadonlyMap<string, unknown>): Promise<void>;
  keys(): Promise<string[]>;
  /** Removes the whole place with all that it holds. */
  drop(): Promise<void>;
}
