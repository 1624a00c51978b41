import { inject, Injectable } from '@angular/core';
import { NO_LONGER_ON_DEVICE } from '@data/model/data-error-codes';
import { Completion } from './completion';
import { Couriers } from './couriers';
import { FormTries } from './form-tries';
import { OutboxRounds } from './outbox-rounds';
import { OutboxSteps } from './outbox-steps';
import { OutboxStore } from './outbox-store';
import { Saved, Waiting } from './outbox-waiting';

/**
 * Sends records that lie in the stores of their types, with all beneath them. Gives each as the server has it, or nothing when
 * no answer came: it goes on by itself then.
 */
@Injectable({ providedIn: 'root' })
export class DeviceSender {
  private readonly store = inject(OutboxStore);
  private readonly steps = inject(OutboxSteps);
  private readonly rounds = inject(OutboxRounds);
  private readonly completion = inject(Completion);
  private readonly couriers = inject(Couriers);
  private readonly forms = inject(FormTries);

  /** Its user sends it: so it becomes on the server, too, whenever it arrives. */
  sendComplete<R extends object>(type: string, id: number): Promise<Saved<R> | undefined> {
    return this.rounds.withoutOthers(type, id, async () => {
      const entry = await this.ask(type, id, true);
      const { saved, refusal } = await this.rounds.send(entry);
      if (refusal) await this.steps.refuse(entry, refusal);
      const { error, note, ofDevice } = (await this.store.load(entry.id!)) ?? {};
      // A server that has failed may have it all the same. Once it has arrived, only the entry holds what was typed since.
      if (refusal && ofDevice && !note) await this.store.remove(entry);
      if (refusal || error) throw refusal ?? error;
      if (saved) await this.completion.complete(entry);
      return this.goOn<R>(type, saved);
    });
  }

  /** Its user has sent a record as complete that had arrived by itself since he saw it on the device. */
  async completeArrival(type: string, id: number): Promise<void> {
    const entry = await this.store.findSent(type, id);
    if (!entry) return;
    const toComplete = entry.toComplete || true;
    await this.store.change(entry, (latest) => ({ ...latest, toComplete }));
    await this.completion.complete(entry);
  }

  /**
   * A form has just saved it, and does not wait for long.
   * @param takeBack removes a new one, which its form has still when it is refused
   */
  sendForForm<R extends object>(
    type: string,
    id: number,
    form?: object,
    takeBack?: () => Promise<void>,
  ): Promise<Saved<R> | undefined> {
    return this.rounds.withoutOthers(type, id, async () => {
      try {
        return await this.goOn<R>(type, await this.trySendingForForm(type, id, form));
      } catch (error) {
        if (takeBack) {
          await this.keepNote(type, id, form);
          await takeBack();
        }
        throw error;
      }
    });
  }

  private async trySendingForForm(
    type: string,
    id: number,
    form?: object,
  ): Promise<Saved | undefined> {
    const entry = await this.ask(type, id, false, form);
    this.forms.keepNumber(form, id);
    const { saved, refusal } = (await this.rounds.sendForForm(entry)) ?? {};
    if (!refusal) return saved;
    await this.steps.refuse(entry, refusal);
    throw refusal;
  }

  /** The server may have what leaves the device: the next save of the form goes on with that. */
  private async keepNote(type: string, id: number, form?: object): Promise<void> {
    const entry = await this.store.find(type, id);
    if (!entry?.note) return;
    this.forms.keepNote(form, entry.note);
    await this.store.change(entry, (latest) => ({ ...latest, note: undefined }));
  }

  private async ask(
    type: string,
    id: number,
    isComplete: boolean,
    form?: object,
  ): Promise<Waiting> {
    const courier = await this.couriers.require(type);
    const entry = await this.steps.ask(courier, id, isComplete, this.forms.takeNote(form));
    if (!entry) throw NO_LONGER_ON_DEVICE;
    return entry;
  }

  private async goOn<R extends object>(
    type: string,
    saved: Saved | undefined,
  ): Promise<Saved<R> | undefined> {
    if (!saved) return undefined;
    // What was typed since follows.
    void this.rounds.sendUnrefused();
    return ((await this.store.findNewest(type, saved.id))?.sent ?? saved) as Saved<R>;
  }
}
