/*
 * Runs the strategy services against a peer that answers their GraphQL operations, from saving and
 * label checks to the efforts of sampling strategies. The peer starts once for the suite, while
 * each test opens it on a renewed device and injects the service anew. Tests that create
 * strategies use labels of their own, so that they do not meet each other's records. Lost answers
 * and failures are set on the peer, and the nested group resets its failures after each test.
 */
import { TestBed } from '@angular/core/testing';
import { firstValueFrom } from 'rxjs';
import { GraphqlService } from '@core/graphql/graphql.service';
import { ReferentialRef } from '@core/model';
import { MethodIds } from '@core/model/model-constants';
import { AppliedPeriod } from '@referential/model/applied-strategy';
import { PmfmStrategy } from '@referential/model/pmfm-strategy';
import { Strategy } from '@referential/model/strategy';
import { PeerFixture } from './peer-fixture';
import { ProgramRefService } from './program-ref.service';
import { SamplingStrategyService } from './sampling-strategy.service';
import { StrategyRefService } from './strategy-ref.service';
import { StrategyMutations } from './strategy.queries';
import { StrategyService } from './strategy.service';

describe('StrategyService', () => {
  let peer: PeerFixture;
  let service: StrategyService;

  // Starting the peer may take longer than the usual limit for a hook, so it gets 60 seconds.
  beforeAll(async () => (peer = await PeerFixture.start()), 60_000);
  afterAll(() => peer.close());
  // The service is injected last, once the device is renewed and the peer is open.
  beforeEach(async () => {
    peer.renewDevice();
    await peer.open();
    service = TestBed.inject(StrategyService);
  });

  /** The same quantity twice at one level, for one gear each, as the editor leaves it. */
  async function createStrategy(label: string): Promise<Strategy> {
    const [pmfmStrategy] = (await service.load(1))!.pmfms!;
    const strategy = Strategy.fromObject({ label, name: label, programId: 1, statusId: 1 });
    // Gear 3 gets a default of 0 and gear 4 a default of 1. The entries are otherwise alike, so
    // only the gear and the default tell which identifier belongs to which.
    strategy.pmfms = [3, 4].map((gearId) => {
      const { pmfm } = pmfmStrategy;
      const acquisitionLevel = ReferentialRef.fromObject({ id: 1, label: 'OPERATION' });
      return PmfmStrategy.fromObject({
        pmfm,
        acquisitionLevel,
        gearIds: [gearId],
        rankOrder: 1,
        defaultValue: gearId - 3,
      });
    });
    return strategy;
  }

  it('gives each part of a new strategy an identifier of its own, and keeps it', async () => {
    const strategy = await createStrategy('NEW-1');
    await service.save(strategy);
    const ids = strategy.pmfms!.map(({ id }) => id);
    // Two different positive identifiers are needed: a shared or missing one would make the set
    // smaller.
    expect(new Set(ids.filter((id) => id! > 0)).size).toBe(2);
    expect(strategy.pmfms!.map(({ strategyId }) => strategyId)).toEqual([strategy.id, strategy.id]);

    // Turning the order round shows that the second save matches the parts by what they are, not
    // by their position in the list.
    strategy.pmfms!.reverse();
    await service.save(strategy);
    expect(strategy.pmfms!.map(({ id }) => id)).toEqual([...ids].reverse());
    // Asks the server itself, since an answer from the cache would not prove what was stored.
    const stored = await service.load(strategy.id!, { fetchPolicy: 'network-only' });
    expect(stored!.pmfms!.map(({ id, gearIds, defaultValue }) => [id, gearIds, defaultValue]))
      // A default of 0 is one.
      .toEqual([
        [ids[1], [4], 1],
        [ids[0], [3], 0],
      ]);
  });

  it('goes on with a new strategy that the server has saved, though the answer got lost', async () => {
    const strategy = await createStrategy('NEW-3');
    // The save still has to settle and fill in the identifiers, although its own answer never
    // arrives.
    await peer.set({ lostAnswers: ['saveStrategy'] });
    await service.save(strategy);
    expect(strategy.pmfms!.every(({ id }) => id! > 0)).toBe(true);
    strategy.comments = 'again';
    await service.save(strategy);
    // Exactly one record may match: two would mean that the second save had created another
    // strategy instead of updating the first.
    const { data } = await service.loadAll(0, 10, 'id', 'asc', { levelId: 1, label: 'NEW-3' });
    expect(data).toMatchObject([{ id: strategy.id, comments: 'again' }]);

    // A separate object with the same label is a different case: it must be refused, and must not
    // take over the identifier of the stored strategy.
    const taken = await createStrategy('NEW-3');
    await expect(service.save(taken)).rejects.toBeDefined();
    expect(taken.id).toBeUndefined();
  });

  it('tells the server which default values are empty, and none that it would not understand', () => {
    const pmfm = { id: 1, type: 'double' } as const;
    // An entry with this method carries no default to the server, even where the model holds 5.
    const computed = { id: MethodIds.CALCULATED };
    const strategy = Strategy.fromObject({
      pmfms: [{ pmfm, defaultValue: 0 }, { pmfm }, { pmfm, defaultValue: 5, method: computed }],
      denormalizedPmfms: [{ id: 1 }],
    });
    const sent = service.asObject(strategy);
    expect(sent).not.toHaveProperty('denormalizedPmfms');
    // A default of 0 stays 0 and a missing one is sent as null, which empties it. The calculated
    // entry has no default at all, so not even a null is sent.
    const defaults = (sent['pmfms'] as PmfmStrategy[]).map(({ defaultValue }) => defaultValue);
    expect(defaults).toEqual([0, null, undefined]);
  });

  it('tells the server what an entry does not measure any more', () => {
    const parameter = { id: 3, label: 'WEIGHT' };
    const strategy = Strategy.fromObject({
      pmfms: [
        { id: 1, parameter },
        { id: 2, pmfmId: 8 },
      ],
    });
    // The first entry is known by its parameter and the second by its PMFM; whatever an entry does
    // not use has to be an explicit null.
    const others = { matrix: null, fraction: null, method: null };
    expect(service.asObject(strategy)['pmfms']).toMatchObject([
      { ...others, pmfmId: null, parameter },
      { ...others, pmfmId: 8, parameter: null },
    ]);
  });

  it('lets lists and data screens follow what is saved and deleted', async () => {
    // Collects the labels of each list that arrives, so that the last element is what an open
    // screen shows now.
    const labels: (string | undefined)[][] = [];
    const filter = { levelId: 1 };
    const follow = service
      .watchAll(0, 10, 'label', 'asc', filter)
      .subscribe(({ data }) => labels.push(data.map(({ label }) => label)));
    const programs = TestBed.inject(ProgramRefService);
    const strategies = TestBed.inject(StrategyRefService);
    // Reads as a data screen does. It is called before the save too, so that an outdated empty
    // answer would show up afterwards.
    const gearsOf = () => programs.loadProgramPmfms('SEA-OBS', { strategyLabel: 'NEW-2' });
    await vi.waitFor(() => expect(labels).toHaveLength(1));
    expect(await gearsOf()).toEqual([]);

    const strategy = await createStrategy('NEW-2');
    await service.save(strategy);
    // No waiting here: a save settles only after the open lists are read again. The deletion below
    // gives no such promise, hence its waitFor.
    expect(labels.at(-1)).toContain('NEW-2');
    // The two entries measure the same PMFM with different gears, and a data screen gets one for
    // both.
    expect(await gearsOf()).toHaveLength(1);
    expect((await strategies.loadByLabel('NEW-2'))?.id).toBe(strategy.id);

    // The second strategy was never saved and has no identifier; it must not hinder the deletion
    // of the first.
    await service.deleteAll([strategy, new Strategy()]);
    await vi.waitFor(() => expect(labels.at(-1)).not.toContain('NEW-2'));
    expect(await gearsOf()).toEqual([]);
    expect(await strategies.loadByLabel('NEW-2')).toBeUndefined();
    follow.unsubscribe();
  });

  it('knows which labels are free', async () => {
    const exists = (excludedIds?: number[], programId = 2) =>
      service.existsByLabel('2026-BIO-0001', { programId, excludedIds });
    // Strategy 3 holds this label in program 2. Leaving it out frees the label, as an editor needs
    // for the strategy it is showing, and in program 1 nobody uses it.
    expect(await exists()).toBe(true);
    expect(await exists([3])).toBe(false);
    expect(await exists([], 1)).toBe(false);
    await expect(service.existsByLabel(' ')).rejects.toThrow('Missing argument');
    // Four digits are asked for, so the number 4 is padded to 0004.
    expect(await service.computeNextLabel(2, '2026-BIO-', 4)).toBe('2026-BIO-0004');
  });

  it('tells that a strategy was changed elsewhere', async () => {
    const change = firstValueFrom(service.listenChanges(2));
    // The change must not happen before the peer has received the subscription, or it could be
    // missed and the promise would stay open.
    await vi.waitFor(async () =>
      expect((await peer.takeLog()).map(({ operation }) => operation)).toContain(
        'UpdateReferential',
      ),
    );
    const strategy = (await service.load(2))!;
    await service.save(strategy);
    // The date is what the message carries, and it has to equal the one that the save copied into
    // the strategy.
    expect((await change)?.updateDate?.toISOString()).toBe(strategy.updateDate?.toISOString());
  });

  describe('with samples', () => {
    let sampling: SamplingStrategyService;
    const filter = { levelId: 2 };
    // Makes the counting of samples fail while the strategies themselves can still be read.
    const breakExtraction = () =>
      peer.set({ failures: [{ operation: 'StrategyEffort', code: 500, message: 'down' }] });

    beforeEach(() => (sampling = TestBed.inject(SamplingStrategyService)));
    afterEach(() => peer.set({ failures: [] }));

    it('counts them by quarter, however often it is asked', async () => {
      const [sole, monkfish] = (await sampling.loadAll(0, 10, 'label', 'asc', filter)).data;
      // Asked twice on purpose: adding the counts up again would double the efforts checked below.
      await sampling.hasEffort(sole);
      expect(await sampling.hasEffort(sole)).toBe(true);
      // In the second quarter 60 are expected and 15 realized, so 45 are missing; in the first all
      // 40 are there.
      const quarters = [1, 2].map((quarter) => sole.effortByQuarter[quarter]);
      expect(
        quarters.map(({ expectedEffort, realizedEffort, missingEffort }) => [
          expectedEffort,
          realizedEffort,
          missingEffort,
        ]),
      ).toEqual([
        [40, 40, 0],
        [60, 15, 45],
      ]);
      expect(sole.parameterGroups).toEqual(['AGE', 'SEX', 'WEIGHT', 'LENGTH', 'MATURITY']);
      expect(monkfish.hasRealizedEffort).toBe(false);
    });

    it('finds what is expected at a date', async () => {
      const effort = async (date: string) =>
        (await sampling.loadStrategyEffortByDate('BIO-PORT', '2026-BIO-0001', date))
          ?.expectedEffort;
      // May lies in the second quarter, where 60 are expected. The same day of 2025 and a day in
      // the third quarter of 2026 have no effort planned.
      expect(await effort('2026-05-10T08:00:00Z')).toBe(60);
      expect(await effort('2025-05-10T08:00:00Z')).toBeUndefined();
      expect(await effort('2026-08-10T08:00:00Z')).toBeUndefined();
      // In Martinique, four hours behind UTC, this instant is still 20:00 on 30 June, so the
      // second quarter with its 60 applies.
      vi.stubEnv('TZ', 'America/Martinique');
      expect(await effort('2026-07-01T00:00:00Z')).toBe(60);
      vi.unstubAllEnvs();
    });

    it('finds what was planned elsewhere since', async () => {
      const find = () =>
        sampling.loadStrategyEffortByDate('BIO-PORT', '2026-BIO-0001', '2026-11-10T08:00:00Z');
      // This first search finds nothing, and its result must not hide the period added next.
      expect(await find()).toBeUndefined();
      const strategy = (await service.load(3))!;
      strategy.appliedStrategies[0].appliedPeriods!.push(
        AppliedPeriod.fromObject({
          startDate: '2026-10-01T00:00:00Z',
          endDate: '2026-12-31T00:00:00Z',
          acquisitionNumber: 25,
        }),
      );
      // Sent past the strategy service, so that none of its caches are dropped, and with
      // 'no-cache' so that Apollo does not store the answer. The change thus looks like one made
      // on another device.
      await TestBed.inject(GraphqlService).mutate({
        mutation: StrategyMutations.save!,
        variables: { data: service.asObject(strategy) },
        fetchPolicy: 'no-cache',
      });
      expect((await find())?.expectedEffort).toBe(25);
    });

    it('shows the list when they cannot be counted, but deletes nothing', async () => {
      await breakExtraction();
      // The failure is reported beside the three rows instead of replacing them.
      const { data, errors } = await sampling.loadAll(0, 10, 'label', 'asc', filter);
      expect(data).toHaveLength(3);
      expect(errors).toHaveLength(1);
      const [sole, monkfish] = data;
      await breakExtraction();
      // Without counts it is unknown whether samples exist, so the deletion is refused.
      await expect(sampling.deleteAll([monkfish])).rejects.toBeTruthy();
      // One strategy with samples blocks the whole call: monkfish is still there to be deleted at
      // the end, which brings the total from 3 to 2.
      await expect(sampling.deleteAll([monkfish, sole])).rejects.toMatchObject({
        message: 'PROGRAM.STRATEGY.ERROR.STRATEGY_HAS_REALIZED_EFFORT',
        messageParams: { label: sole.label },
      });
      await breakExtraction();
      const date = '2026-05-10T08:00:00Z';
      await expect(
        sampling.loadStrategyEffortByDate('BIO-PORT', monkfish.label!, date),
      ).rejects.toBeTruthy();
      // Same identifier, other label: the clone is refused although monkfish itself may go, so an
      // earlier result for the identifier must not be reused.
      const renamed = monkfish.clone();
      renamed.label = '2025-BIO-0002';
      await expect(sampling.deleteAll([renamed])).rejects.toMatchObject({
        messageParams: { label: renamed.label },
      });
      await sampling.deleteAll([monkfish]);
      expect((await sampling.loadAll(0, 10, 'label', 'asc', filter)).total).toBe(2);
    });
  });
});
