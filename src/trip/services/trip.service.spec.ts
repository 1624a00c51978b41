import { TestBed } from '@angular/core/testing';
import { firstValueFrom } from 'rxjs';
import { EntitySource } from '@core/model';
import { NetworkService } from '@core/network/network.service';
import { EntitiesStorage } from '@core/storage/entities-storage';
import { FakeStorage } from '@core/storage/fake-storage';
import { Outbox } from '@data/services/outbox';
import { PeerFixture } from '@referential/services/peer-fixture';
import { Trip } from '@trip/model/trip';
import { TripSender } from './trip-sender.service';
import { TripService } from './trip.service';

describe('TripService', () => {
  let peer: PeerFixture;
  let storage: FakeStorage;
  let trips: TripService;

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
  async function start(): Promise<void> {
    await peer.set({ lostAnswers: [], failures: [] });
    await peer.open('user@example.org', storage);
    trips = TestBed.inject(TripService);
    await TestBed.inject(EntitiesStorage).start();
  }

  const setOffline = (value: boolean) => TestBed.inject(NetworkService).setForceOffline(value);

  const newTrip = (departure: string, others: object = {}) =>
    Trip.fromObject({
      program: { id: 1, label: 'SEA-OBS' },
      vesselSnapshot: { id: 2, name: 'Bag Ruz', exteriorMarking: 'GV 711204' },
      departureDateTime: `${departure}T04:00:00.000Z`,
      departureLocation: { id: 17 },
      gears: [1, 2].map((rankOrder) => ({ rankOrder, gear: { id: 1, label: 'OTB' } })),
      ...others,
    } as EntitySource<Trip>);

  /** The trips of the server that left on a day. */
  const onServer = async (day: string) =>
    (await trips.loadAll(0, 100, 'id', 'asc', { startDate: day, endDate: day })).data.filter(
      ({ departureDateTime }) => departureDateTime!.toISOString().startsWith(day),
    );

  it('finds a trip that was created online when its form is saved again after a lost answer', async () => {
    const trip = newTrip('2026-10-02');
    await peer.set({ lostAnswers: ['saveTrip'] });
    await expect(trips.save(trip)).rejects.toMatchObject({ code: 5 });
    await peer.set({ lostAnswers: [] });
    trip.comments = 'again';
    await trips.save(trip);
    expect((await onServer('2026-10-02')).map(({ comments }) => comments)).toEqual(['again']);
  }, 60_000);

  it('keeps a change of a trip of the server until the server has it, over a restart', async () => {
    const trip = await trips.save(newTrip('2026-10-03'));
    await setOffline(true);
    trip.comments = 'at sea';
    await trips.save(trip);
    expect((await trips.load(trip.id!))!.comments).toBe('at sea');
    const { data } = await firstValueFrom(trips.watchAll(0, 10));
    expect(data.map(({ id }) => id)).toEqual([trip.id]);
    await start();
    await TestBed.inject(Outbox).sendAll();
    expect((await onServer('2026-10-03')).map(({ comments }) => comments)).toEqual(['at sea']);
  }, 60_000);

  it('says when somebody else has changed the trip, and leaves it as it was', async () => {
    const trip = await trips.save(newTrip('2026-10-04'));
    await TestBed.inject(TripSender).send(trips.asObject(trip), {});
    trip.comments = 'mine';
    trip.controlDate = trip.departureDateTime;
    await expect(trips.save(trip)).rejects.toMatchObject({ code: 521 });
    expect(trip.controlDate).toBe(trip.departureDateTime);
  }, 60_000);

  it('names what a trip lacks before it is completed', async () => {
    const errors = await trips.control(newTrip('2026-10-06'));
    expect(Object.keys(errors!)).toContain('returnDateTime');
  }, 60_000);
});
