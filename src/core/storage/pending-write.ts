import { KeyValueStorage } from './key-value-storage';

/** What a write changes on the device, and what follows once the device has it. Undefined removes a key. */
export interface PendingWrite {
  values: [key: string, value: unknown][];
  onWritten(): void;
}

/** Something in memory of which the device has a copy. */
export interface Written {
  /** The device does not have it as it is. */
  readonly dirty: boolean;
  /** Of this very moment: what changes later belongs to the next write. */
  prepareWrite(): PendingWrite;
}

/** The device has all of it, or nothing. */
export async function writeTogether(storage: KeyValueStorage, parts: Written[]): Promise<void> {
  const writes = parts.filter(({ dirty }) => dirty).map((part) => part.prepareWrite());
  if (!writes.length) return;
  await storage.setAll(new Map(writes.flatMap(({ values }) => values)));
  writes.forEach((write) => write.onWritten());
}
