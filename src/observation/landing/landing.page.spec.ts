/*
 * Runs the real landing page against the stub services of the fixture and checks what it shows,
 * whether it can be edited and what it hands to save. Each test opens the page through open, which
 * waits until loading has settled, then acts on the form and reads the last saved landing as plain
 * JSON. The save mock is shared by the tests and cleared before each one. The later tests cover
 * failed answers and changes made by others while the page is open.
 */
import { ComponentFixture, TestBed } from '@angular/core/testing';
import { Router } from '@angular/router';
import { from } from 'rxjs';
import { ServerErrorCodes, sleep } from '@core/functions';
import { PmfmIds } from '@core/model/model-constants';
import { ConnectionSequence } from '@core/network/connection-sequence';
import { ProgramRefService } from '@referential/services/program-ref.service';
import { Landing } from '@trip/model/landing';
import {
  BELOW_VISIT,
  LandingPageOptions,
  LENGTH,
  loadPmfm,
  PROGRAM,
  provideLandingPage,
} from './landing-page-fixture';
import { LandingPage } from './landing.page';

const { STRATEGY_LABEL } = PmfmIds;
/**
 * A pmfm that neither strategy contains; only samples measured earlier have it.
 */
const AGE = 102;
/**
 * Its first sample has the very date of the landing, the second lies two days before. Moving the
 * landing must therefore change the first and leave the second alone.
 */
const SAVED = {
  id: 7,
  observedLocationId: 12,
  tripId: 5,
  program: PROGRAM,
  vesselSnapshot: { id: 9 },
  location: { id: 14, label: 'FRDRZ' },
  dateTime: '2026-05-04T07:00:00.000Z',
  observers: [{ id: 3, lastName: 'Tregear' }],
  measurementValues: { [LENGTH]: '40' },
  samples: [
    { id: 1, rankOrder: 1, sampleDate: '2026-05-04T07:00:00.000Z' },
    { id: 2, rankOrder: 2, sampleDate: '2026-05-02T07:00:00.000Z' },
  ],
};
const WITH_STRATEGY = { 'brenthal.landing.strategy.enable': 'true' };
const WITH_DATE = { 'brenthal.landing.dateTime.enable': 'true' };

describe('The page of a landing', () => {
  // A new landing gets id 8 and a stored one keeps its own, as if the server had assigned it. The
  // same object is returned, changed in place.
  const save = vi.fn(async (landing: Landing) => Object.assign(landing, { id: landing.id ?? 8 }));
  let fixture: ComponentFixture<LandingPage>;

  async function open(options: LandingPageOptions = {}): Promise<LandingPage> {
    // The shared mock is spread last, so it wins over a save in the options.
    TestBed.configureTestingModule({ providers: provideLandingPage({ ...options, save }) });
    vi.spyOn(TestBed.inject(Router), 'navigate').mockResolvedValue(true);
    fixture = TestBed.createComponent(LandingPage);
    fixture.detectChanges();
    await settle();
    return fixture.componentInstance;
  }

  // Some answers come after real timers and promises, so a short pause goes before the wait for
  // Angular to become stable.
  const settle = async (delay = 50) => {
    await sleep(delay);
    await fixture.whenStable();
  };
  // The round trip through JSON turns dates into ISO texts and drops undefined fields, so
  // expectations can be written as plain data.
  const lastSaved = () => JSON.parse(JSON.stringify(save.mock.lastCall![0].asObject()));

  beforeEach(() => {
    // Clears the recorded calls but keeps the implementation of save, which all tests rely on.
    vi.clearAllMocks();
    for (const level of ['error', 'warn'] as const) vi.spyOn(console, level).mockReturnValue();
  });

  // Below the visit, vessel 7 comes from the query, place '3' becomes rankOrder 3, and the query's
  // rankOrder '1' becomes rankOrderOnVessel 1; location and date are those of the visit. Below the
  // trip, the vessel is that of the trip, and location 15 and the date belong to its return.
  it.each([
    [
      'an observed location',
      { queryParams: { vessel: '7', rankOrder: '1', place: '3' } },
      {
        vesselSnapshot: { id: 7 },
        location: { id: 14 },
        rankOrder: 3,
        rankOrderOnVessel: 1,
        observedLocationId: 12,
      },
      ['2026-05-04T06:00:00.000Z', '/observations/12?tab=1'],
    ],
    [
      'a trip',
      { params: { tripId: '5' } },
      { vesselSnapshot: { id: 9 }, location: { id: 15 }, rankOrder: 1, tripId: 5 },
      ['2026-05-03T18:00:00.000Z', '/trips/5?tab=2'],
    ],
  ])('begins a landing with what is known of %s', async (_, options, expected, [date, way]) => {
    const page = await open(options);
    expect(page.data).toMatchObject({ program: { id: 1 }, ...expected });
    expect([page.data!.dateTime!.toISOString(), page.defaultBackHref]).toEqual([date, way]);
    // Values filled in by the page are no changes of the user, so leaving now needs no question.
    expect(page.dirty).toBe(false);
  });

  it('asks before the vessel that a phone has just chosen is given up', async () => {
    const page = await open({ queryParams: { vessel: '7' }, mobile: true });
    // The same query on a desk leaves the page pristine, as the table above shows; only mobile
    // differs here.
    expect(page.dirty).toBe(true);
  });

  it('dates a landing in the field to the present minute, where the program asks for a date', async () => {
    const page = await open({ usageMode: 'FIELD', properties: WITH_DATE });
    // Cutting the time to the minute may cost up to 60 seconds; the rest of the two minutes is
    // room for a slow run.
    expect(Date.now() - page.data!.dateTime!.valueOf()).toBeLessThan(120_000);
  });

  it.each([
    ['/observations/12', BELOW_VISIT],
    ['/trips/5', { tripId: '5' }],
  ])(
    'returns to %s, and keeps what a landing belongs to and what is hidden',
    async (way, params) => {
      const page = await open({ record: SAVED, params });
      expect(page.defaultBackHref).toContain(way);
      page.form.controls['comments'].setValue('Late');
      page.form.markAsDirty();
      await page.save();
      expect(lastSaved()).toMatchObject({
        comments: 'Late',
        observedLocationId: 12,
        tripId: 5,
        observers: [{ id: 3 }],
        measurementValues: { [LENGTH]: '40' },
        samples: [{ id: 1 }, { id: 2 }],
      });
    },
  );

  it('moves the samples of its date with it, and no others', async () => {
    const page = await open({ record: SAVED, properties: WITH_DATE });
    const { dateTime } = page.form.controls;
    // Two moves in a row: the first sample has to follow from the 4th to the 5th and on to the
    // 6th, which fails if samples are compared with the stored date only.
    for (const day of ['05', '06']) dateTime.setValue(`2026-05-${day}T07:00:00.000Z`);
    dateTime.markAsDirty();
    await page.save();
    const dates = lastSaved().samples.map(({ sampleDate }: { sampleDate: string }) => sampleDate);
    expect(dates).toEqual(['2026-05-06T07:00:00.000Z', '2026-05-02T07:00:00.000Z']);
  });

  // Once with a stored landing and once with a new one, since the parent closes both.
  it.each([{ record: SAVED }, {}])('stays closed below a validated parent: %o', async (options) => {
    const page = await open({ ...options, visit: { validationDate: '2026-06-01T00:00:00.000Z' } });
    expect([page.enabled, page.landingForm.enabled]).toEqual([false, false]);
  });

  it('is closed when its visit was validated since it was shown last, before anything is typed for nothing', async () => {
    const validationDate = '2026-06-01T00:00:00.000Z';
    const page = await open({ record: SAVED, latestVisit: { validationDate } });
    // The page may first show the visit from the cache, which is still open, so the validated
    // state has to be waited for.
    await vi.waitFor(() => expect(page.parent!.validationDate).toBeTruthy());
    expect([page.enabled, page.error]).toEqual([false, null]);
  });

  // Recorder and other are swapped between the cases, so the result shows that the right comes
  // from who recorded the visit and not from who recorded the landing.
  it.each([
    { whose: 'his own visit', recorder: 3, other: 4, enabled: true },
    { whose: 'the visit of others', recorder: 4, other: 3, enabled: false },
  ])('lets an observer write what lies below $whose: $enabled', async (given) => {
    const { recorder, other, enabled } = given;
    const isOwn: ProgramRefService['canUserWrite'] = (data) => data?.recorderPerson?.id === 3;
    const page = await open({
      record: { ...SAVED, recorderPerson: { id: other } },
      visit: { recorderPerson: { id: recorder, lastName: 'Tregear' } },
      programs: { canUserWrite: isOwn },
    });
    expect(page.enabled).toBe(enabled);
    const notice = fixture.nativeElement.querySelector('app-read-only-notice').textContent;
    // No translations are provided, so the notice shows its key, which can be searched for.
    expect(notice.includes('OF_OTHERS')).toBe(!enabled);
  });

  it('takes only a strategy of the program, and shows the vessel before there is one', async () => {
    const page = await open({ queryParams: { vessel: '7' }, properties: WITH_STRATEGY });
    const { landingForm } = page;
    expect(landingForm.form.value.vesselSnapshot).toMatchObject({ id: 7 });
    // The strategy is missing, not being checked: the required rule fails before any lookup
    // starts.
    expect([landingForm.pending, landingForm.valid]).toEqual([false, false]);
    // 'A' is the beginning of both labels but equals neither, so the check ends in an error and
    // nothing is saved.
    landingForm.strategyControl.setValue('A');
    landingForm.strategyControl.markAsDirty();
    expect(await page.save()).toBe(false);
    landingForm.strategyControl.setValue('A1');
    // Called right after the value was set, while the check still waits for its 250 ms, so this
    // also covers saving during a pending check.
    expect(await page.save()).toBe(true);
    expect(lastSaved().measurementValues).toEqual({ [STRATEGY_LABEL]: 'A1' });
  });

  it('offers the imported strategies without network', async () => {
    const { landingForm } = await open({ properties: WITH_STRATEGY, online: false });
    const suggest = landingForm.autocompleteFields['strategy'].suggestFn!;
    // Lower case finds the label too, and 'A1' is left out because it does not contain the 2.
    expect(await suggest('a12')).toMatchObject({ data: [{ label: 'A12' }] });
  });

  it('keeps the strategy of samples, and shows all that they were measured by, after a lost answer too', async () => {
    const measured = { [STRATEGY_LABEL]: 'A1' };
    const samples = [{ id: 1, rankOrder: 1, measurementValues: { [LENGTH]: '30', [AGE]: '4' } }];
    const record = { ...SAVED, measurementValues: measured, samples };
    // Only the first load fails. It is the one for AGE, which the strategy does not supply, so
    // that column is missing until reading is tried again.
    const pmfms = { load: vi.fn(loadPmfm).mockRejectedValueOnce(new Error('No answer')) };
    const { landingForm, samplesTable } = await open({ record, properties: WITH_STRATEGY, pmfms });
    await settle();
    // The strategy is locked yet the form is valid, since a disabled control does not count as a
    // fault.
    expect([landingForm.strategyControl.enabled, landingForm.valid]).toEqual([false, true]);
    const shown = () => samplesTable.shownPmfms.map(({ id }) => id);
    expect(shown()).toEqual([LENGTH]);
    await TestBed.inject(ConnectionSequence).retryReading();
    await vi.waitFor(() => expect(shown()).toEqual([LENGTH, AGE]));
  });

  it('shows the samples though the program cannot be loaded', async () => {
    // A function and not a ready promise, so each rejection arises only when the page asks and can
    // handle it.
    const fail = () => Promise.reject(new Error('No answer'));
    const programs = {
      loadByLabel: fail,
      // Turns the rejection into an error of the stream, the form in which a watcher would receive
      // it.
      watchByLabel: () => from(fail()),
      loadProgramPmfms: fail,
    };
    const { samplesTable } = await open({ record: SAVED, programs });
    await vi.waitFor(() => expect(samplesTable.dataSource!.rows.length).toBe(2));
  });

  it('is saved though its visit was moved meanwhile, but not over what a colleague has typed', async () => {
    const record = { ...SAVED, updateDate: '2026-05-05', comments: '' };
    const page = await open({ record });
    // Plays a save that meets a newer state on the server: the user types, the stored record
    // changes, and the first attempt is refused for its update date. The mock then succeeds again,
    // so true means that the page tried a second time.
    const saveAgainst = async (stored: Partial<typeof record>) => {
      page.form.controls['comments'].setValue('mine');
      page.form.markAsDirty();
      // Changes the object that the landing stub clones at each load, so the page finds the new
      // state when it reads again.
      Object.assign(record, stored);
      save.mockRejectedValueOnce({ code: ServerErrorCodes.BAD_UPDATE_DATE });
      return page.save();
    };
    const dateTime = '2026-05-04T08:00:00.000Z';
    const samples = SAVED.samples.map((sample) => ({ ...sample, sampleDate: dateTime }));
    // Only the dates were moved, which does not touch the comment typed here, so both changes can
    // stand together.
    expect(await saveAgainst({ updateDate: '2026-05-06', dateTime, samples })).toBe(true);
    // Now both sides have written the comment, 'mine' against 'theirs', and saving has to stop
    // instead of replacing one by the other.
    expect(await saveAgainst({ updateDate: '2026-05-07', comments: 'theirs' })).toBe(false);
  });
});
