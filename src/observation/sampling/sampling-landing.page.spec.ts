/*
 * Opens the sampling landing page in a TestBed with stubbed services, and checks what a save
 * writes, when it is refused and which sample labels the page knows. `open` builds the page around
 * a record with the strategy label A1, lets it settle and returns the component. The stubs for
 * saving, strategy and effort are shared by all tests. A test that needs another answer while the
 * page loads has to set it before `open`; one that concerns the save sets it just before `save`.
 */
import { TestBed } from '@angular/core/testing';
import { Router } from '@angular/router';
import { NEVER, of } from 'rxjs';
import { sleep } from '@core/functions';
import { PmfmIds } from '@core/model/model-constants';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { Strategy } from '@referential/model/strategy';
import { PmfmService } from '@referential/services/pmfm.service';
import { ProgramRefService } from '@referential/services/program-ref.service';
import { SamplingStrategyService } from '@referential/services/sampling-strategy.service';
import { StrategyRefService } from '@referential/services/strategy-ref.service';
import { Landing } from '@trip/model/landing';
import { Sample } from '@trip/model/sample';
import { LandingService } from '@trip/services/landing.service';
import { PROGRAM, provideLandingPage } from '../landing/landing-page-fixture';
import { SamplingLandingPage } from './sampling-landing.page';

const SOLE = { id: 7, label: 'SOL', name: 'Solea solea' };
const COD = { id: 8, label: 'COD', name: 'Gadus morhua' };

/**
 * Plans sole only, so that a sample of cod is one of another species.
 */
const STRATEGY = { id: 1, label: 'A1', programId: 1, taxonNames: [{ taxonName: SOLE }] };

/**
 * Gives the landing back as it came; its recorded calls show what the page has sent.
 */
const save = vi.fn(async (landing: Landing) => landing);
const loadStrategy = vi.fn(async () => Strategy.fromObject(STRATEGY as never));
const loadEffort = vi.fn<() => Promise<object | undefined>>();

// `mockResolvedValue` stays in force after a test, so the planned effort is set again before each
// one.
beforeEach(() => loadEffort.mockResolvedValue({ expectedEffort: 3 }));

/**
 * The samples go into the record as they are; `programs` replaces parts of the program service.
 */
async function open(
  samples: object[],
  programs?: Partial<ProgramRefService>,
): Promise<SamplingLandingPage> {
  TestBed.configureTestingModule({
    providers: [
      ...provideLandingPage({
        record: {
          id: 7,
          observedLocationId: 12,
          program: PROGRAM,
          vesselSnapshot: { id: 9 },
          location: { id: 14 },
          dateTime: '2026-05-04T07:00:00.000Z',
          measurementValues: { [PmfmIds.STRATEGY_LABEL]: 'A1' },
          samples,
        },
        properties: { 'brenthal.landing.strategy.enable': 'true' },
        save,
        programs,
      }),
      {
        provide: StrategyRefService,
        useValue: { listenChangesByProgram: () => NEVER, loadByLabel: loadStrategy },
      },
      {
        provide: PmfmService,
        useValue: { load: async () => undefined, loadIdsGroupByParameterLabels: async () => ({}) },
      },
      {
        provide: SamplingStrategyService,
        useValue: { loadStrategyEffortByDate: loadEffort },
      },
    ],
  });
  vi.spyOn(TestBed.inject(Router), 'navigate').mockResolvedValue(true);
  // Landing 7 has the identifier of the opened record, landing 8 is another one of the same visit.
  // Labels of 8 are therefore those of others.
  const landings = [7, 8].map((id) => ({ id, samples: [{ label: `Sample of ${id}` }] }));
  const data = landings.map((landing) => Landing.fromObject(landing as never));
  Object.assign(TestBed.inject(LandingService), {
    // Only the server has those of a colleague.
    watchAllByObservedLocation: (_: object, { fetchPolicy }: { fetchPolicy?: string } = {}) =>
      of({ data: fetchPolicy?.includes('network') ? data : [] }),
    loadAllByObservedLocation: async () => ({ data }),
  });
  const fixture = TestBed.createComponent(SamplingLandingPage);
  fixture.detectChanges();
  // Gives the loading that began with the first change detection time to go on before stability is
  // awaited.
  await sleep(20);
  await fixture.whenStable();
  return fixture.componentInstance;
}

it('saves samples with the species of a strategy that has not come yet, but for those of another species', async () => {
  // This promise never settles, so the page opens without its strategy. Answers set with `Once`
  // are used up in order: the next call gets the one set below.
  loadStrategy.mockReturnValueOnce(new Promise(() => undefined));
  const page = await open([
    { id: 1, rankOrder: 1 },
    { id: 2, rankOrder: 2, taxonName: COD },
  ]);
  page.form.controls['comments'].markAsDirty();
  // Starts as true, so that false proves both that the strategy was asked for again and that the
  // page was disabled at that moment.
  let isOpen = true;
  loadStrategy.mockImplementationOnce(async () => {
    isOpen = page.enabled;
    return Strategy.fromObject(STRATEGY as never);
  });
  expect(await page.save()).toBe(true);
  // What was typed by then would be lost.
  expect(isOpen).toBe(false);
  // The first sample had no species and gets 7 from the strategy; the second keeps its own 8.
  const samples = save.mock.lastCall![0].samples!;
  expect(samples.map(({ taxonName }) => taxonName?.id)).toEqual([SOLE.id, COD.id]);
});

it('saves a landing though its program measures something on it that this page does not show', async () => {
  // Mandatory, and without a value in the record: if the page checked it, the save would give
  // false.
  const weight = DenormalizedPmfmStrategy.fromObject({
    id: 5,
    type: 'double',
    isMandatory: true,
  } as never);
  const page = await open([], { loadProgramPmfms: async () => [weight] });
  page.form.controls['comments'].markAsDirty();
  expect(await page.save()).toBe(true);
});

it('names the species in the labels, which go on over all vessels of the visit', async () => {
  const { samplesTable } = await open([]);
  // The labels of the visit may arrive after the page has settled. Only landing 8 counts, since 7
  // is the record itself.
  await vi.waitFor(() =>
    expect(samplesTable.otherSamples.map(({ label }) => label)).toEqual(['Sample of 8']),
  );
  expect(samplesTable.modalOptions).toMatchObject({ canEditTaxonName: false });
});

it('tells which labels a colleague has given meanwhile', async () => {
  const page = await open([]);
  const showToast = vi.spyOn(page, 'showToast').mockResolvedValue();
  // Stands for a save that comes back with other labels. "Sample of 8" is also on landing 8, "Bag
  // 9" on none, so the message names just the first.
  save.mockImplementationOnce(async (landing) => {
    landing.samples = ['Sample of 8', 'Bag 9'].map((label) =>
      Sample.fromObject({ label } as never),
    );
    return landing;
  });
  page.form.controls['comments'].markAsDirty();
  expect(await page.save()).toBe(true);
  await vi.waitFor(() =>
    expect(showToast).toHaveBeenCalledWith(
      expect.objectContaining({ messageParams: { labels: 'Sample of 8' } }),
    ),
  );
});

// The first two values of a row only fill in the title. The last is expected twice: for whether
// the table is enabled and for the result of the save.
it.each([
  ['refuses', 'without samples', [], false],
  ['warns of', 'for samples that are there', [{ id: 1, rankOrder: 1 }], true],
])('%s a strategy that plans nothing for the day, %s', async (_, __, samples, canCorrect) => {
  loadEffort.mockResolvedValue(undefined);
  const page = await open(samples);
  page.form.controls['comments'].markAsDirty();
  // The control is touched once the missing effort has been noticed; before that, the state of the
  // table would say nothing.
  await vi.waitFor(() => expect(page.landingForm.strategyControl.touched).toBe(true));
  // The array is evaluated from left to right, so the table is looked at before the save begins.
  expect([page.samplesTable.enabled, await page.save()]).toEqual([canCorrect, canCorrect]);
});
