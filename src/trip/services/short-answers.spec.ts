import { TestBed } from '@angular/core/testing';
import dayjs from 'dayjs';
import { EntitySource, PlainObject } from '@core/model';
import { EntitiesStorage } from '@core/storage/entities-storage';
import { FakeStorage } from '@core/storage/fake-storage';
import { Outbox } from '@data/services/outbox';
import { PeerFixture } from '@referential/services/peer-fixture';
import { Landing } from '@trip/model/landing';
import { ObservedLocation } from '@trip/model/observed-location';
import { Operation } from '@trip/model/operation';
import { OperationGroup } from '@trip/model/operation-group';
import { Trip } from '@trip/model/trip';
import { LandingService } from './landing.service';
import { ObservedLocationService } from './observed-location.service';
import { OperationService } from './operation.service';
import { TripService } from './trip.service';

describe('The answer to a save', () => {
  let peer: PeerFixture;
  let trips: TripService;
  let landings: LandingService;

  beforeAll(async () => (peer = await PeerFixture.start()), 60_000);
  afterAll(() => peer.close());
  beforeEach(async () => {
    for (const level of ['info', 'warn', 'debug', 'error'] as const) {
      vi.spyOn(console, level).mockImplementation(() => undefined);
    }
    await peer.set({ shortAnswers: null, failures: [] });
    await peer.open('user@example.org', new FakeStorage());
    await TestBed.inject(EntitiesStorage).start();
    trips = TestBed.inject(TripService);
    landings = TestBed.inject(LandingService);
  }, 60_000);

  const newTrip = () =>
    Trip.fromObject({
      program: { id: 1, label: 'SEA-OBS' },
      vesselSnapshot: { id: 2 },
      departureDateTime: '2026-11-01T04:00:00.000Z',
      departureLocation: { id: 17 },
      gears: [{ rankOrder: 1, gear: { id: 1, label: 'OTB' } }],
    } as EntitySource<Trip>);
  const newVisit = () =>
    ObservedLocation.fromObject({
      program: { id: 2, label: 'SAMPLING' },
      location: { id: 17 },
      startDateTime: '2026-11-02T04:00:00.000Z',
    } as EntitySource<ObservedLocation>);
  const newLanding = ({ id, program, location, startDateTime }: ObservedLocation) =>
    Landing.fromObject({
      ...{ observedLocationId: id, program, location, dateTime: startDateTime },
      vesselSnapshot: { id: 2 },
      samples: [{ label: '0001', rankOrder: 1, taxonGroup: { id: 1 } }],
    } as unknown as EntitySource<Landing>);

  it.each(['identity', 'sent'])(
    'leaves a trip its gears and the name of its vessel, though it holds no more than: %s',
    async (shortAnswers) => {
      await peer.set({ shortAnswers });
      const whole = { vesselSnapshot: { name: 'Bag Ruz' }, gears: [{ id: expect.any(Number) }] };
      const sent = await trips.synchronize(await trips.saveLocally(newTrip()));
      expect(sent).toMatchObject(whole);
      sent.comments = 'corrected';
      await trips.save(sent);
      expect(await trips.terminate(sent)).toMatchObject(whole);
      expect(await trips.load(sent.id!, { fetchPolicy: 'cache-first' })).toMatchObject(whole);
    },
    60_000,
  );

  it("counts though the record can't be read: that follows before it leaves again", async () => {
    const visit = await TestBed.inject(ObservedLocationService).save(newVisit());
    await peer.set({
      shortAnswers: 'identity',
      failures: [{ operation: 'Landing', code: 500 }],
    });
    const landing = await landings.save(newLanding(visit));
    expect(landing.id).toBeGreaterThan(0);
    landing.comments = 'corrected';
    await landings.save(landing);
    const log = await peer.takeLog();
    const last = log.findLast(({ operation }) => operation === 'SaveLanding')!;
    const { samples } = last.variables['data'] as { samples: PlainObject[] };
    expect(samples).toMatchObject([{ id: expect.any(Number), label: '0001' }]);
  }, 60_000);

  it('can be nothing: the record follows, once, though it is saved again meanwhile', async () => {
    const visits = TestBed.inject(ObservedLocationService);
    const visit = await visits.save(newVisit());
    const trip = await trips.save(newTrip());
    const operation = Operation.fromObject({
      tripId: trip.id,
      startDateTime: '2026-11-01T05:00:00.000Z',
      physicalGear: trip.gears![0],
      metier: { id: 1 },
    } as unknown as EntitySource<Operation>);
    const landing = newLanding(visit);
    const day = dayjs('2026-11-20T04:00:00Z');
    const second = Object.assign(newTrip(), { departureDateTime: day });
    const secondVisit = Object.assign(newVisit(), { startDateTime: day });
    await peer.set({ shortAnswers: 'nothing' });
    for (const comments of ['first', 'second']) {
      for (const record of [landing, operation, second, secondVisit]) record.comments = comments;
      await landings.save(landing);
      await TestBed.inject(OperationService).save(operation);
      await trips.save(second);
      await visits.save(secondVisit);
    }
    await TestBed.inject(Outbox).sendAll();
    await peer.set({ shortAnswers: null });
    const lists = await Promise.all([
      landings.loadAll(0, 10, 'id', 'asc', { observedLocationId: visit.id }),
      TestBed.inject(OperationService).loadAllByTrip({ tripId: trip.id }),
      trips.loadAll(0, 10, 'id', 'asc', { startDate: day, endDate: day }),
      visits.loadAll(0, 10, 'id', 'asc', { startDate: day, endDate: day }),
    ]);
    for (const { data } of lists) expect(data.map(({ comments }) => comments)).toEqual(['second']);
  }, 60_000);

  it("can be nothing for a change that can't be read either: it is looked for before the next one", async () => {
    const visit = await TestBed.inject(ObservedLocationService).save(newVisit());
    const landing = await landings.save(newLanding(visit));
    const failure = { operation: 'Landing', code: 500 };
    await peer.set({ shortAnswers: 'nothing', failures: [failure, failure] });
    await landings.save(Object.assign(landing, { comments: 'second' }));
    await peer.set({ shortAnswers: null, failures: [] });
    await landings.save(Object.assign(landing, { comments: 'third' }));
    const { data } = await landings.loadAll(0, 10, 'id', 'asc', { observedLocationId: visit.id });
    expect(data.map(({ comments }) => comments)).toEqual(['third']);
  }, 60_000);

  it('is all that is asked for when it holds the record', async () => {
    const landed = newTrip();
    // The server gives its lines no number.
    const composition = [{ rankOrder: 1, taxonGroup: { id: 1 }, ratios: [60] }];
    const packets = [{ rankOrder: 1, number: 10, weight: 20, composition }];
    landed.operationGroups = [
      OperationGroup.fromObject({ rankOrderOnPeriod: 1, metier: { id: 1 }, packets } as never),
    ];
    const trip = await trips.save(landed, { withOperationGroup: true });
    const visit = await TestBed.inject(ObservedLocationService).save(newVisit());
    const landing = await landings.save(newLanding(visit));
    const operation = await TestBed.inject(OperationService).save(
      Operation.fromObject({
        tripId: trip.id,
        startDateTime: '2026-11-01T05:00:00.000Z',
        physicalGear: trip.gears![0],
        metier: { id: 1 },
      } as unknown as EntitySource<Operation>),
    );
    await peer.takeLog();
    for (const record of [trip, visit, landing, operation]) record.comments = 'corrected';
    await trips.save(trip, { withOperationGroup: true });
    await landings.save(landing);
    await TestBed.inject(OperationService).save(operation);
    const asked = (await peer.takeLog()).map((entry) => entry.operation);
    // The landing follows its visit before it leaves.
    expect(asked).toEqual(['saveTrip', 'ObservedLocation', 'SaveLanding', 'saveOperations']);
  }, 60_000);
});
