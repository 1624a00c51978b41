import { inject, Injectable } from '@angular/core';
import { EntitiesStorage } from '@core/storage/entities-storage';
import { DeviceTrash } from './device-trash';
import { parentOf } from './named-records';
import { Saved } from './outbox-waiting';
import { SendingJournal } from './sending-journal';

const CHILD_TYPES = ['OperationVO', 'LandingVO'];
/** Of records that had no number yet: by now, those are on the device before they leave. */
const NOTE_OF_FORM = /^(TripVO|ObservedLocationVO):\{/;
const NOTE_OF_RECORD = /^(\w+):(-\d+)$/;

/** What earlier versions have left on the device of trips and observed locations that were sent. */
@Injectable({ providedIn: 'root' })
export class Leftovers {
  private readonly entities = inject(EntitiesStorage);
  private readonly trash = inject(DeviceTrash);
  private readonly journal = inject(SendingJournal);

  /** No list shows these records. In the trash they can be read, should one never have left. */
  async clear(): Promise<void> {
    if (!this.entities.isWhole) return;
    for (const type of CHILD_TYPES) {
      const { data } = await this.entities.loadAll<Saved>(type);
      const ids: number[] = [];
      for (const child of data) {
        const parent = parentOf(type, child);
        if (parent && !(await this.isThere(parent.type, parent.id))) ids.push(child.id);
      }
      if (ids.length) await this.trash.move(type, ids);
    }
    for (const key of await this.journal.findKeys()) {
      const [, type, id] = NOTE_OF_RECORD.exec(key) ?? [];
      const isLeft = type ? !(await this.isWaiting(type, Number(id))) : NOTE_OF_FORM.test(key);
      if (isLeft) await this.journal.forget(key);
    }
  }

  private async isWaiting(type: string, id: number): Promise<boolean> {
    const filter = (entry: { type: string; record: Saved }) =>
      entry.type === type && entry.record.id === id;
    const { data } = await this.entities.loadAll('Waiting', { filter });
    return !!data.length || this.isThere(type, id);
  }

  private async isThere(type: string, id: number): Promise<boolean> {
    return !!(await this.entities.load(id, type, { fullLoad: false }));
  }
}
