import { TestBed } from '@angular/core/testing';
import { provideTranslateService } from '@ngx-translate/core';
import { firstValueFrom, Observable } from 'rxjs';
import { AccountService } from '@core/account/account.service';
import { ErrorCodes } from '@core/functions';
import { ReferentialRef } from '@core/model';
import { PlatformService } from '@core/platform/platform.service';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { ReferentialRefService } from '@referential/services/referential-ref.service';
import { Operation } from '@trip/model/operation';
import { Trip } from '@trip/model/trip';
import { OperationForm } from './operation.form';

const GEARS = [1, 2].map((id) => ({ id, rankOrder: id, gear: { id: 10 + id, label: `G${id}` } }));
const METIERS: Record<number, object[]> = { 11: [{ id: 5, label: 'FISH' }], 12: [{ id: 6 }] };

const loaded = () => new Promise((resolve) => setTimeout(resolve));

function createForm(metiers: Record<number, object[]>): OperationForm {
  const loadAll = async (...[, , , , { levelId }]: [0, 0, 0, 0, { levelId: number }]) => ({
    data: metiers[levelId] ?? [],
  });
  TestBed.configureTestingModule({
    providers: [
      provideTranslateService(),
      { provide: AccountService, useValue: {} },
      { provide: PlatformService, useValue: {} },
      { provide: ReferentialRefService, useValue: { loadAll } },
      {
        provide: LocalSettingsService,
        useValue: {
          getFieldDisplayAttributes: () => ['label'],
          isOnFieldMode: () => false,
        },
      },
    ],
  });
  TestBed.overrideComponent(OperationForm, { set: { template: '', imports: [] } });
  const form = TestBed.createComponent(OperationForm).componentInstance;
  form.ngOnInit();
  form.disable();
  return form;
}

it('keeps the metier of an operation that is opened, and empties it for a gear that lacks it', async () => {
  const form = createForm(METIERS);
  const metier = { id: 4, label: 'DISABLED' };
  form.value = Operation.fromObject({ id: 3, metier, physicalGear: GEARS[0] } as never);
  form.trip = Trip.fromObject({ id: 2, gears: GEARS } as never);
  form.enable();
  const { physicalGear, metier: field } = form.form.controls;
  await loaded();
  expect(field.value).toMatchObject(metier);

  physicalGear.setValue(GEARS[1]);
  await loaded();
  expect(field.value).toBeNull();
});

it('lets a save wait for the metiers of a gear just chosen, though the trip is read again meanwhile', async () => {
  const form = createForm(METIERS);
  const trip = Trip.fromObject({ id: 2, gears: GEARS } as never);
  const metier = { id: 5, label: 'FISH' };
  form.value = Operation.fromObject({ id: 3, metier, physicalGear: GEARS[0] } as never);
  form.trip = trip;
  form.enable();
  await loaded();
  form.form.controls['physicalGear'].setValue(GEARS[1]);
  form.markAsDirty();
  expect(form.pending).toBe(true);
  form.trip = trip;
  await loaded();
  expect(form.pending).toBe(false);
  expect(form.form.controls['metier'].value).toBeNull();
});

it('lets Tab go on from a typed gear to its metier', () => {
  const form = createForm(METIERS);
  const { physicalGear, metier } = form.form.controls;
  form.enable();
  const isOpenFor = (gear: unknown) => {
    physicalGear.setValue(gear);
    return metier.enabled;
  };
  expect([null, 'G1', GEARS[0], 'G2', ''].map(isOpenFor)).toEqual([false, true, true, true, false]);
});

it.each([
  ['of its own', 5, 'FISH', 5],
  ['for the same species, with another gear', 4, 'FISH', 5],
  ['of another gear', 4, 'CRUSTACEANS', undefined],
])('begins a new operation with the metier of the last one: %s', async (_, id, label, expected) => {
  const form = createForm(METIERS);
  form.value = Operation.fromObject({
    physicalGear: GEARS[0],
    metier: { id, label },
  } as never);
  await loaded();
  expect(form.form.controls['metier'].value?.id).toBe(expected);
});

it('sets the end by the position only where no end is known', async () => {
  const form = createForm({});
  vi.spyOn(form, 'getGeoCoordinates').mockResolvedValue({ latitude: 47.5, longitude: -4 });
  const endAfterLocating = async (endDateTime?: string) => {
    const startDateTime = '2026-05-04T12:00:00.000Z';
    form.value = Operation.fromObject({ id: 3, startDateTime, endDateTime } as never);
    await form.onFillPositionClick(new Event('click'), 'endPosition');
    expect(form.endPosition.value).toMatchObject({ latitude: 47.5 });
    return form.form.controls['endDateTime'].value;
  };
  const stored = '2026-05-04T14:45:00.000Z';
  expect(await endAfterLocating()).toEqual(expect.any(String));
  expect(await endAfterLocating(stored)).toBe(stored);
});

it('offers what the trip has fished before where no list of metiers can be read', async () => {
  const form = createForm({});
  form.trip = Trip.fromObject({ id: 2, gears: GEARS } as never);
  form.value = Operation.fromObject({ physicalGear: GEARS[0] } as never);
  await loaded();
  const practised = (id: number, gear: object) =>
    Operation.fromObject({ metier: { id, gear, taxonGroup: { id: 1, label: 'CRU' } } } as never);
  form.lastOperations = [7, 7, 8].map((id) => practised(id, GEARS[id - 7].gear));
  await loaded();
  const { items } = form.autocompleteFields['taxonGroup'];
  expect(await firstValueFrom(items as Observable<object[]>)).toMatchObject([
    { id: 7, label: 'CRU' },
  ]);
});

it('offers the metiers that administrators have added for a new gear, though these have no target species', async () => {
  const form = createForm({});
  const added = { id: 9, label: 'G1_FISH' };
  vi.spyOn(TestBed.inject(ReferentialRefService), 'loadAll').mockImplementation(
    async (...[, , , , filter]) => ({ data: filter!.searchJoin ? [] : [added as ReferentialRef] }),
  );
  form.value = Operation.fromObject({ physicalGear: GEARS[0] } as never);
  await loaded();
  const { items } = form.autocompleteFields['taxonGroup'];
  expect(await firstValueFrom(items as Observable<object[]>)).toEqual([added]);
});

it('offers the metiers of a gear although the first answer got lost', async () => {
  vi.useFakeTimers();
  try {
    const form = createForm(METIERS);
    const error = { code: ErrorCodes.UNKNOWN_NETWORK_ERROR };
    vi.spyOn(TestBed.inject(ReferentialRefService), 'loadAll').mockRejectedValueOnce(error);
    form.value = Operation.fromObject({ physicalGear: GEARS[0] } as never);
    await vi.advanceTimersByTimeAsync(2000);
    const { items } = form.autocompleteFields['taxonGroup'];
    expect(await firstValueFrom(items as Observable<object[]>)).not.toEqual([]);
  } finally {
    vi.useRealTimers();
  }
});

it('asks for a start within the trip, unless it was stored and nobody has changed it', () => {
  const form = createForm({});
  const [departureDateTime, returnDateTime] = ['2026-05-02T06:00:00Z', '2026-05-04T18:00:00Z'];
  const { startDateTime } = form.form.controls;
  const isRefused = (start: string, trip: object, id?: number) => {
    form.value = Operation.fromObject({ id, startDateTime: start } as never);
    form.trip = Trip.fromObject({ id: 2, ...trip } as never);
    form.enable();
    return startDateTime.hasError('msg');
  };
  const trip = { departureDateTime, returnDateTime };
  expect(isRefused('2026-02-03T08:00:00Z', trip)).toBe(true);
  expect(isRefused(returnDateTime, trip)).toBe(true);
  expect(isRefused(departureDateTime, trip)).toBe(false);
  expect(isRefused('2026-08-03T08:00:00Z', { departureDateTime })).toBe(false);
  expect(isRefused('2026-02-03T08:00:00Z', trip, 7)).toBe(false);
  startDateTime.markAsDirty();
  startDateTime.setValue('2026-02-04T08:00:00.000Z');
  expect(startDateTime.hasError('msg')).toBe(true);
});
