import { TestBed } from '@angular/core/testing';
import { Router } from '@angular/router';
import { NEVER } from 'rxjs';
import { sleep } from '@core/functions';
import { PmfmIds } from '@core/model/model-constants';
import { Strategy } from '@referential/model/strategy';
import { PmfmService } from '@referential/services/pmfm.service';
import { SamplingStrategyService } from '@referential/services/sampling-strategy.service';
import { StrategyRefService } from '@referential/services/strategy-ref.service';
import { Landing } from '@trip/model/landing';
import { PROGRAM, provideLandingPage } from '../landing/landing-page-fixture';
import { SamplingLandingPage } from './sampling-landing.page';

const SOLE = { id: 7, label: 'SOL', name: 'Solea solea' };
const COD = { id: 8, label: 'COD', name: 'Gadus morhua' };

it('saves samples with the species of a strategy that has not come yet, but for those of another species', async () => {
  const save = vi.fn(async (landing: Landing) => landing);
  const strategy = { id: 1, label: 'A1', programId: 1, taxonNames: [{ taxonName: SOLE }] };
  const loadStrategy = vi
    .fn(async () => Strategy.fromObject(strategy as never))
    .mockReturnValueOnce(new Promise(() => undefined));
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
          samples: [
            { id: 1, rankOrder: 1 },
            { id: 2, rankOrder: 2, taxonName: COD },
          ],
        },
        properties: { 'brenthal.landing.strategy.enable': 'true' },
        save,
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
        useValue: { loadStrategyEffortByDate: async () => ({ expectedEffort: 3 }) },
      },
    ],
  });
  vi.spyOn(TestBed.inject(Router), 'navigate').mockResolvedValue(true);
  const fixture = TestBed.createComponent(SamplingLandingPage);
  fixture.detectChanges();
  await sleep(20);
  await fixture.whenStable();
  const page = fixture.componentInstance;
  page.form.controls['comments'].markAsDirty();
  expect(await page.save()).toBe(true);
  const samples = save.mock.lastCall![0].samples!;
  expect(samples.map(({ taxonName }) => taxonName?.id)).toEqual([SOLE.id, COD.id]);
});
