import { TestBed } from '@angular/core/testing';
import { firstValueFrom } from 'rxjs';
import { NetworkService } from '@core/network/network.service';
import { EntitiesStorage } from '@core/storage/entities-storage';
import { FakeStorage } from '@core/storage/fake-storage';
import { PeerFixture } from '@referential/services/peer-fixture';
import { PhysicalGearFilter } from '@trip/model/physical-gear-filter';
import { PhysicalGearService } from './physical-gear.service';

describe('PhysicalGearService', () => {
  let peer: PeerFixture;

  beforeAll(async () => (peer = await PeerFixture.start()), 60_000);
  afterAll(() => peer.close());

  beforeEach(async () => {
    for (const level of ['info', 'warn', 'debug'] as const) {
      vi.spyOn(console, level).mockImplementation(() => undefined);
    }
    await peer.open('user@example.org', new FakeStorage());
    await TestBed.inject(EntitiesStorage).start();
  }, 60_000);

  async function find(filter: PhysicalGearFilter): Promise<string[]> {
    const list = TestBed.inject(PhysicalGearService).watchAll(0, -1, null, null, filter);
    const { data } = await firstValueFrom(list);
    return data.map(
      ({ gear, trip }) => `${trip!.departureDateTime!.format('MM-DD')} ${gear!.label}`,
    );
  }

  it('finds what the vessel used on the server before a date, the oldest trip first', async () => {
    const gears = await find({ vesselId: 1, endDate: '2026-05-01T00:00:00.000Z' });
    expect(gears.map((text) => text.split(' ')[0])).toEqual(['03-02', '03-02', '04-13']);
  });

  it('without network, finds what it used on the trips of the device', async () => {
    const entities = TestBed.inject(EntitiesStorage);
    const trips = [
      { departureDateTime: '2026-05-09T04:00:00.000Z' },
      // Ends exactly when the next one begins.
      { departureDateTime: '2026-05-07T04:00:00.000Z', returnDateTime: '2026-05-10T06:00:00.000Z' },
      { departureDateTime: '2026-05-01T04:00:00.000Z', returnDateTime: '2026-05-02T04:00:00.000Z' },
      { departureDateTime: '2026-05-03T04:00:00.000Z', vesselSnapshot: { id: 8 } },
      {},
    ];
    for (const trip of trips) {
      await entities.save({
        __typename: 'TripVO',
        vesselSnapshot: { id: 1 },
        gears: [{ id: -1, rankOrder: 1, gear: { id: 1, label: 'OTB' } }],
        ...trip,
      });
    }
    await TestBed.inject(NetworkService).setForceOffline(true);
    const filter = { vesselId: 1, endDate: '2026-05-10T06:00:00.000Z' };
    expect(await find(filter)).toEqual(['05-01 OTB', '05-09 OTB']);
    expect(await find({ ...filter, excludeTripId: -1 })).toEqual(['05-01 OTB']);
  });
});
