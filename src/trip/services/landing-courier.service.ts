import { inject, Injectable } from '@angular/core';
import { isNil } from '@core/functions';
import { GraphqlService } from '@core/graphql/graphql.service';
import {
  EntitySource,
  EntityUtils,
  PlainObject,
  SAVE_LOCALLY_AS_OBJECT_OPTIONS,
} from '@core/model';
import { toServer } from '@data/model/to-server';
import { contentHash } from '@data/services/content-hash';
import { Courier } from '@data/services/outbox-couriers';
import { Program } from '@referential/model/program';
import { ProgramProperties } from '@referential/model/program-options';
import { ProgramRefService } from '@referential/services/program-ref.service';
import { equalDates } from '@trip/model/record-equality';
import { Landing } from '@trip/model/landing';
import { LandingFilter } from '@trip/model/landing-filter';
import { ObservedLocation } from '@trip/model/observed-location';
import { Sample } from '@trip/model/sample';
import { takeIds } from '@trip/model/take-ids';
import { tripError } from '@trip/model/trip-error-codes';
import { VesselService } from '@vessel/services/vessel.service';
import { LandingMutations, LandingQueries } from './landing.queries';
import { MovedVisits } from './moved-visits';
import { ObservedLocationQueries } from './observed-location.queries';

type LandingSource = EntitySource<Landing>;
export type LandingRecord = PlainObject & {
  id?: number;
  /** As the server had it when it was changed without network. Nothing once the change has left. */
  before?: PlainObject;
};

const CHILDREN = new Set(['samples', 'children']);
/** Of landings. */
const EDITORS_WITH_PLACE = ['landing', 'sampling'];

/** Brings a landing that waits on the device to the server. */
@Injectable({ providedIn: 'root' })
export class LandingCourier implements Courier<LandingRecord> {
  readonly type = Landing.TYPENAME;
  private readonly graphql = inject(GraphqlService);
  private readonly vessels = inject(VesselService);
  private readonly programs = inject(ProgramRefService);
  private readonly moved = inject(MovedVisits);

  isSame(sent: LandingRecord, stored: LandingRecord): boolean {
    return hashOf(toLanding(sent)) === hashOf(toLanding(stored));
  }

  /** Of the same vessel, below the same parent. */
  async findAlike(record: LandingRecord): Promise<number[]> {
    const { observedLocationId, tripId, vesselSnapshot } = toLanding(record);
    const parent = isNil(observedLocationId) ? { tripId } : { observedLocationId };
    const filter = LandingFilter.toPodObject({ ...parent, vesselId: vesselSnapshot?.id });
    const result = await this.graphql.query<{ data?: LandingSource[] | null }>({
      query: LandingQueries.loadAll,
      variables: { filter, offset: 0, size: -1 },
      fetchPolicy: 'no-cache',
    });
    return (result?.data ?? []).map(({ id }) => id!);
  }

  async readStored(id: number): Promise<LandingRecord | undefined> {
    return (await this.read(id))?.asObject(SAVE_LOCALLY_AS_OBJECT_OPTIONS);
  }

  takeNumbers(record: LandingRecord, saved: LandingRecord): LandingRecord {
    const landing = toLanding(record);
    const stored = toLanding(saved);
    EntityUtils.copyIdAndUpdateDate(stored, landing);
    takeIds(landing.samples, stored.samples, Sample.equals);
    return landing.asObject(SAVE_LOCALLY_AS_OBJECT_OPTIONS);
  }

  delete(id: number, owner: string): Promise<unknown> {
    return this.graphql.mutate({
      mutation: LandingMutations.deleteAll,
      variables: { ids: [id] },
      context: { owner },
    });
  }

  async prepare(record: LandingRecord): Promise<LandingRecord> {
    const landing = toLanding(record);
    await this.vessels.sendVesselOf(landing);
    const parent = await this.readParent(landing.observedLocationId);
    if (!(await this.hasOwnDate(landing, parent))) await this.follow(landing, parent);
    if (record.before) await this.renewUpdateDate(landing, toLanding(record.before), parent);
    // Once it has left, the state of before may be there again because others have undone the change.
    return landing.asObject(SAVE_LOCALLY_AS_OBJECT_OPTIONS);
  }

  async send(record: LandingRecord, owner: string): Promise<LandingRecord> {
    const { data } = await this.graphql.mutate<{ data?: LandingSource | null }>({
      mutation: LandingMutations.save,
      variables: { data: toServer(toLanding(record)) },
      context: { owner },
      error: tripError('SAVE_LANDING_ERROR', 'ERROR.SAVE_ERROR'),
    });
    return { ...data } as LandingRecord;
  }

  async sendAll(records: LandingRecord[], owner: string): Promise<LandingRecord[]> {
    const { data } = await this.graphql.mutate<{ data?: LandingSource[] | null }>({
      mutation: LandingMutations.saveAll,
      variables: { data: records.map((record) => toServer(toLanding(record))) },
      context: { owner },
      error: tripError('SAVE_LANDINGS_ERROR', 'LANDING.ERROR.SAVE_ALL_ERROR'),
    });
    return records.map(({ id }) => ({ ...data!.find((saved) => saved.id === id) }));
  }

  nameOf(record: LandingRecord): string {
    const { vesselSnapshot } = record as LandingSource;
    return [vesselSnapshot?.exteriorMarking, vesselSnapshot?.name].filter(Boolean).join(' - ');
  }

  async read(id: number): Promise<Landing | undefined> {
    const result = await this.graphql.query<{ data?: LandingSource | null }>({
      query: LandingQueries.load,
      variables: { id },
      fetchPolicy: 'network-only',
    });
    return Landing.fromObject(result?.data);
  }

  /** As the server has had it all along: the program may have asked for it before, or somebody else's application. */
  private async hasOwnDate(
    { id, dateTime, observedLocationId }: Landing,
    parent: ObservedLocation | undefined,
  ): Promise<boolean> {
    if (isNil(id) || id < 0 || !parent || equalDates(dateTime, parent.startDateTime)) return false;
    if ((await this.moved.listIds()).includes(observedLocationId!)) return false;
    return equalDates((await this.read(id))?.dateTime, dateTime);
  }

  /** A landing that has only moved with its observed location is not out of date. */
  private async renewUpdateDate(
    landing: Landing,
    before: Landing,
    parent: ObservedLocation | undefined,
  ): Promise<void> {
    const stored = await this.read(landing.id!);
    if (!stored) return;
    for (const state of [before, stored]) await this.follow(state, parent);
    if (hashOf(before) === hashOf(stored)) landing.updateDate = stored.updateDate;
  }

  /** Takes the date and place that the observed location has now, where the program gives landings none of their own. */
  private async follow(landing: Landing, parent: ObservedLocation | undefined): Promise<void> {
    const label = parent?.program?.label;
    if (!parent || !label) return;
    followParent(landing, parent, await this.programs.loadByLabel(label));
  }

  /** As the server has it now. */
  async readParent(id: number | undefined): Promise<ObservedLocation | undefined> {
    if (isNil(id) || id < 0) return undefined;
    const result = await this.graphql.query<{ data?: EntitySource<ObservedLocation> | null }>({
      query: ObservedLocationQueries.load,
      variables: { id },
      fetchPolicy: 'no-cache',
    });
    return result?.data ? ObservedLocation.fromObject(result.data) : undefined;
  }
}

/** Gives a landing the date and place of its observed location, as the program says. True when that changes it. */
export function followParent(
  landing: Landing,
  parent: ObservedLocation,
  program: Program | undefined,
): boolean {
  const isOn = (name: keyof typeof ProgramProperties) =>
    !!program?.getPropertyAsBoolean(ProgramProperties[name]);
  // The days of a calendar are dated one by one.
  const hasOwnDate =
    isOn('OBSERVED_LOCATION_AGGREGATED_LANDINGS_ENABLE') || isOn('LANDING_DATE_TIME_ENABLE');
  let hasChanged = false;
  if (!hasOwnDate && parent.startDateTime && !equalDates(landing.dateTime, parent.startDateTime)) {
    landing.dateTime = parent.startDateTime;
    landing.samples?.forEach((sample) => (sample.sampleDate = parent.startDateTime));
    hasChanged = true;
  }
  // Elsewhere it is only listed, and nobody could correct it.
  const hasOwnPlace =
    isOn('LANDING_LOCATION_ENABLE') &&
    !isOn('OBSERVED_LOCATION_AGGREGATED_LANDINGS_ENABLE') &&
    EDITORS_WITH_PLACE.includes(program!.getPropertyAsChoice(ProgramProperties.LANDING_EDITOR));
  if (!hasOwnPlace && parent.location && landing.location?.id !== parent.location.id) {
    landing.location = parent.location.clone();
    hasChanged = true;
  }
  return hasChanged;
}

export function toLanding(record: LandingRecord): Landing {
  return new Landing().fromObject(record as LandingSource);
}

function hashOf(landing: Landing): string {
  const { rankOrder: _rank, rankOrderOnVessel: _onVessel, ...record } = toServer(landing);
  return contentHash(record, CHILDREN);
}
