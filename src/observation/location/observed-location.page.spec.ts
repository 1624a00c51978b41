import type { MockInstance } from 'vitest';
import { ComponentFixture, TestBed } from '@angular/core/testing';
import { MatTabChangeEvent } from '@angular/material/tabs';
import { ActivatedRoute, provideRouter, Router } from '@angular/router';
import { AlertController } from '@ionic/angular';
import { provideIonicAngular } from '@ionic/angular/provide';
import { provideTranslateService, TranslateService } from '@ngx-translate/core';
import { merge, NEVER, Observable, of, Subject, switchMap, throwError, timer } from 'rxjs';
import { AccountService } from '@core/account/account.service';
import { ConfigService } from '@core/config/config.service';
import { ENVIRONMENT } from '@core/config/environment';
import { ListArguments, sleep } from '@core/functions';
import { EntitySource } from '@core/model';
import { LocationLevelIds } from '@core/model/model-constants';
import { ReferentialFilter } from '@core/model/referential-filter';
import { ConnectionSequence } from '@core/network/connection-sequence';
import { NetworkService } from '@core/network/network.service';
import { Peer } from '@core/network/peer';
import { PlatformService } from '@core/platform/platform.service';
import { UsageMode } from '@core/settings/local-settings';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { UserEventService } from '@core/social/user-event.service';
import { Outbox } from '@data/services/outbox';
import { AggregatedLandingService } from '@observation/calendar/aggregated-landing.service';
import { Program, ProgramSource } from '@referential/model/program';
import { PersonService } from '@referential/services/person.service';
import { ProgramRefService } from '@referential/services/program-ref.service';
import { ReferentialRefService } from '@referential/services/referential-ref.service';
import { StrategyRefService } from '@referential/services/strategy-ref.service';
import { PagePreloading } from '@shared/routing/link-preloading';
import { Landing } from '@trip/model/landing';
import { ObservedLocation } from '@trip/model/observed-location';
import { LandingOfTrip } from '@trip/services/landing-of-trip.service';
import { LandingService } from '@trip/services/landing.service';
import { ObservedLocationService } from '@trip/services/observed-location.service';
import { ObservedLocationPage } from './observed-location.page';

/**
 * The record that tests spread and vary. It is neither validated nor has it an end, and its
 * location is the one that `loadAll` finds.
 */
const VISIT = {
  id: 3,
  updateDate: '2026-05-04T12:00:00.000Z',
  program: { id: 1, label: 'VISITS' },
  location: { id: 14, label: 'FRDRZ', name: 'Douarnenez' },
  startDateTime: '2026-05-04T06:00:00.000Z',
  observers: [{ id: 2, lastName: 'Le Bris' }],
} as EntitySource<ObservedLocation>;
/**
 * Only the index of the event is filled in; 1 is the tab of the landings.
 */
const TO_LANDINGS = { index: 1 } as MatTabChangeEvent;
/**
 * With this property, "Add" leads straight to the form of a new landing.
 */
const WITHOUT_CHOICE = { 'brenthal.observedLocation.createLanding.history.enable': 'false' };

/**
 * Without a `record` the page opens on a new visit. Without a `program` it listens to the shared
 * `program$`.
 */
interface OpenOptions {
  record?: EntitySource<ObservedLocation>;
  usageMode?: UsageMode;
  filter?: object;
  program?: Observable<Program>;
  tab?: string;
}

const ONLINE = { online: true, onNetworkStatusChanges: of('wifi') };

describe('The page of an observed location', () => {
  // A plain Subject replays nothing: a program sent before the page has subscribed is lost, so
  // `showProgram` comes after `open`.
  const program$ = new Subject<Program>();
  const showProgram = (properties: ProgramSource['properties'] = {}) =>
    program$.next(Program.fromObject({ id: 1, label: 'VISITS', properties }));
  // `load` returns what `open` has put in `record`, at the time of the call. `save` changes and
  // returns the same object: a new record gets id 8, one with an id keeps it.
  const service = {
    record: undefined as ObservedLocation | undefined,
    load: vi.fn(async () => service.record),
    save: vi.fn(async (record: ObservedLocation) => Object.assign(record, { id: record.id ?? 8 })),
    listenChanges: () => NEVER,
    canUserWrite: () => true,
    control: vi.fn(),
    terminate: vi.fn(),
    validate: vi.fn(),
    unvalidate: vi.fn(),
    qualify: vi.fn(),
  };
  // The unused rest parameter gives the recorded calls a type from which `listedParents` can take
  // the fifth argument.
  const watchLandings = vi.fn((..._args: unknown[]) => of({ data: [], total: 0 }));
  const findTripId = vi.fn();
  // One landing with a trip is enough to make the page ask about trips before it deletes.
  const findAllWithTrip = vi.fn(async () => [Landing.fromObject({ tripId: 4 } as never)]);
  const questions: string[] = [];
  // Skips four arguments to reach the filter. The place is found only if the levels asked for
  // include ports; for other levels, or none, the list is empty, and an empty list makes the form
  // give up the place.
  const loadAll = async (...[, , , , filter]: ListArguments<ReferentialFilter>) => ({
    data: filter?.levelIds?.includes(LocationLevelIds.PORT) ? [VISIT.location] : [],
  });
  // The role with which the next alert is dismissed. It is read when the alert closes, so a test
  // may still change it after `open`.
  let answer: string;
  let navigate: MockInstance<Router['navigate']>;
  let fixture: ComponentFixture<ObservedLocationPage>;

  async function open(options: OpenOptions = {}): Promise<ObservedLocationPage> {
    const { record, usageMode = 'DESK', filter, program = program$, tab } = options;
    service.record = record && ObservedLocation.fromObject(record);
    // Closes at once, so no test has to press a button.
    const alert = { present: async () => undefined, onDidDismiss: async () => ({ role: answer }) };
    const suggest = { suggest: async () => [], loadAll };
    const settings = {
      usageMode,
      mobile: false,
      isUsageMode: (mode: UsageMode) => mode === usageMode,
      isOnFieldMode: (mode?: UsageMode) => (mode ?? usageMode) === 'FIELD',
      getFieldDisplayAttributes: (_: string, attributes?: string[]) => attributes ?? ['label'],
      // A new visit can take its first values from this stored filter; other page settings are
      // undefined.
      getPageSettings: (_: string, name: string) => (name === 'filter' ? filter : undefined),
      addToPageHistory: async () => undefined,
      onChange: NEVER,
    };
    TestBed.configureTestingModule({
      providers: [
        provideIonicAngular(),
        provideRouter([]),
        provideTranslateService(),
        {
          provide: ActivatedRoute,
          useValue: {
            snapshot: { params: { observedLocationId: record?.id }, queryParams: { tab } },
            queryParams: of({ tab }),
          },
        },
        { provide: ObservedLocationService, useValue: service },
        { provide: LandingService, useValue: { watchAll: watchLandings, findAllWithTrip } },
        {
          provide: AggregatedLandingService,
          useValue: { watchAll: () => of({ data: [], total: 0 }) },
        },
        { provide: LandingOfTrip, useValue: { findTripId } },
        {
          provide: ConfigService,
          useValue: { config: of({ getProperty: () => 'OBSERVED_LOCATION.NEW.TITLE' }) },
        },
        { provide: LocalSettingsService, useValue: settings },
        { provide: ENVIRONMENT, useValue: { production: true } },
        { provide: PlatformService, useValue: {} },
        { provide: UserEventService, useValue: {} },
        { provide: StrategyRefService, useValue: { listenChangesByProgram: () => NEVER } },
        {
          provide: Outbox,
          useValue: { watch: () => of([]), watchArrival: () => NEVER, onConflict: NEVER },
        },
        { provide: AccountService, useValue: { onLogin: NEVER, isSupervisor: () => false } },
        { provide: NetworkService, useValue: ONLINE },
        { provide: PagePreloading, useValue: { expect: () => undefined } },
        {
          provide: ProgramRefService,
          useValue: {
            // Whatever label is asked for, the test decides when a program arrives.
            watchByLabel: () => program,
            listenChanges: () => NEVER,
            loadProgramPmfms: async () => [],
            canUserWrite: () => true,
          },
        },
        ...[ReferentialRefService, PersonService].map((provide) => ({
          provide,
          useValue: suggest,
        })),
        {
          provide: AlertController,
          useValue: {
            create: async ({ message }: { message: string }) => {
              // No translations are loaded unless a test sets some, so the message recorded here
              // is the translation key itself.
              questions.push(message);
              return alert;
            },
          },
        },
      ],
    });
    fixture = TestBed.createComponent(ObservedLocationPage);
    // Replaced before the first change detection, which runs ngOnInit. The router has no routes,
    // so a real navigation would fail.
    navigate = vi.spyOn(TestBed.inject(Router), 'navigate').mockResolvedValue(true);
    fixture.detectChanges();
    await settle();
    return fixture.componentInstance;
  }

  // Real time, not fake timers: the 50 ms let delayed work start and finish before stability is
  // awaited.
  const settle = async () => {
    await sleep(50);
    await fixture.whenStable();
  };
  // The fifth argument of `watchAll` is the filter, which names the parent. One entry stands for
  // one time that the landings were listed.
  const listedParents = () => watchLandings.mock.calls.map(([, , , , filter]) => filter);

  beforeEach(() => {
    // Forgets the calls but keeps the implementations, so a value set with `mockResolvedValue`
    // outlives its test.
    vi.clearAllMocks();
    answer = 'abort';
    vi.spyOn(console, 'error').mockReturnValue();
    vi.spyOn(console, 'warn').mockReturnValue();
  });

  it('lists its landings once its program is known, and closes them with a validated record', async () => {
    const page = await open({ record: { ...VISIT, validationDate: '2026-06-01T00:00:00.000Z' } });
    // The table doesn't exist until a program has arrived.
    expect(page.landingsTable).toBeUndefined();
    showProgram();
    await settle();
    expect(listedParents()).toEqual([{ observedLocationId: 3 }]);
    const { enabled, sort } = page.landingsTable!;
    // A validated record closes the table for editing, but sorting must still work.
    expect({ enabled, canSort: !sort!.disabled }).toEqual({ enabled: false, canSort: true });
  });

  it('names in its title the day on which it began there', async () => {
    // Martinique is four hours behind UTC: midnight UTC on 4 May is 20:00 on 3 May there, hence
    // the title 03/05/2026.
    vi.stubEnv('TZ', 'America/Martinique');
    const page = await open({ record: { ...VISIT, startDateTime: '2026-05-04T00:00:00.000Z' } });
    const translate = TestBed.inject(TranslateService);
    // The title consists of the date alone, so that it can be compared as a whole.
    translate.setTranslation('fr', {
      'OBSERVED_LOCATION.EDIT.TITLE': '{{dateTime}}',
      'COMMON.DATE_PATTERN': 'DD/MM/YYYY',
    });
    translate.use('fr');
    showProgram();
    await settle();
    expect(page.title$.value).toBe('03/05/2026');
    vi.unstubAllEnvs();
  });

  it('says before it is deleted that the trips of its landings stay', async () => {
    const page = await open({ record: VISIT });
    // The list is shared and not emptied between tests, so earlier questions are dropped here.
    questions.length = 0;
    await page.delete();
    // The answer is 'abort', so the usual question about deleting must not follow.
    expect(questions).toEqual(['LANDING.CONFIRM_DELETE_WITHOUT_TRIP']);
  });

  it('keeps its landings in sight when the network comes and fails again at once', async () => {
    const page = await open({ record: VISIT });
    const connection = TestBed.inject(ConnectionSequence);
    connection.join('peer', async () => new Peer());
    const connect = () => connection.connect(undefined, () => true);
    await connect();
    showProgram();
    await settle();
    // Set only after the first connection, so that the failure meets the load caused by the second
    // one.
    service.load.mockRejectedValueOnce({ code: 5, message: 'LOST' });
    await connect();
    await settle();
    expect(service.load).toHaveBeenCalledTimes(2);
    // A failed reload neither shows an error nor throws the user back to the first tab, as the
    // record loaded before is still there.
    expect([page.error, page.selectedTabIndex]).toEqual([null, 1]);
  });

  it('leaves its landings alone while they are edited and the program changes', async () => {
    const page = await open({ record: VISIT });
    showProgram();
    await settle();
    // Stands for a row that is being edited. Listing the landings again would lose it.
    page.landingsTable!.markAsDirty();
    showProgram({ 'brenthal.landing.editor': 'trip' });
    await settle();
    // Still the one call from the first program, though the second one names another editor.
    expect(listedParents()).toHaveLength(1);
    expect(page.landingsTable!.dirty).toBe(true);
  });

  it('lists its landings without a program, but opens and adds none', async () => {
    // Fails after a millisecond, not during the subscription, as a request would.
    const program = timer(1).pipe(switchMap(() => throwError(() => ({ message: 'LOST' }))));
    const page = await open({ record: VISIT, program });
    await settle();
    expect(listedParents()).toEqual([{ observedLocationId: 3 }]);
    const { allowRowDetail, takesRows } = page.landingsTable!;
    // The error is shown, yet the rows stay listed. Without a program the page can't tell which
    // editor to open, so rows are neither opened nor added.
    expect([page.error, allowRowDetail, takesRows]).toEqual(['LOST', false, false]);
  });

  it('keeps its calendar, with unsaved days, when the program can not be read again', async () => {
    const again = new Subject<Program>();
    // The program comes from one source and the failure from the other. An error sent through
    // `program$` itself would end that Subject for all later tests.
    const page = await open({ record: VISIT, program: merge(program$, again) });
    showProgram({ 'brenthal.observedLocation.aggregatedLandings.enable': 'true' });
    await settle();
    again.error({ message: 'LOST' });
    await settle();
    expect([page.error, page.aggregatedLandings]).toEqual(['LOST', true]);
  });

  it.each([
    ['opens with its landings at a desk', {}, 1],
    ['keeps the tab that was chosen before', { tab: '0' }, 0],
    ['opens with its details in the field', { usageMode: 'FIELD' as const }, 0],
  ])('%s', async (_, options, tab) => {
    // No program is sent: the tab is settled by the address first, then by the usage mode.
    const page = await open({ record: VISIT, ...options });
    expect(page.selectedTabIndex).toBe(tab);
  });

  it('saves what the field has filled in by itself before a landing is added', async () => {
    const { program, location } = VISIT;
    // Program and place come from the stored filter, so nobody has typed anything into this new
    // visit.
    const page = await open({ usageMode: 'FIELD', filter: { program, location } });
    showProgram(WITHOUT_CHOICE);
    await settle();
    // Going to the landings of a new visit tries to save it first. The form is invalid, so the
    // page returns to the first tab and marks the form as submitted to show why.
    page.onTabChange(TO_LANDINGS);
    await settle();
    // An observer is missing.
    expect(service.save).not.toHaveBeenCalled();
    expect([page.selectedTabIndex, page.submitted]).toEqual([0, true]);

    page.observedLocationForm.observersForm.setValue([{ id: 2 } as never]);
    // Shows that saving doesn't depend on a touched form: the values that were filled in
    // automatically must be stored too.
    page.form.markAsPristine();
    const store = service.save.getMockImplementation()!;
    // Takes 50 ms for this one call, which leaves time to tap while the save is running. The usual
    // implementation still assigns the id.
    service.save.mockImplementationOnce(async (record) => {
      await sleep(50);
      return store(record);
    });
    page.setSelectedTabIndex(1);
    page.onTabChange(TO_LANDINGS);
    // It is still on its way when "Add" is tapped, twice.
    await vi.waitFor(() => expect(service.save).toHaveBeenCalled());
    // Renders the button before it is looked up.
    fixture.detectChanges();
    const add: HTMLElement = fixture.nativeElement.querySelector('app-add-button');
    // Both taps have to wait for the running save, and together they may open one landing only.
    for (let tap = 0; tap < 2; tap++) add.click();
    await sleep(50);
    await settle();
    expect(service.save).toHaveBeenCalledTimes(1);
    const ways = navigate.mock.calls.map(([commands]) => commands.join('/'));
    // Navigations elsewhere are filtered out first. The 8 is the id given by `save`, so the
    // landing is opened under the stored visit and not before it has an id.
    expect(ways.filter((way) => way.includes('landing'))).toEqual(['/observations/8/landing/new']);
  });

  it('gives up the place of a new visit when another program is chosen that has none of its level', async () => {
    const page = await open();
    const { program, location } = page.form.controls;
    program.setValue(VISIT.program);
    location.setValue(VISIT.location);
    // The levels include one for which `loadAll` knows the place, so it stays. The shorter list
    // below no longer does: the lookup comes back empty and the place is cleared.
    showProgram({ 'brenthal.observedLocation.location.level.ids': '3, 2' });
    await settle();
    expect(location.value).toEqual(VISIT.location);
    showProgram({ 'brenthal.observedLocation.location.level.ids': '3' });
    await settle();
    expect(location.value).toBeNull();
  });

  it('opens the trip that a landing has got meanwhile', async () => {
    const page = await open({ record: VISIT });
    showProgram({ 'brenthal.landing.editor': 'trip' });
    findTripId.mockResolvedValue(21);
    // The row knows of no trip, as it was read before the trip was created. The page has to ask
    // `findTripId`, and opens trip 21 instead of a new one.
    const row = { currentData: { id: 5, vesselSnapshot: { id: 7 } } };
    await page.onNewTrip({ row } as never);
    expect(navigate.mock.lastCall![0]).toEqual(['/observations', 3, 'trip', 21]);
  });

  it('asks nobody for a vessel who has left while the visit was saved', async () => {
    const page = await open({ record: VISIT, usageMode: 'FIELD' });
    showProgram();
    const ask = vi.spyOn(page, 'openSelectVesselModal').mockResolvedValue(undefined);
    // Makes the page save before it asks for a vessel.
    page.form.markAsDirty();
    const adding = page.onNewLanding();
    // Runs while the save is pending, because `onNewLanding` was not awaited. The save must still
    // finish, but no dialog may open over the page that the user has gone to.
    page.ngOnDestroy();
    await adding;
    expect(service.save).toHaveBeenCalled();
    expect(ask).not.toHaveBeenCalled();
  });

  it('leads nobody away who has left before the server has told of the trip', async () => {
    const page = await open({ record: VISIT });
    let tell!: (tripId: number) => void;
    // Stays pending until `tell` is called, so the test can destroy the page between question and
    // answer.
    findTripId.mockReturnValue(new Promise((resolve) => (tell = resolve)));
    const row = { currentData: { id: 5, vesselSnapshot: { id: 7 } } };
    const opening = page.onNewTrip({ row } as never);
    // Without this wait the page could be destroyed before it has asked, and the late answer would
    // go untested.
    await vi.waitFor(() => expect(findTripId).toHaveBeenCalled());
    page.ngOnDestroy();
    // Drops earlier navigations, so the last expectation covers only what follows the answer.
    navigate.mockClear();
    tell(21);
    await opening;
    expect(navigate).not.toHaveBeenCalled();
  });

  it.each([
    ['that nobody sees follows the start', {}, {}, '2026-05-04T09:00:00.001Z'],
    [
      'of its own stays, whatever the program asks for',
      { endDateTime: '2026-05-04T12:00:00.000Z' },
      {},
      '2026-05-04T12:00:00.000Z',
    ],
    [
      'that was hidden is none where the program asks for one',
      { endDateTime: '2026-05-04T06:00:00.001Z' },
      { 'brenthal.observedLocation.endDateTime.enable': 'true' },
      undefined,
    ],
  ])('saves an end: one %s', async (_, record, properties, expected) => {
    // An end 1 ms after the start, such as 06:00:00.001, is 0 whole seconds away and counts as
    // none. An end at 12:00 is six hours away and counts as the record's own.
    const page = await open({ record: { ...VISIT, ...record } as EntitySource<ObservedLocation> });
    showProgram(properties);
    await settle();
    // Moves the start from 06:00 to 09:00. A hidden end follows to 09:00:00.001, the record's own
    // stays at 12:00, and one that was cleared when its field appeared stays empty.
    page.form.controls['startDateTime'].setValue('2026-05-04T09:00:00.000Z');
    // Setting a value from code doesn't mark a form as dirty, so it is done by hand before saving.
    page.form.markAsDirty();
    await page.save();
    expect(service.save.mock.lastCall![0].endDateTime?.toISOString()).toBe(expected);
  });
});
