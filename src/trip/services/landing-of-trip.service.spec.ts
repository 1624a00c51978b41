import { TestBed } from '@angular/core/testing';
import { APP_COURIERS } from '@app/app-couriers';
import { EntitySource } from '@core/model';
import { NetworkService } from '@core/network/network.service';
import { EntitiesStorage } from '@core/storage/entities-storage';
import { FakeStorage } from '@core/storage/fake-storage';
import { Outbox } from '@data/services/outbox';
import { COURIER_LOADERS } from '@data/services/outbox-couriers';
import { PeerFixture } from '@referential/services/peer-fixture';
import { Landing } from '@trip/model/landing';
import { ObservedLocation } from '@trip/model/observed-location';
import { Trip } from '@trip/model/trip';
import { LandingOfTrip } from './landing-of-trip.service';
import { LandingService } from './landing.service';
import { ObservedLocationService } from './observed-location.service';
import { TripService } from './trip.service';

describe('The trip of a landing', () => {
  let peer: PeerFixture;

  beforeAll(async () => (peer = await PeerFixture.start()), 60_000);
  afterAll(() => peer.close());

  beforeEach(async () => {
    for (const level of ['info', 'warn', 'debug', 'error'] as const) {
      vi.spyOn(console, level).mockImplementation(() => undefined);
    }
    await peer.open('user@example.org', new FakeStorage(), [
      { provide: COURIER_LOADERS, useValue: APP_COURIERS },
    ]);
    await TestBed.inject(EntitiesStorage).start();
  }, 60_000);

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
  const saveTrip = (visit: ObservedLocation, landing: Landing) =>
    TestBed.inject(TripService).save(
      Trip.fromObject({
        program,
        observedLocationId: visit.id,
        landing: { id: landing.id },
        vesselSnapshot: { id: 2 },
        departureDateTime: dateTime,
        departureLocation: location,
      } as EntitySource<Trip>),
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
});
