import { TestBed } from '@angular/core/testing';
import { provideRouter } from '@angular/router';
import { AlertController, ModalController, ToastController } from '@ionic/angular';
import { provideTranslateService } from '@ngx-translate/core';
import { of } from 'rxjs';
import { AccountService } from '@core/account/account.service';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { TrashRemoteService } from '@core/social/trash-remote.service';
import { Trip } from '@trip/model/trip';
import { TripService } from '@trip/services/trip.service';
import { TripTrashModal } from './trip-trash.modal';

describe('TripTrashModal', () => {
  const copyLocally = vi.fn(async (trip: Trip) => trip);
  const load = vi.fn(async (_name: string, id: number): Promise<object | undefined> => ({ id }));
  let modal: TripTrashModal;

  async function open(...ids: number[]): Promise<void> {
    const data = ids.map((id) => Trip.fromObject({ id }));
    TestBed.configureTestingModule({
      providers: [
        provideRouter([]),
        provideTranslateService(),
        { provide: AccountService, useValue: { isAdmin: () => true } },
        { provide: AlertController, useValue: {} },
        { provide: ModalController, useValue: {} },
        { provide: ToastController, useValue: {} },
        { provide: TrashRemoteService, useValue: { load } },
        { provide: TripService, useValue: { copyLocally, watchAll: () => of({ data }) } },
        {
          provide: LocalSettingsService,
          useValue: {
            getPageSettings: () => undefined,
            getFieldDisplayAttributes: () => ['label'],
          },
        },
      ],
    });
    const fixture = TestBed.createComponent(TripTrashModal);
    modal = fixture.componentInstance;
    vi.spyOn(modal, 'askRestoreConfirmation').mockResolvedValue(true);
    vi.spyOn(modal, 'showToast').mockResolvedValue();
    fixture.detectChanges();
    await vi.waitFor(() => expect(modal.loading).toBe(false));
    await modal.masterToggle();
  }

  const restore = () => modal.restore(undefined, modal.selection.selected);
  const copiedIds = () => copyLocally.mock.calls.map(([{ id }]) => id);
  const selectedIds = () => modal.selection.selected.map(({ currentData }) => currentData.id);

  beforeEach(() => {
    vi.clearAllMocks();
    vi.spyOn(console, 'error').mockImplementation(() => undefined);
  });

  it('restores no trip twice when a second try follows a failure', async () => {
    await open(1, 2, 3);
    copyLocally.mockImplementationOnce(async (trip) => trip);
    copyLocally.mockRejectedValueOnce({ code: 1, message: 'refused' });
    expect(await restore()).toBe(false);
    expect(modal.error).toBe('refused');
    expect(selectedIds()).toEqual([2, 3]);

    expect(await restore()).toBe(true);
    expect(copiedIds()).toEqual([1, 2, 2, 3]);
  });

  it('tells when the server has thrown a trip away meanwhile', async () => {
    await open(7, 8);
    load.mockResolvedValueOnce({ id: 7, comments: 'whole' }).mockResolvedValueOnce(undefined);
    expect(await restore()).toBe(false);
    expect(modal.error).toBe('ERROR.LOAD_TRASH_ENTITY_ERROR');
    expect(selectedIds()).toEqual([8]);
    expect(copyLocally).toHaveBeenCalledExactlyOnceWith(
      expect.objectContaining({ comments: 'whole' }),
    );
  });
});
