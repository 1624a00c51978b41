import { inject, Injectable, Injector } from '@angular/core';
import { AppError } from '@core/functions';
import { Courier, COURIER_LOADERS } from './outbox-couriers';
import type { Waiting } from './outbox-waiting';
import { isGone, UNANSWERED } from './refusal';

/** Finds who brings the records of a type to the server, and asks them. */
@Injectable({ providedIn: 'root' })
export class Couriers {
  private readonly injector = inject(Injector);
  private readonly loaders = inject(COURIER_LOADERS);
  private readonly joined = new Map<string, Courier>();

  join<R extends object>(courier: Courier<R>): void {
    this.joined.set(courier.type, courier as unknown as Courier);
  }

  async find(type: string): Promise<Courier | undefined> {
    if (!this.joined.has(type)) {
      // Its code may be out of reach, as the server is.
      const service = await this.loaders[type]?.().catch(() => Promise.reject(UNANSWERED));
      if (service) this.injector.get(service);
    }
    const courier = this.joined.get(type);
    if (!courier) console.error(`[outbox] No service sends records of the type ${type}`);
    return courier;
  }

  async require(type: string): Promise<Courier> {
    const courier = await this.find(type);
    if (!courier) throw new Error(`[outbox] Nobody can send a ${type}`);
    return courier;
  }

  /** How its user knows it. */
  async nameOf({ type, record }: Waiting): Promise<string> {
    return (await this.find(type))?.nameOf?.(record) ?? String(record.id);
  }

  /** Whether the server no longer has a record that it had. */
  async isDeleted(type: string, id: number): Promise<boolean> {
    const courier = await this.find(type);
    try {
      return !!courier && !(await courier.readStored(id));
    } catch (error) {
      if (isGone(error as AppError)) return true;
      throw error;
    }
  }
}
