/*
 * Tests the saving, sending and deleting of vessels against a running peer, with a fake storage in
 * place of the device's. The peer is shared by all tests while each test starts with an empty
 * storage, so vessels on the server outlive their test and each test uses names of its own. Lost
 * answers, a missing network and sudden ends are brought about on purpose, and the tests then
 * check that nothing is doubled, lost or left half done.
 */
import { TestBed } from '@angular/core/testing';
import dayjs from 'dayjs';
import { firstValueFrom } from 'rxjs';
import { GraphqlService } from '@core/graphql/graphql.service';
import { EntitySource, PlainObject } from '@core/model';
import { NetworkService } from '@core/network/network.service';
import { EntitiesStorage } from '@core/storage/entities-storage';
import { FakeStorage } from '@core/storage/fake-storage';
import { OutboxMessages } from '@data/services/outbox-messages';
import { Note, SendingJournal } from '@data/services/sending-journal';
import { PeerFixture } from '@referential/services/peer-fixture';
import { Vessel } from '@vessel/model/vessel';
import {
  VesselFeaturesHistoryService,
  VesselRegistrationHistoryService,
} from './vessel-history.service';
import { VesselService } from './vessel.service';

describe('VesselService', () => {
  let peer: PeerFixture;
  let vessels: VesselService;
  let entities: EntitiesStorage;

  // Started once for all tests, with a minute to do so.
  beforeAll(async () => (peer = await PeerFixture.start()), 60_000);
  afterAll(() => peer.close());

  beforeEach(async () => {
    for (const level of ['info', 'warn', 'debug'] as const) {
      vi.spyOn(console, level).mockImplementation(() => undefined);
    }
    // With an empty storage, the first vessel made on the device gets the id -1, which some tests
    // rely on.
    await open(new FakeStorage());
  }, 30_000);

  // The services are fetched again after each opening, so that they belong to the application just
  // opened. A test can call this a second time to act out a restart.
  async function open(storage: FakeStorage): Promise<void> {
    await peer.open('admin@example.org', storage);
    vessels = TestBed.inject(VesselService);
    entities = TestBed.inject(EntitiesStorage);
    await entities.start();
  }

  // Looks the service up when called, because a reopening replaces it.
  const goOffline = () => TestBed.inject(NetworkService).setForceOffline(true);

  // The name also makes the marking and the code: 'Mor' gives 'GV Mor' and 'FR-Mor', so a search
  // for the code finds the vessel after a change of name.
  const newVessel = (name: string) =>
    Vessel.fromObject({
      statusId: 1,
      program: { id: 1 },
      vesselType: { id: 1 },
      features: {
        name,
        exteriorMarking: `GV ${name}`,
        startDate: '2026-01-01T00:00:00Z',
        basePortLocation: { id: 30 },
      },
      registration: { registrationCode: `FR-${name}`, startDate: '2026-01-01T00:00:00Z' },
    } as EntitySource<Vessel>);

  // Counts no further than 10, which is enough to tell one from two.
  const countOf = async (searchText: string) =>
    (await vessels.loadAll(0, 10, 'id', 'asc', { searchText })).data.length;

  it('closes the last period where a declared one begins, and corrects only the new one', async () => {
    const [vessel] = (await vessels.loadAll(0, 1, 'id', 'asc', { searchText: 'Bag Ruz' })).data;
    // Copied before the edit, since the service needs to know how the vessel was.
    const previousVessel = vessel.clone();
    // Without id and updateDate the features stand for a new period.
    Object.assign(vessel.features!, {
      id: undefined,
      updateDate: undefined,
      name: 'Bag Gwenn',
      startDate: dayjs('2026-03-01T00:00:00Z'),
    });
    const saved = await vessels.save(vessel, { previousVessel, isNewFeatures: true });
    expect(saved.features!.recorderPerson?.id).toBe(saved.recorderPerson!.id);
    saved.features!.name = 'Bag Glas';
    // Saved without options, so this corrects the new period and adds none: 'Bag Glas' replaces
    // 'Bag Gwenn'.
    await vessels.save(saved);
    const history = TestBed.inject(VesselFeaturesHistoryService);
    const { data } = await firstValueFrom(
      history.watchAll(0, 10, null, null, { vesselId: vessel.id }),
    );
    // The former period ends one second before the new one: 2026-03-01 at 00:00:00 less a second
    // is 2026-02-28 at 23:59:59.
    expect(data.map(({ name, endDate }) => [name, endDate?.toISOString()])).toEqual([
      ['Bag Ruz', '2026-02-28T23:59:59.000Z'],
      ['Bag Glas', undefined],
    ]);
  });

  it('ends a change where one that was declared in advance begins', async () => {
    const { id } = await vessels.save(newVessel('Kentoc'));
    // The later date is declared first, so the second declaration has to fit in between two
    // existing periods.
    for (const startDate of ['2099-03-01T00:00:00Z', '2026-02-01T00:00:00Z']) {
      const vessel = (await vessels.load(id!, { fetchPolicy: 'network-only' }))!;
      const previousVessel = vessel.clone();
      const emptied = { id: undefined, updateDate: undefined, endDate: undefined };
      Object.assign(vessel.features!, { ...emptied, startDate: dayjs(startDate) });
      await vessels.save(vessel, { previousVessel, isNewFeatures: true });
    }
    const history = TestBed.inject(VesselFeaturesHistoryService);
    const { data } = await firstValueFrom(history.watchAll(0, 10, null, null, { vesselId: id }));
    // In order of their start, January ends before 1 February 2026, the middle period ends before
    // 1 March 2099, and only the last is open.
    expect(data.map(({ endDate }) => endDate?.toISOString())).toEqual([
      '2026-01-31T23:59:59.000Z',
      '2099-02-28T23:59:59.000Z',
      undefined,
    ]);
  });

  it('leaves a registration as it ended when the vessel comes back years later', async () => {
    const vessel = newVessel('Distro');
    // The registration is already closed when the next one is declared, with a gap of about three
    // years.
    vessel.registration!.endDate = dayjs('2026-01-31T23:59:59Z');
    await vessels.save(vessel);
    const previousVessel = vessel.clone();
    const startDate = dayjs('2029-03-01T00:00:00Z');
    Object.assign(vessel.registration!, { id: undefined, startDate, endDate: undefined });
    await vessels.save(vessel, { previousVessel, isNewRegistration: true });
    const history = TestBed.inject(VesselRegistrationHistoryService);
    const { data } = await firstValueFrom(
      history.watchAll(0, 10, null, null, { vesselId: vessel.id }),
    );
    // The first end stays in January 2026. It is not stretched to the second before 1 March 2029.
    expect(data.map(({ endDate }) => endDate?.toISOString())).toEqual([
      '2026-01-31T23:59:59.000Z',
      undefined,
    ]);
  });

  it('keeps a new vessel on the device without network, but none of the server', async () => {
    // Loaded while there is still a network, to have a vessel of the server at hand later.
    const [known] = (await vessels.loadAll(0, 1)).data;
    await goOffline();
    const vessel = await vessels.save(newVessel('Avel'));
    // The status sent in was 1; on the device it becomes 2.
    expect(vessel).toMatchObject({ id: -1, statusId: 2 });
    const list = await firstValueFrom(vessels.watchAll(0, 10));
    expect(list.data.map(({ features }) => features!.name)).toEqual(['Avel']);
    // A snapshot is stored under the same id, beside the vessel itself.
    expect(await entities.load(-1, 'VesselSnapshotVO')).toMatchObject({ name: 'Avel' });
    // Keeps the service from going back online by itself when the vessel of the server is saved.
    vi.spyOn(TestBed.inject(NetworkService), 'tryOnline').mockResolvedValue(false);
    await expect(vessels.save(known)).rejects.toMatchObject({ message: 'ERROR.NETWORK_REQUIRED' });
  });

  it('sends a vessel once though its answer is lost, and renames it in the trips of the device', async () => {
    await goOffline();
    const { id } = await vessels.save(newVessel('Steren'));
    // The trip knows the vessel by its local id alone, so the name expected below can only come
    // from the sending.
    await entities.save({
      id: -1,
      __typename: 'TripVO',
      vesselSnapshot: { id },
      gears: [{ rankOrder: 1 }],
    });
    await TestBed.inject(NetworkService).setForceOffline(false);
    // The peer carries out the request but its answer does not arrive, so the device cannot tell
    // whether the vessel was saved.
    await peer.set({ lostAnswers: ['SaveVessels'] });
    await expect(vessels.synchronizeById(id!)).rejects.toMatchObject({ code: 5 });
    await peer.set({ lostAnswers: [] });
    const sent = await vessels.synchronizeById(id!);
    expect(await countOf('FR-Steren')).toBe(1);
    // The trip now names the vessel by the server's id, and its gears are untouched.
    expect(await entities.load(-1, 'TripVO')).toMatchObject({
      vesselSnapshot: { id: sent!.id, name: 'Steren' },
      gears: [{ rankOrder: 1 }],
    });
    // The old local id still leads to the vessel that was sent, although the device no longer
    // holds it.
    expect((await vessels.synchronizeById(id!))!.id).toBe(sent!.id);
    expect(await entities.load(id!, 'VesselVO')).toBeUndefined();
  });

  it('sends a vessel once that its form has kept on the device after a lost answer', async () => {
    const vessel = newVessel('Gwenn');
    await peer.set({ lostAnswers: ['SaveVessels'] });
    // Here the first try comes from the form while online, so the vessel has no local id yet.
    await expect(vessels.save(vessel)).rejects.toMatchObject({ code: 5 });
    await peer.set({ lostAnswers: [] });
    await goOffline();
    // The same object is saved again without network and gets a local id. Sending it must
    // recognise the vessel that already arrived.
    const { id } = await vessels.save(vessel);
    await TestBed.inject(NetworkService).setForceOffline(false);
    await vessels.synchronizeById(id!);
    expect(await countOf('FR-Gwenn')).toBe(1);
  });

  it('puts together what a phone and a desk have typed after a lost answer, and tells what gave way', async () => {
    // Replaced by a mock, so that the message can be checked without being shown.
    const tell = vi.spyOn(TestBed.inject(OutboxMessages), 'gaveWay').mockReturnValue();
    const vessel = newVessel('Lostig');
    await peer.set({ lostAnswers: ['SaveVessels'] });
    await expect(vessels.save(vessel)).rejects.toMatchObject({ code: 5 });
    await peer.set({ lostAnswers: [] });
    const find = async () =>
      (await vessels.loadAll(0, 1, 'id', 'asc', { searchText: 'FR-Lostig' })).data[0];
    const atDesk = await find();
    // The desk changes the name and the length; the phone will change the name and the comments.
    // Only the name is in conflict.
    Object.assign(atDesk.features!, { name: 'of a desk', lengthOverAll: 12 });
    await vessels.save(atDesk);
    Object.assign(vessel.features!, { name: 'of a phone', comments: 'blue hull' });
    // This message gets lost.
    vi.spyOn(TestBed.inject(GraphqlService), 'mutate').mockRejectedValueOnce({ code: 5 });
    await expect(vessels.save(vessel)).rejects.toMatchObject({ code: 5 });
    await vessels.save(vessel);
    // The desk's name wins because it was stored first, and each side keeps the field that it
    // alone has changed.
    const together = { name: 'of a desk', lengthOverAll: 12, comments: 'blue hull' };
    // Checked on the server and on the vessel in hand, as the form goes on with the latter.
    expect((await find()).features).toMatchObject(together);
    expect(vessel.features).toMatchObject(together);
    // The label is made of the marking and the name typed on the phone, followed by the list of
    // texts that gave way.
    expect(tell).toHaveBeenCalledWith('GV Lostig - of a phone', ['of a phone']);
  });

  it('leaves the correction of a desk after a lost answer of which an earlier version has noted little', async () => {
    const storage = new FakeStorage();
    await open(storage);
    vi.spyOn(TestBed.inject(OutboxMessages), 'gaveWay').mockReturnValue();
    const vessel = newVessel('Kozh');
    await peer.set({ lostAnswers: ['SaveVessels'] });
    await expect(vessels.save(vessel)).rejects.toMatchObject({ code: 5 });
    await peer.set({ lostAnswers: [] });
    // The notes of the journal are changed directly in the storage, behind the back of the
    // service.
    const notes = storage.content.get('sendingJournal') as Record<string, Note>;
    // Without the record there is no full copy of what was sent to compare with.
    for (const note of Object.values(notes)) delete (note.content as PlainObject)['record'];
    const [atDesk] = (await vessels.loadAll(0, 1, 'id', 'asc', { searchText: 'FR-Kozh' })).data;
    atDesk.features!.name = 'of a desk';
    await vessels.save(atDesk);
    vessel.features!.comments = 'blue hull';
    await vessels.save(vessel);
    // The desk's name is kept although the phone still holds 'Kozh', and the phone's comments are
    // added.
    expect(vessel.features).toMatchObject({ name: 'of a desk', comments: 'blue hull' });
  });

  it('finds the vessel of a lost answer also behind a hundred that the search for its code gives', async () => {
    // Makes Q0 to Q100. The code 'FR-Q' is the beginning of all of theirs, so the search finds
    // them too.
    await vessels.saveAll(Array.from({ length: 101 }, (_, index) => newVessel(`Q${index}`)));
    await peer.set({ lostAnswers: ['SaveVessels'] });
    await expect(vessels.save(newVessel('Q'))).rejects.toMatchObject({ code: 5 });
    await peer.set({ lostAnswers: [] });
    // A fresh object, so the vessel has to be recognised by its content.
    await vessels.save(newVessel('Q'));
    const { data } = await vessels.loadAll(0, 500, 'id', 'asc', { searchText: 'FR-Q' });
    // 101 and the one sent twice make 102; a doubled one would make 103. The limit of 500 leaves
    // room to see it.
    expect(data).toHaveLength(102);
  });

  it('sends what was edited after a crash between the sending and the removal from the device', async () => {
    await goOffline();
    const vessel = await vessels.save(newVessel('Kastell'));
    await TestBed.inject(NetworkService).setForceOffline(false);
    // The vessel has reached the server, but the writing that should take it off the device fails
    // once.
    vi.spyOn(entities, 'saveTogether').mockRejectedValueOnce(new Error('closed'));
    await expect(vessels.synchronizeById(vessel.id!)).rejects.toThrow('closed');
    vessel.features!.comments = 'blue hull';
    await vessels.save(vessel);
    const sent = await vessels.synchronizeById(vessel.id!);
    // The edit made between the two tries must arrive, and the first sending must not be taken for
    // the whole answer.
    expect(sent!.features!.comments).toBe('blue hull');
    expect(await countOf('FR-Kastell')).toBe(1);
    expect(await entities.load(vessel.id!, 'VesselVO')).toBeUndefined();
  });

  it('says so when a vessel is saved that has left the device in that moment', async () => {
    await goOffline();
    const vessel = await vessels.save(newVessel('Lanv'));
    await TestBed.inject(NetworkService).setForceOffline(false);
    // Only watched, not replaced: the real transfer still runs.
    const transfer = vi.spyOn(TestBed.inject(SendingJournal), 'transfer');
    // Not awaited, because the save below has to fall into the middle of the sending.
    const sending = vessels.synchronizeById(vessel.id!);
    await vi.waitFor(() => expect(transfer).toHaveBeenCalled());
    vessel.features!.comments = 'blue hull';
    await expect(vessels.save(vessel)).rejects.toMatchObject({
      message: 'ERROR.NO_LONGER_ON_DEVICE',
    });
    // Waits for the sending to end, so that it does not run on into the next test.
    await sending;
  });

  it('deletes a vessel of the device with what trips choose of it, wherever the application is killed', async () => {
    const found = new Set<string>();
    // Each round allows one more write than the last, so the deletion is cut off at every write in
    // turn until a round gets through.
    for (let writes = 0, isDeleted = false; !isDeleted; writes++) {
      const storage = new FakeStorage();
      await open(storage);
      await goOffline();
      const vessel = await vessels.save(newVessel('Gone'));
      // Everything about the new vessel is written before the limit is set, so that only writes of
      // the deletion count.
      await entities.persist();
      storage.writesLeft = writes;
      // Not awaited, since a deletion that is cut off may never settle.
      void vessels.deleteAll([vessel]).then(() => (isDeleted = true));
      // Goes on when the deletion is done or when it has tried one write more than allowed.
      await vi.waitFor(() => expect(isDeleted || storage.writesLeft < 0).toBe(true));

      // Starts again from whatever the storage held at that moment, as after a restart.
      await open(new FakeStorage(storage.content));
      const types = ['VesselVO', 'VesselSnapshotVO', 'Trash#VesselVO'];
      const lists = await Promise.all(types.map((type) => entities.loadAll(type)));
      found.add(lists.map(({ data }) => data.length).join());
    }
    // Two states are allowed: vessel and snapshot present with an empty trash, or both gone with
    // one entry in the trash. A result such as '0,1,0' would mean a deletion done by halves.
    expect([...found]).toEqual(['1,1,0', '0,0,1']);
  }, 60_000);

  it('corrects a vessel of the device also where a trip or a waiting landing names it', async () => {
    await goOffline();
    const vessel = await vessels.save(newVessel('Fazi'));
    const vesselSnapshot = { id: vessel.id, exteriorMarking: 'GV Fazi' };
    // Names the vessel with a copy of its marking, and that copy must follow the correction.
    const trip = { id: -1, vesselSnapshot, gears: [{ rankOrder: 1 }] };
    await entities.save(trip, { entityName: 'TripVO' });
    // Here the vessel is named one level deeper, inside record.
    await entities.save({ id: 1, record: { id: -2, vesselSnapshot } }, { entityName: 'Waiting' });
    vessel.features!.exteriorMarking = 'GV 7';
    await vessels.save(vessel);
    const corrected = { vesselSnapshot: { id: vessel.id, exteriorMarking: 'GV 7' } };
    // Only the snapshot changes; the gears of the trip stay as they were.
    expect(await entities.load(-1, 'TripVO')).toMatchObject({ ...trip, ...corrected });
    expect(await entities.load(1, 'Waiting')).toMatchObject({ record: { id: -2, ...corrected } });
  });

  it('refuses to delete a vessel that a trip of the device names', async () => {
    await goOffline();
    const vessel = await vessels.save(newVessel('Mor'));
    await entities.save({ id: -1, __typename: 'TripVO', vesselSnapshot: { id: vessel.id } });
    // The message names the vessel by marking and name, so the user can tell which one is still in
    // use.
    await expect(vessels.deleteAll([vessel])).rejects.toMatchObject({
      messageParams: { label: 'GV Mor - Mor' },
    });
    // Once no trip names the vessel, the same deletion goes through and takes the snapshot with
    // it.
    await entities.deleteMany([-1], { entityName: 'TripVO' });
    await vessels.deleteAll([vessel]);
    expect(await entities.load(vessel.id!, 'VesselSnapshotVO')).toBeUndefined();
  });
});
