/*
 * Checks how AppRootTable picks, loads, sends, deletes and imports records, with a small concrete
 * table over a fake service that holds three hauls. Most tests go through open(), which creates
 * the table, restores its filter and marks it as loaded. They then act on the table and read what
 * reached the service: every default load adds its filter to service.filters, and the last one
 * tells what is shown. The network, the settings and some mocks are shared by all tests, so
 * beforeEach resets them before it builds the providers; the service is new for each test.
 */
import { Component } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { FormControl, FormGroup, Validators } from '@angular/forms';
import { provideRouter } from '@angular/router';
import { ModalController } from '@ionic/angular';
import { ToastController } from '@ionic/angular/toast-controller';
import { provideTranslateService } from '@ngx-translate/core';
import dayjs from 'dayjs';
import { BehaviorSubject, of, Subject, throwError } from 'rxjs';
import { AccountService } from '@core/account/account.service';
import { LoadResult } from '@core/functions';
import { Alerts } from '@core/messages/alerts';
import { ShowToastOptions, Toasts } from '@core/messages/toasts';
import { ConnectionType, NetworkService } from '@core/network/network.service';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { UserEventService } from '@core/social/user-event.service';
import { EntitiesStorage } from '@core/storage/entities-storage';
import { RootDataEntity } from '@data/model/root-data-entity';
import { RootFilter } from '@data/model/root-filter';
import { SynchronizationStatus } from '@data/model/synchronization-status';
import { RootDataSynchroService } from '@data/services/root-data-synchro.service';
import { ProgramRefService } from '@referential/services/program-ref.service';
import { AppRootTable } from './root-table';

class Haul extends RootDataEntity {}

interface HaulFilter extends RootFilter {
  searchText?: string;
}

/**
 * Frozen, so code that writes into a listed record throws instead of changing what later
 * expectations compare.
 */
const haul = (id: number, synchronizationStatus?: SynchronizationStatus) =>
  Object.freeze(Object.assign(new Haul(), { id, synchronizationStatus }));

/** The server's hauls and the device's, each on its way as the service would lead it. */
class HaulService {
  /**
   * The complete record stands between the two dirty ones, so the order of the calls shows which
   * group was sent first.
   */
  hauls = [haul(-1, 'DIRTY'), haul(-2, 'READY_TO_SYNC'), haul(-3, 'DIRTY')];
  readonly filters: (HaulFilter | undefined)[] = [];
  /**
   * The filter is the fifth argument. The array is copied, so a later deletion here does not
   * change data already handed out.
   */
  readonly watchAll = vi.fn((...args: unknown[]) => {
    this.filters.push(args[4] as HaulFilter);
    return of<LoadResult<Haul>>({ data: [...this.hauls] });
  });
  /**
   * Compares by identity: an equal copy of a haul would delete nothing.
   */
  readonly deleteAll = vi.fn(async (hauls: Haul[]) => {
    this.hauls = this.hauls.filter((other) => !hauls.includes(other));
  });
  /**
   * Exists to prove that it is not called.
   */
  readonly saveAll = vi.fn();
  readonly hasOfflineData = vi.fn(async () => false);
  readonly lastUpdateDate = vi.fn(async () => dayjs());
  readonly load = vi.fn(async (id: number): Promise<object> => ({ id }));
  /**
   * Undefined means that nothing is lacking; an object names the faulty fields.
   */
  readonly control = vi.fn(async (_haul: Haul): Promise<object | undefined> => undefined);
  readonly executeImport = vi.fn(() => of(50, 100));
  readonly terminateById = vi.fn(async (_id: number) => undefined);
  /**
   * Gives a sent record a positive id: -2 becomes 100 - (-2) = 102.
   */
  readonly synchronizeById = vi.fn(async (id: number) => haul(100 - id, 'SYNC'));
  readonly terminate = vi.fn(async (entity: Haul) => entity);
}

/**
 * The template is empty because the tests read the state of the class. It does not load by itself
 * at the end of its initialisation, which leaves a test time to set ownFilter first.
 */
@Component({
  selector: 'app-hauls-table',
  template: '',
})
class HaulsTable extends AppRootTable<Haul, HaulFilter> {
  /**
   * The limit of 5 lets 'cod' pass and makes 'haddock', with 7 letters, invalid.
   */
  readonly filterForm = new FormGroup({
    searchText: new FormControl<string | null>(null, Validators.maxLength(5)),
    synchronizationStatus: new FormControl<SynchronizationStatus | null>(null),
  });
  protected readonly featureId = 'haul';

  /**
   * Takes the instance that the tests hold as `service`, so what they mock there is what the table
   * calls. The cast is needed since the fake has just a part of the real service's members.
   */
  constructor() {
    const service = TestBed.inject(HaulService);
    super(['id'], Haul, service as unknown as RootDataSynchroService<Haul, HaulFilter>);
  }
  /**
   * Leaves out the status, which the base class adds after this together with any ownFilter.
   */
  protected toFilter({ searchText }: HaulFilter): HaulFilter {
    return { searchText };
  }
  protected isFilterEmpty(filter?: HaulFilter | null): boolean {
    return !filter?.searchText;
  }
}

describe('A list of root records', () => {
  // Replays its value to a new subscriber, and the getters of `network` read the same value, so
  // the event and the state cannot disagree.
  const status$ = new BehaviorSubject<ConnectionType>('wifi');
  const takeOver = new Subject<void>();
  const network = {
    onNetworkStatusChanges: status$,
    get online() {
      return status$.value !== 'none';
    },
    get offline() {
      return status$.value === 'none';
    },
    showOfflineToast: vi.fn(),
  };
  const settings = {
    filter: undefined as object | undefined,
    // Any setting asked for under another name reads as not stored.
    getPageSettings: (_page: string, name: string) =>
      name === 'filter' ? settings.filter : undefined,
    // Keeps the very object it is given, so a test can tell by identity whether anything was
    // saved.
    savePageSetting: async (_page: string, value: object) => void (settings.filter = value),
    getOfflineFeatureLastSyncDate: vi.fn(),
    clearPageHistory: vi.fn(),
  };
  const showToastErrorWithContext = vi.fn();
  let toasts: ShowToastOptions[];
  let service: HaulService;

  beforeEach(() => {
    // Needed for the mocks that outlive a test, such as showToastErrorWithContext, whose first
    // call is read by its index.
    vi.clearAllMocks();
    vi.spyOn(console, 'error').mockReturnValue();
    vi.spyOn(console, 'warn').mockReturnValue();
    toasts = [];
    vi.spyOn(Toasts, 'show').mockImplementation(async (_toasts, _translate, options) => {
      toasts.push(options);
    });
    // Must precede the creation of the table, which reads in ngOnInit whether it is offline.
    status$.next('wifi');
    settings.filter = undefined;
    TestBed.configureTestingModule({
      providers: [
        HaulService,
        provideRouter([]),
        provideTranslateService(),
        { provide: NetworkService, useValue: network },
        { provide: LocalSettingsService, useValue: settings },
        { provide: AccountService, useValue: { isAdmin: () => false, isUser: () => true } },
        { provide: EntitiesStorage, useValue: { onTakeOver: takeOver } },
        { provide: UserEventService, useValue: { showToastErrorWithContext } },
        { provide: ProgramRefService, useValue: { loadByLabel: async () => undefined } },
        { provide: ToastController, useValue: {} },
        { provide: ModalController, useValue: {} },
      ],
    });
    service = TestBed.inject(HaulService);
  });

  // The order matters: ngOnInit creates the filter panel through which restoreFilterOrLoad
  // searches, and a table that still counts as loading sends no selection. `shown` and `selectAll`
  // look at the filters and rows when they are called, not when the list was opened.
  async function open() {
    const fixture = TestBed.createComponent(HaulsTable);
    const table = fixture.componentInstance;
    await fixture.whenStable();
    await table.restoreFilterOrLoad();
    table.markAsLoaded();
    const shown = () => service.filters.at(-1);
    const selectAll = () => table.selection.select(...table.dataSource!.rows);
    return { table, shown, selectAll };
  }

  // A stored status wins over the presence of offline data. With nothing stored, offline data
  // leads to DIRTY and its absence to SYNC. The invalid 'haddock' resets the form, but the status
  // was set aside before that and survives.
  it.each([
    { stored: undefined, hasOfflineData: false, shown: { synchronizationStatus: 'SYNC' } },
    { stored: undefined, hasOfflineData: true, shown: { synchronizationStatus: 'DIRTY' } },
    {
      stored: { searchText: 'cod', synchronizationStatus: 'SYNC' },
      hasOfflineData: true,
      shown: { searchText: 'cod', synchronizationStatus: 'SYNC' },
    },
    // Longer than the form allows now.
    {
      stored: { searchText: 'haddock', synchronizationStatus: 'DIRTY' },
      hasOfflineData: false,
      shown: { searchText: null, synchronizationStatus: 'DIRTY' },
    },
  ])('opens with $shown when $stored was kept', async ({ stored, hasOfflineData, shown }) => {
    settings.filter = stored;
    service.hasOfflineData.mockResolvedValue(hasOfflineData);
    await open();
    // An array of one element: opening must load once, not first with a default filter and then
    // again.
    expect(service.filters).toEqual([expect.objectContaining(shown)]);
  });

  // Does without open(), which would load before ownFilter could be set. Offline data is present
  // and the kept status is DIRTY, yet the list must begin with SYNC.
  it('neither takes nor changes the filter of the list when it has one of its own', async () => {
    const kept = { searchText: 'cod', synchronizationStatus: 'DIRTY' };
    settings.filter = kept;
    service.hasOfflineData.mockResolvedValue(true);
    const fixture = TestBed.createComponent(HaulsTable);
    const table = fixture.componentInstance;
    table.ownFilter = { programLabel: 'SEA' };
    await fixture.whenStable();
    await table.restoreFilterOrLoad();
    expect(service.filters).toEqual([
      { searchText: null, programLabel: 'SEA', synchronizationStatus: 'SYNC' },
    ]);
    // Choosing a status would normally store the filter; with ownFilter nothing may be written.
    await table.setSynchronizationStatus('SYNC');
    expect(settings.filter).toBe(kept);
  });

  // No offline data is reported here, so hasOfflineMode follows from the status alone: true while
  // DIRTY is forced, false again with SYNC.
  it('shows the records of the device while there is no network, and only then', async () => {
    const { table, shown } = await open();
    await table.setSynchronizationStatus('SYNC');
    status$.next('none');
    expect(shown()).toMatchObject({ synchronizationStatus: 'DIRTY' });
    expect(table.hasOfflineMode).toBe(true);
    status$.next('wifi');
    expect(shown()).toMatchObject({ synchronizationStatus: 'SYNC' });
    expect(table.hasOfflineMode).toBe(false);
    // The network changes what is shown, not what is stored, which remains the user's choice.
    expect(settings.filter).toMatchObject({ synchronizationStatus: 'SYNC' });

    // This time the user picks DIRTY while it is shown anyway. That replaces the earlier choice of
    // SYNC, so the returning network changes nothing.
    status$.next('none');
    await table.setSynchronizationStatus('DIRTY');
    status$.next('wifi');
    expect(shown()).toMatchObject({ synchronizationStatus: 'DIRTY' });
  });

  // The first call sets `importing` before its first await, so the second finds it set and answers
  // undefined, meaning not begun.
  it('imports once for a double tap, then shows what is on the device', async () => {
    const { table, shown } = await open();
    const answers = await Promise.all([table.prepareOfflineMode(), table.prepareOfflineMode()]);
    expect(answers).toEqual([true, undefined]);
    expect(service.executeImport).toHaveBeenCalledOnce();
    expect(table).toMatchObject({ importing: false, hasOfflineMode: true });
    expect(shown()).toMatchObject({ synchronizationStatus: 'DIRTY' });
  });

  it('says why an import has failed, and stays as it was', async () => {
    const { table, shown } = await open();
    // No translations are provided, so the key itself comes out as the reason.
    service.executeImport.mockReturnValue(throwError(() => ({ code: 1, message: 'NO_PROGRAMS' })));
    expect(await table.prepareOfflineMode()).toBe(false);
    expect(table.errorParams).toEqual({ reason: 'NO_PROGRAMS' });
    expect(table).toMatchObject({ importing: false, hasOfflineMode: false });
    expect(shown()).toMatchObject({ synchronizationStatus: 'SYNC' });
  });

  // Hauls -1 and -3 are completed first, then sent after -2, which was ready already. The refusal
  // of -1 does not keep -3 from being sent, hence 2 of 3.
  it('sends all that is selected but for what is refused', async () => {
    const { table, selectAll } = await open();
    selectAll();
    service.synchronizeById.mockImplementation(async (id) => {
      // Has both a message and details with markup: the reason shown must be the details as plain
      // text.
      if (id === -1) throw { code: 210, message: 'REFUSED', details: 'Too <b>late</b>' };
      return haul(102, 'SYNC');
    });
    await table.terminateAndSynchronizeSelection();

    expect(service.terminateById.mock.calls).toEqual([[-1], [-3]]);
    expect(service.synchronizeById.mock.calls).toEqual([[-2], [-1], [-3]]);
    const [[failure]] = showToastErrorWithContext.mock.calls;
    expect(failure.messageParams).toEqual({ sent: 2, count: 3, reason: 'Too late' });
    expect(await failure.context()).toEqual({ id: -1 });
    expect(settings.clearPageHistory).toHaveBeenCalled();
    expect(toasts).toEqual([]);
    expect(table.selection.isEmpty()).toBe(true);
  });

  // Haul -2 is selected too but is not DIRTY, so it is not completed again; -3 is held back by its
  // missing observers, which leaves -1.
  it('completes no record that lacks something, and says what', async () => {
    const { table, selectAll } = await open();
    selectAll();
    service.load.mockImplementation(async (id) => ({ id, program: { label: 'SIH' } }));
    service.control.mockImplementation(async ({ id }) =>
      id === -3 ? { observers: { required: true } } : undefined,
    );
    await table.terminateSelection();
    expect(service.terminateById.mock.calls).toEqual([[-1]]);
    expect(toasts).toMatchObject([
      {
        message: 'QUALITY.ERROR.INCOMPLETE',
        messageParams: { fields: 'Observers: ERROR.FIELD_REQUIRED' },
      },
    ]);
  });

  // Without the completing step just the READY_TO_SYNC record is sent, so one of the three
  // selected is refused.
  it('hands a single refused record to the administrators as itself', async () => {
    const { table, selectAll } = await open();
    selectAll();
    service.synchronizeById.mockRejectedValue({ code: 210, message: 'REFUSED' });
    await table.synchronizeSelection();
    expect(await showToastErrorWithContext.mock.calls[0][0].context()).toEqual({ id: -2 });
  });

  it('says that what got no answer may be deleted on the server, too', async () => {
    const ask = vi.spyOn(Alerts, 'askConfirmation').mockResolvedValue(false);
    // Replaced before open(), which loads the list. A local record with the status SYNC is the
    // case of a sending without an answer.
    service.hauls = [haul(-1, 'SYNC')];
    const { table, selectAll } = await open();
    selectAll();
    // The refusal is false, not undefined, so the table does not go on to its usual question, and
    // no record is deleted.
    expect(await table.deleteSelection()).toBe(0);
    expect(ask.mock.calls[0][0]).toBe('CONFIRM.DELETE_FOLLOWING');
  });

  it('never saves what it lists, not even after a deletion', async () => {
    const { table } = await open();
    vi.spyOn(table, 'askDeleteConfirmation').mockResolvedValue(true);
    table.selection.select(table.dataSource!.rows[0]);
    expect(await table.deleteSelection()).toBe(1);
    expect(table.dirty).toBe(false);
    await table.save();
    expect(service.saveAll).not.toHaveBeenCalled();
  });

  // An import less than 10 minutes old is not compared at all, so 5 offers nothing. At 11 minutes,
  // a change 1 minute ago is newer than the import and one 60 minutes ago is older. The last
  // import lies 365 × 24 × 60 minutes ahead, later than both now and the server's date, and so
  // counts as outdated.
  it.each([
    { importedMinutesAgo: 5, changedMinutesAgo: 1, offered: false },
    { importedMinutesAgo: 11, changedMinutesAgo: 1, offered: true },
    { importedMinutesAgo: 11, changedMinutesAgo: 60, offered: false },
    // By a clock that was a year ahead.
    { importedMinutesAgo: -525_600, changedMinutesAgo: 60, offered: true },
  ])('offers a new import: $offered (%o)', async (given) => {
    // Negative minutes give a date in the future.
    const ago = (minutes: number) => dayjs().subtract(minutes, 'minutes');
    settings.getOfflineFeatureLastSyncDate.mockReturnValue(ago(given.importedMinutesAgo));
    service.lastUpdateDate.mockResolvedValue(ago(given.changedMinutesAgo));
    const { table } = await open();
    await table.checkUpdateOfflineNeed();
    expect(table.showUpdateOfflineFeature).toBe(given.offered);
  });

  it('loads the records of the device when another tab has given them free', async () => {
    // Needed because a list that shows SYNC does not reload when the offline data becomes
    // available.
    settings.filter = { synchronizationStatus: 'DIRTY' };
    const unavailable = { code: 12, message: 'OPEN_ELSEWHERE' };
    // Fails the first load alone; the next one gets the three hauls again.
    service.watchAll.mockReturnValueOnce(throwError(() => unavailable));
    const { table } = await open();
    expect(table.error).toBe('OPEN_ELSEWHERE');
    // The indicator stays on for a moment, and the other tab may be closed in it.
    table.markAsLoading();
    // Reloads synchronously, so the expectations can follow without waiting.
    takeOver.next();
    expect(table.error).toBeNull();
    expect(table.dataSource!.rows.length).toBe(3);
  });
});
