import { inject, Injectable } from '@angular/core';
import { AppError, isNotNil } from '@core/functions';
import { PlainObject } from '@core/model';
import { NetworkService } from '@core/network/network.service';
import { CHANGED_SINCE_SENT } from '@data/model/data-error-codes';
import { Couriers } from './couriers';
import { Courier } from './outbox-couriers';
import { OutboxMessages } from './outbox-messages';
import { OutboxStore } from './outbox-store';
import { dateOf, Saved, Waiting } from './outbox-waiting';
import { hasFailed, isGone, isLoggedOut, isUnanswered, refusalOf } from './refusal';

/**
 * What its user has sent as complete becomes so on the server, once, when it has arrived there, and only as it arrived. The
 * mark stays on its entry until then, or until the server refuses.
 */
@Injectable({ providedIn: 'root' })
export class Completion {
  private readonly store = inject(OutboxStore);
  private readonly couriers = inject(Couriers);
  private readonly messages = inject(OutboxMessages);
  private readonly network = inject(NetworkService);
  private readonly underWay = new Map<number, Promise<void>>();
  private round?: Promise<boolean>;

  /** All that has arrived by itself. False as long as the server has not answered for each of them. */
  completeAll(): Promise<boolean> {
    this.round ??= this.tryCompletingAll().finally(() => (this.round = undefined));
    return this.round;
  }

  /** Never fails: the next connection tries again. */
  complete({ id, type }: Waiting): Promise<void> {
    const completing =
      this.underWay.get(id!) ??
      this.tryCompleting(type, id!)
        .catch((error) => console.warn('[outbox] What has arrived is completed later', error))
        .finally(() => this.underWay.delete(id!));
    this.underWay.set(id!, completing);
    return completing;
  }

  private async tryCompletingAll(): Promise<boolean> {
    for (const entry of await this.findToComplete()) await this.complete(entry);
    return !(await this.findToComplete()).length;
  }

  private findToComplete(): Promise<Waiting[]> {
    return this.store.findMine(({ sent, toComplete }) => !!sent && !!toComplete);
  }

  private async tryCompleting(type: string, entryId: number): Promise<void> {
    const courier = await this.couriers.require(type);
    const entry = await this.store.load(entryId);
    if (!entry?.sent || !entry.toComplete || (await this.isFollowed(courier, entry))) return;
    await this.completeAsSent(courier, entry);
    await this.store.change(entry, (latest) => ({ ...latest, toComplete: undefined }));
  }

  private async completeAsSent(courier: Courier, entry: Waiting): Promise<void> {
    const sent = entry.sent!;
    try {
      const stored = await courier.readStored(sent.id);
      // Also by this device, when the answer was lost.
      if (!stored || isNotNil((stored as PlainObject)['controlDate'])) return;
      const isAsSent = entry.toComplete !== 'changed' && dateOf(stored) === dateOf(sent);
      if (!isAsSent) throw CHANGED_SINCE_SENT;
      await courier.complete!(sent);
    } catch (error) {
      if (isGone(error as AppError)) return;
      if (this.mayEnd(error as AppError)) throw error;
      const name = courier.nameOf?.(entry.record) ?? String(sent.id);
      const isChanged = refusalOf(error as AppError) === 'changed';
      this.messages.notCompleted(name, isChanged ? CHANGED_SINCE_SENT : (error as AppError));
    }
  }

  /** It says nothing about the record. */
  private mayEnd(error: AppError): boolean {
    return this.network.offline || isUnanswered(error) || isLoggedOut(error) || hasFailed(error);
  }

  /** What was typed since, here or beneath it, is on its way still: the server can judge the record only with all of it. */
  private async isFollowed(courier: Courier, { type, sent }: Waiting): Promise<boolean> {
    const { type: childType, parentKey } = courier.ofDevice!.children;
    const isOfRecord = (other: Waiting) =>
      other.type === type
        ? other.record.id === sent!.id
        : other.type === childType && (other.record as PlainObject & Saved)[parentKey] === sent!.id;
    return (await this.store.findWaiting()).some(isOfRecord);
  }
}
