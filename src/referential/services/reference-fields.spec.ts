/*
 * Tries the services behind the search fields of data forms against a running peer, online and
 * offline. Most tests read or import something while connected, then call `goOffline` and expect
 * the device to answer the same questions. Others count the requests in the peer's log to tell
 * whether an answer came from the cache. The log is emptied before each test, so the counts hold
 * for that test alone.
 */
import { TestBed } from '@angular/core/testing';
import { gql } from '@apollo/client/core';
import { BehaviorSubject } from 'rxjs';
import { GraphqlService } from '@core/graphql/graphql.service';
import { Person, StatusIds } from '@core/model';
import { NetworkService } from '@core/network/network.service';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { EntitiesStorage } from '@core/storage/entities-storage';
import { VesselSnapshot } from '@referential/model/vessel-snapshot';
import { MetierRefService } from './metier-ref.service';
import { PeerFixture } from './peer-fixture';
import { PersonService } from './person.service';
import { PmfmService } from './pmfm.service';
import { ReferentialRefService } from './referential-ref.service';
import { VesselSnapshotService } from './vessel-snapshot.service';

describe('Reference data of the fields of data forms', () => {
  let peer: PeerFixture;

  beforeAll(async () => (peer = await PeerFixture.start()), 60_000);
  afterAll(() => peer.close());
  beforeEach(async () => {
    peer.renewDevice();
    await peer.open();
    // Takes away what opening has logged; the tests below count or read their own requests.
    await peer.takeLog();
  });

  const goOffline = () => TestBed.inject(NetworkService).setForceOffline(true);
  // The import reports its progress by raising this value from 0.
  const progression = () => new BehaviorSubject(0);

  it('creates, edits and deletes one person in one visit', async () => {
    const service = TestBed.inject(PersonService);
    const find = async () =>
      (await service.suggest('Newcomer')).data.map(({ firstName }) => firstName);
    // Asked before the person exists, so that a kept empty answer would be noticed after the save.
    expect(await find()).toEqual([]);
    const person = Person.fromObject({
      firstName: 'Ann',
      lastName: 'Newcomer',
      email: 'Ann@example.org',
      statusId: StatusIds.ENABLE,
      department: { id: 1 },
      profiles: ['USER'],
    });
    await service.saveAll([person]);
    expect(person.id).toBeGreaterThan(0);
    // The same object is saved twice, which needs the id from the first save; otherwise a second
    // person would appear in the list.
    person.firstName = 'Anna';
    await service.saveAll([person]);
    expect(await find()).toEqual(['Anna']);
    // The new person has no id and must not disturb the deletion of the other.
    await service.deleteAll([person, new Person()]);
    expect(await find()).toEqual([]);
  });

  it('finds persons offline by name or department, but not those already chosen', async () => {
    const service = TestBed.inject(PersonService);
    const share = progression();
    // The import is given 10 points of the progress and is expected to have used 9 of them at its
    // end.
    await service.executeImport(share, { maxProgression: 10 });
    expect(share.value).toBeCloseTo(9);
    await goOffline();
    const { data: all } = await service.suggest('*');
    expect(all.length).toBeGreaterThan(1);
    const [{ id, lastName, department }] = all;
    // Without its first letter and in capitals, the name must still match: the search looks inside
    // names and ignores case.
    const found = await service.suggest(lastName!.slice(1).toUpperCase());
    expect(found.data.map((person) => person.id)).toContain(id);
    // The chosen person belongs to this department and would match, so its absence is due to
    // `excludedIds`.
    const colleagues = await service.suggest(department!.name!, { excludedIds: [id!] });
    expect(colleagues.data.map((person) => person.id)).not.toContain(id);
    expect(await service.suggest('nobody')).toEqual({ data: [], total: 0 });
  });

  it('keeps vessels made on the device when it imports those of the server', async () => {
    const service = TestBed.inject(VesselSnapshotService);
    const entities = TestBed.inject(EntitiesStorage);
    // A negative id marks a vessel that exists on this device alone.
    const own = VesselSnapshot.fromVessel({
      id: -1,
      statusId: StatusIds.TEMPORARY,
      features: { name: 'Morning Star', exteriorMarking: 'XX 1' },
    })!;
    await entities.save(own.asObject({ keepTypename: true }), { entityName: 'VesselSnapshotVO' });
    // Imported twice, since the second import meets the vessels stored by the first and must spare
    // the device's own one again.
    await service.executeImport(progression());
    await service.executeImport(progression());
    // Read while still connected, to have a server vessel to look for offline.
    const online = await service.loadAll(0, 100);

    expect((await service.load(-1))?.name).toBe('Morning Star');
    // A missing vessel is answered in two ways: an unknown negative id is an error, an unknown
    // positive one gives null.
    await expect(service.load(-2)).rejects.toMatchObject({
      message: 'REFERENTIAL.ERROR.LOAD_REFERENTIAL_ERROR',
    });
    expect(await service.load(9999)).toBeNull();
    await goOffline();
    const marks = async (text: string, synchronizationStatus?: string) =>
      (await service.suggest(text, { synchronizationStatus })).data.map(
        ({ exteriorMarking }) => exteriorMarking,
      );
    // The text runs from the middle of one word into the next, so names are searched at any place.
    expect(await marks('ning st')).toEqual(['XX 1']);
    // The device's own vessel counts as `DIRTY`, not as `SYNC`, and with `DIRTY` even `*` finds no
    // imported one.
    expect(await marks('ning st', 'SYNC')).toEqual([]);
    expect(await marks('*', 'DIRTY')).toEqual(['XX 1']);
    const { registrationCode, exteriorMarking } = online.data[0];
    expect(await marks(registrationCode!)).toEqual([exteriorMarking]);
    // Unlike names, registration codes match from their beginning: without the first two
    // characters nothing is found.
    expect(await marks(registrationCode!.slice(2))).toEqual([]);
  });

  it('finds without import the vessels of trips that were read before', async () => {
    const service = TestBed.inject(VesselSnapshotService);
    // A plain query, as a trip screen might send it. The vessel nested in its answer is all that
    // the device learns of it.
    const trip = await TestBed.inject(GraphqlService).query<{
      data: { vesselSnapshot: { id: number; name: string } };
    }>({
      query: gql`
        {
          data: trip(id: 8) {
            id
            vesselSnapshot {
              id
              name
              exteriorMarking
              vesselStatusId
              basePortLocation {
                id
                label
                entityName
              }
            }
          }
        }
      `,
    });
    const { id, name } = trip.data.vesselSnapshot;
    // Makes the service believe that nothing was imported for offline use.
    vi.spyOn(TestBed.inject(LocalSettingsService), 'hasOfflineFeature').mockReturnValue(false);
    // As it stays on the device that has made and sent it.
    const sent = { id: 7777, name: 'Morning Star', vesselStatusId: StatusIds.TEMPORARY };
    // With this vessel the storage is not empty, yet the search must still reach the one that came
    // with the trip.
    await TestBed.inject(EntitiesStorage).save(sent, { entityName: VesselSnapshot.TYPENAME });
    await goOffline();
    const { data, total } = await service.suggest(name.slice(0, 5), { statusIds: [1, 2] });
    const [found] = data;
    expect(total).toBe(1);
    expect(found).toMatchObject({ id, name, basePortLocation: { label: expect.any(String) } });
    expect(await service.load(id)).toMatchObject({ name });
  });

  it('suggests metiers that a vessel practises, and offline all that match', async () => {
    const service = TestBed.inject(MetierRefService);
    const filter = {
      programLabel: 'SEA-OBS',
      vesselId: 1,
      date: '2026-05-10T08:00:00Z',
      tripId: 5,
    };
    await service.suggest('*', filter);
    const [{ variables }] = await peer.takeLog();
    // The service adds the page size of 30 and the enabled status by itself; the rest of the
    // filter reaches the server unchanged.
    expect(variables).toMatchObject({ size: 30, filter: { ...filter, statusIds: [1] } });
    const { data: metiers } = await service.loadAll(0, 100, null, null, {});
    // A field tells by the total that its list goes on.
    expect(await service.loadAll(0, 1, null, null, {})).toMatchObject({ total: metiers.length });
    // Loaded while connected, as the measure for what the device must give back later.
    const { gear, taxonGroup } = (await service.load(metiers[0].id!))!;
    // Given a metier instead of a text, `suggest` returns just that one.
    expect(await service.suggest(metiers[0])).toEqual({ data: [metiers[0]] });

    const refs = TestBed.inject(ReferentialRefService);
    // Gears and taxon groups are imported along with the metiers, whose labels and names are
    // compared below.
    const entityNames = ['Metier', 'MetierTaxonGroup', 'Gear'];
    await refs.executeImport(progression(), { entityNames });
    await goOffline();
    expect(await service.load(metiers[0].id!)).toMatchObject({
      gear: { id: gear!.id, label: gear!.label },
      taxonGroup: { label: taxonGroup!.label, name: taxonGroup!.name },
    });
    // Offline, neither the vessel and trip nor a level of 9999 narrows the list; the text alone
    // still finds the metier.
    const found = await service.suggest(metiers[0].label, { ...filter, levelId: 9999 });
    expect(found.data.map(({ id }) => id)).toContain(metiers[0].id);
  });

  it('keeps no PMFM that was found by its parameter, whose name the server may give it', async () => {
    const service = TestBed.inject(PmfmService);
    // The same search twice must make two requests; a cached answer would leave one in the log.
    for (const _ of [1, 2]) await service.suggest('AGE', { searchJoin: 'parameter' });
    expect(await peer.takeLog()).toHaveLength(2);
  });

  it('saves PMFMs and finds them by groups of parameters', async () => {
    const service = TestBed.inject(PmfmService);
    const groups = { AGE: ['AGE'], NONE: [] };
    const ageIds = async () => (await service.loadIdsGroupByParameterLabels(groups)).AGE;
    const before = await ageIds();
    await ageIds();
    // Two calls with two groups made one request: the second call was served from the cache, and
    // the empty group `NONE` added none.
    expect(await peer.takeLog()).toHaveLength(1);

    const [age] = (await service.suggest('AGE', { searchAttribute: 'label' })).data;
    expect(age.parameter?.label).toBe('AGE');
    const pmfm = (await service.load(age.id!))!.clone();
    // Without id and update date the copy is saved as a new PMFM.
    Object.assign(pmfm, { id: undefined, updateDate: undefined, label: 'AGE_2' });
    await service.save(pmfm);
    // The ids were cached above, so finding the new one at the end shows that saving renews them.
    expect(await ageIds()).toEqual([...before, pmfm.id]);
    expect(await service.existsByLabel('AGE_2')).toBe(true);
    expect(await service.existsByLabel('AGE_2', { excludedIds: [pmfm.id!] })).toBe(false);

    // Somebody else saves it, too: only a read past the cache lets the next save succeed.
    const other = (await service.load(pmfm.id!))!;
    await service.save(pmfm);
    // `other` was read before the save above and carries the older state, which the server refuses
    // with code 521.
    await expect(service.save(other)).rejects.toMatchObject({ code: 521 });
    const fresh = await service.load(pmfm.id!, { fetchPolicy: 'network-only' });
    await service.save(fresh!);
    await service.delete(fresh!);
    // Deleting has to renew the cached ids as well, or the deleted PMFM would still be listed.
    expect(await ageIds()).toEqual(before);
  });
});
