import { inject, Injectable } from '@angular/core';
import { Turns } from '@core/functions';
import { StorageService } from '@core/storage/storage.service';

const KEY = 'movedObservedLocations';

/** The observed locations that have moved, and whose landings have yet to follow them. */
@Injectable({ providedIn: 'root' })
export class MovedVisits {
  private readonly storage = inject(StorageService);
  private readonly turns = new Turns();

  async listIds(): Promise<number[]> {
    return (await this.storage.get<number[]>(KEY)) ?? [];
  }

  /** One after the other: each writes the whole list. */
  note(id: number, isPending: boolean): Promise<void> {
    return this.turns.take(async () => {
      const ids = await this.listIds();
      if (ids.includes(id) === isPending) return;
      const others = ids.filter((other) => other !== id);
      await this.storage.set(KEY, isPending ? [...others, id] : others);
    });
  }
}
