import { inject, Injectable } from '@angular/core';
import { AppError, appError, isNotNil } from '@core/functions';
import { GraphqlTransport } from '@core/graphql/graphql-transport';
import { isThere } from './arrivals';
import { FormPatience } from './form-patience';
import { Courier } from './outbox-couriers';
import { numberOf, Saved, toPlain } from './outbox-waiting';
import { hasFailed, isUnanswered, refusalOf } from './refusal';
import { sendWhole } from './saved-state';
import { BUSY_MS } from './sending-journal';

const NOTHING_SAVED_YET = appError('UNKNOWN_NETWORK_ERROR', 'ERROR.NOTHING_SAVED_YET');

/** What a form has sent, of which nobody knows whether the server has it. Nothing is open when all was refused. */
interface OpenTries {
  sent: object[];
  /** The server's records that looked alike before: none of them is this one. */
  before: number[];
  /** When the last one ended here; nothing while it is on its way. */
  ended?: number;
  /** Came when the form no longer waited. */
  answer?: object;
}

/**
 * Sends what a second tab can't keep, since another one has the offline data. Its user is told that nothing was saved until
 * the server has answered, and saves again: that finds what an earlier try has left, or waits until none can arrive any more.
 */
@Injectable({ providedIn: 'root' })
export class UnkeptForms {
  private readonly transport = inject(GraphqlTransport);
  private readonly busyMs = inject(BUSY_MS);
  private readonly patience = inject(FormPatience);
  private readonly tries = new WeakMap<object, OpenTries>();

  /** Also when the offline data has come to this tab meanwhile: the device knows nothing of what was sent. */
  isOpen(form: object | undefined): boolean {
    return !!form && !!this.tries.get(form)?.sent.length;
  }

  /** @param form the same at each try to save one record */
  async send(courier: Courier, record: object, form: object = {}): Promise<Saved> {
    const prepared = toPlain((await courier.prepare?.(record)) ?? record);
    const last = this.isOpen(form) ? this.tries.get(form) : undefined;
    // What the server saves while its list is on its way is not in it.
    const isBusy = !!last && this.isBusy(last);
    const left = last && (last.answer ?? (await this.findLeft(courier, prepared, last)));
    if (left && isThere(courier, prepared, left)) return this.close(form, left);
    const isNew = numberOf(record) === undefined;
    if (isBusy && isNew && !left) throw NOTHING_SAVED_YET;
    const open = last ?? { sent: [], before: isNew ? await courier.findAlike!(prepared) : [] };
    this.tries.set(form, open);
    const current = left ? courier.takeNumbers(prepared, left) : prepared;
    const saved = await this.patience.waitFor(this.tryOnce(courier, current, prepared, open));
    if (!saved) throw NOTHING_SAVED_YET;
    return this.close(form, saved);
  }

  /** Nothing without an answer. One that comes later is known at the next try. */
  private async tryOnce(
    courier: Courier,
    record: object,
    typed: object,
    open: OpenTries,
  ): Promise<object | undefined> {
    Object.assign(open, { sent: [...open.sent, typed], ended: undefined });
    try {
      open.answer = await this.deliver(courier, record, open);
      return open.answer;
    } catch (error) {
      open.ended = isUnanswered(error) ? Date.now() : 0;
      if (isUnanswered(error)) return undefined;
      // What an earlier try has left there is still this record.
      if (!hasFailed(error as AppError)) open.sent = open.sent.filter((each) => each !== typed);
      throw error;
    }
  }

  private async deliver(courier: Courier, record: object, open: OpenTries): Promise<object> {
    const owner = this.transport.owner();
    try {
      return await sendWhole(courier, record, owner);
    } catch (error) {
      // An earlier change of this form may have arrived at last.
      const isOutOfDate = refusalOf(error as AppError) === 'changed';
      const left = isOutOfDate && (await this.findLeft(courier, record, open));
      if (!left) throw error;
      if (isThere(courier, record, left)) return left;
      return sendWhole(courier, courier.takeNumbers(record, left), owner);
    }
  }

  private close(form: object, saved: object): Saved {
    this.tries.delete(form);
    return toPlain(saved) as Saved;
  }

  private isBusy({ ended }: OpenTries): boolean {
    return ended === undefined || Date.now() - ended < this.busyMs;
  }

  private async findLeft(
    courier: Courier,
    record: object,
    { sent, before }: OpenTries,
  ): Promise<object | undefined> {
    const id = numberOf(record);
    const alike =
      id === undefined ? await Promise.all(sent.map((each) => courier.findAlike!(each))) : [[id]];
    const ids = [...new Set(alike.flat())].filter((other) => !before.includes(other));
    const stored = (await Promise.all(ids.map((other) => courier.readStored(other)))).filter(
      isNotNil,
    );
    return stored.find((other) => sent.some((each) => courier.isSame(each, other)));
  }
}
