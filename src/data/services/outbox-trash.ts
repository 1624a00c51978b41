import { inject, Injectable } from '@angular/core';
import { AppError, isNil } from '@core/functions';
import { PlainObject } from '@core/model';
import { EntitiesStorage, StoreChange } from '@core/storage/entities-storage';
import { Couriers } from './couriers';
import { DeviceTrash, toTrash, TrashNote } from './device-trash';
import { numberKey, parentOf } from './named-records';
import { OutboxMessages } from './outbox-messages';
import { OutboxStore } from './outbox-store';
import { NOTHING_OPEN, Waiting } from './outbox-waiting';
import { isGone } from './refusal';
import { SentNumbers } from './sent-numbers';

/** What is given up here, or can never be sent. What the server may have of it is looked for and deleted there, too. */
@Injectable({ providedIn: 'root' })
export class OutboxTrash {
  private readonly store = inject(OutboxStore);
  private readonly numbers = inject(SentNumbers);
  private readonly trash = inject(DeviceTrash);
  private readonly couriers = inject(Couriers);
  private readonly messages = inject(OutboxMessages);

  /** False when nothing waits. */
  async move(type: string, id: number, reason: TrashNote): Promise<boolean> {
    const found = await this.store.find(type, id);
    if (!found || found.sent) return false;
    const { number, parent = found.parent } = await this.trash.noteOf(found.record as PlainObject);
    const trash: TrashNote = { number, parent, ...reason };
    const written = await this.store.write(async () => {
      const entry = await this.store.find(type, id);
      if (!entry || entry.sent) return [];
      return [
        ...(await this.findDeletion(type, id)),
        { entityName: EntitiesStorage.TRASH_PREFIX + type, save: [toTrash(entry.record, trash)] },
      ];
    });
    return !!written.length;
  }

  /** What changes in the outbox when a record is deleted here. */
  async findDeletion(type: string, id: number): Promise<StoreChange[]> {
    const entry = await this.store.find(type, id);
    const isNew = id < 0;
    const numbers = await this.numbers.add(isNew ? { [numberKey(type, id)]: 0 } : {});
    if (!entry) return numbers;
    const mayBeThere = isNew && !!entry.note;
    // Nobody is asked about it any more.
    const deleted = { ...entry, ...NOTHING_OPEN, note: entry.note, deleted: true as const };
    return [
      ...numbers,
      this.store.changeOf(mayBeThere ? [deleted] : [], mayBeThere ? [] : [entry]),
    ];
  }

  /** Once others have deleted it, nobody can read it any more. */
  async keepParent(entry: Waiting): Promise<void> {
    const parent = await this.trash.findParent(entry.record as PlainObject);
    if (!parent) return;
    await this.store.change(entry, (latest) => ({ ...latest, parent })).catch(() => undefined);
  }

  /** What others have deleted, or the parent of, could never be sent: the trash gives both back. False for all else. */
  async rescue(entry: Waiting, refusal: AppError): Promise<boolean> {
    if (entry.ofDevice) return false;
    const { type, record } = entry;
    const isOrphan = await this.hasLostParent(entry);
    if (!isOrphan && !isGone(refusal)) return false;
    const name = await this.couriers.nameOf(entry);
    if (await this.move(type, record.id, { isOrphan })) this.messages.movedToTrash(name, isOrphan);
    return true;
  }

  /** Others have deleted the trip or observed location below which the record was made. */
  private async hasLostParent({ type, parentId, record }: Waiting): Promise<boolean> {
    const parent = isNil(parentId) ? undefined : parentOf(type, record);
    return !!parent && this.couriers.isDeleted(parent.type, parent.id).catch(() => false);
  }
}
