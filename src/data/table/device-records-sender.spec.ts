import { TestBed } from '@angular/core/testing';
import { ToastController } from '@ionic/angular/toast-controller';
import { TranslateService } from '@ngx-translate/core';
import { Toasts } from '@core/messages/toasts';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { UserEventService } from '@core/social/user-event.service';
import { FOLLOWS_BY_ITSELF } from '@data/model/data-error-codes';
import { RootDataEntity } from '@data/model/root-data-entity';
import { ProgramRefService } from '@referential/services/program-ref.service';
import { DeviceRecordsSender } from './device-records-sender';

it('sends the others of a list while one without an answer follows by itself', async () => {
  const show = vi.spyOn(Toasts, 'show').mockResolvedValue(undefined as never);
  const unused = [ToastController, TranslateService, ProgramRefService];
  const askForHelp = vi.fn();
  TestBed.configureTestingModule({
    providers: [
      ...unused.map((provide) => ({ provide, useValue: {} })),
      { provide: UserEventService, useValue: { showToastErrorWithContext: askForHelp } },
      { provide: LocalSettingsService, useValue: { clearPageHistory: vi.fn() } },
    ],
  });
  const synchronizeById = vi.fn(async (id: number) => {
    if (id === -2) throw FOLLOWS_BY_ITSELF;
    return { id: -id } as RootDataEntity;
  });
  const terminate = vi.fn(async (record: RootDataEntity) => record);
  const service = { synchronizeById, terminate, load: vi.fn(), terminateById: vi.fn() };
  const sender = TestBed.runInInjectionContext(() => new DeviceRecordsSender(service));
  await sender.synchronize([-1, -2, -3]);
  expect(terminate.mock.calls.map(([{ id }]) => id)).toEqual([1, 3]);
  expect(askForHelp).not.toHaveBeenCalled();
  expect(show.mock.calls.map(([, , options]) => options)).toMatchObject([
    { message: 'QUALITY.SENT_AND_FOLLOWING', messageParams: { sent: 2, count: 1 } },
  ]);
});
