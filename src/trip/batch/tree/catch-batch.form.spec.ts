/*
 * Walks one catch form through four gears and checks that its rows, its captions and the value
 * read back fit the gear set last. The steps share that form, so the catch given under gear 1 is
 * what gear 2 has to hand back. After each change of gear ready() is awaited before anything is
 * checked, and detectChanges() follows where the DOM is read.
 */
import { TestBed } from '@angular/core/testing';
import { provideTranslateService } from '@ngx-translate/core';
import { AccountService } from '@core/account/account.service';
import { PlatformService } from '@core/platform/platform.service';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { ProgramRefService } from '@referential/services/program-ref.service';
import { Batch } from '@trip/model/batch';
import { CatchBatchForm } from './catch-batch.form';

const pmfm = (id: number, label: string, name = label) =>
  DenormalizedPmfmStrategy.fromObject({
    ...{ id, label, name, type: 'double', unitLabel: 'kg', completeName: `${name} - ${label}` },
  } as never);

const BY_GEAR: Record<number, DenormalizedPmfmStrategy[]> = {
  1: [pmfm(11, 'ON_DECK_WEIGHT'), pmfm(12, 'SORTING_START'), pmfm(13, 'ICE')],
  2: [pmfm(14, 'CATCH_VOLUME')],
  3: [],
  4: [pmfm(15, 'ESTIMATED', 'Weight'), pmfm(16, 'CALCULATED', 'Weight'), pmfm(17, 'ICE')],
};

it('The form of the catch has the fields of the gear chosen last, and keeps the rest of the catch', async () => {
  const loadProgramPmfms = async (_: string, { gearId }: { gearId: number }) => BY_GEAR[gearId];
  TestBed.configureTestingModule({
    providers: [
      provideTranslateService(),
      { provide: ProgramRefService, useValue: { loadProgramPmfms } },
      { provide: PlatformService, useValue: {} },
      { provide: AccountService, useValue: {} },
      { provide: LocalSettingsService, useValue: {} },
    ],
  });
  const fixture = TestBed.createComponent(CatchBatchForm);
  const form = fixture.componentInstance;
  const rows = () =>
    [...fixture.nativeElement.querySelectorAll('.labelled')].map(
      (row: Element) => row.querySelectorAll('app-pmfm-field').length,
    );
  form.acquisitionLevel = 'CATCH_BATCH';
  form.programLabel = 'SEA';
  form.gearId = 1;
  form.enable();
  // No gear here measures 9, so its value has no field and must still come back.
  form.value = Batch.fromObject({
    id: 7,
    exhaustiveInventory: true,
    measurementValues: { 9: 'x' },
  });
  await form.ready();
  fixture.detectChanges();
  // ON_DECK_WEIGHT counts twice: in the row on deck and, for its _WEIGHT, in the total beside ICE.
  // SORTING_START stands only in its own row.
  expect(rows()).toEqual([1, 1, 2]);

  form.gearId = 2;
  await form.ready();
  fixture.detectChanges();
  expect(rows()).toEqual([1]);
  // A number goes in, and the text '2.5' comes out.
  form.measurementValuesForm.get('14')!.setValue(2.5);
  expect([form.valid, form.hasPmfms]).toEqual([true, true]);
  expect(form.value).toMatchObject({
    id: 7,
    label: 'CATCH_BATCH',
    exhaustiveInventory: true,
    measurementValues: { 9: 'x', 14: '2.5' },
  });

  form.gearId = 3;
  await form.ready();
  // False, not undefined: the measures are known, and there are none.
  expect(form.hasPmfms).toBe(false);

  form.gearId = 4;
  await form.ready();
  fixture.detectChanges();
  const labels = [...fixture.nativeElement.querySelectorAll('mat-label')];
  // The two named Weight need their complete name to be told apart; ICE is alone with its name and
  // keeps it short.
  expect(labels.map((label: Element) => label.textContent!.trim())).toEqual([
    'Weight - ESTIMATED (kg)',
    'Weight - CALCULATED (kg)',
    'ICE (kg)',
  ]);
});
