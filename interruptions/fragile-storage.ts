import { Injectable } from '@angular/core';
import { StorageService } from '@core/storage/storage.service';

declare global {
  interface Window {
    /** Kills the browser. */
    endDevice(): Promise<void>;
  }
}

/** The store of a device that can be full, or end between two writes. */
@Injectable()
export class FragileStorage extends StorageService {
  isFull = false;
  /** After so many more, the device ends. */
  writesLeft = Infinity;

  override async set<T>(key: string, value: T): Promise<void> {
    this.requireSpace();
    await super.set(key, value);
  }

  override async setAll(values: ReadonlyMap<string, unknown>): Promise<void> {
    this.requireSpace();
    await super.setAll(values);
    if (--this.writesLeft) return;
    await window.endDevice();
    await new Promise(() => undefined);
  }

  private requireSpace(): void {
    if (this.isFull) throw new DOMException('The device is full', 'QuotaExceededError');
  }
}
