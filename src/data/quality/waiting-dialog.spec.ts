import { TestBed } from '@angular/core/testing';
import { AlertController } from '@ionic/angular/alert-controller';
import { provideTranslateService } from '@ngx-translate/core';
import { AppError } from '@core/functions';
import { NetworkService } from '@core/network/network.service';
import { UserEventService } from '@core/social/user-event.service';
import { DeviceTrash } from '@data/services/device-trash';
import { Outbox } from '@data/services/outbox';
import { Waiting } from '@data/services/outbox-waiting';
import type { EditedPage } from '@shared/editor/edited-page';
import { RecordTexts } from './record-texts';
import { WaitingDialog } from './waiting-dialog';

describe('WaitingDialog', () => {
  const changed: AppError = { code: 521, message: 'Changed' };
  const validated: AppError = { code: 520, message: 'Validated' };
  const refused: AppError = { code: 400, message: 'Too late' };
  const tooLarge: AppError = { code: 413, message: 'Too large' };
  const trash = { delete: vi.fn(), findParent: async () => undefined };
  const page = { delete: vi.fn(), reloadWithConfirmation: vi.fn() };
  const readStored = vi.fn();
  const askForHelp = vi.fn();
  let offered: (string | undefined)[];

  /** Answers each question of the dialog in turn. */
  async function open(entry: Partial<Waiting>, answers: string[], isOnPage = false): Promise<void> {
    offered = [];
    const create = async ({ buttons }: { buttons: { role: string }[] }) => {
      offered.push(buttons.map(({ role }) => role).join(' '));
      const role = answers.shift() ?? 'cancel';
      return { present: async () => undefined, onDidDismiss: async () => ({ role }) };
    };
    const waiting = { type: 'HaulVO', owner: '', ...entry } as Waiting;
    const outbox = {
      nameOf: async () => 'Haul',
      load: async () => waiting,
      readStored,
      sendAll: async () => undefined,
      isSame: async () => Object.assign(waiting, { alike: undefined, error: changed }),
    };
    TestBed.configureTestingModule({
      providers: [
        provideTranslateService(),
        { provide: AlertController, useValue: { create } },
        { provide: DeviceTrash, useValue: trash },
        { provide: NetworkService, useValue: { offline: false } },
        { provide: Outbox, useValue: outbox },
        { provide: UserEventService, useValue: { askForHelp } },
        { provide: RecordTexts, useValue: { compare: async () => [] } },
      ],
    });
    const options = { page: isOnPage ? (page as unknown as EditedPage) : undefined };
    await TestBed.inject(WaitingDialog).open(waiting, options);
  }

  beforeEach(() => {
    vi.clearAllMocks();
    readStored.mockResolvedValue({ id: 7, updateDate: '2027-01-02T08:00:00Z' });
  });

  it.each<[string, Partial<Waiting>, string]>([
    ['waits', { record: { id: 7 } }, 'cancel give-up retry'],
    ['is new', { record: { id: -1 } }, 'cancel delete retry'],
    ['was refused', { record: { id: 7 }, error: refused }, 'cancel help give-up retry'],
    ['is too large', { record: { id: 7 }, error: tooLarge }, 'cancel give-up retry'],
    [
      'is stopped before the server',
      { record: { id: -1 }, failures: { status: 502, count: 2 } },
      'cancel help delete retry',
    ],
    ['was changed elsewhere', { record: { id: 7 }, error: changed }, 'cancel send take'],
    ['was validated', { record: { id: 7 }, error: validated }, 'cancel take'],
    ['looks alike', { record: { id: -1 }, alike: [{ id: 7 }] }, 'cancel same-0 another'],
  ])('offers what can be done with a record that %s', async (_, entry, roles) => {
    await open(entry, []);
    expect(offered).toEqual([roles]);
  });

  it('sends a request for help without asking again', async () => {
    const failures = { status: 502, count: 2 };
    await open({ type: 'TripVO', record: { id: -1 }, failures }, ['help']);
    expect(askForHelp).toHaveBeenCalledExactlyOnceWith(
      expect.objectContaining({ messageParams: failures }),
    );
  });

  it("says why it can't show what was changed elsewhere", async () => {
    readStored.mockRejectedValue({ code: 500, message: 'Internal error' });
    await open({ record: { id: 7 }, error: changed }, []);
    expect(offered).toHaveLength(1);
  });

  it('asks at once which text holds when the same record was changed here, too', async () => {
    await open({ record: { id: 7 }, alike: [{ id: 7 }] }, ['same-0']);
    expect(offered).toEqual(['cancel same-0 another', 'cancel send take']);
  });

  it('deletes what the server never had as its page does, and from a list after a question', async () => {
    const record = { id: -1 };
    await open({ record }, ['delete'], true);
    expect(page.delete).toHaveBeenCalledOnce();
    expect(trash.delete).not.toHaveBeenCalled();
    TestBed.resetTestingModule();
    await open({ record }, ['delete', 'cancel']);
    expect(trash.delete).not.toHaveBeenCalled();
    TestBed.resetTestingModule();
    await open({ record }, ['delete', 'confirm']);
    expect(trash.delete).toHaveBeenCalledWith('HaulVO', record);
  });
});
