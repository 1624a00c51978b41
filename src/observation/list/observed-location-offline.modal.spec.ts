/*
 * Checks which filter the modal is dismissed with, when it refuses to close, and what it shows of
 * an earlier choice. The services are stubs that find everything by default; a test that needs
 * another answer queues it for the next call. `open` passes the filter in as the input and returns
 * once the lookups that it starts are done.
 */
import { TestBed } from '@angular/core/testing';
import { ModalController } from '@ionic/angular/modal-controller';
import { provideTranslateService } from '@ngx-translate/core';
import dayjs from 'dayjs';
import { ReferentialRef } from '@core/model';
import { PlatformService } from '@core/platform/platform.service';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { Program } from '@referential/model/program';
import { ProgramRefService } from '@referential/services/program-ref.service';
import { ReferentialRefService } from '@referential/services/referential-ref.service';
import { ObservedLocationOfflineFilter } from '@trip/model/observed-location-filter';
import { ObservedLocationOfflineModal } from './observed-location-offline.modal';

describe('ObservedLocationOfflineModal', () => {
  const dismiss = vi.fn(async () => true);
  const port = (id: number) => ReferentialRef.fromObject({ id, label: `P${id}` });
  const program = Program.fromObject({ id: 1, label: 'VISITS' });
  const loadByLabel = vi.fn(async (): Promise<Program | undefined> => program);
  const loadById = vi.fn(async (id: number): Promise<ReferentialRef | undefined> => port(id));
  // The fifth argument is the filter. Asked for certain ids, the stub finds each of them, so
  // chosen places are kept; without ids it finds place 1, so the program counts as having places.
  const loadAll = vi.fn(async (...query: unknown[]) => {
    const { includedIds = [1] } = query[4] as { includedIds?: number[] };
    return { data: includedIds.map(port), total: includedIds.length };
  });

  async function open(value: ObservedLocationOfflineFilter) {
    TestBed.configureTestingModule({
      providers: [
        provideTranslateService(),
        { provide: LocalSettingsService, useValue: { getFieldDisplayAttributes: () => ['label'] } },
        { provide: ModalController, useValue: { dismiss } },
        { provide: PlatformService, useValue: { mobile: false } },
        { provide: ProgramRefService, useValue: { loadByLabel } },
        { provide: ReferentialRefService, useValue: { loadById, loadAll } },
      ],
    });
    const fixture = TestBed.createComponent(ObservedLocationOfflineModal);
    fixture.componentRef.setInput('value', value);
    fixture.detectChanges();
    const modal = fixture.componentInstance;
    // `loading` starts as true and falls after the places of the program were looked up.
    await vi.waitFor(() => expect(modal.loading).toBe(false));
    return modal;
  }

  beforeEach(() => {
    // The mocks are shared by the tests, and `not.toHaveBeenCalled` must not see calls of an
    // earlier one.
    vi.clearAllMocks();
    vi.spyOn(console, 'error').mockReturnValue();
    vi.spyOn(console, 'warn').mockReturnValue();
  });

  it('repeats an earlier choice, whose period ends today', async () => {
    const earlier = { periodDuration: 3, periodDurationUnit: 'month' } as const;
    const modal = await open({
      programLabel: 'VISITS',
      locationIds: [7, 8],
      startDate: '2020-01-01T00:00:00.000Z',
      ...earlier,
    });
    await modal.validate();
    // The start date of 2020 is not reused: the key "3 month" leads to a period that is counted
    // back from today.
    const startDate = dayjs.utc().subtract(3, 'month').startOf('day');
    expect(dismiss).toHaveBeenCalledWith(
      { programLabel: 'VISITS', locationIds: [7, 8], startDate, ...earlier },
      'OK',
    );
  });

  it('drops the places that another program does not visit', async () => {
    const modal = await open({ programLabel: 'VISITS', locationIds: [7, 8] });
    const auction = { data: [port(8)], total: 1 };
    // Queued after opening, which makes calls of its own. The first answer says that the program
    // has places, the second that of 7 and 8 only 8 is among them.
    loadAll.mockResolvedValueOnce(auction).mockResolvedValueOnce(auction);
    modal.form.patchValue({ program: { id: 2, label: 'AUCTION' } });
    // The patch sets `loading` at once, so this can't pass before the lookup has begun.
    await vi.waitFor(() => expect(modal.loading).toBe(false));
    expect(modal.form.value.location).toEqual([port(8)]);
  });

  it('asks for program, places and period of a history, and for nothing without one', async () => {
    const modal = await open({ programLabel: 'VISITS' });
    await modal.validate();
    expect(dismiss).not.toHaveBeenCalled();
    // Disabled fields are neither validated nor part of the form's value, hence the empty filter.
    modal.form.patchValue({ enableHistory: false });
    await modal.validate();
    expect(dismiss).toHaveBeenCalledWith({}, 'OK');
  });

  it('asks for no place where a program has none', async () => {
    // Has to be queued before opening, as the first call asks whether the program has any place.
    // With none, the field `location` is disabled and no longer required.
    loadAll.mockResolvedValueOnce({ data: [], total: 0 });
    const modal = await open({ programLabel: 'VISITS' });
    modal.form.patchValue({ periodDuration: '1 week' });
    await modal.validate();
    expect(dismiss).toHaveBeenCalledWith(
      expect.objectContaining({ programLabel: 'VISITS', periodDuration: 1 }),
      'OK',
    );
  });

  it('shows what is left of an earlier choice, and why the rest is missing', async () => {
    // Places are read in the order of their ids, so 7 fails and 8 is still found.
    loadById.mockRejectedValueOnce({ code: 1, message: 'ERROR.LOAD_ERROR' });
    const modal = await open({ programLabel: 'VISITS', locationIds: [7, 8] });
    expect(modal.error).toBe('ERROR.LOAD_ERROR');
    expect(modal.form.value).toMatchObject({ program: { label: 'VISITS' }, location: [{ id: 8 }] });
  });
});
