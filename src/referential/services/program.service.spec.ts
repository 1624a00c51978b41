/*
 * Runs `ProgramService` against a peer that is started once and serves all tests, while the device
 * is renewed and the services are injected anew before each. The tests follow a program through
 * reading, saving and deleting, and check what other parts see of it: data screens through
 * `ProgramRefService`, strategies through `StrategyService`, and open lists. The last one fills
 * the device's storage and reads without network.
 */
import { TestBed } from '@angular/core/testing';
import { NetworkService } from '@core/network/network.service';
import { EntitiesStorage } from '@core/storage/entities-storage';
import { Program } from '@referential/model/program';
import { ProgramProperties } from '@referential/model/program-options';
import { PeerFixture } from './peer-fixture';
import { ProgramRefService } from './program-ref.service';
import { ProgramService } from './program.service';
import { StrategyService } from './strategy.service';

describe('ProgramService', () => {
  let peer: PeerFixture;
  let service: ProgramService;

  // Starting the peer may take up to 60 seconds, far more than a test is normally given.
  beforeAll(async () => (peer = await PeerFixture.start()), 60_000);
  afterAll(() => peer.close());
  beforeEach(async () => {
    peer.renewDevice();
    await peer.open();
    service = TestBed.inject(ProgramService);
  });

  const labelsOf = (programs: Program[]) => programs.map(({ label }) => label);

  it('keeps the strategies of a program that is read and saved, and lets data screens follow', async () => {
    const programs = TestBed.inject(ProgramRefService);
    const isSaleAsked = async () =>
      (await programs.loadByLabel('SEA-OBS'))?.getPropertyAsBoolean(
        ProgramProperties.TRIP_SALE_ENABLE,
      );
    // This first read matters: if its answer were still in use after the save, the check below
    // would get `true` again.
    expect(await isSaleAsked()).toBe(true);
    const program = (await service.load(1))!;
    program.properties[ProgramProperties.TRIP_SALE_ENABLE.key] = 'false';
    await service.save(program);
    expect(await isSaleAsked()).toBe(false);
    // The program was read without its strategies, and saving it must not be taken as a wish to
    // delete them.
    expect(await TestBed.inject(StrategyService).load(1)).toMatchObject({ programId: 1 });
  });

  it('creates a program with its strategies, shows it in open lists, and deletes it', async () => {
    const lists: (string | undefined)[][] = [];
    const follow = service
      .watchAll(0, 100, null, null, { searchText: 'NEW' })
      .subscribe(({ data }) => lists.push(labelsOf(data)));
    // Waits for the empty first result, so that a later list with the program can come only from
    // an update of the open query.
    await vi.waitFor(() => expect(lists).toEqual([[]]));

    // The first strategy gets the default status 1; the second keeps its 0, which is a value and
    // not a gap.
    const strategies = [{ label: 'NEW-1' }, { label: 'NEW-2', statusId: 0 }];
    const program = Program.fromObject({ label: 'NEW', name: 'New', strategies });
    await service.save(program);
    // The given object itself is completed by the save, strategies included.
    expect(program).toMatchObject({
      id: expect.any(Number),
      statusId: 1,
      strategies: [
        { programId: program.id, statusId: 1 },
        { programId: program.id, statusId: 0 },
      ],
    });
    await vi.waitFor(() => expect(lists.at(-1)).toEqual(['NEW']));
    expect(await service.existsByLabel('NEW')).toBe(true);
    expect(await service.existsByLabel('NEW', { excludedIds: [program.id!] })).toBe(false);

    await service.delete(program);
    await vi.waitFor(() => expect(lists.at(-1)).toEqual([]));
    follow.unsubscribe();
  });

  it('lists the programs of the device while there is no network', async () => {
    // Stored as B, A, C with ids 0, 1, 2. A page of two must hold A and B, so sorting by label has
    // to come before cutting the page.
    const stored = ['B', 'A', 'C'].map((label, id) => ({ id, label, statusId: 1 }));
    await TestBed.inject(EntitiesStorage).saveAll(stored, { entityName: 'ProgramVO' });
    await TestBed.inject(NetworkService).setForceOffline(true);
    expect(labelsOf((await service.loadAll(0, 2)).data)).toEqual(['A', 'B']);
    expect(labelsOf((await service.loadAll(0, 9, null, null, { searchText: 'C' })).data)).toEqual([
      'C',
    ]);
  });
});
