import { inject, Injectable } from '@angular/core';
import { BehaviorSubject } from 'rxjs';
import { JobOptions, JobUtils, ListArguments, LoadResult } from '@core/functions';
import { BaseGraphqlService } from '@core/graphql/base-graphql.service';
import { EntitySource, EntityUtils, isInUse, StatusIds } from '@core/model';
import { NetworkService } from '@core/network/network.service';
import { ListDataService } from '@core/services/data-service';
import { modelOrPlain, modelsOrPlain } from '@core/services/model-or-plain';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { EntitiesStorage } from '@core/storage/entities-storage';
import { referentialError } from '@core/services/referential-error-codes';
import { VesselSnapshot } from '@referential/model/vessel-snapshot';
import { VesselSnapshotFilter } from '@referential/model/vessel-snapshot-filter';
import { ListQueryVariables, listQueryVariables } from './list-query-variables';
import { ReferentialReadOptions } from './referential.service';
import { suggestReferences } from './suggest-references';
import { VesselSnapshotQueries } from './vessel-snapshot.queries';
import { findVesselsReadBefore } from './vessels-read-before';

type Source = EntitySource<VesselSnapshot>;
type Test = (vessel: Source) => boolean;

const LOAD_ERROR = referentialError('LOAD_VESSELS_ERROR', 'VESSEL.ERROR.LOAD_VESSELS_ERROR');

/** Finds the vessels that data refers to, and takes the active ones onto the device. */
@Injectable({ providedIn: 'root' })
export class VesselSnapshotService
  extends BaseGraphqlService
  implements ListDataService<VesselSnapshot, VesselSnapshotFilter>
{
  private readonly network = inject(NetworkService);
  private readonly entities = inject(EntitiesStorage);
  private readonly settings = inject(LocalSettingsService);

  async loadAll(
    ...args: ListArguments<VesselSnapshotFilter, ReferentialReadOptions>
  ): Promise<LoadResult<VesselSnapshot>> {
    const [offset, size, sortBy, sortDirection, filter, options] = args;
    const page = listQueryVariables(offset, size, sortBy || 'exteriorMarking', sortDirection);
    const result = this.readsLocally(options)
      ? await this.loadAllLocally(page, localTest(filter))
      : await this.query({ ...page, filter: VesselSnapshotFilter.asPodObject(filter) }, options);
    const { data, total = data.length } = modelsOrPlain(VesselSnapshot, result, options);
    return { data, total };
  }

  suggest(
    value: unknown,
    filter?: VesselSnapshotFilter | null,
  ): Promise<LoadResult<VesselSnapshot>> {
    return suggestReferences<VesselSnapshot>(value, (size, searchText) =>
      this.loadAll(0, size, null, null, { ...filter, searchText }),
    );
  }

  /** The vessel as it is now; null when the server doesn't know it. Vessels made on the device are read there. */
  async load(id: number, options?: ReferentialReadOptions): Promise<VesselSnapshot | null> {
    if (this._debug) console.debug(`${this._logPrefix} Loading vessel snapshot #${id}`);
    if (id < 0 || this.readsLocally(options)) {
      const snapshot =
        (await this.entities.load<Source>(id, VesselSnapshot.TYPENAME)) ??
        this.vesselsReadBefore().find((vessel) => vessel.id === id);
      if (!snapshot) throw referentialError('LOAD_REFERENTIAL_ERROR');
      return modelOrPlain(VesselSnapshot, snapshot, options);
    }
    const { data } = await this.graphql.query<{ data?: Source[] | null }>({
      query: VesselSnapshotQueries.load,
      variables: { vesselId: id, vesselFeaturesId: null },
      fetchPolicy: options?.fetchPolicy,
    });
    return data?.[0] ? modelOrPlain(VesselSnapshot, data[0], options) : null;
  }

  /**
   * Replaces the vessels on the device, but for those made there, and those that arrive on the server meanwhile. Those that
   * have gone out of use stay: lists of what was seen before name them.
   */
  async executeImport(progression: BehaviorSubject<number>, options?: JobOptions): Promise<void> {
    console.info(`${this._logPrefix} Importing vessels (snapshot)...`);
    const filter = VesselSnapshotFilter.asPodObject({
      statusIds: [StatusIds.ENABLE, StatusIds.TEMPORARY],
    });
    const entityName = VesselSnapshot.TYPENAME;
    const before = await this.entities.loadAll<Source>(entityName, {
      filter: ({ id }) => id! >= 0,
    });
    const { data } = await JobUtils.fetchAllPages<Source>(
      async (offset, size) => {
        const variables = { ...listQueryVariables(offset, size, 'id', null), filter };
        // The client's cache would take several times as long as all the rest.
        const options = { fetchPolicy: 'no-cache', withTotal: offset === 0 } as const;
        const page = await this.query(variables, options);
        return { ...page, data: page.data ?? [] };
      },
      progression,
      {
        maxProgression: (options?.maxProgression ?? 100) * 0.9,
        logPrefix: this._debug ? this._logPrefix : undefined,
      },
    );
    const current = new Set(data.map(({ id }) => id));
    const outOfUse = before.data
      .filter(({ id }) => !current.has(id))
      .map((vessel) => ({ ...vessel, vesselStatusId: StatusIds.DISABLE }));
    await this.entities.saveTogether([{ entityName, save: [...data, ...outOfUse] }]);
  }

  /** A device without import offers the vessels of all that it has read, with those that were made on it. */
  private async loadAllLocally(
    page: ListQueryVariables,
    filter?: Test,
  ): Promise<LoadResult<Source>> {
    const { data: stored } = await this.entities.loadAll<Source>(VesselSnapshot.TYPENAME);
    // Of the server's, those that were made here stay without import, too.
    if (this.settings.hasOfflineFeature() && stored.some(({ id }) => id! >= 0)) {
      return this.entities.loadAll<Source>(VesselSnapshot.TYPENAME, { ...page, filter });
    }
    const known = new Map([...this.vesselsReadBefore(), ...stored].map((each) => [each.id, each]));
    const found = [...known.values()].filter(filter ?? (() => true));
    const end = page.offset + page.size;
    const sorted = EntityUtils.sortFirst(found, end, page.sortBy, page.sortDirection);
    return { data: sorted.slice(page.offset, end), total: found.length };
  }

  private vesselsReadBefore(): Source[] {
    return findVesselsReadBefore(this.graphql.cache?.extract() ?? {});
  }

  private query(
    variables: Record<string, unknown>,
    options: ReferentialReadOptions | undefined,
  ): Promise<{ data?: Source[] | null; total?: number }> {
    const { loadAll, loadAllWithTotal } = VesselSnapshotQueries;
    return this.graphql.query({
      query: options?.withTotal === false ? loadAll : loadAllWithTotal,
      variables,
      fetchPolicy: options?.fetchPolicy,
      error: LOAD_ERROR,
    });
  }

  private readsLocally(options: ReferentialReadOptions | undefined): boolean {
    return this.network.offline && options?.fetchPolicy !== 'network-only';
  }
}

function localTest(filter: VesselSnapshotFilter | null | undefined): Test {
  const isFound = VesselSnapshotFilter.searchFilter(filter) ?? (() => true);
  const isOffered = ({ vesselStatusId }: Source) =>
    !!filter?.statusIds || isInUse({ statusId: vesselStatusId });
  return (vessel) => isOffered(vessel) && isFound(vessel);
}
