/*
 * Runs the sender over three records with a fake service that fails on the second, then checks
 * which ids were tried, which toast was shown and whether help was offered. The helper `send`
 * starts afresh for each failure, while the two spies `askForHelp` and `show` are shared by all
 * tests and read after it has finished.
 */
import { TestBed } from '@angular/core/testing';
import { ToastController } from '@ionic/angular/toast-controller';
import { TranslateService } from '@ngx-translate/core';
import { appError } from '@core/functions';
import { Toasts } from '@core/messages/toasts';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { UserEventService } from '@core/social/user-event.service';
import { DataErrorCodes, FOLLOWS_BY_ITSELF } from '@data/model/data-error-codes';
import { RootDataEntity } from '@data/model/root-data-entity';
import { ProgramRefService } from '@referential/services/program-ref.service';
import { DeviceRecordsSender } from './device-records-sender';

describe('DeviceRecordsSender', () => {
  const askForHelp = vi.fn();
  const show = vi.spyOn(Toasts, 'show').mockResolvedValue(undefined as never);

  /** Sends three records, of which the second one fails. Gives those that were tried. */
  async function send(failure: unknown): Promise<number[]> {
    // Forgets the calls of the test before, so that `mock.calls[0]` is of this run. What `show`
    // resolves to stays.
    vi.clearAllMocks();
    vi.spyOn(console, 'error').mockReturnValue();
    TestBed.configureTestingModule({
      providers: [
        { provide: ToastController, useValue: {} },
        { provide: ProgramRefService, useValue: {} },
        { provide: TranslateService, useValue: { instant: (text: string) => text } },
        { provide: UserEventService, useValue: { showToastErrorWithContext: askForHelp } },
        { provide: LocalSettingsService, useValue: { clearPageHistory: vi.fn() } },
      ],
    });
    const synchronizeById = vi.fn(async (id: number) => {
      if (id === -2) throw failure;
      return { id: -id } as RootDataEntity;
    });
    // `load` gives back the id itself, so the context offered for help can be compared with plain
    // ids.
    const service = { synchronizeById, load: async (id: number) => id, terminateById: vi.fn() };
    const sender = TestBed.runInInjectionContext(() => new DeviceRecordsSender(service as never));
    await sender.synchronize([-1, -2, -3]);
    return synchronizeById.mock.calls.map(([id]) => id);
  }

  // Nothing remains of the three: two were sent, and the one that follows is taken off as well, so
  // 3 - 2 - 0 gives a count of 1.
  it('sends the others of a list while one without an answer follows by itself', async () => {
    expect(await send(FOLLOWS_BY_ITSELF)).toEqual([-1, -2, -3]);
    expect(askForHelp).not.toHaveBeenCalled();
    expect(show.mock.calls.map(([, , options]) => options)).toMatchObject([
      { message: 'QUALITY.SENT_AND_FOLLOWING', messageParams: { sent: 2, count: 1 } },
    ]);
  });

  // With -2 as the sole failure and beyond help, no record is left to attach, and a plain toast
  // takes the place of the offer.
  it.each([
    ['is too large for any message', { code: 210, serverCode: 413, message: 'Not sent' }],
    ['waits for another one', { code: DataErrorCodes.UP_TO_USER, message: 'Send its trip first' }],
  ])('offers no help with a record that %s', async (_case, failure) => {
    await send(failure);
    expect(askForHelp).not.toHaveBeenCalled();
    expect(show.mock.calls[0][2]).toMatchObject({ message: 'QUALITY.ERROR.SENT_IN_PART' });
  });

  // A refusal lets -3 leave, so 2 are sent. A lost connection ends the loop at -2, and -3 remains
  // untried.
  it.each([
    ['a refused one', { code: 400, message: 'Too late' }, [-1, -2, -3], 2, [-2]],
    ['a lost connection', appError('UNREACHABLE_NETWORK_ERROR'), [-1, -2], 1, [-2, -3]],
  ])('tells what is still on the device after %s', async (_, failure, tried, sent, remaining) => {
    expect(await send(failure)).toEqual(tried);
    const [{ messageParams, context }] = askForHelp.mock.calls[0];
    expect(messageParams).toMatchObject({ sent, count: 3 });
    // A single record comes bare and several as an array: wrapping and flattening makes both a
    // list.
    expect([await context()].flat()).toEqual(remaining);
  });
});
