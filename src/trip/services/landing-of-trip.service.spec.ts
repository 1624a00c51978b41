import { Provider } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { filter, firstValueFrom } from 'rxjs';
import { APP_COURIERS } from '@app/app-couriers';
import { EntitySource } from '@core/model';
import { NetworkService } from '@core/network/network.service';
import { EntitiesStorage } from '@core/storage/entities-storage';
import { FakeStorage } from '@core/storage/fake-storage';
import { TAB_LOCKS } from '@core/storage/tab-lock';
import { DeviceTrash } from '@data/services/device-trash';
import { Outbox } from '@data/services/outbox';
import { OutboxMessages } from '@data/services/outbox-messages';
import { COURIER_LOADERS } from '@data/services/outbox-couriers';
import { FakeLocks } from '@data/services/outbox-fixture';
import { PeerFixture } from '@referential/services/peer-fixture';
import { Landing } from '@trip/model/landing';
import { ObservedLocation } from '@trip/model/observed-location';
import { Trip } from '@trip/model/trip';
import { LandingOfTrip } from './landing-of-trip.service';
import { LandingService } from './landing.service';
import { ObservedLocationService } from './observed-location.service';
import { LANDING_HAS_TRIP, TripService } from './trip.service';

describe('The trip of a landing', () => {
  let peer: PeerFixture;
  let storage: FakeStorage;

  beforeAll(async () => (peer = await PeerFixture.start()), 60_000);
  afterAll(() => peer.close());

  beforeEach(async () => {
    for (const level of ['info', 'warn', 'debug', 'error'] as const) {
      vi.spyOn(console, level).mockImplementation(() => undefined);
    }
    storage = new FakeStorage();
    await start();
  }, 60_000);

  /** As after a restart of the application, or in another tab. */
  async function start(providers: Provider[] = [], user = 'user@example.org'): Promise<void> {
    await peer.open(user, storage, [
      { provide: COURIER_LOADERS, useValue: APP_COURIERS },
      ...providers,
    ]);
    await TestBed.inject(EntitiesStorage).start();
  }

  const setOffline = (value: boolean) => TestBed.inject(NetworkService).setForceOffline(value);

  const program = { id: 3, label: 'AUCTION' };
  const location = { id: 17, label: 'FRLRT' };
  const dateTime = '2026-11-01T04:00:00.000Z';
  const saveVisit = () =>
    TestBed.inject(ObservedLocationService).save(
      ObservedLocation.fromObject({
        ...{ program, location, startDateTime: dateTime, measurementValues: {} },
      } as EntitySource<ObservedLocation>),
    );
  const saveLanding = (visit: ObservedLocation) =>
    TestBed.inject(LandingService).save(
      Landing.fromObject({
        ...{ program, location, dateTime, measurementValues: {} },
        observedLocationId: visit.id,
        vesselSnapshot: { id: 2 },
      } as EntitySource<Landing>),
    );
  const tripOf = (visit: ObservedLocation, { id, rankOrder }: Partial<Landing>) => ({
    program,
    observedLocationId: visit.id,
    landing: { id, rankOrder },
    vesselSnapshot: { id: 2 },
    departureDateTime: dateTime,
    departureLocation: location,
  });
  const saveTrip = (visit: ObservedLocation, landing: Partial<Landing>) =>
    TestBed.inject(TripService).save(
      Trip.fromObject(tripOf(visit, landing) as EntitySource<Trip>),
      { withLanding: true },
    );

  it('is found before, while and after both are sent, also without network', async () => {
    const trips = TestBed.inject(TripService);
    const visit = await saveVisit();
    await setOffline(true);
    const landing = await saveLanding(visit);
    const trip = await saveTrip(visit, landing);
    /** With network and without, by both numbers of the landing. */
    const findAll = async () => {
      const sentId = await TestBed.inject(Outbox).findNumber(Landing.TYPENAME, landing.id!);
      const found = new Set<number | undefined>();
      for (const offline of [false, true]) {
        await setOffline(offline);
        for (const id of [landing.id!, sentId]) {
          found.add(await TestBed.inject(LandingOfTrip).findTripId(id));
        }
      }
      await setOffline(false);
      return [...found];
    };
    expect(await findAll()).toEqual([trip.id]);
    await TestBed.inject(Outbox).sendAll();
    expect(await findAll()).toEqual([trip.id]);
    const sent = await trips.synchronize(trip);
    await setOffline(true);
    expect(await TestBed.inject(LandingOfTrip).findTripId(landing.id!)).toBe(sent.id);
    expect(await findAll()).toEqual([sent.id]);
  }, 60_000);

  it('goes to no other landing of its vessel when somebody else sends it from the same device', async () => {
    const visit = await saveVisit();
    await saveLanding(visit);
    await setOffline(true);
    const landing = await saveLanding(visit);
    const trip = await saveTrip(visit, landing);
    const send = () => TestBed.inject(TripService).synchronizeById(trip.id!);
    await start([], 'supervisor@example.org');
    await expect(send()).rejects.toMatchObject({
      message: 'TRIP.ERROR.LANDING_OF_OTHER',
      messageParams: { name: 'Le Bris Maëlle' },
    });
    await start();
    const sent = await send();
    const sentId = await TestBed.inject(Outbox).findNumber(Landing.TYPENAME, landing.id!);
    expect((await TestBed.inject(LandingService).load(sentId))!.tripId).toBe(sent!.id);
  }, 60_000);

  it.each([
    ['with', false],
    ['without', true],
  ])(
    'is one, though two observers have begun it, one of them %s network',
    async (_, isOffline) => {
      const visit = await saveVisit();
      const landing = await saveLanding(visit);
      const record = async () => {
        await setOffline(isOffline);
        const trip = await saveTrip(visit, landing);
        await setOffline(false);
        return isOffline ? TestBed.inject(TripService).synchronize(trip) : trip;
      };
      const mine = storage;
      storage = new FakeStorage();
      await start();
      const theirs = await saveTrip(visit, landing);
      storage = mine;
      await start();
      const { code, message } = LANDING_HAS_TRIP;
      await expect(record()).rejects.toMatchObject(
        isOffline ? { details: message } : { code, message },
      );

      const trips = TestBed.inject(TripService);
      const [kept] = (await TestBed.inject(EntitiesStorage).loadAll<Trip>(Trip.TYPENAME)).data;
      const typed = Trip.fromObject({
        ...tripOf(visit, landing),
        id: kept?.id,
      } as EntitySource<Trip>);
      expect(await trips.giveWay(typed)).toBe(theirs.id);
      const trashed = await firstValueFrom(TestBed.inject(DeviceTrash).watch());
      expect(trashed).toMatchObject([{ type: Trip.TYPENAME }]);
      const another = await saveTrip(visit, {});
      expect(another.id).not.toBe(theirs.id);
    },
    60_000,
  );

  it('stays with it when the landing is saved as it was read before', async () => {
    const landings = TestBed.inject(LandingService);
    const visit = await saveVisit();
    const { id } = await saveLanding(visit);
    const open = (await landings.load(id!))!;
    const trip = await saveTrip(visit, open);
    open.comments = 'Seen in the evening';
    await landings.save(open);
    expect(await landings.load(id!, { fetchPolicy: 'no-cache' })).toMatchObject({
      comments: 'Seen in the evening',
      tripId: trip.id,
    });
  });

  it('can be another one once it was deleted', async () => {
    const trips = TestBed.inject(TripService);
    const find = () => TestBed.inject(LandingOfTrip).findTripId(landing.id!);
    const visit = await saveVisit();
    const landing = await saveLanding(visit);
    const trip = await saveTrip(visit, landing);
    expect(await find()).toBe(trip.id);
    await trips.delete((await trips.load(trip.id!))!);
    expect(await find()).toBeUndefined();
  }, 60_000);

  it.each([
    ['it was looked for', (id: number) => TestBed.inject(LandingOfTrip).findTripId(id)],
    [
      'the list of landings was read',
      async (_id: number, observedLocationId: number) => {
        const landings = TestBed.inject(LandingService);
        await firstValueFrom(landings.watchAllByObservedLocation({ observedLocationId }));
        // That is asked for after the list.
        const trips$ = TestBed.inject(Outbox).watch(Trip.TYPENAME);
        await firstValueFrom(trips$.pipe(filter((trips) => !trips.length)));
      },
    ],
  ])(
    'is forgotten without network when others had deleted it before %s',
    async (_, ask) => {
      const find = () => TestBed.inject(LandingOfTrip).findTripId(landing.id!);
      const visit = await saveVisit();
      const landing = await saveLanding(visit);
      const trip = await saveTrip(visit, landing);
      expect(await find()).toBe(trip.id);
      const mine = storage;
      await TestBed.inject(EntitiesStorage).persist();
      storage = new FakeStorage();
      await start();
      await TestBed.inject(TripService).delete(trip);
      storage = mine;
      await start();
      await ask(landing.id!, visit.id!);
      await setOffline(true);
      expect(await find()).toBeUndefined();
    },
    60_000,
  );

  it('goes into the trash with a word to its user when others had deleted it before his change was sent', async () => {
    const visit = await saveVisit();
    const landing = await saveLanding(visit);
    const trip = await saveTrip(visit, landing);
    await setOffline(true);
    await TestBed.inject(TripService).save(Object.assign(trip.clone(), { comments: 'at sea' }));
    await TestBed.inject(EntitiesStorage).persist();
    const mine = storage;
    storage = new FakeStorage();
    await start();
    await TestBed.inject(TripService).delete(trip);
    storage = mine;
    await start();
    const tell = vi.spyOn(TestBed.inject(OutboxMessages), 'movedToTrash');
    // Lists are read before anything is sent.
    await TestBed.inject(LandingOfTrip).findTripId(landing.id!);
    await TestBed.inject(Outbox).sendAll();
    expect(tell).toHaveBeenCalledOnce();
  }, 60_000);

  it('arrives alone when others have deleted the landing before it was sent', async () => {
    const visit = await saveVisit();
    const landing = await saveLanding(visit);
    await setOffline(true);
    const { id } = await saveTrip(visit, landing);
    const mine = storage;
    storage = new FakeStorage();
    await start();
    await TestBed.inject(LandingService).delete(landing);
    storage = mine;
    await start();
    const sent = await TestBed.inject(TripService).synchronizeById(id!);
    expect(sent).toMatchObject({ observedLocationId: visit.id, controlDate: expect.anything() });
  }, 60_000);

  it('can be recorded in a second tab, too, but only once', async () => {
    const providers = [{ provide: TAB_LOCKS, useValue: new FakeLocks() }];
    await start(providers);
    await start(providers);
    const visit = await saveVisit();
    const landing = await saveLanding(visit);
    const found = TestBed.inject(LandingOfTrip).findTripId(landing.id!);
    await expect(found).resolves.toBeUndefined();
    await saveTrip(visit, landing);
    await expect(saveTrip(visit, landing)).rejects.toMatchObject({ ...LANDING_HAS_TRIP });
  }, 60_000);

  it("waits with its trip while the observed location of both can't be read", async () => {
    await setOffline(true);
    const visit = await saveVisit();
    const { id } = await saveTrip(visit, await saveLanding(visit));
    const get = storage.get.bind(storage);
    storage.get = async <T>(key: string) =>
      key === 'entities#ObservedLocationVO' ? Promise.reject(new Error('damaged')) : get<T>(key);
    await start();
    const trips = TestBed.inject(TripService);
    await expect(trips.synchronizeById(id!)).rejects.toBeDefined();
    expect((await trips.load(id!))!.observedLocationId).toBe(visit.id);
  }, 60_000);

  it('makes the landing once, wherever the application is killed', async () => {
    const wait = (duration: number) => new Promise((resolve) => setTimeout(resolve, duration));
    const counts: number[] = [];
    for (let writes = 0, isSaved = false; !isSaved; writes++) {
      storage = new FakeStorage();
      await start();
      const visit = await saveVisit();
      await TestBed.inject(EntitiesStorage).persist();
      await setOffline(true);
      await wait(50);
      storage.writesLeft = writes;
      void saveTrip(visit, { rankOrder: 1 }).then(() => (isSaved = true));
      await wait(300);

      storage = new FakeStorage(storage.content);
      await start();
      await TestBed.inject(Outbox).sendAll();
      const trips = TestBed.inject(TripService);
      const { data } = await TestBed.inject(EntitiesStorage).loadAll<{ id: number }>(Trip.TYPENAME);
      for (const { id } of data) await trips.synchronizeById(id);
      const landings = await TestBed.inject(LandingService).loadAllByObservedLocation(
        { observedLocationId: visit.id },
        { fetchPolicy: 'no-cache' },
      );
      if (data.length) counts.push(landings.data.length);
    }
    expect([...new Set(counts)]).toEqual([1]);
  }, 60_000);

  it('can be corrected once its trip was deleted, wherever the application is killed', async () => {
    for (let writes = 0, isDeleted = false; !isDeleted; writes++) {
      storage = new FakeStorage();
      await start();
      await setOffline(true);
      const trip = await saveTrip(await saveVisit(), { rankOrder: 1 });
      await TestBed.inject(EntitiesStorage).persist();
      storage.writesLeft = writes;
      void TestBed.inject(TripService)
        .deleteAll([trip])
        .then(() => (isDeleted = true));
      await vi.waitFor(() => expect(isDeleted || storage.writesLeft < 0).toBe(true));

      storage = new FakeStorage(storage.content);
      await start();
      await setOffline(true);
      const landings = TestBed.inject(LandingService);
      const landing = (await landings.load(trip.landing!.id!))!;
      await expect(landings.save(landing)).resolves.toBe(landing);
    }
  }, 60_000);

  it('lets its trip be sent once it was deleted, wherever the application is killed', async () => {
    const isSent: boolean[] = [];
    for (let writes = 0, isDeleted = false; !isDeleted; writes++) {
      storage = new FakeStorage();
      await start();
      await setOffline(true);
      const visit = await saveVisit();
      const { id, landing } = await saveTrip(visit, { rankOrder: 1 });
      await TestBed.inject(EntitiesStorage).persist();
      storage.writesLeft = writes;
      const deleted = Landing.fromObject({ id: landing!.id, observedLocationId: visit.id });
      void TestBed.inject(LandingService)
        .deleteAll([deleted!])
        .then(() => (isDeleted = true));
      await vi.waitFor(() => expect(isDeleted || storage.writesLeft < 0).toBe(true));

      storage = new FakeStorage(storage.content);
      await start();
      await TestBed.inject(ObservedLocationService).synchronizeById(visit.id!);
      isSent.push((await TestBed.inject(TripService).synchronizeById(id!))!.id! > 0);
    }
    expect(isSent).toEqual(isSent.map(() => true));
  }, 60_000);
});
