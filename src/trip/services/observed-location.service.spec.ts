import { TestBed } from '@angular/core/testing';
import dayjs from 'dayjs';
import { gql } from '@apollo/client/core';
import { firstValueFrom, lastValueFrom } from 'rxjs';
import { ErrorCodes } from '@core/functions';
import { GraphqlTransport } from '@core/graphql/graphql-transport';
import { GraphqlService } from '@core/graphql/graphql.service';
import { EntitySource, PlainObject } from '@core/model';
import { ParameterLabelGroups, PmfmIds } from '@core/model/model-constants';
import { NetworkService } from '@core/network/network.service';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { EntitiesStorage } from '@core/storage/entities-storage';
import { FakeStorage } from '@core/storage/fake-storage';
import { DeviceTrash } from '@data/services/device-trash';
import { FOLLOWS_BY_ITSELF } from '@data/model/data-error-codes';
import { Outbox } from '@data/services/outbox';
import { ProgramProperties } from '@referential/model/program-options';
import { VesselSnapshot } from '@referential/model/vessel-snapshot';
import { PeerFixture } from '@referential/services/peer-fixture';
import { PmfmService } from '@referential/services/pmfm.service';
import { ProgramService } from '@referential/services/program.service';
import { Landing } from '@trip/model/landing';
import { LandingFilter } from '@trip/model/landing-filter';
import { ObservedLocation } from '@trip/model/observed-location';
import { Trip } from '@trip/model/trip';
import { Vessel } from '@vessel/model/vessel';
import { VesselService } from '@vessel/services/vessel.service';
import { LandingOfTrip } from './landing-of-trip.service';
import { LandingCourier } from './landing-courier.service';
import { LandingMutations } from './landing.queries';
import { LandingService } from './landing.service';
import { ObservedLocationMutations } from './observed-location.queries';
import { ObservedLocationService } from './observed-location.service';
import { TripTrashKeeper } from './trash-keeper.service';
import { TripService } from './trip.service';

describe.each([null, 'identity'])('Observed locations, answers: %s', (shortAnswers) => {
  let peer: PeerFixture;
  let storage: FakeStorage;
  let service: ObservedLocationService;
  let landings: LandingService;
  let entities: EntitiesStorage;

  beforeAll(async () => (peer = await PeerFixture.start()), 60_000);
  afterAll(() => peer.close());

  beforeEach(async () => {
    for (const level of ['info', 'warn', 'debug', 'error'] as const) {
      vi.spyOn(console, level).mockImplementation(() => undefined);
    }
    storage = new FakeStorage();
    await start();
  }, 60_000);

  /** As after a restart of the application. */
  async function start(user = 'supervisor@example.org'): Promise<void> {
    await peer.set({ lostAnswers: [], failures: [], shortAnswers });
    await peer.open(user, storage);
    service = TestBed.inject(ObservedLocationService);
    landings = TestBed.inject(LandingService);
    entities = TestBed.inject(EntitiesStorage);
    await entities.start();
  }

  const setOffline = (value: boolean) => TestBed.inject(NetworkService).setForceOffline(value);

  const newRecord = (day: string) =>
    ObservedLocation.fromObject({
      program: { id: 3, label: 'AUCTION' },
      location: { id: 17, label: 'FRGVC' },
      startDateTime: `${day}T05:00:00.000Z`,
      observers: [{ id: 2 }],
      measurementValues: {},
    } as unknown as EntitySource<ObservedLocation>);

  const newLanding = (record: ObservedLocation, vesselId: number) =>
    Landing.fromObject({
      program: record.program,
      vesselSnapshot: { id: vesselId },
      dateTime: record.startDateTime,
      location: record.location,
      observedLocationId: record.id,
      measurementValues: {},
      samples: [{ rankOrder: 1, children: [{ rankOrder: 1, label: 'part' }] }],
    } as unknown as EntitySource<Landing>);

  const port = { id: 17, label: 'FRGVC', entityName: 'Location' };
  const saveVessel = (exteriorMarking: string) =>
    TestBed.inject(VesselService).save(
      Vessel.fromObject({
        vesselType: { id: 1 },
        features: {
          name: 'Spray',
          exteriorMarking,
          startDate: '2026-01-01T00:00:00.000Z',
          basePortLocation: port,
        },
      } as unknown as EntitySource<Vessel>),
    );

  const landingsOf = async (record: ObservedLocation) =>
    (
      await landings.loadAllByObservedLocation(
        { observedLocationId: record.id },
        { fullLoad: true, fetchPolicy: 'no-cache' },
      )
    ).data;

  it('leave the device together, once, though the answer is lost', async () => {
    await setOffline(true);
    const record = await service.save(newRecord('2026-10-01'));
    for (const vesselId of [3, 4, 5]) await landings.save(newLanding(record, vesselId));
    await setOffline(false);
    await peer.set({ lostAnswers: ['SaveObservedLocationWithLandings'] });
    await expect(service.synchronize(record)).rejects.toBe(FOLLOWS_BY_ITSELF);
    await start();
    const sent = await service.synchronize((await service.load(record.id!))!);
    const found = await landingsOf(sent);
    expect(found.map(({ vesselSnapshot }) => vesselSnapshot!.id)).toEqual([3, 4, 5]);
    expect(found[0].samples![0]).toMatchObject({ label: '#1', children: [{ label: 'part' }] });
    expect((await entities.loadAll('LandingVO')).data).toEqual([]);
    const day = { startDate: '2026-10-01', endDate: '2026-10-01' };
    expect((await service.loadAll(0, 10, 'id', 'asc', day)).data).toHaveLength(1);
  }, 60_000);

  it('are listed no more once others have deleted them, nor without network', async () => {
    const record = await service.save(newRecord('2026-10-04'));
    const [deleted] = [
      await landings.save(newLanding(record, 3)),
      await landings.save(newLanding(record, 4)),
    ];
    await TestBed.inject(GraphqlService).mutate({
      mutation: LandingMutations.deleteAll,
      variables: { ids: [deleted.id] },
    });
    const listed = async () => {
      const list = landings.watchAllByObservedLocation({ observedLocationId: record.id });
      return (await firstValueFrom(list)).data.map(({ vesselSnapshot }) => vesselSnapshot!.id);
    };
    expect(await listed()).toEqual([4]);
    await setOffline(true);
    await vi.waitFor(async () => expect(await listed()).toEqual([4]));
  }, 60_000);

  it('are listed anew when the network is back, as others have changed them', async () => {
    const record = await service.save(newRecord('2026-10-06'));
    await landings.save(newLanding(record, 3));
    await setOffline(true);
    const listed: number[][] = [];
    const list = landings.watchAllByObservedLocation({ observedLocationId: record.id });
    const watch = list.subscribe(({ data }) =>
      listed.push(data.map(({ vesselSnapshot }) => vesselSnapshot!.id!)),
    );
    await vi.waitFor(() => expect(listed).toEqual([[3]]));
    const ofColleague = newLanding(record, 4).asObject();
    await TestBed.inject(LandingCourier).send(
      ofColleague,
      TestBed.inject(GraphqlTransport).owner(),
    );
    await setOffline(false);
    await vi.waitFor(() => expect(listed.at(-1)).toEqual([3, 4]), 5000);
    watch.unsubscribe();
  }, 60_000);

  it('are listed no more without network, though only the first page was read since', async () => {
    const record = await service.save(newRecord('2026-10-05'));
    const saved: Landing[] = [];
    for (const vesselId of [3, 4, 5]) saved.push(await landings.save(newLanding(record, vesselId)));
    await TestBed.inject(GraphqlService).mutate({
      mutation: LandingMutations.deleteAll,
      variables: { ids: [saved[1].id] },
    });
    const listed = async (offset: number) => {
      const filter = { observedLocationId: record.id };
      const { data } = await firstValueFrom(landings.watchAll(offset, 1, 'id', 'asc', filter));
      return data.map(({ vesselSnapshot }) => vesselSnapshot!.id);
    };
    expect(await listed(0)).toEqual([3]);
    const findDeleted = () => TestBed.inject(Outbox).load(Landing.TYPENAME, saved[1].id!);
    await vi.waitFor(async () => expect(await findDeleted()).toBeUndefined());
    await setOffline(true);
    expect([await listed(0), await listed(1)]).toEqual([[3], [5]]);
    await expect(listed(2)).rejects.toMatchObject({ message: 'ERROR.NOT_ON_DEVICE' });
  }, 60_000);

  it('are brought back from a request for help, without the trips of the other device', async () => {
    await setOffline(true);
    const record = await service.save(newRecord('2026-10-03'));
    const trip = Trip.fromObject({
      program: record.program,
      vesselSnapshot: { id: 3 },
      departureDateTime: record.startDateTime,
      observedLocationId: record.id,
    } as EntitySource<Trip>);
    await TestBed.inject(TripService).save(trip, { withLanding: true });
    await landings.save(newLanding(record, 4));
    const request = await service.load(record.id!, { withChildren: true, toEntity: false });
    const received = ObservedLocation.fromObject(JSON.parse(JSON.stringify(request)));
    const copy = await service.copyLocally(received);
    expect(copy.id).not.toBe(record.id);
    const found = (await landingsOf(copy)).map(({ vesselSnapshot, tripId, samples }) => [
      vesselSnapshot!.id,
      tripId,
      samples?.[0]?.children.length,
    ]);
    expect(found).toEqual([
      [3, undefined, undefined],
      [4, undefined, 1],
    ]);
  }, 60_000);

  it('have one landing for a new landed trip, and are there once, though both were saved again after a lost answer', async () => {
    await peer.set({ lostAnswers: ['saveObservedLocation', 'saveTrip'] });
    const record = await service.save(newRecord('2026-10-22'));
    record.comments = 'again';
    await service.save(record);
    const trips = TestBed.inject(TripService);
    const trip = Trip.fromObject({
      program: record.program,
      vesselSnapshot: { id: 3 },
      departureDateTime: '2026-10-21T20:00:00.000Z',
      returnDateTime: '2026-10-22T04:00:00.000Z',
      departureLocation: port,
      returnLocation: port,
      observedLocationId: record.id,
      landing: { rankOrder: 1 },
    } as unknown as EntitySource<Trip>);
    await trips.save(trip, { withLanding: true });
    expect(trip.id).toBeLessThan(0);
    trip.comments = 'again';
    await trips.save(trip, { withLanding: true });
    const day = { startDate: '2026-10-22', endDate: '2026-10-22' };
    const { data } = await service.loadAll(0, 10, 'id', 'asc', day);
    expect(data).toMatchObject([{ id: record.id, comments: 'again' }]);
    expect(await landingsOf(record)).toMatchObject([{ tripId: trip.id }]);
  }, 60_000);

  it('reach the server with the landed trip and the vessel that were recorded with them', async () => {
    await setOffline(true);
    const record = await service.save(newRecord('2026-10-02'));
    const vessel = await saveVessel('GV 1');
    const trips = TestBed.inject(TripService);
    const trip = await trips.save(
      Trip.fromObject({
        program: record.program,
        vesselSnapshot: VesselSnapshot.fromVessel(vessel),
        departureDateTime: '2026-10-01T20:00:00.000Z',
        returnDateTime: '2026-10-02T04:00:00.000Z',
        departureLocation: port,
        returnLocation: port,
        observedLocationId: record.id,
        operationGroups: [{ rankOrderOnPeriod: 1, metier: { id: 1 }, packets: [{ rankOrder: 1 }] }],
      } as unknown as EntitySource<Trip>),
      { withLanding: true, withOperationGroup: true },
    );
    expect((await landings.load(trip.landing!.id!))!.tripId).toBe(trip.id);
    await setOffline(false);
    await expect(trips.synchronize(trip)).rejects.toMatchObject({
      message: 'TRIP.ERROR.PARENT_NOT_SENT',
    });

    const sent = await service.synchronize(record);
    expect(await service.findNoticeOfSent([sent])).toMatchObject({ messageParams: { count: 1 } });
    const { id } = await trips.synchronize(trip);
    expect(await service.findNoticeOfSent([sent])).toBeUndefined();
    const [landing] = await landingsOf(sent);
    expect(landing).toMatchObject({ tripId: id, vesselSnapshot: { exteriorMarking: 'GV 1' } });
    const landed = (await trips.load(id!, { isLandedTrip: true, fetchPolicy: 'no-cache' }))!;
    expect(landed).toMatchObject({ observedLocationId: sent.id, landing: { id: landing.id } });
    expect(landed.operationGroups[0].packets).toHaveLength(1);
  }, 60_000);

  it('keep their landed trips on the device while they are validated', async () => {
    const trips = TestBed.inject(TripService);
    let record = await service.save(newRecord('2026-10-03'));
    await setOffline(true);
    const trip = await trips.save(newLandedTrip(record), { withLanding: true });
    await setOffline(false);
    record = await service.validate(await service.terminate(record));
    await expect(trips.synchronize(trip)).rejects.toMatchObject({
      message: 'TRIP.ERROR.PARENT_VALIDATED',
    });
    expect(await trips.load(trip.id!)).toMatchObject({ observedLocationId: record.id });
    await service.unvalidate(record);
    expect((await trips.synchronize(trip)).id).toBeGreaterThan(0);
  }, 60_000);

  const newLandedTrip = (record: ObservedLocation) =>
    Trip.fromObject({
      program: record.program,
      vesselSnapshot: { id: 3 },
      departureDateTime: record.startDateTime!.subtract(1, 'day'),
      departureLocation: record.location,
      observedLocationId: record.id,
    } as unknown as EntitySource<Trip>);

  it('can be deleted without keeping their landed trip from the server', async () => {
    const record = await service.save(newRecord('2026-10-12'));
    const trips = TestBed.inject(TripService);
    await setOffline(true);
    const trip = await trips.save(newLandedTrip(record), { withLanding: true });
    await landings.deleteAll([trip.landing!]);
    await setOffline(false);
    expect((await trips.synchronize(trip)).id).toBeGreaterThan(0);
  }, 60_000);

  it('let their landed trip be sent though its landing has gone long before', async () => {
    const record = await service.save(newRecord('2026-10-19'));
    const trips = TestBed.inject(TripService);
    await setOffline(true);
    const trip = await trips.save(newLandedTrip(record), { withLanding: true });
    await setOffline(false);
    await TestBed.inject(Outbox).sendAll();
    // As when many other records were sent since.
    const { data } = await entities.loadAll<{ id: number }>('Waiting');
    const ids = data.map(({ id }) => id);
    await entities.deleteMany(ids, { entityName: 'Waiting' });
    await start();
    const { id } = await TestBed.inject(TripService).synchronize(trip);
    expect((await landingsOf(record)).map(({ tripId }) => tripId)).toEqual([id]);
  }, 60_000);

  it('leave their landed trip fit to be sent, though it was open meanwhile, or they were deleted', async () => {
    const trips = TestBed.inject(TripService);
    await setOffline(true);
    const [sent, deleted] = [
      await service.save(newRecord('2026-10-15')),
      await service.save(newRecord('2026-10-16')),
    ];
    const parts = { withLanding: true };
    const first = await trips.save(newLandedTrip(sent), parts);
    const second = await trips.save(newLandedTrip(deleted), parts);
    await service.deleteAll([deleted]);
    await setOffline(false);
    const { id } = await service.synchronize(sent);
    await trips.save(first, parts);
    expect((await trips.synchronize(first)).observedLocationId).toBe(id);
    expect((await trips.synchronize(second)).id).toBeGreaterThan(0);
    await expect(trips.saveLocally(newLandedTrip(deleted), parts)).rejects.toMatchObject({
      message: 'ERROR.NO_LONGER_ON_DEVICE',
    });
    expect((await entities.loadAll('TripVO')).data).toEqual([]);
  }, 60_000);

  it('keep a landed trip that is saved at the moment in which they arrive', async () => {
    await setOffline(true);
    const record = await service.save(newRecord('2026-10-20'));
    const trip = newLandedTrip(record);
    await setOffline(false);
    let visit: ObservedLocation;
    vi.spyOn(TestBed.inject(LandingOfTrip), 'hasParent').mockImplementationOnce(async () => {
      visit = await service.synchronize(record);
      return true;
    });
    const trips = TestBed.inject(TripService);
    const { id } = await trips.synchronize(await trips.saveLocally(trip, { withLanding: true }));
    expect((await landingsOf(visit!)).map(({ tripId }) => tripId)).toEqual([id]);
  }, 60_000);

  it('take back a landed trip that was deleted, though they were sent before it is restored', async () => {
    const trips = TestBed.inject(TripService);
    await setOffline(true);
    const record = await service.save(newRecord('2026-10-13'));
    const trip = await trips.save(newLandedTrip(record), { withLanding: true });
    await trips.deleteAll([trip]);
    await setOffline(false);
    const sent = await service.synchronize(record);
    const trashed = await TestBed.inject(DeviceTrash).find('TripVO', trip.id!);
    await TestBed.inject(TripTrashKeeper).restore(trashed!);
    const { id } = await trips.synchronize((await trips.load(trip.id!))!);
    expect((await landingsOf(sent)).map(({ tripId }) => tripId)).toEqual([id]);
  }, 60_000);

  it('move together to another day and place', async () => {
    const record = await service.save(newRecord('2026-10-03'));
    for (let vesselId = 1; vesselId <= 12; vesselId++) {
      await landings.save(newLanding(record, vesselId));
    }
    record.startDateTime = record.startDateTime!.add(1, 'day');
    record.location = Object.assign(record.location!.clone(), { id: 30, label: 'X' });
    await service.save(record);
    const found = await landingsOf(record);
    expect(found).toHaveLength(12);
    for (const landing of found) {
      expect(landing.dateTime!.toISOString()).toBe('2026-10-04T05:00:00.000Z');
      expect(landing.location!.id).toBe(30);
      expect(landing.samples![0].children).toHaveLength(1);
    }
  }, 60_000);

  it('keep their own time when their program asks for none any more', async () => {
    const programs = TestBed.inject(ProgramService);
    const askForDate = async (value: string) => {
      const program = (await programs.load(3))!;
      program.properties[ProgramProperties.LANDING_DATE_TIME_ENABLE.key] = value;
      await programs.save(program);
    };
    await askForDate('true');
    const record = await service.save(newRecord('2026-10-27'));
    const landing = newLanding(record, 3);
    landing.dateTime = record.startDateTime!.add(3, 'hours');
    await landings.save(landing);
    await askForDate('false');
    const [stored] = await landingsOf(record);
    await landings.save(Object.assign(stored, { comments: 'Fog' }));
    const [saved] = await landingsOf(record);
    expect([saved.comments, saved.dateTime!.hour()]).toEqual(['Fog', landing.dateTime.hour()]);
  }, 60_000);

  it('follow at its next save when they could not at once, and are read for no other change', async () => {
    const { id } = await service.save(newRecord('2026-10-24'));
    const saveChanged = async (change: Partial<ObservedLocation>) => {
      const record = (await service.load(id!, { fetchPolicy: 'no-cache' }))!;
      return service.save(Object.assign(record, change));
    };
    const readings = async () =>
      (await peer.takeLog()).filter(({ operation }) => operation === 'Landings').length;
    await landings.save(newLanding((await service.load(id!))!, 6));
    const startDateTime = dayjs('2026-10-25T05:00:00.000Z');
    await peer.set({ failures: [{ operation: 'Landings' }, { operation: 'Landings' }] });
    await expect(saveChanged({ startDateTime })).rejects.toMatchObject({ saved: { id } });

    await start();
    const record = await saveChanged({ comments: 'Fog' });
    const [landing] = await landingsOf(record);
    expect(landing.dateTime!.isSame(startDateTime)).toBe(true);
    await readings();
    await saveChanged({ comments: 'Sun' });
    await peer.set({ lostAnswers: ['saveObservedLocation'] });
    await saveChanged({ comments: 'Rain' });
    await TestBed.inject(Outbox).sendAll();
    expect(await readings()).toBe(0);
  }, 60_000);

  it.each([
    {
      way: 'message was lost',
      lose: () =>
        peer.set({
          failures: [{ operation: 'saveObservedLocation', code: ErrorCodes.UNKNOWN_NETWORK_ERROR }],
        }),
    },
    { way: 'answer was lost', lose: () => peer.set({ lostAnswers: ['saveObservedLocation'] }) },
  ])(
    'follow by themselves when the $way that moves them',
    async ({ lose }) => {
      const record = await service.save(newRecord('2026-11-20'));
      await landings.save(newLanding(record, 3));
      await lose();
      record.startDateTime = record.startDateTime!.add(1, 'day');
      await service.save(record);
      expect((await landingsOf(record))[0].dateTime!.date()).toBe(20);
      await TestBed.inject(Outbox).sendAll();
      expect((await landingsOf(record))[0].dateTime!.date()).toBe(21);
    },
    60_000,
  );

  it('follow when the list is shown, though the application ended before they had', async () => {
    const record = await service.save(newRecord('2026-11-23'));
    await landings.save(newLanding(record, 3));
    record.startDateTime = record.startDateTime!.add(1, 'day');
    await peer.set({ failures: [{ operation: 'Landings' }, { operation: 'Landings' }] });
    await expect(service.save(record)).rejects.toBeDefined();
    await start();
    await firstValueFrom(service.watchAll(0, 20, 'startDateTime', 'desc'));
    await vi.waitFor(async () => expect((await landingsOf(record))[0].dateTime!.date()).toBe(24));
  }, 60_000);

  it('stay where they are once their trip was validated, which is said before they would move, else once', async () => {
    const { id } = await service.save(newRecord('2026-10-26'));
    const saveChanged = async (change: Partial<ObservedLocation>) => {
      const record = (await service.load(id!, { fetchPolicy: 'no-cache' }))!;
      return service.save(Object.assign(record, change));
    };
    const hours = async () => {
      const record = (await service.load(id!, { fetchPolicy: 'no-cache' }))!;
      const dates = (await landingsOf(record)).map(({ dateTime }) => dateTime);
      return [record.startDateTime, ...dates].map((date) => date!.toISOString().slice(11, 13));
    };
    const record = (await service.load(id!))!;
    const trips = TestBed.inject(TripService);
    const trip = await trips.save(newLandedTrip(record), { withLanding: true });
    await landings.save(Object.assign(newLanding(record, 3), { tripId: trip.id }));
    await landings.save(newLanding(record, 4));
    await peer.set({ failures: [{ operation: 'Landings' }, { operation: 'Landings' }] });
    const at = (hour: string) => ({ startDateTime: dayjs(`2026-10-26T${hour}:00:00.000Z`) });
    await expect(saveChanged(at('06'))).rejects.toMatchObject({ saved: { id } });
    await peer.set({ failures: [] });
    await trips.validate(await trips.terminate(trip));

    const named = { messageParams: { vessels: expect.stringMatching(/^GV \d+ - [^,]+$/) } };
    await expect(saveChanged({ comments: 'Fog' })).rejects.toMatchObject({
      ...{ ...named, saved: { id } },
      message: 'OBSERVED_LOCATION.ERROR.LANDINGS_LEFT_BEHIND',
    });
    expect(await hours()).toEqual(['06', '05', '06']);
    await saveChanged({ comments: 'Sun' });
    await expect(saveChanged(at('07'))).rejects.toMatchObject({
      ...named,
      message: 'OBSERVED_LOCATION.ERROR.TRIP_LOCKED',
    });
    expect(await hours()).toEqual(['06', '05', '06']);
  }, 60_000);

  it('keep their visit at its date when another department has recorded their trip', async () => {
    await start('user@example.org');
    const record = await service.save(newRecord('2026-10-27'));
    const landing = await landings.save(newLanding(record, 3));
    await start();
    const trip = Object.assign(newLandedTrip(record), { landing: Landing.fromObject(landing) });
    await TestBed.inject(TripService).save(trip, { withLanding: true });
    await start('user@example.org');
    const seen = (await service.load(record.id!))!;
    const moved = Object.assign(seen, { startDateTime: record.startDateTime!.add(1, 'hour') });
    await expect(service.save(moved)).rejects.toMatchObject({
      message: 'OBSERVED_LOCATION.ERROR.TRIP_LOCKED',
    });
    expect((await service.load(record.id!))!.startDateTime).toEqual(record.startDateTime);
  }, 60_000);

  it.each([{ lostAnswers: ['saveLandings'] }, { failures: [{ operation: 'saveLandings' }] }])(
    'arrive one by one when their common message fails: %o',
    async (switches) => {
      const record = await service.save(newRecord('2026-10-21'));
      const saved = [6, 7].map((vesselId) => landings.save(newLanding(record, vesselId)));
      const changed = (await Promise.all(saved)).map((landing) =>
        Object.assign(landing, { comments: 'corrected' }),
      );
      await peer.set(switches);
      await landings.saveAll(changed);
      expect((await landingsOf(record)).map(({ comments }) => comments)).toEqual([
        'corrected',
        'corrected',
      ]);
      const waiting = await firstValueFrom(TestBed.inject(Outbox).watch('LandingVO'));
      expect(waiting.filter(({ sent }) => !sent)).toEqual([]);
    },
    60_000,
  );

  it('leave the device for the new day, though the application was closed before they had moved', async () => {
    await setOffline(true);
    const record = await service.save(newRecord('2026-10-08'));
    await landings.save(newLanding(record, 3));
    const stored = await entities.load<PlainObject>(record.id!, 'ObservedLocationVO');
    const moved = { ...stored, startDateTime: '2026-10-09T05:00:00.000Z' };
    await entities.save<PlainObject>(moved, { entityName: 'ObservedLocationVO' });
    await setOffline(false);
    const [landing] = await landingsOf(await service.synchronize(record));
    expect(landing.dateTime!.toISOString()).toBe('2026-10-09T05:00:00.000Z');
  }, 60_000);

  it('keep their own days in a calendar, wherever it moves', async () => {
    const record = (await service.load(4, { fetchPolicy: 'no-cache' }))!;
    const days = (found: Landing[]) => found.map(({ dateTime }) => dateTime!.toISOString());
    const before = days(await landingsOf(record));
    record.startDateTime = record.startDateTime!.add(1, 'day');
    record.location = Object.assign(record.location!.clone(), { id: 30, label: 'X' });
    await service.save(record);
    const found = await landingsOf(record);
    expect(days(found)).toEqual(before);
    expect(new Set(found.map(({ location }) => location!.id))).toEqual(new Set([30]));
  }, 60_000);

  it('wait on the device when the network is gone, stand in the list, and arrive once', async () => {
    const record = await service.save(newRecord('2026-10-05'));
    const first = await landings.save(newLanding(record, 6));
    const filter = { observedLocationId: record.id };
    await firstValueFrom(landings.watchAllByObservedLocation(filter));
    await setOffline(true);
    first.comments = 'corrected';
    await landings.save(first);
    const second = await landings.save(newLanding(record, 7));
    const third = await landings.save(newLanding(record, 8));
    // Of one that waits and one of the server, neither goes.
    const looking = vi.spyOn(TestBed.inject(NetworkService), 'tryOnline').mockResolvedValue(false);
    await expect(landings.deleteAll([second, first])).rejects.toBeDefined();
    looking.mockRestore();
    await landings.deleteAll([third]);
    const { data } = await firstValueFrom(landings.watchAllByObservedLocation(filter));
    expect(data.map(({ vesselSnapshot }) => vesselSnapshot!.id).sort()).toEqual([6, 7]);
    await start();
    await TestBed.inject(Outbox).sendAll();
    const found = await landingsOf(record);
    expect(found.map(({ comments }) => comments ?? undefined)).toEqual(['corrected', undefined]);
    expect((await landings.load(second.id!))!.id).toBe(found[1].id);
  }, 60_000);

  it('arrive with a change that waited while they moved, and while their table was saved', async () => {
    const record = await service.save(newRecord('2026-10-14'));
    const changed = await landings.save(newLanding(record, 6));
    await landings.save(newLanding(record, 7));
    await setOffline(true);
    changed.comments = 'at the quay';
    await landings.save(changed);
    await setOffline(false);
    record.startDateTime = record.startDateTime!.add(1, 'day');
    await service.save(record);
    const filter = { observedLocationId: record.id };
    const { data } = await firstValueFrom(landings.watchAllByObservedLocation(filter));
    await peer.set({ lostAnswers: ['saveLanding'] });
    await landings.saveAll(data);
    await peer.set({ lostAnswers: [] });
    await TestBed.inject(Outbox).sendAll();
    const found = await landingsOf(record);
    expect(found.map(({ comments }) => comments ?? undefined)).toEqual(['at the quay', undefined]);
    expect(found.map(({ dateTime }) => dateTime!.date())).toEqual([15, 15]);
  }, 60_000);

  it.each([
    {
      outcome: 'arrive though a colleague has moved them',
      comments: undefined,
      expected: 'at the quay',
    },
    {
      outcome: 'wait when a colleague has corrected them, too',
      comments: 'sold',
      expected: 'sold',
    },
  ])(
    'corrected without network $outcome',
    async ({ comments, expected }) => {
      const record = await service.save(newRecord('2026-10-20'));
      const { id } = await landings.save(newLanding(record, 6));
      const changed = (await landings.load(id!))!;
      await setOffline(true);
      changed.comments = 'at the quay';
      await landings.save(changed);

      await peer.open('supervisor@example.org', new FakeStorage());
      const colleague = TestBed.inject(ObservedLocationService);
      const moved = (await colleague.load(record.id!))!;
      moved.startDateTime = moved.startDateTime!.add(1, 'day');
      await colleague.save(moved);
      if (comments) {
        const theirs = (await TestBed.inject(LandingService).load(id!))!;
        await TestBed.inject(LandingService).save(Object.assign(theirs, { comments }));
      }

      await start();
      await TestBed.inject(Outbox).sendAll();
      const [landing] = await landingsOf(record);
      expect([landing.comments, landing.dateTime!.date()]).toEqual([expected, 21]);
    },
    60_000,
  );

  it('stay as a desk has taken them back before this device had the answer', async () => {
    const record = await service.save(newRecord('2026-10-23'));
    const { id } = await landings.save(newLanding(record, 6));
    const changed = (await landings.load(id!))!;
    await setOffline(true);
    await landings.save(Object.assign(changed, { comments: 'at the quay' }));
    await peer.set({ lostAnswers: ['saveLanding'] });
    await setOffline(false);
    await TestBed.inject(Outbox).sendAll();
    const desk = TestBed.inject(LandingCourier);
    const stored = (await desk.readStored(id!))!;
    expect(stored['comments']).toBe('at the quay');
    await desk.send({ ...stored, comments: undefined }, TestBed.inject(GraphqlTransport).owner());
    await TestBed.inject(Outbox).sendAll();
    expect((await landingsOf(record))[0].comments ?? undefined).toBeUndefined();
  }, 60_000);

  it('stay as a desk has corrected them since their page was opened, though the list has shown that', async () => {
    const record = await service.save(newRecord('2026-10-25'));
    const { id } = await landings.save(newLanding(record, 6));
    const page = (await landings.load(id!))!;
    // The next connection reads it anew.
    await setOffline(true);
    await setOffline(false);
    const mutation = gql`
      mutation AtDesk($data: LandingVOInput!) {
        saveLanding(landing: $data) {
          id
        }
      }
    `;
    const variables = { data: { ...landings.asObject(page), comments: 'desk' } };
    await TestBed.inject(GraphqlService).mutate({ mutation, variables });
    await landings.loadAllByObservedLocation({ observedLocationId: record.id });
    await setOffline(true);
    await landings.save(Object.assign(page, { comments: 'at the quay' }));
    await setOffline(false);
    await TestBed.inject(Outbox).sendAll();
    expect((await landingsOf(record))[0].comments).toBe('desk');
  }, 60_000);

  it('arrive once with a vessel that was recorded with them, though the answer is lost', async () => {
    const record = await service.save(newRecord('2026-10-17'));
    await setOffline(true);
    const { id } = await saveVessel('GV 2');
    await landings.save(newLanding(record, id!));
    await setOffline(false);
    for (const lostAnswers of [['saveLanding'], []]) {
      await peer.set({ lostAnswers });
      await TestBed.inject(Outbox).sendAll();
    }
    expect(await landingsOf(record)).toHaveLength(1);
  }, 60_000);

  it('do not mix with those that wait beneath a trip of the same number', async () => {
    await setOffline(true);
    const ofTrip = newLanding(ObservedLocation.fromObject({ id: 7000 }), 6);
    Object.assign(ofTrip, { observedLocationId: undefined, tripId: 7000 });
    await landings.save(ofTrip);
    const listOf = async (filter: LandingFilter) =>
      (await firstValueFrom(landings.watchAllByObservedLocation(filter))).data.length;
    expect(await listOf({ observedLocationId: 7000 })).toBe(0);
    expect(await listOf({ tripId: 7000 })).toBe(1);
  }, 60_000);

  it('go on waiting for a choice when more is typed without network over the correction of a desk', async () => {
    const record = await service.save(newRecord('2026-10-24'));
    const type = async (comments: string) => {
      await setOffline(true);
      await service.save(Object.assign(record, { comments }));
      await setOffline(false);
      await TestBed.inject(Outbox).sendAll();
    };
    // The next connection reads it anew.
    await setOffline(true);
    await setOffline(false);
    const variables = { data: { ...service.asObject(record), comments: 'desk' }, options: {} };
    const mutation = ObservedLocationMutations.save;
    await TestBed.inject(GraphqlService).mutate({ mutation, variables });
    await type('first');
    await type('second');
    const stored = await service.load(record.id!, { withWaiting: false });
    expect(stored!.comments).toBe('desk');
  }, 60_000);

  it('wait with a comment typed without network, though their form has filled in an end', async () => {
    const record = await service.save(newRecord('2026-10-11'));
    await service.load(record.id!);
    await setOffline(true);
    record.comments = 'Rain';
    record.endDateTime = record.startDateTime!.add(1, 'ms');
    await service.save(record);
    expect(TestBed.inject(NetworkService).offline).toBe(true);
    await start();
    await TestBed.inject(Outbox).sendAll();
    expect((await service.load(record.id!))!.comments).toBe('Rain');
  }, 60_000);

  it('stay in an open list while they are sent', async () => {
    const record = await service.save(newRecord('2026-10-10'));
    await setOffline(true);
    for (const vesselId of [6, 7]) await landings.save(newLanding(record, vesselId));
    await start();
    const lists: Landing[][] = [];
    const list = landings
      .watchAllByObservedLocation(
        { observedLocationId: record.id },
        { fetchPolicy: 'cache-and-network' },
      )
      .subscribe(({ data }) => lists.push(data));
    await vi.waitFor(() => expect(lists).not.toEqual([]));
    await TestBed.inject(Outbox).sendAll();
    await vi.waitFor(() => expect(lists.at(-1)!.every(({ id }) => id! > 0)).toBe(true));
    expect(lists.map(({ length }) => length)).toEqual(lists.map(() => 2));
    list.unsubscribe();
  }, 60_000);

  it('know the groups of parameters without network, once they were imported', async () => {
    const settings = { getOfflineFeature: vi.fn(), markOfflineFeatureAsSync: vi.fn() };
    Object.assign(TestBed.inject(LocalSettingsService), settings);
    await lastValueFrom(service.executeImport());
    setOffline(true);
    const groups =
      await TestBed.inject(PmfmService).loadIdsGroupByParameterLabels(ParameterLabelGroups);
    expect(groups['AGE']).toEqual([PmfmIds.AGE]);
  });

  it('are numbered over the pages, and by the order of their recording where they share a date', async () => {
    await setOffline(true);
    const record = await service.save(newRecord('2026-10-07'));
    for (const vesselId of [9, 10, 11]) await landings.save(newLanding(record, vesselId));
    const filter = { observedLocationId: record.id };
    const { data } = await firstValueFrom(landings.watchAll(0, 10, 'rankOrder', 'desc', filter));
    expect(data.map(({ rankOrder, vesselSnapshot }) => [rankOrder, vesselSnapshot!.id])).toEqual([
      [3, 11],
      [2, 10],
      [1, 9],
    ]);
  }, 60_000);
});
