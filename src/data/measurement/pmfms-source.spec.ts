/*
 * Exercises PmfmsSource against a mocked loadProgramPmfms, so that a test decides what the program
 * answers, how late, and whether it fails. Queries go in through `set`, and the result is awaited
 * with `ready()` or a short sleep, because a load starts only in a microtask after the call. The
 * mock is shared by the tests and reset before each one, while `create` builds a new source.
 * ConnectionSequence and RenewedPrograms are taken from the same TestBed that the source injects
 * from, so events raised on them reach it.
 */
import { TestBed } from '@angular/core/testing';
import { sleep } from '@core/functions';
import { ConnectionSequence } from '@core/network/connection-sequence';
import { Peer } from '@core/network/peer';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { ProgramRefService } from '@referential/services/program-ref.service';
import { RenewedPrograms } from '@referential/services/renewed-programs';
import { MapPmfms, PmfmsSource } from './pmfms-source';

const listOf = (...ids: number[]) =>
  ids.map((id) => DenormalizedPmfmStrategy.fromObject({ id, type: 'integer', isMandatory: true }));

describe('PmfmsSource', () => {
  const loadProgramPmfms = vi.fn();

  // PmfmsSource calls `inject` while it is constructed, so it has to be built within an injection
  // context. The mocked service must be configured before that, as TestBed refuses changes once
  // something was injected.
  function create(mapPmfms?: MapPmfms, isInUse?: () => boolean): PmfmsSource {
    TestBed.configureTestingModule({
      providers: [{ provide: ProgramRefService, useValue: { loadProgramPmfms } }],
    });
    return TestBed.runInInjectionContext(() => new PmfmsSource({ mapPmfms, isInUse }));
  }

  const ids = (source: PmfmsSource) => source.pmfms?.map(({ id }) => id);

  // Vitest runs a function returned by `beforeEach` as a teardown. `mockReset` returns the mock
  // itself, so `void` drops it.
  beforeEach(() => void loadProgramPmfms.mockReset());

  it('loads once for what is set in one turn, and keeps the program that a later change lacks', async () => {
    loadProgramPmfms.mockResolvedValue(listOf(1));
    const source = create();
    source.set({ programLabel: 'SEA' });
    source.set({ acquisitionLevel: 'TRIP' });
    await source.ready();
    // A null label keeps the former 'SEA'. The new gear alone makes the query differ, which leads
    // to the second call.
    source.set({ programLabel: null, gearId: 7 });
    await source.ready();
    expect(loadProgramPmfms.mock.calls).toEqual([
      ['SEA', expect.objectContaining({ acquisitionLevel: 'TRIP', gearId: undefined })],
      ['SEA', expect.objectContaining({ acquisitionLevel: 'TRIP', gearId: 7 })],
    ]);
  });

  it('shows the list of the last gear, even when the first answer comes later', async () => {
    loadProgramPmfms.mockImplementation(async (_label, { gearId }) => {
      await sleep(gearId === 1 ? 20 : 0);
      return listOf(gearId);
    });
    const source = create();
    source.set({ programLabel: 'SEA', acquisitionLevel: 'TRIP', gearId: 1 });
    // Lets the debounce hand the first request on, so that the slow load for gear 1 really starts.
    // Without this pause both calls would fall into one turn and only gear 2 would be loaded.
    await Promise.resolve().then(() => undefined);
    source.set({ gearId: 2 });
    // 40 ms outlast the 20 ms of gear 1, so a late answer that was not dropped by `switchMap`
    // would show up here.
    await sleep(40);
    expect(ids(source)).toEqual([2]);
  });

  it('tells why nothing could be loaded, and loads again when asked for something else', async () => {
    vi.spyOn(console, 'error').mockReturnValue();
    const error = { code: 5, message: 'ERROR.UNKNOWN_NETWORK_ERROR' };
    loadProgramPmfms.mockRejectedValueOnce(error).mockResolvedValue(listOf(3));
    const source = create();
    source.set({ programLabel: 'SEA', acquisitionLevel: 'TRIP' });
    // The list is null after a failure, and `ready` lets that through only because `error` is set.
    expect(await source.ready()).toBeUndefined();
    expect([source.error, source.loading]).toEqual([error, false]);
    source.set({ acquisitionLevel: 'LANDING' });
    await source.ready();
    expect([ids(source), source.error]).toEqual([[3], undefined]);
  });

  it('loads again what has failed, and nothing else, once a server answers', async () => {
    vi.spyOn(console, 'error').mockReturnValue();
    loadProgramPmfms.mockRejectedValueOnce({ code: 5 }).mockResolvedValue(listOf(3));
    const source = create();
    const connection = TestBed.inject(ConnectionSequence);
    connection.join('peer', async () => new Peer());
    source.set({ programLabel: 'SEA', acquisitionLevel: 'TRIP' });
    await source.ready();
    // The first round repeats the failed load; the second finds no error and keeps the list. One
    // failed call and one repeated call make the two expected below.
    for (let time = 0; time < 2; time++) {
      await connection.connect(undefined, () => true);
      await connection.settled();
      expect((await source.ready())?.map(({ id }) => id)).toEqual([3]);
    }
    expect(loadProgramPmfms).toHaveBeenCalledTimes(2);
  });

  it('takes the newer list of a program, unless the user has begun to type', async () => {
    loadProgramPmfms.mockResolvedValueOnce(listOf(1)).mockResolvedValue(listOf(1, 2));
    let isInUse = true;
    const source = create(undefined, () => isInUse);
    source.set({ programLabel: 'SEA', acquisitionLevel: 'TRIP' });
    await source.ready();
    const seen: (number | undefined)[] = [];
    // The subject emits its present list on subscription, so `seen` starts with 1. A null sent
    // while loading would add an undefined between 1 and 2.
    source.$pmfms.subscribe((pmfms) => seen.push(pmfms?.length));
    const renewed = TestBed.inject(RenewedPrograms);
    renewed.next('SEA');
    isInUse = false;
    renewed.next('PORT');
    await sleep(0);
    expect(ids(source)).toEqual([1]);
    renewed.next('SEA');
    // A renewal keeps the old list until the new one arrives, so `ready()` would resolve at once
    // with the old one.
    await vi.waitFor(() => expect(ids(source)).toEqual([1, 2]));
    // The fields were there all the time.
    expect(seen).toEqual([1, 2]);
  });

  it('gives copies to those who change them, and an equal list as the same object', async () => {
    const stored = listOf(4);
    loadProgramPmfms.mockResolvedValue(stored);
    const source = create((pmfms) => pmfms.map((pmfm) => Object.assign(pmfm, { hidden: true })));
    source.set({ programLabel: 'SEA', acquisitionLevel: 'TRIP', forceOptional: true });
    const first = await source.ready();
    expect([first![0].hidden, first![0].required]).toEqual([true, false]);
    expect([stored[0].hidden, stored[0].required]).toEqual([undefined, true]);
    source.reload();
    // The reload passes through null, but the text of the list before and after mapping is
    // unchanged, so the former array is published again.
    expect(await source.ready()).toBe(first);
  });
});
