import { TestBed } from '@angular/core/testing';
import { provideTranslateService } from '@ngx-translate/core';
import { AccountService } from '@core/account/account.service';
import { PlatformService } from '@core/platform/platform.service';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { ReferentialRefService } from '@referential/services/referential-ref.service';
import { Operation } from '@trip/model/operation';
import { Trip } from '@trip/model/trip';
import { OperationForm } from './operation.form';

const GEARS = [1, 2].map((id) => ({ id, rankOrder: id, gear: { id: 10 + id, label: `G${id}` } }));
const METIERS: Record<number, object[]> = { 11: [{ id: 5, label: 'FISH' }], 12: [{ id: 6 }] };

it('keeps the metier of an operation that is opened, and empties it for a gear that lacks it', async () => {
  const loadAll = async (...[, , , , { levelId }]: [0, 0, 0, 0, { levelId: number }]) => ({
    data: METIERS[levelId],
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
  const metier = { id: 4, label: 'DISABLED' };
  form.value = Operation.fromObject({ id: 3, metier, physicalGear: GEARS[0] } as never);
  form.trip = Trip.fromObject({ id: 2, gears: GEARS } as never);
  form.enable();
  const { physicalGear, metier: field } = form.form.controls;
  await new Promise((resolve) => setTimeout(resolve));
  expect(field.value).toMatchObject(metier);

  physicalGear.setValue(GEARS[1]);
  await new Promise((resolve) => setTimeout(resolve));
  expect(field.value).toBeNull();
});
