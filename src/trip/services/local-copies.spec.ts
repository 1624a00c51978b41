import { TestBed } from '@angular/core/testing';
import { EntitySource } from '@core/model';
import { NetworkService } from '@core/network/network.service';
import { EntitiesStorage } from '@core/storage/entities-storage';
import { FakeStorage } from '@core/storage/fake-storage';
import { PeerFixture } from '@referential/services/peer-fixture';
import { Landing } from '@trip/model/landing';
import { ObservedLocation } from '@trip/model/observed-location';
import { Operation } from '@trip/model/operation';
import { Trip } from '@trip/model/trip';
import { ObservedLocationService } from './observed-location.service';
import { TripService } from './trip.service';

describe('A copy on the device', () => {
  let peer: PeerFixture;
  beforeAll(async () => (peer = await PeerFixture.start()), 60_000);
  afterAll(() => peer.close());

  const startDateTime = '2026-11-01T04:00:00.000Z';
  const physicalGear = { rankOrder: 1, gear: { id: 1, label: 'OTB' } };
  const trip = {
    program: { id: 1, label: 'SEA-OBS' },
    vesselSnapshot: { id: 2 },
    departureDateTime: startDateTime,
    departureLocation: { id: 17 },
    gears: [physicalGear],
    operations: [1, 2].map((id) => ({ startDateTime, physicalGear, metier: { id } })),
  } as unknown as EntitySource<Trip>;
  const visit = {
    program: { id: 3, label: 'AUCTION' },
    location: { id: 17 },
    startDateTime,
    landings: [2, 3].map((id) => ({ vesselSnapshot: { id } })),
  } as unknown as EntitySource<ObservedLocation>;

  async function start(storage: FakeStorage): Promise<EntitiesStorage> {
    await peer.open('user@example.org', storage);
    const entities = TestBed.inject(EntitiesStorage);
    await entities.start();
    await TestBed.inject(NetworkService).setForceOffline(true);
    return entities;
  }

  it.each([
    {
      types: [Trip.TYPENAME, Operation.TYPENAME],
      copy: () => TestBed.inject(TripService).copyLocally(Trip.fromObject(trip)),
    },
    {
      types: [ObservedLocation.TYPENAME, Landing.TYPENAME],
      copy: () =>
        TestBed.inject(ObservedLocationService).copyLocally(ObservedLocation.fromObject(visit)),
    },
  ])(
    'is whole or not there, wherever the application is killed: $types',
    async ({ types, copy }) => {
      const found = new Set<string>();
      for (let writes = 0, isDone = false; !isDone; writes++) {
        const storage = new FakeStorage();
        await start(storage);
        storage.writesLeft = writes;
        void copy().then(() => (isDone = true));
        await vi.waitFor(() => expect(isDone || storage.writesLeft < 0).toBe(true));

        const entities = await start(new FakeStorage(storage.content));
        const lists = await Promise.all(types.map((type) => entities.loadAll(type)));
        found.add(lists.map(({ data }) => data.length).join());
      }
      expect([...found]).toEqual(['0,0', '1,2']);
    },
    60_000,
  );
});
