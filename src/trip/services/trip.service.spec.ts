import { Provider } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { firstValueFrom } from 'rxjs';
import { ENVIRONMENT } from '@core/config/environment';
import { GRAPHQL_TYPE_POLICIES } from '@core/config/graphql-type-policies';
import {
  TRIP_GRAPHQL_TYPE_POLICIES,
  TRIP_LOCAL_STORAGE_TYPE_POLICIES,
} from '@core/config/trip-config';
import { ErrorCodes } from '@core/functions';
import { EntitySource, ReferentialRef } from '@core/model';
import { PmfmIds } from '@core/model/model-constants';
import { gql } from '@core/graphql/gql';
import { GraphqlService } from '@core/graphql/graphql.service';
import { GraphqlTransport } from '@core/graphql/graphql-transport';
import { NetworkService } from '@core/network/network.service';
import { EntitiesStorage } from '@core/storage/entities-storage';
import { LOCAL_STORAGE_TYPE_POLICIES } from '@core/storage/entity-store-policy';
import { FakeStorage } from '@core/storage/fake-storage';
import { DeviceRecords } from '@data/services/device-records';
import { DeviceTrash } from '@data/services/device-trash';
import {
  CHANGED_SINCE_SENT,
  dataError,
  FOLLOWS_BY_ITSELF,
  FOLLOWS_WITH_SPACE,
  OF_OTHERS,
} from '@data/model/data-error-codes';
import { FORM_PATIENCE_MS } from '@data/services/form-patience';
import { Outbox } from '@data/services/outbox';
import { OutboxMessages } from '@data/services/outbox-messages';
import { OutboxSender } from '@data/services/outbox-sender';
import { OutboxStore } from '@data/services/outbox-store';
import { BUSY_MS } from '@data/services/sending-journal';
import { TRASH_KEEPER } from '@data/services/trash-keeper';
import { PeerFixture } from '@referential/services/peer-fixture';
import { ObservedLocation } from '@trip/model/observed-location';
import { Operation } from '@trip/model/operation';
import { OperationGroup } from '@trip/model/operation-group';
import { Packet } from '@trip/model/packet';
import { PhysicalGear } from '@trip/model/physical-gear';
import { Trip } from '@trip/model/trip';
import { VesselPosition } from '@trip/model/vessel-position';
import { TripSender } from './trip-sender.service';
import { ObservedLocationService } from './observed-location.service';
import { OperationService } from './operation.service';
import { TripTrashKeeper } from './trash-keeper.service';
import { TripService } from './trip.service';

describe.each([null, 'identity'])('TripService, answers: %s', (shortAnswers) => {
  let peer: PeerFixture;
  let storage: FakeStorage;
  let trips: TripService;
  let operations: OperationService;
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
  async function start(providers: Provider[] = [], user = 'user@example.org'): Promise<void> {
    await peer.set({ lostAnswers: [], failures: [], shortAnswers });
    await peer.open(user, storage, providers);
    trips = TestBed.inject(TripService);
    operations = TestBed.inject(OperationService);
    entities = TestBed.inject(EntitiesStorage);
    await entities.start();
  }

  const setOffline = (value: boolean) => TestBed.inject(NetworkService).setForceOffline(value);

  /** This device reads no more of it than its number. */
  const atDesk = (step: string, trip: Trip, change: object = {}) => {
    const mutation = gql`
      mutation AtDesk($data: TripVOInput!) {
        ${step}(trip: $data) {
          id
        }
      }
    `;
    const variables = { data: { ...trips.asObject(trip), ...change } };
    return TestBed.inject(GraphqlService).mutate({ mutation, variables });
  };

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

  const newOperation = (trip: Trip, gear: number) =>
    Operation.fromObject({
      startDateTime: trip.departureDateTime!.add(gear, 'hour'),
      physicalGear: trip.gears![gear - 1],
      metier: { id: 1, entityName: 'Metier' },
      tripId: trip.id,
      catchBatch: {
        label: 'CATCH_BATCH',
        rankOrder: 1,
        children: [{ label: 'SORTING_BATCH#1', rankOrder: 1, measurementValues: { 2: '12.5' } }],
      },
      samples: [{ label: 'SURVIVAL_TEST#1', rankOrder: 1, children: [{ label: 'RELEASE#1' }] }],
    } as unknown as EntitySource<Operation>);

  it('asks for space when a full device cannot note that a trip leaves', async () => {
    await setOffline(true);
    const trip = await trips.save(newTrip('2026-09-01'));
    await setOffline(false);
    storage.refuses = () => true;
    await expect(trips.synchronize(trip)).rejects.toBe(FOLLOWS_WITH_SPACE);
    expect(await onServer('2026-09-01')).toEqual([]);
  });

  it('sends a trip of the device with its operations once, though the answer is lost', async () => {
    await setOffline(true);
    const trip = await trips.save(newTrip('2026-10-01', { comments: 'first' }));
    for (const gear of [1, 2]) await operations.save(newOperation(trip, gear), { tripId: trip.id });
    await setOffline(false);
    await peer.set({ lostAnswers: ['saveTrip'] });
    await expect(trips.synchronize(trip)).rejects.toBe(FOLLOWS_BY_ITSELF);
    await start();
    const again = (await trips.load(trip.id!))!;
    again.comments = 'second';
    await trips.save(again);
    const sent = await trips.synchronize(again);
    expect(sent.controlDate).toBeDefined();
    expect((await onServer('2026-10-01')).map(({ comments }) => comments)).toEqual(['second']);
    const { data } = await operations.loadAllByTrip({ tripId: sent.id }, { fullLoad: true });
    expect(data.map(({ physicalGear }) => physicalGear!.rankOrder)).toEqual([1, 2]);
    expect(data[0].catchBatch!.children).toHaveLength(1);
    expect(data[0].samples[0].children).toHaveLength(1);
    expect((await entities.loadAll('TripVO')).data).toEqual([]);
    expect((await entities.loadAll('OperationVO')).data).toEqual([]);
    // Its page is open still.
    again.comments = 'third';
    expect((await trips.save(again)).id).toBe(sent.id);
    expect((await onServer('2026-10-01')).map(({ comments }) => comments)).toEqual(['third']);
  }, 60_000);

  it('goes on by itself though somebody else, who may not write it, has tried to send it', async () => {
    await setOffline(true);
    const trip = await trips.save(newTrip('2026-10-08'));
    await setOffline(false);
    await peer.set({ portal: 511 });
    await expect(trips.synchronize(trip)).rejects.toBe(FOLLOWS_BY_ITSELF);
    await peer.set({ portal: null });
    await start([], 'guest@example.org');
    await expect(trips.synchronizeById(trip.id!)).rejects.toMatchObject({
      details: OF_OTHERS.message,
    });
    await start();
    await TestBed.inject(Outbox).sendAll();
    expect(await onServer('2026-10-08')).toHaveLength(1);
  }, 60_000);

  it('is there at sea with the operation that was changed there, also after a logout', async () => {
    const id = 7;
    await start([{ provide: TRASH_KEEPER, useValue: async () => TripTrashKeeper }]);
    const trip = (await trips.load(id))!;
    const [haul] = (await operations.loadAllByTrip({ tripId: id }, { fullLoad: true })).data;
    await setOffline(true);
    await operations.save(Object.assign(haul, { comments: 'mine' }));
    // What was read went with a logout.
    await start();
    await setOffline(true);
    await peer.set({ failures: Array(9).fill({}) });
    expect((await trips.load(id))!.gears).toHaveLength(trip.gears!.length);
    const { data } = await firstValueFrom(trips.watchAll(0, 20, null, null, {}));
    expect(data.map((each) => each.id)).toEqual([id]);
    const hauls = await firstValueFrom(operations.watchAllByTrip({ tripId: id }));
    expect(hauls.data.map(({ comments }) => comments)).toEqual(['mine']);
    const { id: newId } = await trips.save(newTrip('2026-10-18'));
    for (const [offset, expected] of [id, newId].entries()) {
      const page = await firstValueFrom(trips.watchAll(offset, 1, null, null, {}));
      expect([page.data.map((each) => each.id), page.total]).toEqual([[expected], 2]);
    }
  }, 60_000);

  describe('that got no answer when it was sent', () => {
    const day = '2026-10-12';
    let trip: Trip;
    const onDevice = async () =>
      Promise.all(
        ['TripVO', 'OperationVO'].map(async (name) => (await entities.loadAll(name)).total),
      );
    const commentsOnServer = async () => {
      const [stored, ...others] = await onServer(day);
      expect(others).toEqual([]);
      const { data } = await operations.loadAllByTrip({ tripId: stored.id });
      return [stored.comments, ...data.map(({ comments }) => comments)];
    };
    /** What somebody else does with the trip in the meantime. */
    const asDesk = async () => (await trips.load((await onServer(day))[0].id!))!;
    const changeAtDesk = async () =>
      TestBed.inject(TripSender).send(
        { ...trips.asObject(await asDesk()), comments: 'desk' },
        {},
        TestBed.inject(GraphqlTransport).owner(),
      );

    beforeEach(async () => {
      await trips.deleteAll(await onServer(day));
      await setOffline(true);
      trip = await trips.save(newTrip(day, { comments: 'trip' }));
      await operations.save(Object.assign(newOperation(trip, 1), { comments: 'first' }));
      await trips.terminate(trip);
      await setOffline(false);
      await peer.set({ lostAnswers: ['saveTrip'] });
      await expect(trips.synchronize(trip)).rejects.toBe(FOLLOWS_BY_ITSELF);
    }, 60_000);

    it('goes on by itself, is completed, and keeps the operation that a desk has added', async () => {
      await operations.save(Object.assign(newOperation(await asDesk(), 2), { comments: 'desk' }));
      await TestBed.inject(Outbox).sendAll();
      expect(await commentsOnServer()).toEqual(['trip', 'first', 'desk']);
      expect(await onDevice()).toEqual([0, 0]);
      await vi.waitFor(async () => expect((await asDesk()).controlDate).toBeDefined());
    }, 60_000);

    it('is completed once, though the server fails at first, and its open page can still save', async () => {
      const sendAll = async () => {
        await TestBed.inject(Outbox).sendAll();
        await new Promise((resolve) => setTimeout(resolve, 500));
      };
      await peer.takeLog();
      await peer.set({ failures: [{ operation: 'controlTrip', code: 500 }] });
      for (const _connection of [1, 2, 3]) await sendAll();
      await vi.waitFor(async () => expect((await asDesk()).controlDate).toBeDefined());
      const log = await peer.takeLog();
      expect(log.filter(({ operation }) => operation === 'ControlTrip')).toHaveLength(2);
      trip.comments = 'typed';
      await trips.save(trip);
      expect(await commentsOnServer()).toEqual(['typed', 'first']);
    }, 60_000);

    it.each<[string, () => Promise<unknown>]>([
      ['here', () => trips.save(Object.assign(trip, { comments: 'changed' }))],
      ['beneath it', () => operations.save(newOperation(trip, 2))],
      [
        'at a desk, after it had arrived',
        async () => {
          await peer.set({ failures: [{ operation: 'controlTrip', code: 500 }] });
          await TestBed.inject(Outbox).sendAll();
          await new Promise((resolve) => setTimeout(resolve, 500));
          await changeAtDesk();
        },
      ],
      [
        'at a desk, as only the server has noticed',
        async () => {
          await peer.set({ failures: [{ operation: 'controlTrip', code: 521 }] });
        },
      ],
      [
        'at a desk, before its user says that it is the one that has arrived',
        async () => {
          await changeAtDesk();
          await TestBed.inject(Outbox).sendAll();
          const [entry] = await firstValueFrom(TestBed.inject(Outbox).watch('TripVO'));
          await TestBed.inject(Outbox).isSame(entry, entry.alike![0]);
        },
      ],
    ])(
      'stays open when it was changed %s, which its user is told',
      async (_, change) => {
        const tell = vi.spyOn(OutboxMessages.prototype, 'notCompleted').mockReturnValue();
        tell.mockClear();
        await change();
        await TestBed.inject(Outbox).sendAll();
        await vi.waitFor(() => expect(tell).toHaveBeenCalledOnce());
        expect(tell).toHaveBeenCalledWith('GV 711204 - Bag Ruz', CHANGED_SINCE_SENT);
        await TestBed.inject(Outbox).sendAll();
        expect((await asDesk()).controlDate).toBeUndefined();
        expect(tell).toHaveBeenCalledOnce();
      },
      60_000,
    );

    it('is completed, however much arrives with it', async () => {
      await setOffline(true);
      const other = await trips.save(newTrip('2026-10-14'));
      for (let n = 0; n < 205; n++) {
        await operations.save(Object.assign(newOperation(other, 1), { comments: `${n}` }));
      }
      await setOffline(false);
      await peer.set({ lostAnswers: ['saveTrip'] });
      await expect(trips.synchronize(other)).rejects.toBe(FOLLOWS_BY_ITSELF);
      await TestBed.inject(Outbox).sendAll();
      await vi.waitFor(async () => expect((await asDesk()).controlDate).toBeDefined(), 5000);
    }, 60_000);

    it('is completed when it arrives while the device reads it to send it again', async () => {
      const records = TestBed.inject(DeviceRecords);
      const read = records.read.bind(records);
      vi.spyOn(records, 'read').mockImplementationOnce(async (courier, id) => {
        const record = await read(courier, id);
        const entry = await TestBed.inject(OutboxStore).find('TripVO', id);
        await TestBed.inject(OutboxSender).send(courier, entry!.id!);
        return record;
      });
      expect((await trips.synchronize(trip)).controlDate).toBeDefined();
      expect(await onDevice()).toEqual([0, 0]);
    }, 60_000);

    it('takes along what was typed and added since', async () => {
      const second = await operations.save(
        Object.assign(newOperation(trip, 2), { comments: 'second' }),
      );
      const { data } = await operations.loadAllByTrip({ tripId: trip.id }, { fullLoad: true });
      const first = data.find(({ id }) => id !== second.id)!;
      await operations.save(Object.assign(first, { comments: 'changed' }));
      await TestBed.inject(Outbox).sendAll();
      expect(await commentsOnServer()).toEqual(['trip', 'changed', 'second']);
      expect(await onDevice()).toEqual([0, 0]);
    }, 60_000);

    it('waits with what was added since for who may write it, though others use the device', async () => {
      await operations.save(Object.assign(newOperation(trip, 2), { comments: 'second' }));
      const refused = vi.spyOn(OutboxMessages.prototype, 'refused').mockClear();
      await start([], 'guest@example.org');
      await TestBed.inject(Outbox).sendAll();
      expect(refused).not.toHaveBeenCalled();
      await expect(trips.synchronizeById(trip.id!)).rejects.toMatchObject({
        details: OF_OTHERS.message,
      });
      await start();
      await TestBed.inject(Outbox).sendAll();
      expect(await commentsOnServer()).toEqual(['trip', 'first', 'second']);
    }, 60_000);

    it.each([
      ['sent with what was added since', 'saveOperations', 400],
      ['completed', 'controlTrip', 500],
    ])(
      'is %s also after a new password',
      async (end, operation, code) => {
        const isCompleted = end === 'completed';
        if (!isCompleted) {
          await operations.save(Object.assign(newOperation(trip, 2), { comments: 'second' }));
        }
        await peer.set({ failures: [{ operation, code }] });
        await TestBed.inject(Outbox).sendAll();
        await new Promise((resolve) => setTimeout(resolve, 500));
        TestBed.inject(GraphqlService).setUser('new key');
        await TestBed.inject(OutboxStore).takeOverOwn();
        await TestBed.inject(Outbox).sendAll();
        if (isCompleted)
          await vi.waitFor(async () => expect((await asDesk()).controlDate).toBeDefined());
        else expect(await commentsOnServer()).toEqual(['trip', 'first', 'second']);
      },
      60_000,
    );

    it.each([400, undefined])(
      'keeps what was corrected since, with the reason, when the server refuses that: %s',
      async (code) => {
        await trips.save(Object.assign(trip, { comments: 'corrected' }));
        await peer.set({ failures: [{ operation: 'saveTrip', code, message: 'Invalid' }] });
        await expect(trips.synchronize(trip)).rejects.toMatchObject({ details: 'Invalid' });
        expect(await commentsOnServer()).toEqual(['trip', 'first']);
        const waiting = await TestBed.inject(Outbox).load('TripVO', (await asDesk()).id!);
        expect(waiting).toMatchObject({
          record: { comments: 'corrected' },
          error: { details: 'Invalid' },
        });
      },
      60_000,
    );

    it('loses on the server, too, what was deleted beneath it since', async () => {
      await operations.deleteAll((await operations.loadAllByTrip({ tripId: trip.id })).data);
      await TestBed.inject(Outbox).sendAll();
      expect(await commentsOnServer()).toEqual(['trip']);
    }, 60_000);

    it('doubles and overwrites no operation that a desk has corrected while its page was open', async () => {
      const load = async (tripId?: number) =>
        (await operations.loadAllByTrip({ tripId }, { fullLoad: true })).data[0];
      const opened = await load(trip.id);
      const corrected = await load((await asDesk()).id);
      await operations.save(Object.assign(corrected, { comments: 'desk' }));
      await TestBed.inject(Outbox).sendAll();
      await expect(
        operations.save(Object.assign(opened, { comments: 'old' })),
      ).rejects.toMatchObject({ message: 'ERROR.BAD_UPDATE_DATE' });
      expect(await commentsOnServer()).toEqual(['trip', 'desk']);
    }, 60_000);

    it('overwrites no correction with what its page types before and after it arrives', async () => {
      const load = async (tripId?: number) =>
        (await operations.loadAllByTrip({ tripId }, { fullLoad: true })).data[0];
      const opened = await load(trip.id);
      const corrected = await load((await asDesk()).id);
      await operations.save(Object.assign(corrected, { comments: 'desk' }));
      for (const comments of ['before', 'after']) {
        await operations.save(Object.assign(opened, { comments }));
        await TestBed.inject(Outbox).sendAll();
        expect(await commentsOnServer()).toEqual(['trip', 'desk']);
      }
      const { tripId } = corrected;
      await start();
      await setOffline(true);
      // Its list was never read.
      await peer.set({ failures: [{ operation: 'Operations' }] });
      const { data } = await firstValueFrom(operations.watchAllByTrip({ tripId }));
      expect(data.map(({ comments }) => comments)).toEqual(['after']);
    }, 60_000);

    it('asks whether it is the one that a desk has corrected, and overwrites nothing', async () => {
      await operations.save(Object.assign(newOperation(trip, 2), { comments: 'second' }));
      await changeAtDesk();
      await expect(trips.synchronize(trip)).rejects.toMatchObject({
        details: 'NETWORK.ERROR.LOOKS_ALIKE',
      });
      expect(await commentsOnServer()).toEqual(['desk', 'first']);
      const [entry] = await firstValueFrom(TestBed.inject(Outbox).watch('TripVO'));
      await TestBed.inject(Outbox).isSame(entry, entry.alike![0]);
      expect(await commentsOnServer()).toEqual(['desk', 'first', 'second']);
      expect(await onDevice()).toEqual([0, 0]);
    }, 60_000);

    it('is known again from what an earlier version has noted', async () => {
      const { data } = await entities.loadAll<{ id: number }>('Waiting');
      const ids = data.map(({ id }) => id);
      await entities.deleteMany(ids, { entityName: 'Waiting' });
      const note = { content: { vesselId: 2 }, known: [] };
      storage.content.set('sendingJournal', { [`TripVO:${trip.id}`]: note });
      await trips.synchronize(trip);
      expect(await commentsOnServer()).toEqual(['trip', 'first']);
      expect(storage.content.get('sendingJournal')).toEqual({});
    }, 60_000);

    it('is deleted on the server, too, when its user deletes it here', async () => {
      await trips.deleteAll([trip]);
      await TestBed.inject(Outbox).sendAll();
      expect(await onServer(day)).toEqual([]);
      expect((await entities.loadAll('Trash#TripVO')).total).toBe(1);
    }, 60_000);
  });

  it.each([
    { moment: 'while it arrives', day: '2026-11-28' },
    { moment: 'just after it has arrived', day: '2026-11-29' },
  ])(
    'is completed when its user sends it $moment by itself',
    async ({ moment, day }) => {
      await peer.set({ lostAnswers: ['saveTrip'] });
      const { id } = await trips.save(newTrip(day));
      expect(id).toBeLessThan(0);
      const arrival = TestBed.inject(Outbox).sendAll();
      if (moment !== 'while it arrives') await arrival;
      await trips.synchronizeById(id!);
      expect((await onServer(day)).map(({ controlDate }) => !!controlDate)).toEqual([true]);
    },
    60_000,
  );

  it('stays open when it was changed before it could leave as complete, which its user is told', async () => {
    const tell = vi.spyOn(OutboxMessages.prototype, 'notCompleted').mockReturnValue();
    tell.mockClear();
    await setOffline(true);
    const trip = await trips.save(newTrip('2026-11-30'));
    await setOffline(false);
    vi.spyOn(TestBed.inject(OutboxSender), 'send').mockResolvedValueOnce(undefined);
    await expect(trips.synchronize(trip)).rejects.toBe(FOLLOWS_BY_ITSELF);
    await trips.save(Object.assign(trip, { comments: 'changed' }));
    await TestBed.inject(Outbox).sendAll();
    await vi.waitFor(() => expect(tell).toHaveBeenCalledOnce());
    const [{ comments, controlDate }] = await onServer('2026-11-30');
    expect([comments, controlDate]).toEqual(['changed', undefined]);
  }, 60_000);

  it('leaves without a look at the operations of all other trips', async () => {
    await start([
      { provide: LOCAL_STORAGE_TYPE_POLICIES, useValue: TRIP_LOCAL_STORAGE_TYPE_POLICIES },
    ]);
    await setOffline(true);
    const [trip, other] = [
      await trips.save(newTrip('2026-07-01')),
      await trips.save(newTrip('2026-07-02')),
    ];
    await operations.save(newOperation(trip, 1));
    const { id } = await operations.save(newOperation(other, 1));
    await entities.persist();
    await setOffline(false);
    const get = vi.spyOn(storage, 'get');
    await trips.synchronize(trip);
    expect(get).toHaveBeenCalled();
    expect(get).not.toHaveBeenCalledWith(`entities#OperationVO#${id}`);
  }, 60_000);

  it('restores a deleted trip of the device with each operation at its own gear', async () => {
    await setOffline(true);
    const trip = await trips.save(newTrip('2026-10-05'));
    for (const gear of [1, 2]) await operations.save(newOperation(trip, gear), { tripId: trip.id });
    await trips.deleteAll([trip]);
    expect((await entities.loadAll('OperationVO')).data).toEqual([]);
    const trashed = await TestBed.inject(DeviceTrash).find('TripVO', trip.id!);
    await TestBed.inject(TripTrashKeeper).restore(trashed!);
    const copy = (await trips.load(trip.id!))!;
    // As a request for help takes it along.
    const report = await trips.load(copy.id!, { withChildren: true, toEntity: false });
    const { operations: reported } = Trip.fromObject(JSON.parse(JSON.stringify(report)));
    expect(reported!.map(({ samples }) => samples[0].children.length)).toEqual([1, 1]);
    const restored = await operations.loadAllByTrip({ tripId: copy.id }, { fullLoad: true });
    expect(restored.data.map(({ physicalGear }) => physicalGear!.rankOrder)).toEqual([1, 2]);
    expect(restored.data[0].samples[0].children).toHaveLength(1);
    expect((await entities.loadAll('Trash#TripVO')).data).toEqual([]);
  }, 60_000);

  it('asks for help with what was typed since it left without an answer', async () => {
    await peer.set({ lostAnswers: ['saveTrip'] });
    const trip = await trips.save(newTrip('2026-10-06'));
    await operations.save(newOperation(trip, 1), { tripId: trip.id });
    const outbox = TestBed.inject(Outbox);
    const report = await outbox.readHere((await outbox.load('TripVO', trip.id!))!);
    expect(report).toMatchObject({ id: trip.id, operations: [{ tripId: trip.id }] });
  }, 60_000);

  it('finds a trip that was created online when its form is saved again after a lost answer', async () => {
    const trip = newTrip('2026-10-02');
    await peer.set({ lostAnswers: ['saveTrip'] });
    expect((await trips.save(trip)).id).toBeLessThan(0);
    await peer.set({ lostAnswers: [] });
    trip.comments = 'again';
    await trips.save(trip);
    expect((await onServer('2026-10-02')).map(({ comments }) => comments)).toEqual(['again']);
  }, 60_000);

  it('says from the second try on what keeps a trip from the server', async () => {
    await start([{ provide: BUSY_MS, useValue: 500 }]);
    await setOffline(true);
    const trip = await trips.save(newTrip('2026-10-16'));
    await setOffline(false);
    const stopped = { code: ErrorCodes.UNKNOWN_NETWORK_ERROR, message: '', status: 502 };
    const send = vi.spyOn(TripSender.prototype, 'send').mockRejectedValue(stopped);
    await expect(trips.synchronize(trip)).rejects.toBe(FOLLOWS_BY_ITSELF);
    await vi.waitFor(async () => {
      const reason = { messageParams: { status: 502 } };
      await expect(trips.synchronize(trip)).rejects.toMatchObject(reason);
    }, 10_000);
    send.mockRestore();
  }, 60_000);

  it('counts a trip that is on its way, also where the server lists none', async () => {
    const stopped = { code: ErrorCodes.UNKNOWN_NETWORK_ERROR, message: '', status: 502 };
    const send = vi.spyOn(TripSender.prototype, 'send').mockRejectedValue(stopped);
    const day = '2026-10-17';
    await trips.save(newTrip(day));
    const filter = { startDate: day, endDate: day } as never;
    const { data, total } = await firstValueFrom(trips.watchAll(0, 20, 'id', 'asc', filter));
    send.mockRestore();
    expect([data.length, total]).toEqual([1, 1]);
  }, 60_000);

  it('goes on with a new trip that a failing server has saved, also when it fails again, and deletes nothing', async () => {
    const { send } = TripSender.prototype;
    async function saveAndFail(
      this: TripSender,
      ...args: Parameters<TripSender['send']>
    ): Promise<never> {
      await send.apply(this, args);
      throw { ...dataError('SAVE_ENTITY_ERROR'), serverCode: 500 };
    }
    const spy = vi.spyOn(TripSender.prototype, 'send');
    spy.mockImplementationOnce(saveAndFail).mockImplementationOnce(saveAndFail);
    const form = {};
    const save = (comments: string) => trips.save(newTrip('2026-10-15', { comments }), { form });
    const commentsOnServer = async () =>
      (await onServer('2026-10-15')).map((each) => each.comments);
    for (const comments of ['first', 'second']) {
      await expect(save(comments)).rejects.toMatchObject({ serverCode: 500 });
      await TestBed.inject(Outbox).sendAll();
      expect(await commentsOnServer()).toEqual([comments]);
    }
    expect((await save('third')).id).toBeGreaterThan(0);
    expect(await commentsOnServer()).toEqual(['third']);
  }, 60_000);

  it('sends at once what was added beneath a new trip while its answer was late', async () => {
    await start([{ provide: FORM_PATIENCE_MS, useValue: 100 }]);
    await peer.set({ delay: { ms: 1000, operation: 'saveTrip' } });
    const trip = await trips.save(newTrip('2026-11-01'));
    await operations.save(newOperation(trip, 1));
    await peer.set({ delay: null });
    await vi.waitFor(async () => {
      const tripId = await TestBed.inject(Outbox).findNumber('TripVO', trip.id!);
      expect(tripId).toBeGreaterThan(0);
      expect((await operations.loadAllByTrip({ tripId })).data).toHaveLength(1);
    }, 5000);
  }, 60_000);

  it('saves a trip that arrives just then', async () => {
    await setOffline(true);
    const trip = await trips.save(newTrip('2026-10-18'));
    await setOffline(false);
    await trips.synchronize(trip.clone());
    vi.spyOn(TestBed.inject(Outbox), 'load').mockResolvedValueOnce(undefined);
    await trips.save(Object.assign(trip, { comments: 'corrected' }));
    expect((await onServer('2026-10-18')).map(({ comments }) => comments)).toEqual(['corrected']);
  }, 60_000);

  it('lists a trip once whose answer was lost, as soon as the server shows it', async () => {
    const day = '2026-09-11';
    await peer.set({ lostAnswers: ['saveTrip'] });
    await trips.save(newTrip(day));
    const listed: number[] = [];
    const filter = { startDate: day, endDate: day } as never;
    const list = trips.watchAll(0, 20, 'id', 'asc', filter);
    const watching = list.subscribe(({ data }) => listed.push(data.length));
    const summary = () => [Math.max(...listed), listed.at(-1)];
    await vi.waitFor(() => expect(summary()).toEqual([2, 1]), 10_000);
    watching.unsubscribe();
  }, 60_000);

  it('lets the form of a new trip wait for no list', async () => {
    Object.assign(trips, { refetchLists: () => new Promise(() => {}) });
    expect((await trips.save(newTrip('2026-09-12'))).id).toBeGreaterThan(0);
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

  it.each([
    { desk: {}, sea: { comments: 'at sea' }, expected: 'at sea' },
    { desk: { comments: 'of a desk' }, sea: {}, expected: 'of a desk' },
  ])(
    'asks nobody about a trip that was changed on one side alone: $expected',
    async ({ desk, sea, expected }) => {
      const { id } = await trips.save(newTrip('2026-10-16'));
      const trip = (await trips.load(id!))!;
      await atDesk('saveTrip', trip, desk);
      await setOffline(true);
      await trips.save(Object.assign(trip, sea));
      await setOffline(false);
      await TestBed.inject(Outbox).sendAll();
      expect((await trips.load(id!, { withWaiting: false }))!.comments).toBe(expected);
      expect((await TestBed.inject(Outbox).load('TripVO', id!))!.error).toBeUndefined();
    },
    60_000,
  );

  it.each([
    { opened: 'before', error: { code: 521 } },
    { opened: 'after', error: undefined },
  ])(
    'asks whether to replace the correction of a desk when its page was opened $opened that was read',
    async ({ opened, error }) => {
      let page = await trips.save(newTrip('2026-10-20'));
      // The next connection reads it anew.
      await setOffline(true);
      await setOffline(false);
      await atDesk('saveTrip', page, { comments: 'desk' });
      expect((await trips.load(page.id!))!.comments).toBe('desk');
      await setOffline(true);
      if (opened === 'after') page = (await trips.load(page.id!))!;
      page.departureDateTime = page.departureDateTime!.add(1, 'hour');
      await trips.save(page);
      await setOffline(false);
      await TestBed.inject(Outbox).sendAll();
      expect((await trips.load(page.id!, { withWaiting: false }))!.comments).toBe('desk');
      const entry = (await TestBed.inject(Outbox).load('TripVO', page.id!))!;
      expect(entry.error).toEqual(error && expect.objectContaining(error));
    },
    60_000,
  );

  it.each([
    { state: 'complete', steps: ['controlTrip'], refusal: 521 },
    { state: 'validated', steps: ['controlTrip', 'validateTrip'], refusal: 520 },
  ])(
    'stays $state, as a desk has corrected it, when nothing was changed at sea',
    async ({ steps, refusal }) => {
      await start([], 'supervisor@example.org');
      const { id } = await trips.save(newTrip('2026-10-21'));
      const page = (await trips.load(id!))!;
      await atDesk('saveTrip', page, { comments: 'desk' });
      for (const step of steps) await atDesk(step, page);
      await setOffline(true);
      await trips.save(page);
      await setOffline(false);
      await TestBed.inject(Outbox).sendAll();
      expect((await TestBed.inject(Outbox).load('TripVO', id!))!.error).toBeUndefined();
      expect((await trips.load(id!))!.controlDate).toBeDefined();
      // It still shows the older text.
      await expect(trips.save(page)).rejects.toMatchObject({ code: refusal });
    },
    60_000,
  );

  it('is opened again by a supervisor whose own operation waits for that, which arrives then', async () => {
    await start([], 'supervisor@example.org');
    const trip = await trips.save(newTrip('2026-10-17'));
    const validated = await trips.validate(await trips.terminate(trip));
    await setOffline(true);
    const { id } = await operations.save(newOperation(trip, 1));
    await setOffline(false);
    const outbox = TestBed.inject(Outbox);
    await outbox.sendAll();
    expect((await outbox.load('OperationVO', id!))!.error).toMatchObject({ code: 520 });
    expect((await trips.unvalidate(validated)).validationDate).toBeUndefined();
    await vi.waitFor(async () =>
      expect((await outbox.load('OperationVO', id!))!.sent).toBeDefined(),
    );
  }, 60_000);

  it('takes the operation that has waited for it once a list shows it, opened again elsewhere', async () => {
    await start([], 'supervisor@example.org');
    const trip = await trips.save(newTrip('2026-10-19'));
    const validated = await trips.validate(await trips.terminate(trip));
    await expect(operations.save(newOperation(trip, 1))).rejects.toMatchObject({ code: 520 });
    await setOffline(true);
    const { id } = await operations.save(newOperation(trip, 1));
    await setOffline(false);
    const outbox = TestBed.inject(Outbox);
    await outbox.sendAll();
    await atDesk('unvalidateTrip', validated);
    const watching = operations.watchAllByTrip({ tripId: trip.id }).subscribe();
    await vi.waitFor(async () =>
      expect((await outbox.load('OperationVO', id!))!.sent).toBeDefined(),
    );
    watching.unsubscribe();
  }, 60_000);

  it('leaves a trip as it is whose change a desk has taken back before this device had the answer', async () => {
    const { id } = await trips.save(newTrip('2026-10-17', { comments: 'before' }));
    const trip = (await trips.load(id!))!;
    await setOffline(true);
    await trips.save(Object.assign(trip, { comments: 'at sea' }));
    await peer.set({ lostAnswers: ['saveTrip'] });
    await setOffline(false);
    await TestBed.inject(Outbox).sendAll();
    const stored = (await trips.load(id!, { withWaiting: false }))!;
    expect(stored.comments).toBe('at sea');
    const owner = TestBed.inject(GraphqlTransport).owner();
    const before = { ...trips.asObject(stored), comments: 'before' };
    await TestBed.inject(TripSender).send(before, {}, owner);
    await TestBed.inject(Outbox).sendAll();
    expect((await trips.load(id!, { withWaiting: false }))!.comments).toBe('before');
  }, 60_000);

  it('opens an operation at sea to which a desk has added a position since, when only its list was read', async () => {
    const trip = await trips.save(newTrip('2026-10-13'));
    const positionAt = (hour: number) => {
      const dateTime = trip.departureDateTime!.add(hour, 'hour');
      return Object.assign(new VesselPosition(), { dateTime, latitude: hour, longitude: hour });
    };
    const atStart = Object.assign(newOperation(trip, 1), { startPosition: positionAt(1) });
    const { id } = await operations.save(atStart);
    await start([{ provide: GRAPHQL_TYPE_POLICIES, useValue: TRIP_GRAPHQL_TYPE_POLICIES }]);
    const desk = (await operations.load(id!))!;
    desk.endPosition = positionAt(2);
    const mutation = gql`
      mutation SaveOperations($data: [OperationVOInput]!) {
        saveOperations(operations: $data) {
          id
        }
      }
    `;
    const variables = { data: [operations.asObject(desk)] };
    await TestBed.inject(GraphqlService).mutate({ mutation, variables });
    await firstValueFrom(operations.watchAllByTrip({ tripId: trip.id }));
    await setOffline(true);
    await peer.takeLog();
    expect((await operations.load(id!))!.endPosition!.latitude).toBe(2);
    expect(await peer.takeLog()).toEqual([]);
  }, 60_000);

  it('shows at sea what was sent last, though the phone died before it had kept the answers', async () => {
    const providers = [{ provide: ENVIRONMENT, useValue: { baseUrl: '/', persistCache: true } }];
    await start(providers);
    const trip = await trips.save(newTrip('2026-10-10', { comments: 'old' }));
    const operation = await operations.save(newOperation(trip, 1));
    await trips.load(trip.id!);
    await operations.load(operation.id!);
    const isAnswer = ([key]: [string, unknown]) => key.startsWith('graphqlCache');
    const keptAnswers = () => [...storage.content].filter(isAnswer);
    await vi.waitFor(() => expect(JSON.stringify(keptAnswers())).toContain('SORTING_BATCH'), 5000);
    const answers = keptAnswers();
    Object.assign(trip, { comments: 'new' });
    Object.assign(operation, { comments: 'new' });
    await trips.terminate(await trips.save(trip));
    await operations.save(operation);

    const others = [...storage.content].filter((entry) => !isAnswer(entry));
    storage = new FakeStorage(new Map([...others, ...answers]));
    await start(providers);
    await setOffline(true);
    const shown = (await trips.load(trip.id!))!;
    expect(shown.comments).toBe('new');
    expect(shown.controlDate).toBeDefined();
    expect((await operations.load(operation.id!))!.comments).toBe('new');
  }, 60_000);

  it('takes the corrections of a desk along with their date when it completes a trip', async () => {
    const trip = await trips.save(newTrip('2026-10-11'));
    const desk = { ...trips.asObject(trip), comments: 'of a desk' };
    await TestBed.inject(TripSender).send(desk, {});
    await trips.terminate(trip);
    trip.returnDateTime = trip.departureDateTime!.add(1, 'day');
    await trips.save(trip);
    expect((await onServer('2026-10-11')).map(({ comments }) => comments)).toEqual(['of a desk']);
  }, 60_000);

  it('completes a trip in the state that its own change has just given it', async () => {
    const trip = await trips.save(newTrip('2026-10-09'));
    const before = trip.updateDate!;
    await setOffline(true);
    await trips.save(trip);
    await setOffline(false);
    await peer.takeLog();
    await trips.terminate(trip);
    const { variables } = (await peer.takeLog()).find(
      ({ operation }) => operation === 'ControlTrip',
    )!;
    const { updateDate } = variables['data'] as { updateDate: string };
    expect(before.isBefore(updateDate)).toBe(true);
  }, 60_000);

  it('says when somebody else has changed the trip, and leaves it as it was', async () => {
    const trip = await trips.save(newTrip('2026-10-04'));
    await TestBed.inject(TripSender).send(trips.asObject(trip), {});
    trip.comments = 'mine';
    trip.controlDate = trip.departureDateTime;
    await expect(trips.save(trip)).rejects.toMatchObject({ code: 521 });
    expect(trip.controlDate).toBe(trip.departureDateTime);
  }, 60_000);

  it('asks the server for a trip each time, and without network shows it as it was read last', async () => {
    const { id } = await trips.save(newTrip('2026-10-07'));
    await peer.takeLog();
    await trips.load(id!);
    await trips.load(id!);
    expect((await peer.takeLog()).map(({ operation }) => operation)).toEqual(['Trip', 'Trip']);
    await setOffline(true);
    expect((await trips.load(id!))!.id).toBe(id);
  }, 60_000);

  /** Two products of one species, and a packet whose sale has to wait for its number. */
  const landed = () => {
    const taxonGroup = { id: 1, label: 'ANE' };
    const sold = (price: number) => ({
      taxonGroup,
      saleType: { id: 1 },
      measurementValues: { [PmfmIds.TOTAL_PRICE]: String(price) },
    });
    const product = (rankOrder: number) => ({
      rankOrder,
      taxonGroup,
      weight: 10,
      saleProducts: [sold(rankOrder), sold(0)],
    });
    const packet = {
      rankOrder: 1,
      number: 4,
      weight: 8,
      composition: [{ rankOrder: 1, taxonGroup, ratios: [100] }],
      saleProducts: [{ ...sold(9), subgroupCount: 4 }],
    };
    return {
      observedLocationId: 1,
      operationGroups: [
        {
          rankOrderOnPeriod: 1,
          metier: { id: 1, entityName: 'Metier' },
          products: [product(1), product(2)],
          packets: [packet],
        },
      ],
    };
  };

  const pricesOf = ({ operationGroups: [{ products, packets }] }: Trip) =>
    [...products, ...packets].map(({ saleProducts }) =>
      saleProducts.map(({ measurementValues }) => Number(measurementValues[PmfmIds.TOTAL_PRICE])),
    );

  it('keeps each sale at its product or packet on the way to the server and back, though an answer is lost', async () => {
    const location = { program: { id: 3 }, location: { id: 17 }, startDateTime: '2026-10-08' };
    const { id: observedLocationId } = await TestBed.inject(ObservedLocationService).save(
      ObservedLocation.fromObject(location as unknown as EntitySource<ObservedLocation>),
    );
    await setOffline(true);
    const parts = { withLanding: true, withOperationGroup: true };
    const trip = await trips.save(
      newTrip('2026-10-08', { ...landed(), observedLocationId }),
      parts,
    );
    const expected = [[1, 0], [2, 0], [9]];
    expect(pricesOf((await trips.load(trip.id!))!)).toEqual(expected);
    await setOffline(false);
    await peer.set({ lostAnswers: ['saveTrip'] });
    await expect(trips.synchronize(trip)).rejects.toBe(FOLLOWS_BY_ITSELF);
    const { id } = await trips.synchronize(trip);
    const load = async () =>
      (await trips.load(id!, { isLandedTrip: true, fetchPolicy: 'network-only' }))!;
    const sent = await load();
    expect(pricesOf(sent)).toEqual(expected);

    const [group] = sent.operationGroups;
    group.packets.push(Packet.fromObject(landed().operationGroups[0].packets[0] as never));
    Object.assign(group.packets[1], { rankOrder: 2, parent: group });
    group.products[1].taxonGroup = ReferentialRef.fromObject({ id: 2, label: 'BIB' });
    const saved = await trips.save(sent, parts);
    expect(saved.operationGroups[0].packets[1].saleProducts[0].id).toBeGreaterThan(0);
    expect(pricesOf(await load())).toEqual([...expected, [9]]);
  }, 60_000);

  it('leaves what was measured on the gear of an effort with the gear, as it was corrected', async () => {
    const { data } = await trips.loadAll(0, 1, 'id', 'asc', { vesselId: 20 });
    const load = () => trips.load(data[0].id!, { isLandedTrip: true });
    const trip = (await load())!;
    const [group] = trip.operationGroups;
    const [pmfmId] = group.measurements.map((measurement) => measurement.pmfmId!);
    const correct = async (loaded: Trip, value: string) => {
      loaded.operationGroups[0].measurementValues[pmfmId] = value;
      await trips.save(loaded, { withLanding: true, withOperationGroup: true });
      const [{ measurements, gearMeasurements }] = (await load())!.operationGroups;
      return [measurements, gearMeasurements].map((list) =>
        list.map(({ numericalValue }) => numericalValue),
      );
    };
    expect(await correct(trip, '7')).toEqual([[7], []]);
    group.gearMeasurements = group.measurements;
    expect(await correct(trip, '8')).toEqual([[], [8]]);
    expect(await correct((await load())!, '9')).toEqual([[], [9]]);
    expect(await correct((await load())!, '')).toEqual([[], []]);
    expect(await correct((await load())!, '6.5')).toEqual([[6.5], []]);
  }, 60_000);

  it('changes nothing but the comment of a landed trip when only that was changed', async () => {
    const { data } = await trips.loadAll(0, 1, 'id', 'asc', { vesselId: 20 });
    const read = async () => {
      const source = await TestBed.inject(TripSender).read(data[0].id!);
      // The server numbers what was measured anew each time.
      const isKept = (name: string, { __typename }: { __typename?: string }) =>
        !/Date$|^comments$/.test(name) && !(name === 'id' && __typename === 'MeasurementVO');
      return JSON.parse(
        JSON.stringify(source, function (this: object, name, value) {
          return isKept(name, this) ? value : undefined;
        }),
      );
    };
    const before = await read();
    for (const comments of ['first', 'second']) {
      const trip = (await trips.load(data[0].id!, { isLandedTrip: true }))!;
      expect(trip.sale!.products.map(({ taxonGroup }) => taxonGroup!.label)).toEqual(['COD']);
      trip.comments = comments;
      await trips.save(trip, { withLanding: true, withOperationGroup: true });
    }
    expect(await read()).toEqual(before);
  }, 60_000);

  it('sends a changed catch once more after a lost answer, and takes its own change for no other', async () => {
    const { data } = await trips.loadAll(0, 1, 'id', 'asc', { vesselId: 20 });
    const trip = (await trips.load(data[0].id!, { isLandedTrip: true }))!;
    const [group] = trip.operationGroups;
    const { products } = Trip.fromObject(landed() as never).operationGroups[0];
    group.products.push(Object.assign(products[0], { rankOrder: 7 }));
    const physicalGear = { rankOrder: 9, gear: { id: 2 } };
    const added = { metier: { id: 2 }, physicalGear, products: [{ taxonGroup: { id: 1 } }] };
    trip.gears!.push(PhysicalGear.fromObject(physicalGear));
    trip.operationGroups.push(OperationGroup.fromObject(added as never));
    await peer.set({ lostAnswers: ['saveTrip'] });
    await trips.save(trip, { withLanding: true, withOperationGroup: true });
    await peer.set({ lostAnswers: [] });
    const outbox = TestBed.inject(Outbox);
    await outbox.sendAll();
    const waiting = await firstValueFrom(outbox.watch('TripVO'));
    expect(waiting.filter(({ sent }) => !sent).map(({ error }) => error)).toEqual([]);
    const saved = (await trips.load(trip.id!, { isLandedTrip: true }))!;
    expect(saved.operationGroups[0].products[3].saleProducts).toHaveLength(2);
  }, 60_000);

  it('sends what was corrected in the sales of a packet again when the message was lost', async () => {
    const { data } = await trips.loadAll(0, 1, 'id', 'asc', { vesselId: 20 });
    const options = { isLandedTrip: true, fetchPolicy: 'network-only' } as const;
    const trip = (await trips.load(data[0].id!, options))!;
    trip.operationGroups[0].packets[0].saleProducts[0].weight = 19;
    await peer.set({ portal: 511 });
    await trips.save(trip, { withLanding: true, withOperationGroup: true });
    await peer.set({ portal: null });
    await TestBed.inject(Outbox).sendAll();
    const [{ packets }] = (await trips.load(trip.id!, options))!.operationGroups;
    expect(packets[0].saleProducts[0].weight).toBe(19);
  }, 60_000);

  /** To a landed trip of the server. */
  const addPacket = async (rankOrder: number) => {
    const { data } = await trips.loadAll(0, 1, 'id', 'asc', { vesselId: 20 });
    const trip = (await trips.load(data[0].id!, { isLandedTrip: true }))!;
    const [packet] = Trip.fromObject(landed() as never).operationGroups[0].packets;
    trip.operationGroups[0].packets.push(Object.assign(packet, { rankOrder }));
    return { trip, packet };
  };
  /** @param lost the sales of a new packet follow in a second message */
  const loseAnswer = (lost: number) => {
    const sender = TestBed.inject(TripSender);
    const send = sender.send.bind(sender);
    let count = 0;
    sender.send = async (...message) => {
      await peer.set({ lostAnswers: count++ === lost ? ['saveTrip'] : [] });
      return send(...message);
    };
  };

  it.each([
    ['the packet', 0],
    ['its sales alone', 1],
  ])(
    'has what was sold from a new packet when the answer to %s is lost',
    async (_, lost) => {
      const { trip } = await addPacket(8 + lost);
      loseAnswer(lost);
      await trips.save(trip, { withLanding: true, withOperationGroup: true });
      await peer.set({ lostAnswers: [] });
      const outbox = TestBed.inject(Outbox);
      await outbox.sendAll();
      expect(await firstValueFrom(outbox.watch('TripVO'))).toEqual([
        expect.objectContaining({ sent: expect.anything() }),
      ]);
      const options = { isLandedTrip: true, fetchPolicy: 'network-only' } as const;
      const saved = (await trips.load(trip.id!, options))!;
      expect(saved.operationGroups[0].packets.at(-1)!.saleProducts).toHaveLength(1);
    },
    60_000,
  );

  it('keeps what was corrected in the sales of a new packet after its answer was lost', async () => {
    const { trip, packet } = await addPacket(10);
    const options = { withLanding: true, withOperationGroup: true };
    await peer.set({ lostAnswers: ['saveTrip'] });
    await trips.save(trip, options);
    await peer.set({ lostAnswers: [] });
    await setOffline(true);
    packet.saleProducts[0].weight = 23;
    await trips.save(trip, options);
    await setOffline(false);
    await TestBed.inject(Outbox).sendAll();
    const reading = { isLandedTrip: true, fetchPolicy: 'network-only' } as const;
    const [{ packets }] = (await trips.load(trip.id!, reading))!.operationGroups;
    expect(packets.at(-1)!.saleProducts).toMatchObject([{ weight: 23 }]);
  }, 60_000);

  it('keeps in a second tab, too, what was corrected in such sales', async () => {
    const { trip, packet } = await addPacket(11);
    const options = { withLanding: true, withOperationGroup: true, form: {} };
    vi.spyOn(TestBed.inject(OutboxStore), 'isAvailable').mockResolvedValue(false);
    loseAnswer(1);
    await expect(trips.save(trip, options)).rejects.toBeDefined();
    packet.saleProducts[0].weight = 24;
    await trips.save(trip, options);
    const reading = { isLandedTrip: true, fetchPolicy: 'network-only' } as const;
    const [{ packets }] = (await trips.load(trip.id!, reading))!.operationGroups;
    expect(packets.at(-1)!.saleProducts).toMatchObject([{ weight: 24 }]);
  }, 60_000);

  it('names what a trip lacks before it is completed', async () => {
    // A place of sale alone lacks nothing.
    const trip = newTrip('2026-10-06', { sale: { saleLocation: { id: 17 } } });
    const missing = Object.keys((await trips.control(trip))!);
    expect([missing.includes('returnDateTime'), missing.includes('sale')]).toEqual([true, false]);
  }, 60_000);

  it('names all that a trip and its operations lack before it is completed', async () => {
    await setOffline(true);
    const trip = await trips.save(newTrip('2026-10-12', { observers: [{ id: 1 }] }));
    await operations.save(newOperation(trip, 1));
    await setOffline(false);
    const missing = Object.keys((await trips.control(trip))!);
    expect(missing).toContain('returnDateTime');
    expect(missing).toContain('TRIP.OPERATION.EDIT.TITLE');
  }, 60_000);

  it('can be completed once an operation that lacks something was deleted', async () => {
    const returned = { returnDateTime: '2026-10-15T04:00:00.000Z', returnLocation: { id: 17 } };
    const people = { observers: [{ id: 1 }], metiers: [{ id: 1, entityName: 'Metier' }] };
    const trip = await trips.save(newTrip('2026-10-14', { ...returned, ...people }));
    const open = await operations.save(newOperation(trip, 1));
    expect(await trips.control(trip)).toBeDefined();
    await operations.delete(open);
    expect(await trips.control(trip)).toBeUndefined();
    // Another one may lack something, too.
    const completed = await trips.terminate(trip);
    expect(completed.controlDate).toBeDefined();
    await trips.save((await trips.load(trip.id!))!);
    expect((await trips.load(trip.id!))!.controlDate).toBeUndefined();
  }, 60_000);
});
