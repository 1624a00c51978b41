/*
 * Runs the program service against a test server, the peer, and checks both its answers and the
 * requests that it sends. The peer lives for the whole suite, so what one test saves there is
 * still seen by the next, while the device is renewed before each test. Tests read the log of
 * operations to prove that an answer came from the cache, and edit the stored entries to imitate
 * old or outdated ones.
 */
import { TestBed } from '@angular/core/testing';
import { BehaviorSubject, firstValueFrom, take, toArray } from 'rxjs';
import { Referential } from '@core/model';
import { ConnectionSequence } from '@core/network/connection-sequence';
import { NetworkService } from '@core/network/network.service';
import { ReferentialErrorCodes } from '@core/services/referential-error-codes';
import { Program, ProgramSource } from '@referential/model/program';
import { ParameterService } from './parameter.service';
import { PeerFixture } from './peer-fixture';
import { PmfmService } from './pmfm.service';
import { ProgramRefService } from './program-ref.service';
import { ReferentialService } from './referential.service';
import { StrategyRefService } from './strategy-ref.service';
import { StrategyService } from './strategy.service';

describe('ProgramRefService', () => {
  let peer: PeerFixture;
  let service: ProgramRefService;

  beforeAll(async () => (peer = await PeerFixture.start()), 60_000);
  afterAll(() => peer.close());
  // The device is renewed before the peer is opened, and the service is injected after that.
  // Taking the log last removes the requests of the opening, so that a test counts its own alone.
  beforeEach(async () => {
    peer.renewDevice();
    await peer.open();
    service = TestBed.inject(ProgramRefService);
    await peer.takeLog();
  });

  // Taking the log empties it, so each call returns the names of what was sent since the call
  // before.
  const operations = async () => (await peer.takeLog()).map(({ operation }) => operation);
  const goOffline = () => TestBed.inject(NetworkService).setForceOffline(true);

  /** Whether the depth of the gear is mandatory; nothing when it isn't asked for. */
  async function depthOf(strategyLabel?: string, gear?: string): Promise<boolean | undefined> {
    // Read without a strategy label, so the gear is looked up among those of the first strategy,
    // even when the quantities are then asked of another one.
    const gears = await service.loadGears('SEA-OBS');
    const gearId = gears.find(({ label }) => label === gear)?.id;
    const pmfms = await service.loadProgramPmfms('SEA-OBS', {
      acquisitionLevel: 'OPERATION',
      strategyLabel,
      gearId,
    });
    // The second `map` makes a new array, since `sort` works in place and would otherwise reorder
    // the very list under test.
    expect(pmfms.map(({ rankOrder }) => rankOrder)).toEqual(
      pmfms.map(({ rankOrder }) => rankOrder).sort((a, b) => a! - b!),
    );
    // The quantity may be listed at most once, whatever the gear. When it is absent, `found[0]` is
    // undefined, and so is the result.
    const found = pmfms.filter(({ label }) => label === 'GEAR_DEPTH');
    expect(found.length).toBeLessThan(2);
    return found[0]?.isMandatory;
  }

  it('shows the fields of the strategy and the gear, online and with imported programs', async () => {
    // Strategy, gear, then the expected answer. Without a strategy the first one counts: there the
    // depth is mandatory for GTR and optional for OTB and FPO. An unknown strategy gives an empty
    // list, hence undefined, and not an error.
    const expected: [string | undefined, string | undefined, boolean | undefined][] = [
      [undefined, 'OTB', false],
      [undefined, 'GTR', true],
      [undefined, 'FPO', false],
      ['SEA-OBS-FISH', undefined, false],
      ['SEA-OBS-FISH', 'GTR', true],
      ['SEA-OBS-POTS', undefined, undefined],
      ['unknown', undefined, undefined],
    ];
    const check = async () => {
      for (const [strategy, gear, isMandatory] of expected) {
        // The strategy and the gear are compared along with the answer, so that a failure shows
        // which row it belongs to.
        expect([strategy, gear, await depthOf(strategy, gear)]).toEqual([
          strategy,
          gear,
          isMandatory,
        ]);
      }
    };
    // The first row reads the whole program with its strategies, and the five rows after it are
    // answered from the cache.
    await check();
    // The second time, it looks for the unknown strategy.
    expect(await operations()).toEqual(['ProgramRef', 'ProgramRef']);

    // The import needs the server, so it comes before the network is cut. The cache is emptied in
    // between, so that the second check can only be answered by the imported programs.
    await service.executeImport(new BehaviorSubject(0));
    await service.clearCache();
    await goOffline();
    await check();
    const strategies = TestBed.inject(StrategyRefService);
    // The imported programs also answer for a strategy read by its own label, with its periods and
    // departments.
    const sole = await strategies.loadByLabel('2026-BIO-0001');
    expect(sole?.appliedStrategies[0].appliedPeriods).toHaveLength(2);
    expect(sole?.departments).toHaveLength(1);
    // The label exists, but not within program 1.
    expect(await strategies.loadByLabel('2026-BIO-0001', { programId: 1 })).toBeUndefined();
    // What the device answers offline must not stand in for the server later.
    expect([...peer.storage.content.keys()].filter((key) => key.startsWith('cache#'))).toEqual([]);
  });

  it('shows the fields of a strategy that is newer than the program on the device', async () => {
    await service.loadByLabel('SEA-OBS');
    // Ends with the key that `programKey` builds, and must change along with it.
    const path = 'cache#program#programByLabel|SEA-OBS';
    const kept = (await peer.storage.get<{ value: ProgramSource }>(path))!;
    // Taking one strategy out of the kept copy imitates a strategy created after the device had
    // read the program.
    const strategies = kept.value.strategies!.filter((other) => other!.label !== 'SEA-OBS-FISH');
    await peer.storage.set(path, { ...kept, value: { ...kept.value, strategies } });
    await peer.takeLog();
    expect(await depthOf('SEA-OBS-FISH')).toBe(false);
    expect(await service.loadGears('SEA-OBS', { strategyLabel: 'SEA-OBS-FISH' })).not.toEqual([]);
    // One request for both calls: the quantities make the service read the program again, and the
    // gears find the strategy in the renewed copy.
    expect(await operations()).toEqual(['ProgramRef']);
  });

  // Each row gives the end of the title and a step that is run between the change on the server
  // and the next opening of the page.
  it.each([
    ['since the device has kept it', async () => undefined],
    [
      'while the network was away from an open page',
      async () => {
        await goOffline();
        await TestBed.inject(NetworkService).setForceOffline(false);
        await TestBed.inject(ConnectionSequence).settled();
        await new Promise((resolve) => setTimeout(resolve, 100));
      },
    ],
  ])('follows what others have changed in a strategy %s', async (_when, pass) => {
    // Opens a further page and collects its first programs: with 2, the kept one and then the one
    // that replaces it.
    const open = (shown: number) =>
      firstValueFrom(service.watchByLabel('SEA-OBS').pipe(take(shown), toArray()));
    // Stays open during the whole test, so that the cached program has a listener when the network
    // goes and comes back.
    const page = service.watchByLabel('SEA-OBS').subscribe();
    const count = async () =>
      (await service.loadProgramPmfms('SEA-OBS', { acquisitionLevel: 'TRIP' })).length;
    await open(1);
    expect(await count()).toBe(3);
    // The open page, the second page and the quantities share a single reading.
    expect(await operations()).toEqual(['ProgramRef']);

    const strategies = TestBed.inject(StrategyService);
    const strategy = (await strategies.load(1))!;
    // Copied before the edit, so that the strategy can be put back at the end.
    const before = strategy.clone();
    strategy.pmfms = strategy.pmfms!.filter(({ acquisitionLevel }) => acquisitionLevel !== 'TRIP');
    // On another computer.
    vi.spyOn(strategies, 'clearCache').mockResolvedValue();
    // With `clearCache` silenced, this save leaves the device's entries as they were, just as a
    // save made elsewhere would.
    await strategies.save(strategy);
    await pass();
    // Still 3, because reading the quantities doesn't compare dates. Only a page that opens the
    // program does.
    expect(await count()).toBe(3);
    // The new page first gets the kept program, then the newer one.
    const [old, renewed] = await open(2);
    const { id } = strategy;
    const dateIn = (program: Program) => program.strategies!.find((it) => it.id === id)!.updateDate;
    expect(dateIn(renewed)!.isAfter(dateIn(old))).toBe(true);
    // The renewal has also dropped the list of 3 quantities, so it is made again from the
    // strategy, which has none left for TRIP.
    expect(await count()).toBe(0);
    page.unsubscribe();
    // The peer is shared with the tests that follow, so the former quantities are saved again,
    // under the `updateDate` of the edited strategy.
    await strategies.save(Object.assign(before, { updateDate: strategy.updateDate }));
  });

  it('keeps what a strategy measures no longer than its program, which may change with the next reading', async () => {
    await service.loadByLabel('SEA-OBS');
    const path = 'cache#program#programByLabel|SEA-OBS';
    const kept = (await peer.storage.get<{ written: number }>(path))!;
    // Makes the kept program older than it is, by 3,000,000 on the scale of `written`.
    const written = kept.written - 3_000_000;
    await peer.storage.set(path, { ...kept, written });
    await service.loadProgramPmfms('SEA-OBS');
    const made = [...peer.storage.content].find(([key]) => key.includes('programPmfms'));
    // The list was made just now, yet bears the earlier time of its program. With a time of its
    // own it would outlive the program that it was made from.
    expect(made![1]).toMatchObject({ written });
  });

  it('ends when there is no such program', async () => {
    const error = { code: ReferentialErrorCodes.LOAD_PROGRAM_ERROR };
    // Online first, then offline for the second pass. Both must agree: a plain read gives
    // undefined, while the parts of a program and the watched program fail.
    for (const isOffline of [false, true]) {
      if (isOffline) await goOffline();
      expect(await service.loadByLabel('NONE')).toBeUndefined();
      expect(await service.existsByLabel('NONE')).toBe(false);
      await expect(service.loadProgramPmfms('NONE')).rejects.toMatchObject(error);
      await expect(service.loadTaxonGroups('NONE')).rejects.toMatchObject(error);
      await expect(firstValueFrom(service.watchByLabel('NONE'))).rejects.toMatchObject(error);
    }
    // Still offline here, and this device has neither read nor imported SEA-OBS, so a program that
    // the server does have counts as absent.
    expect(await service.existsByLabel('SEA-OBS')).toBe(false);
  });

  it('suggests the taxa of the program by what is typed', async () => {
    const labels = async (suggested: Promise<{ data: { label?: string; name?: string }[] }>) =>
      (await suggested).data.map(({ label, name }) => label ?? name);
    // Groups take the program as `program`, names take it as `programLabel`.
    const groups = { program: 'SEA-OBS' };
    const all = await labels(service.suggestTaxonGroups('*', groups));
    expect(all.slice(0, 3)).toEqual(['MNZ', 'HKE', 'SOL']);
    // Typed text matches the label whatever its case, or the name, as `Common s` does for SOL.
    expect(await labels(service.suggestTaxonGroups('hk', groups))).toEqual(['HKE']);
    expect(await labels(service.suggestTaxonGroups('Common s', groups))).toEqual(['SOL']);
    // The program has no group of its own.
    expect(await labels(service.suggestTaxonGroups('HKE', { program: 'BIO-PORT' }))).toEqual([
      'HKE',
    ]);

    const monkfish = (await service.loadTaxonGroups('SEA-OBS'))[0];
    const filter = { programLabel: 'SEA-OBS', taxonGroupId: monkfish.id };
    const names = (await service.suggestTaxonNames('', filter)).data.map(({ name }) => name);
    expect(names.length).toBeGreaterThan(1);
    const typed = await service.suggestTaxonNames(names[0], filter);
    expect(typed.data.map(({ name }) => name)).toEqual([names[0]]);
    // The group has names, but none that match: the result stays empty and the search doesn't
    // widen to the reference data.
    expect((await service.suggestTaxonNames('zzz', filter)).data).toEqual([]);
    // No group of this number: the search goes on without it.
    const others = await service.suggestTaxonNames('Solea solea', { taxonGroupId: 9999 });
    expect(others.data.map(({ name }) => name)).toEqual(['Solea solea']);
    // A field tells by the total that its list goes on.
    expect(await service.suggestTaxonNames('*', {})).toMatchObject({
      data: { length: 30 },
      total: 52,
    });
  });

  it('shares one subscription of a program, and starts a new one after the last listener', async () => {
    const seen: string[] = [];
    const changes = service.listenChanges(1);
    const subscriptions = ['a', 'b'].map((name) => changes.subscribe(() => seen.push(name)));
    // Each try takes the log, so the check after it sees only what was sent later.
    await vi.waitFor(async () => expect(await operations()).toContain('UpdateProgram'));
    expect(await operations()).toEqual([]);
    subscriptions.forEach((subscription) => subscription.unsubscribe());
    // Both listeners have left, so this one must cause a new `UpdateProgram` request.
    const last = service.listenChanges(1).subscribe();
    await vi.waitFor(async () => expect(await operations()).toEqual(['UpdateProgram']));
    last.unsubscribe();
  });

  it('follows at once what an administrator changes in the reference data', async () => {
    const referentials = TestBed.inject(ReferentialService);
    const pmfms = TestBed.inject(PmfmService);
    const parameters = TestBed.inject(ParameterService);
    // Asks the service again at each call, so that it shows what a form would get right after a
    // save.
    const shown = async (searched: string) => {
      const level = { acquisitionLevel: 'OPERATION' };
      return (await service.loadProgramPmfms('SEA-OBS', level)).find(
        ({ label }) => label === searched,
      )!;
    };
    const depth = (await pmfms.load((await shown('GEAR_DEPTH')).id!))!;
    depth.maxValue = 1234;
    await pmfms.save(depth);
    expect(await shown('GEAR_DEPTH')).toMatchObject({ maxValue: 1234 });

    const survival = 'SURVIVAL_SAMPLING_TYPE';
    // The qualitative values belong to the parameter, which is reached through the PMFM. Saving
    // the parameter must therefore also renew the lists made from programs.
    const { parameter } = (await pmfms.load((await shown(survival)).id!))!;
    const edited = (await parameters.load(parameter!.id!))!;
    edited.qualitativeValues![0].name = 'Renamed';
    await parameters.save(edited);
    expect((await shown(survival)).qualitativeValues).toContainEqual(
      expect.objectContaining({ name: 'Renamed' }),
    );

    const [program] = await referentials.saveAll([
      new Referential({ entityName: 'Program', label: 'SHORT', name: 'Short-lived' }),
    ]);
    // This answer puts the program in the cache, so the deletion has to clear it before the next
    // check can be false.
    expect(await service.existsByLabel('SHORT')).toBe(true);
    await referentials.deleteAll([program]);
    expect(await service.existsByLabel('SHORT')).toBe(false);
  });

  it("uses the second server's quantities after a change of server", async () => {
    const second = await PeerFixture.start();
    try {
      await second.open();
      const strategies = TestBed.inject(StrategyService);
      const strategy = await strategies.load(1);
      const kept = strategy!.pmfms!.filter(({ acquisitionLevel }) => acquisitionLevel === 'TRIP');
      // Leaves the second server with one TRIP quantity where the first has 3, so that the count
      // tells which server has answered.
      strategy!.pmfms = kept.slice(0, 1);
      await strategies.save(strategy!);

      const count = async () => {
        // Injected at each call, to get the instance that is in place after the latest `open`.
        const programs = TestBed.inject(ProgramRefService);
        return (await programs.loadProgramPmfms('SEA-OBS', { acquisitionLevel: 'TRIP' })).length;
      };
      await peer.open();
      expect(await count()).toBe(3);
      // The second server is opened on the storage of the first, with its kept programs. If those
      // still answered, the count would be 3.
      await second.open('admin@example.org', peer.storage);
      expect(await count()).toBe(1);
    } finally {
      // Closed even when a check fails; the shared peer is left to `afterAll`.
      await second.close();
    }
  });
});
