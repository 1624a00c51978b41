import { TestBed } from '@angular/core/testing';
import { firstValueFrom } from 'rxjs';
import { GraphqlService } from '@core/graphql/graphql.service';
import { EntitySource } from '@core/model';
import { NetworkService } from '@core/network/network.service';
import { EntitiesStorage } from '@core/storage/entities-storage';
import { FakeStorage } from '@core/storage/fake-storage';
import { Outbox } from '@data/services/outbox';
import { PeerFixture } from '@referential/services/peer-fixture';
import { Operation, OperationSource } from '@trip/model/operation';
import { PhysicalGear } from '@trip/model/physical-gear';
import { Trip } from '@trip/model/trip';
import { OperationMutations } from './operation.queries';
import { OperationService } from './operation.service';
import { TripService } from './trip.service';

const NOT_READ = { message: 'TRIP.OPERATION.ERROR.LOAD_OPERATIONS_ERROR' };

describe.each([null, 'identity'])('OperationService, answers: %s', (shortAnswers) => {
  let peer: PeerFixture;
  let storage: FakeStorage;
  let operations: OperationService;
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
    await peer.set({ lostAnswers: [], failures: [], delay: 0, shortAnswers });
    await peer.open('user@example.org', storage);
    operations = TestBed.inject(OperationService);
    trips = TestBed.inject(TripService);
    await TestBed.inject(EntitiesStorage).start();
  }

  const setOffline = (value: boolean) => TestBed.inject(NetworkService).setForceOffline(value);
  const sendAll = () => TestBed.inject(Outbox).sendAll();

  const newTrip = (day: string) =>
    Trip.fromObject({
      program: { id: 1, label: 'SEA-OBS' },
      vesselSnapshot: { id: 2 },
      departureDateTime: `${day}T04:00:00.000Z`,
      departureLocation: { id: 17 },
      gears: [1, 2].map((rankOrder) => ({ rankOrder, gear: { id: 1, label: 'OTB' } })),
    } as EntitySource<Trip>);

  const newOperation = (trip: Trip, hour: number, comments: string) =>
    Operation.fromObject({
      tripId: trip.id,
      startDateTime: `2026-11-01T0${hour}:00:00.000Z`,
      endDateTime: `2026-11-01T0${hour}:30:00.000Z`,
      physicalGear: trip.gears![1],
      metier: { id: 1 },
      comments,
      positions: [{ dateTime: `2026-11-01T0${hour}:00:00.000Z`, latitude: 47, longitude: -4 }],
      measurements: [
        { pmfmId: 50, numericalValue: 12, rankOrder: 1, entityName: 'VesselUseMeasurement' },
      ],
      samples: [
        {
          label: 'SURVIVAL_TEST#1',
          measurementValues: { 9: 'AB12' },
          children: [{ label: 'INDIVIDUAL_RELEASE#1' }],
        },
      ],
      catchBatch: {
        label: 'CATCH_BATCH',
        rankOrder: 1,
        children: [
          { label: 'SORTING_BATCH#1', rankOrder: 1, samplingRatio: 0.29, taxonGroup: { id: 1 } },
        ],
      },
    } as unknown as OperationSource);

  const listOf = async (tripId: number) => {
    const { data } = await firstValueFrom(operations.watchAllByTrip({ tripId }));
    return data.map(({ rankOrderOnPeriod, comments }) => `${rankOrderOnPeriod} ${comments}`);
  };

  const onServer = async (tripId: number) =>
    (await operations.loadAllByTrip({ tripId }, { fullLoad: true })).data;

  function expectWhole({ catchBatch, samples, startPosition }: Operation): void {
    expect(startPosition!.latitude).toBe(47);
    expect(catchBatch!.children.map(({ samplingRatio }) => samplingRatio)).toEqual([0.29]);
    expect(samples.map(({ children }) => children.map(({ label }) => label))).toEqual([
      ['INDIVIDUAL_RELEASE#1'],
    ]);
  }

  it('keeps the operations of a trip of the device there, and sends them whole with it', async () => {
    const trip = await trips.saveLocally(newTrip('2026-11-01'));
    await operations.save(newOperation(trip, 8, 'late'));
    const early = await operations.save(newOperation(trip, 6, 'early'));
    expect(await listOf(trip.id!)).toEqual(['1 early', '2 late']);
    expectWhole((await operations.load(early.id!))!);
    await operations.delete(early);
    await operations.save(newOperation(trip, 7, 'instead'));
    const sent = await trips.synchronize(trip);
    const saved = await onServer(sent.id!);
    expect(saved.map(({ comments }) => comments)).toEqual(['instead', 'late']);
    saved.forEach(expectWhole);
    expect(saved.map(({ physicalGear }) => physicalGear!.rankOrder)).toEqual([2, 2]);
  }, 60_000);

  it('sends what is saved while its trip leaves after it', async () => {
    const trip = await trips.saveLocally(newTrip('2026-11-02'));
    const operation = await operations.save(newOperation(trip, 6, 'first'));
    await peer.set({ delay: 200 });
    const sending = trips.synchronize(trip);
    const second = trips.synchronize(trip);
    operation.comments = 'second';
    await operations.save(operation);
    const [sent] = await Promise.all([sending, second]);
    await TestBed.inject(Outbox).sendAll();
    expect((await onServer(sent.id!)).map(({ comments }) => comments)).toEqual(['second']);
    expect((await TestBed.inject(EntitiesStorage).loadAll('OperationVO')).total).toBe(0);
  }, 60_000);

  it('lets a trip of the server be worked on without network, over restarts', async () => {
    const trip = await trips.save(newTrip('2026-11-03'));
    const known = await operations.save(newOperation(trip, 5, 'known'));
    expect(await listOf(trip.id!)).toEqual(['1 known']);

    await setOffline(true);
    trip.gears!.push(PhysicalGear.fromObject({ rankOrder: 3, gear: { id: 2, label: 'OTT' } }));
    await trips.save(trip);
    const third = newOperation(trip, 8, 'third');
    third.physicalGear = trip.gears![2];
    const [first, second] = await operations.saveAll([
      newOperation(trip, 6, 'first'),
      newOperation(trip, 7, 'second'),
      third,
    ]);
    known.comments = 'changed';
    known.catchBatch!.children[0].individualCount = 3;
    await operations.save(known);
    await operations.delete(second);
    expect(await listOf(trip.id!)).toEqual(['1 changed', '2 first', '3 third']);
    const firstTwoBy = async (column: string) => {
      const list = operations.watchAll(0, 2, column, 'desc', { tripId: trip.id });
      return (await firstValueFrom(list)).data.map(({ comments }) => comments);
    };
    expect(await firstTwoBy('startDateTime')).toEqual(['third', 'first']);
    expect(await firstTwoBy('physicalGear.gear.label')).toEqual(['third', 'first']);
    vi.spyOn(TestBed.inject(NetworkService), 'tryOnline').mockResolvedValue(false);
    await expect(operations.delete(known)).rejects.toMatchObject({
      message: 'ERROR.NETWORK_REQUIRED',
    });

    await start();
    await sendAll();
    // The page of before the restart still has the number of the device.
    const again = (await operations.load(first.id!))!;
    expect(again.id).toBeGreaterThan(0);
    first.comments = 'first, corrected';
    await operations.save(first);
    const saved = await onServer(trip.id!);
    expect(saved.map(({ comments }) => comments)).toEqual(['changed', 'first, corrected', 'third']);
    saved.forEach(expectWhole);
    expect(saved.map(({ physicalGear }) => physicalGear!.rankOrder)).toEqual([2, 2, 3]);
    expect(saved[0].catchBatch!.children[0].individualCount).toBe(3);
    expect(await listOf(trip.id!)).toEqual(['1 changed', '2 first, corrected', '3 third']);
  }, 60_000);

  it('lists what was deleted no more, nor without network', async () => {
    const trip = await trips.save(newTrip('2026-11-06'));
    const [first] = [
      await operations.save(newOperation(trip, 6, 'first')),
      await operations.save(newOperation(trip, 7, 'second')),
    ];
    await operations.delete(first);
    expect(await listOf(trip.id!)).toEqual(['1 second']);
    await setOffline(true);
    expect(await listOf(trip.id!)).toEqual(['1 second']);
  }, 60_000);

  it('lists what others have deleted no more, nor without network', async () => {
    const trip = await trips.save(newTrip('2026-11-07'));
    const deleted = await operations.save(newOperation(trip, 6, 'deleted'));
    await operations.save(newOperation(trip, 7, 'kept'));
    await TestBed.inject(GraphqlService).mutate({
      mutation: OperationMutations.deleteAll,
      variables: { ids: [deleted.id] },
    });
    expect(await listOf(trip.id!)).toEqual(['1 kept']);
    await setOffline(true);
    await vi.waitFor(async () => expect(await listOf(trip.id!)).toEqual(['1 kept']));
  }, 60_000);

  it('tells a list that was never read from an empty one, for who asks', async () => {
    const trip = await trips.save(newTrip('2026-11-20'));
    await setOffline(true);
    const failure = { operation: 'Operations' };
    await peer.set({ failures: [failure, failure] });
    expect(await listOf(trip.id!)).toEqual([]);
    const known$ = operations.watchAllByTrip({ tripId: trip.id }, { mustBeKnown: true });
    await expect(firstValueFrom(known$)).rejects.toMatchObject(NOT_READ);
  }, 60_000);

  it('does not take the list on screen for the one of the server, for who asks', async () => {
    const trip = await trips.save(newTrip('2026-11-21'));
    const shown = operations.watchAllByTrip({ tripId: trip.id }).subscribe({ error: () => null });
    await listOf(trip.id!);
    const options = { fetchPolicy: 'network-only', mustBeKnown: true } as const;
    const readAnew = () => firstValueFrom(operations.watchAllByTrip({ tripId: trip.id }, options));
    await peer.set({ failures: [{ operation: 'Operations' }] });
    await expect(readAnew()).rejects.toMatchObject(NOT_READ);
    expect(await readAnew()).toMatchObject({ data: [] });
    shown.unsubscribe();
  }, 60_000);

  it('sends a new and a changed operation once though the answers are lost', async () => {
    const trip = await trips.save(newTrip('2026-11-04'));
    await peer.set({ lostAnswers: ['saveOperations'] });
    const operation = await operations.save(newOperation(trip, 6, 'new'));
    expect(operation.id).toBeLessThan(0);
    await peer.set({ lostAnswers: [] });
    await sendAll();
    const saved = (await operations.load(operation.id!))!;
    await peer.set({ lostAnswers: ['saveOperations'] });
    saved.comments = 'changed';
    saved.samples[0].children = [];
    saved.samples.push(...newOperation(trip, 6, 'added').samples);
    await operations.save(saved);
    await peer.set({ lostAnswers: [] });
    await sendAll();
    expect(await firstValueFrom(TestBed.inject(Outbox).watch('OperationVO'))).toSatisfy(
      (entries: { sent?: object }[]) => entries.every(({ sent }) => sent),
    );
    expect((await onServer(trip.id!)).map(({ comments }) => comments)).toEqual(['changed']);
  }, 60_000);

  it('lists one once whose answer was lost, as soon as the server shows it', async () => {
    const trip = await trips.save(newTrip('2026-11-19'));
    await peer.set({ lostAnswers: ['saveOperations'] });
    await operations.save(newOperation(trip, 6, 'first'));
    const listed: number[] = [];
    const watching = operations
      .watchAllByTrip({ tripId: trip.id })
      .subscribe(({ data }) => listed.push(data.length));
    await vi.waitFor(() => expect([Math.max(...listed), listed.at(-1)]).toEqual([2, 1]), 5000);
    watching.unsubscribe();
  }, 20_000);

  it('reads only the numbers of the others before a new one leaves', async () => {
    const trip = await trips.save(newTrip('2026-11-01'));
    await operations.save(newOperation(trip, 1, 'Calm'));
    await peer.takeLog();
    await operations.save(newOperation(trip, 2, 'Rough'));
    const names = (await peer.takeLog()).map(({ operation }) => operation);
    expect(names).toContain('OperationNumbers');
    expect(names).not.toContain('Operations');
  }, 60_000);

  it('takes over all numbers of the server, so that a second save changes the same records', async () => {
    const trip = await trips.save(newTrip('2026-11-05'));
    const operation = await operations.save(newOperation(trip, 6, 'twice'));
    const numbersOf = ({ catchBatch, samples, measurements, startPosition }: Operation) =>
      [catchBatch!.children[0], samples[0].children[0], measurements[0], startPosition!].map(
        ({ id }) => id,
      );
    const numbers = numbersOf(operation);
    expect(numbers.every((id) => id! > 0)).toBe(true);
    await operations.save(operation);
    expect(numbersOf((await operations.load(operation.id!))!)).toEqual(numbers);
    await operations.delete(operation);
    expect(await listOf(trip.id!)).toEqual([]);
  }, 60_000);
});
