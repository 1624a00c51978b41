/*
 * Stands between a table and the landing service and swaps two kinds of rank. Each list that is
 * read has its stored ranks noted by id, then overwritten by places in the list; a save puts the
 * stored ranks back for as long as it runs. The map is the only link between the two, so a landing
 * that has an id must have been listed by this instance before it is saved here: otherwise it
 * would go out with no rank.
 */
import { map, Observable } from 'rxjs';
import { isNotNil, ListArguments, LoadResult } from '@core/functions';
import { TableDataService } from '@core/services/data-service';
import { Landing } from '@trip/model/landing';
import { LandingFilter } from '@trip/model/landing-filter';
import { rankLandings } from '@trip/model/landing-ranks';
import { LandingListOptions, LandingService } from '@trip/services/landing.service';

/** The landings of one parent, numbered by their places in the list. These are for the eye: the stored numbers are saved. */
export class ListedLandings implements TableDataService<Landing, LandingFilter> {
  private readonly storedRanks = new Map<number, number | undefined>();

  constructor(private readonly landings: LandingService) {}

  watchAll(
    ...args: ListArguments<LandingFilter, LandingListOptions>
  ): Observable<LoadResult<Landing>> {
    const [offset, size, sortBy, sortDirection, filter, options] = args;
    const reading = { ...options, computeRankOrder: false };
    return this.landings.watchAll(offset, size, sortBy, sortDirection, filter, reading).pipe(
      map(({ data, total = data.length }) => {
        // Must come first: `rankLandings` writes the places over these ranks.
        data.forEach(({ id, rankOrder }) => this.storedRanks.set(id!, rankOrder));
        rankLandings(data, { offset, total, sortBy, sortDirection });
        return { data, total };
      }),
    );
  }

  async saveAll(landings: Landing[], options?: LandingListOptions): Promise<Landing[]> {
    const places = landings.map(({ rankOrder }) => rankOrder);
    for (const landing of landings) {
      if (isNotNil(landing.id)) landing.rankOrder = this.storedRanks.get(landing.id);
    }
    try {
      return await this.landings.saveAll(landings, options);
    } finally {
      // Also after a failed save, the rows show their places again.
      landings.forEach((landing, index) => (landing.rankOrder = places[index]));
    }
  }

  deleteAll(landings: Landing[], options?: LandingListOptions): Promise<unknown> {
    return this.landings.deleteAll(landings, options);
  }
}
