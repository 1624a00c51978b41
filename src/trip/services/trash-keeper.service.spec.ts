import { TestBed } from '@angular/core/testing';
import type { DocumentNode } from '@apollo/client/core';
import { firstValueFrom } from 'rxjs';
import { APP_COURIERS, APP_TRASH_KEEPER } from '@app/app-couriers';
import { GraphqlService } from '@core/graphql/graphql.service';
import { EntitySource } from '@core/model';
import { NetworkService } from '@core/network/network.service';
import { EntitiesStorage } from '@core/storage/entities-storage';
import { FakeStorage } from '@core/storage/fake-storage';
import { StorageService } from '@core/storage/storage.service';
import { DeviceTrash } from '@data/services/device-trash';
import { Leftovers } from '@data/services/leftovers';
import { TRASH_KEEPER } from '@data/services/trash-keeper';
import { Outbox } from '@data/services/outbox';
import { COURIER_LOADERS } from '@data/services/outbox-couriers';
import { PeerFixture } from '@referential/services/peer-fixture';
import { VesselSnapshot } from '@referential/model/vessel-snapshot';
import { Landing } from '@trip/model/landing';
import { ObservedLocation } from '@trip/model/observed-location';
import { Operation, OperationSource } from '@trip/model/operation';
import { Trip } from '@trip/model/trip';
import { Vessel } from '@vessel/model/vessel';
import { VesselService } from '@vessel/services/vessel.service';
import { LandingService } from './landing.service';
import { ObservedLocationMutations } from './observed-location.queries';
import { ObservedLocationService } from './observed-location.service';
import { OperationService } from './operation.service';
import { TripMutations } from './trip.queries';
import { TripService } from './trip.service';

describe('The trash of the device', () => {
  let peer: PeerFixture;

  beforeAll(async () => (peer = await PeerFixture.start()), 60_000);
  afterAll(() => peer.close());

  beforeEach(async () => {
    for (const level of ['info', 'warn', 'debug', 'error'] as const) {
      vi.spyOn(console, level).mockImplementation(() => undefined);
    }
    await start();
  }, 60_000);

  async function start(storage = new FakeStorage()): Promise<FakeStorage> {
    await peer.open('user@example.org', storage, [
      { provide: COURIER_LOADERS, useValue: APP_COURIERS },
      { provide: TRASH_KEEPER, useValue: APP_TRASH_KEEPER },
    ]);
    await TestBed.inject(EntitiesStorage).start();
    return storage;
  }

  const setOffline = (value: boolean) => TestBed.inject(NetworkService).setForceOffline(value);
  const trashed = () => firstValueFrom(TestBed.inject(DeviceTrash).watch());
  async function restoreFirst(type?: string): Promise<void> {
    const first = (await trashed()).find((record) => !type || record.type === type)!;
    await TestBed.inject(DeviceTrash).restore(first);
  }

  const newTrip = () =>
    Trip.fromObject({
      program: { id: 1, label: 'SEA-OBS' },
      vesselSnapshot: { id: 2, name: 'Albatros' },
      departureDateTime: '2026-11-01T04:00:00.000Z',
      departureLocation: { id: 17 },
      gears: [1, 2].map((rankOrder) => ({ rankOrder, gear: { id: 1, label: 'OTB' } })),
    } as EntitySource<Trip>);

  const newOperation = (trip: Trip) =>
    Operation.fromObject({
      tripId: trip.id,
      startDateTime: '2026-11-01T05:00:00.000Z',
      endDateTime: '2026-11-01T06:00:00.000Z',
      physicalGear: trip.gears![1],
      metier: { id: 1 },
      comments: 'mine',
    } as unknown as OperationSource);

  const newVisit = () =>
    ObservedLocation.fromObject({
      program: { id: 1, label: 'PORT-VISITS' },
      location: { id: 17, label: 'FRLRT', name: 'Lorient' },
      startDateTime: '2026-11-01T04:00:00.000Z',
    } as EntitySource<ObservedLocation>);

  const newLanding = ({ id }: ObservedLocation) =>
    Landing.fromObject({
      observedLocationId: id,
      vesselSnapshot: { id: 2 },
      comments: 'mine',
    } as EntitySource<Landing>);

  const newVessel = () =>
    Vessel.fromObject({
      statusId: 1,
      vesselType: { id: 1 },
      features: {
        name: 'Avel',
        exteriorMarking: 'GV 1',
        startDate: '2026-01-01T00:00:00.000Z',
        basePortLocation: { id: 30 },
      },
    } as EntitySource<Vessel>);

  const operationsOf = async ({ id }: Trip) => {
    const list = TestBed.inject(OperationService).watchAllByTrip({ tripId: id });
    const { data } = await firstValueFrom(list);
    return data.map(({ comments, physicalGear }) => `${comments} ${physicalGear?.rankOrder}`);
  };

  it.each(['device', 'server'])(
    'gives an operation back to its trip on the %s, with its gear',
    async (place) => {
      const trips = TestBed.inject(TripService);
      const operations = TestBed.inject(OperationService);
      const trip = await (place === 'device'
        ? trips.saveLocally(newTrip())
        : trips.save(newTrip()));
      await setOffline(true);
      await operations.delete(await operations.save(newOperation(trip)));
      expect(await trashed()).toMatchObject([
        { type: 'OperationVO', note: { parent: { vesselSnapshot: { name: /./ } } } },
      ]);
      await restoreFirst();
      expect(await trashed()).toEqual([]);
      expect(await operationsOf(trip)).toEqual(['mine 2']);
      await setOffline(false);
      if (place === 'device') return;
      await TestBed.inject(Outbox).sendAll();
      const { data } = await operations.loadAllByTrip({ tripId: trip.id });
      expect(data.map(({ comments }) => comments)).toEqual(['mine']);
    },
    60_000,
  );

  const deleteAtDesk = (mutation: DocumentNode, { id }: { id?: number }) =>
    TestBed.inject(GraphqlService).mutate({ mutation, variables: { ids: [id] } });

  it.each(['without', 'with'])(
    'makes the trip anew that others have deleted, for each operation saved %s network',
    async (network) => {
      const trips = TestBed.inject(TripService);
      const operations = TestBed.inject(OperationService);
      const trip = await trips.save(newTrip());
      // Else the server would give the number again.
      await trips.save(newTrip());
      const isOffline = network === 'without';
      await setOffline(isOffline);
      if (!isOffline) await deleteAtDesk(TripMutations.deleteAll, trip);
      for (const comments of ['one', 'two']) {
        await operations.save(Object.assign(newOperation(trip), { comments }));
      }
      await setOffline(false);
      if (isOffline) await deleteAtDesk(TripMutations.deleteAll, trip);
      await TestBed.inject(Outbox).sendAll();
      const isOrphan = { note: { isOrphan: true, parent: { vesselSnapshot: { id: 2 } } } };
      expect(await trashed()).toMatchObject([isOrphan, isOrphan]);

      await restoreFirst();
      const restored = (await trips.load(trip.id!))!;
      expect(restored.id).toBeLessThan(0);
      const { id } = await trips.synchronize(restored);
      await restoreFirst();
      await TestBed.inject(Outbox).sendAll();
      const { data } = await operations.loadAllByTrip({ tripId: id });
      expect(data.map(({ comments }) => comments).sort()).toEqual(['one', 'two']);
      expect(data.map(({ physicalGear }) => physicalGear!.rankOrder)).toEqual([2, 2]);
      expect(await trashed()).toEqual([]);
    },
    60_000,
  );

  it.each(['operation', 'trip'])(
    'gives back a trip once, with all its operations, when its %s is restored first',
    async (first) => {
      const trips = TestBed.inject(TripService);
      const operations = TestBed.inject(OperationService);
      const trip = await trips.saveLocally(newTrip());
      await operations.save(newOperation(trip));
      await operations.delete(
        await operations.save(Object.assign(newOperation(trip), { comments: 'before' })),
      );
      await trips.deleteAllLocally([trip]);
      const type = first === 'trip' ? 'TripVO' : 'OperationVO';
      const chosen = (await trashed()).find((record) => record.type === type)!;
      await TestBed.inject(DeviceTrash).restore(chosen);
      for (const record of await trashed()) await TestBed.inject(DeviceTrash).restore(record);
      const { data } = await TestBed.inject(EntitiesStorage).loadAll<Trip>('TripVO');
      expect(data).toHaveLength(1);
      expect((await operationsOf(data[0])).sort()).toEqual(['before 2', 'mine 2']);
    },
    60_000,
  );

  it('makes a trip of the server anew that was deleted here, with what waited beneath it', async () => {
    const trips = TestBed.inject(TripService);
    const operations = TestBed.inject(OperationService);
    const trip = (await trips.load(8))!;
    await setOffline(true);
    const operation = newOperation(trip);
    operation.physicalGear = trip.gears![0];
    await operations.save(operation);
    await setOffline(false);
    await trips.deleteAll([trip]);
    await restoreFirst();
    const restored = (await trips.load(8))!;
    expect(restored.vesselSnapshot!.id).toBe(trip.vesselSnapshot!.id);
    expect(await operationsOf(restored)).toEqual(['mine 1']);
  }, 60_000);

  it('sends a landed trip alone whose observed location others have deleted', async () => {
    const visit = await TestBed.inject(ObservedLocationService).save(newVisit());
    await setOffline(true);
    const trips = TestBed.inject(TripService);
    const trip = newTrip();
    trip.observedLocationId = visit.id;
    await trips.save(trip, { withLanding: true });
    await setOffline(false);
    await deleteAtDesk(ObservedLocationMutations.deleteAll, visit);
    const sent = await trips.synchronize(trip);
    expect((await trips.load(sent.id!))!.observedLocationId).toBeNull();
    await TestBed.inject(Outbox).sendAll();
    expect(await trashed()).toMatchObject([{ type: 'LandingVO', note: { isOrphan: true } }]);
  }, 60_000);

  it('gives a landing that was deleted alone back to its observed location', async () => {
    const visits = TestBed.inject(ObservedLocationService);
    const landings = TestBed.inject(LandingService);
    const visit = await visits.saveLocally(newVisit());
    await landings.delete(await landings.save(newLanding(visit)));
    expect(await trashed()).toMatchObject([{ note: { parent: { location: { label: 'FRLRT' } } } }]);
    await restoreFirst();
    const found = await landings.loadAllByObservedLocation({ observedLocationId: visit.id });
    expect(found.data.map(({ comments }) => comments)).toEqual(['mine']);
  }, 60_000);

  async function deleteLandingOfTrip(place: string) {
    const visits = TestBed.inject(ObservedLocationService);
    const landings = TestBed.inject(LandingService);
    const visit = await (place === 'device'
      ? visits.saveLocally(newVisit())
      : visits.save(newVisit()));
    await setOffline(true);
    const trip = newTrip();
    trip.observedLocationId = visit.id;
    await TestBed.inject(TripService).save(trip, { withLanding: true });
    await landings.delete((await landings.load(trip.landing!.id!))!);
    return { visit, trip };
  }

  it.each(['device', 'server'])(
    'ties a landing that was deleted alone to its landed trip again, below a visit of the %s',
    async (place) => {
      const trips = TestBed.inject(TripService);
      const landings = TestBed.inject(LandingService);
      const { visit, trip } = await deleteLandingOfTrip(place);
      await restoreFirst();
      const restored = (await trips.load(trip.id!))!.landing!;
      expect(await landings.load(restored.id!)).toMatchObject({ vesselSnapshot: { id: 2 } });
      const shown = await firstValueFrom(
        landings.watchAllByObservedLocation({ observedLocationId: visit.id }),
      );
      expect(shown.data).toMatchObject([{ id: restored.id }]);
    },
    60_000,
  );

  it.each(['device', 'server'])(
    'ties it wherever the application is killed, below a visit of the %s',
    async (place) => {
      const found = new Set<string>();
      for (let writes = 0, isDone = false; !isDone; writes++) {
        const storage = await start();
        const { trip } = await deleteLandingOfTrip(place);
        await TestBed.inject(EntitiesStorage).persist();
        storage.writesLeft = writes;
        void restoreFirst().then(() => (isDone = true));
        await vi.waitFor(() => expect(isDone || storage.writesLeft < 0).toBe(true));

        await start(new FakeStorage(storage.content));
        const { landing } = (await TestBed.inject(TripService).load(trip.id!))!;
        found.add(`${(await trashed()).length} in the trash, ${landing ? 1 : 0} tied`);
      }
      expect([...found]).toEqual(['1 in the trash, 0 tied', '0 in the trash, 1 tied']);
    },
    60_000,
  );

  it('takes in what an earlier version has left of a trip that was sent', async () => {
    const trips = TestBed.inject(TripService);
    const operations = TestBed.inject(OperationService);
    const entities = TestBed.inject(EntitiesStorage);
    const [sent, present] = [
      await trips.saveLocally(newTrip()),
      await trips.saveLocally(newTrip()),
    ];
    for (const trip of [sent, present]) await operations.save(newOperation(trip));
    await entities.deleteMany([sent.id!], { entityName: 'TripVO' });
    const notes = { content: {}, known: [] };
    const keys = [`TripVO:${sent.id}`, `TripVO:${present.id}`, 'TripVO:{"vesselId":2}'];
    const storage = TestBed.inject(StorageService);
    await storage.set('sendingJournal', Object.fromEntries(keys.map((key) => [key, notes])));

    await TestBed.inject(Leftovers).clear();
    expect(await entities.loadAll('OperationVO')).toMatchObject({ data: [{ tripId: present.id }] });
    expect(await trashed()).toMatchObject([{ record: { tripId: sent.id } }]);
    expect(await storage.get('sendingJournal')).toEqual({ [keys[1]]: notes });
  }, 60_000);

  it("takes in nothing while the trips of the device can't be read", async () => {
    const storage = await start();
    const trip = await TestBed.inject(TripService).saveLocally(newTrip());
    await TestBed.inject(OperationService).save(newOperation(trip));
    const get = storage.get.bind(storage);
    storage.get = async <T>(key: string) =>
      key === 'entities#TripVO' ? Promise.reject(new Error('damaged')) : get<T>(key);
    await start(storage);
    await TestBed.inject(Leftovers).clear();
    expect(await trashed()).toEqual([]);
  }, 60_000);

  it('gives an observed location back with its landings', async () => {
    const visits = TestBed.inject(ObservedLocationService);
    const landings = TestBed.inject(LandingService);
    const visit = await visits.saveLocally(newVisit());
    await landings.save(newLanding(visit));
    await visits.deleteAllLocally([visit]);
    await restoreFirst();
    const { data } = await firstValueFrom(
      visits.watchAllLocally(0, 20, null, null, { synchronizationStatus: 'DIRTY' } as never),
    );
    expect(data).toMatchObject([{ location: { name: 'Lorient' } }]);
    const found = await landings.loadAllByObservedLocation({ observedLocationId: data[0].id });
    expect(found.data.map(({ comments }) => comments)).toEqual(['mine']);
  }, 60_000);

  it('keeps a vessel that was made on the device for what names it in there', async () => {
    const vessels = TestBed.inject(VesselService);
    const visits = TestBed.inject(ObservedLocationService);
    const trips = TestBed.inject(TripService);
    await setOffline(true);
    const vessel = await vessels.save(newVessel());
    const vesselSnapshot = VesselSnapshot.fromVessel(vessel);
    const visit = await visits.save(newVisit());
    await TestBed.inject(LandingService).save(Object.assign(newLanding(visit), { vesselSnapshot }));
    const trip = await trips.save(Object.assign(newTrip(), { vesselSnapshot }));
    await visits.deleteAll([visit]);
    await trips.deleteAll([trip]);
    const refusal = { message: 'VESSEL.ERROR.DELETE_USED_VESSEL_ERROR' };
    await expect(vessels.deleteAll([vessel])).rejects.toMatchObject(refusal);

    const isNamedBy = async (type: string, { id }: Vessel) => {
      const { data } = await TestBed.inject(EntitiesStorage).loadAll(type);
      expect(data).toMatchObject([{ vesselSnapshot: { id } }]);
    };
    // Both may have been deleted within one millisecond: either can be the first.
    await restoreFirst(Trip.TYPENAME);
    await isNamedBy(Trip.TYPENAME, vessel);
    await setOffline(false);
    const sent = (await vessels.synchronizeById(vessel.id!))!;
    await restoreFirst(ObservedLocation.TYPENAME);
    await isNamedBy(Trip.TYPENAME, sent);
    await isNamedBy(Landing.TYPENAME, sent);
  }, 60_000);
});
