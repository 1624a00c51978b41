/*
 * Tests the trip page with its real forms against the services of the fixture. Most tests open the
 * page with or without a trip, send a program, change something and then look at what reached the
 * save of the service. The program comes from a subject that keeps nothing, so it has to be sent
 * after the page has opened. Alerts are collected as questions and answered with one role, which
 * is 'abort' unless a test sets another. The helpers share the service and the page fixture of the
 * running test, so a test calls `open` before it uses them.
 */
import type { MockInstance } from 'vitest';
import { ComponentFixture, TestBed } from '@angular/core/testing';
import { MatTabChangeEvent } from '@angular/material/tabs';
import { Router } from '@angular/router';
import { of, Subject, throwError } from 'rxjs';
import { sleep } from '@core/functions';
import { EntitySource } from '@core/model';
import { UsageMode } from '@core/settings/local-settings';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { Program, ProgramSource } from '@referential/model/program';
import { PhysicalGear } from '@trip/model/physical-gear';
import { Trip } from '@trip/model/trip';
import { OperationService } from '@trip/services/operation.service';
import { provideTripPage, TripServiceFixture } from './trip-page-fixture';
import { TripPage } from './trip.page';

const PORT = { id: 14, label: 'FRDRZ', name: 'Douarnenez' };
/**
 * The one measurement that the program knows. Its id 7 is the pmfmId of the measurements that the
 * tests expect on the page.
 */
const CREW = DenormalizedPmfmStrategy.fromObject({ id: 7, type: 'integer', name: 'Crew' } as never);
/**
 * A trip of the server with a complete return, so it is valid at a desk. It has no metiers, sale
 * or measurements; tests that need them add them to a copy.
 */
const TRIP: EntitySource<Trip> = {
  id: 3,
  updateDate: '2026-05-04T12:00:00.000Z',
  program: { id: 1, label: 'SEA' },
  vesselSnapshot: { id: 5, name: 'Nordet' },
  departureDateTime: '2026-05-01T06:00:00.000Z',
  departureLocation: PORT,
  returnDateTime: '2026-05-03T18:00:00.000Z',
  returnLocation: PORT,
  observers: [{ id: 2, lastName: 'Le Bris' }],
  gears: [{ id: 9, rankOrder: 1, gear: { id: 4, label: 'OTB' } }],
};

interface OpenOptions {
  trip?: EntitySource<Trip>;
  usageMode?: UsageMode;
  filter?: object;
}

describe('TripPage', () => {
  const program$ = new Subject<Program>();
  // The id and label stay the same from call to call, so two programs differ only in their
  // properties.
  const showProgram = (properties: ProgramSource['properties'] = {}) =>
    program$.next(Program.fromObject({ id: 1, label: 'SEA', properties }));
  let service: TripServiceFixture;
  const watchAllByTrip = vi.fn();
  const alerts: string[] = [];
  // Read when a question comes up, not when the page opens, so a test may still change it
  // afterwards.
  let answer: string;
  let navigate: MockInstance<Router['navigate']>;
  let fixture: ComponentFixture<TripPage>;

  async function open({ trip, usageMode, filter }: OpenOptions = {}): Promise<TripPage> {
    // Has to be set before the page is created, because the page loads it while it opens.
    service.trip = Trip.fromObject(trip);
    TestBed.configureTestingModule({
      providers: [
        provideTripPage({
          service,
          program$,
          loadPmfms: async () => [CREW],
          answer: (question) => {
            alerts.push(question);
            return answer;
          },
          params: { tripId: trip?.id },
          usageMode,
          filter,
        }),
        { provide: OperationService, useValue: { watchAllByTrip } },
      ],
    });
    fixture = TestBed.createComponent(TripPage);
    // Replaced before the first change detection, so that the page can't really navigate, and a
    // test can see where it wanted to go.
    navigate = vi.spyOn(TestBed.inject(Router), 'navigate').mockResolvedValue(true);
    fixture.detectChanges();
    await settle();
    return fixture.componentInstance;
  }

  const settle = async () => {
    // A short real wait lets pending promises and brief timers run, then Angular finishes what it
    // still knows of.
    await sleep(10);
    await fixture.whenStable();
  };
  const comment = (page: TripPage, text: string) => {
    page.form.patchValue({ comments: text });
    // patchValue leaves the form untouched in the eyes of Angular, so it is marked as a user's
    // typing would mark it.
    page.form.markAsDirty();
  };

  beforeEach(() => {
    service = new TripServiceFixture();
    // The service is new for each test, but `watchAllByTrip` is shared, so its calls have to be
    // forgotten.
    vi.clearAllMocks();
    // Emptied in place, because the answer function keeps writing to this same array.
    alerts.length = 0;
    answer = 'abort';
    vi.spyOn(console, 'error').mockReturnValue();
    vi.spyOn(console, 'warn').mockReturnValue();
  });

  it('saves what it does not show as it was', async () => {
    // Carries things that the page has no field for: the products of the sale, a fishing area and
    // a measurement with pmfmId 99, which the program doesn't know.
    const trip = {
      ...TRIP,
      sale: { id: 8, startDateTime: '2026-05-03T20:00:00.000Z', products: [{ id: 80 }] },
      measurements: [
        { id: 70, pmfmId: 7, numericalValue: 5 },
        { id: 71, pmfmId: 99, numericalValue: 1 },
      ],
      fishingArea: { id: 6 },
    } as EntitySource<Trip>;
    const page = await open({ trip });
    showProgram();
    await settle();
    comment(page, 'Calm sea');
    expect(await page.save()).toBe(true);
    const [saved] = service.save.mock.calls[0];
    // The source goes through the same conversion as the saved trip, so a difference in format
    // can't be taken for a loss.
    const before = Trip.fromObject(trip).asObject();
    expect(saved.asObject()).toMatchObject({
      comments: 'Calm sea',
      observers: before['observers'],
      gears: before['gears'],
      fishingArea: before['fishingArea'],
      sale: { id: 8, products: [{ id: 80 }] },
      measurements: [
        { id: 70, pmfmId: 7, numericalValue: 5 },
        { id: 71, pmfmId: 99, numericalValue: 1 },
      ],
    });
  });

  it('keeps the lists that the program does not ask for, and shows them as soon as it does', async () => {
    const page = await open({ trip: { ...TRIP, metiers: [{ id: 6 }, { id: 7 }] } as never });
    // Properties of a program are texts, so the switch is the word and not a boolean.
    const hidden = 'false';
    showProgram({
      'brenthal.trip.observers.enable': hidden,
      'brenthal.trip.metiers.enable': hidden,
    });
    await settle();
    // Hiding a list is the work of the program and must not look like an edit.
    expect(page.dirty).toBe(false);
    comment(page, 'Calm sea');
    await page.save();
    const [saved] = service.save.mock.calls[0];
    // One observer and two metiers are saved although neither list is on the screen.
    expect([saved.observers.length, saved.metiers.length]).toEqual([1, 2]);
    showProgram({ 'brenthal.trip.metiers.enable': 'true' });
    await settle();
    // Both rows are back in their order, filled from the trip that the form has stored.
    expect(page.tripForm.metiersForm.value.map((metier) => metier?.id)).toEqual([6, 7]);
  });

  it('can be saved at sea without a return, also after a completion came too early', async () => {
    const trip = { ...TRIP, returnDateTime: undefined, returnLocation: undefined };
    const page = await open({ trip, usageMode: 'FIELD' });
    showProgram();
    await settle();
    expect(page.tripForm.valid).toBe(true);
    // Does what a completion does: it asks for the rules of a desk, and the missing return makes
    // the form invalid.
    page.usageMode = 'DESK';
    expect(page.tripForm.valid).toBe(false);
    comment(page, 'Calm sea');
    // Works because save first goes back to the mode computed from the trip, which is 'FIELD'
    // here.
    expect(await page.save()).toBe(true);
  });

  it.each([
    ['asks for the return at a desk', undefined, false],
    ['asks for none of a trip that the device keeps', 'DIRTY' as const, true],
  ])('%s', async (_, synchronizationStatus, isValid) => {
    // The two cases differ only in the status. Both have a negative id and no place of return, at
    // a desk.
    const trip = { ...TRIP, id: -3, returnLocation: undefined, synchronizationStatus };
    const page = await open({ trip });
    expect(page.tripForm.valid).toBe(isValid);
  });

  it('saves no trip without the sale that was begun in it', async () => {
    const page = await open({ trip: TRIP });
    showProgram({ 'brenthal.trip.sale.enable': 'true' });
    await settle();
    const { saleType } = page.saleForm.form.controls;
    // Text as typed, with no sale type chosen. The optional sale has now been begun and is not
    // valid, so the whole trip is held back.
    saleType.setValue('Auc');
    saleType.markAsDirty();
    expect(await page.save()).toBe(false);
    // With the text gone the sale is empty again, which an optional sale may be, and the trip is
    // saved without one.
    saleType.setValue(null);
    expect(await page.save()).toBe(true);
    expect(service.save.mock.calls[0][0].sale).toBeUndefined();
  });

  it('stores the defaults that it shows before the trip is completed, and none when it is only opened', async () => {
    const page = await open({ trip: TRIP });
    showProgram();
    // Set by hand on the form: the same measurement, now mandatory and with a default of 4.
    page.measurementsForm.pmfms = [
      DenormalizedPmfmStrategy.fromObject({ ...CREW, isMandatory: true, defaultValue: 4 } as never),
    ];
    await settle();
    // Showing the default is no edit, so leaving the page at this point would lose nothing.
    expect(page.dirty).toBe(false);
    const completed = await page.saveAndGetDataIfValid();
    expect(completed!.measurements).toMatchObject([{ pmfmId: 7, numericalValue: 4 }]);
    // The default was stored by the first call. A second one finds nothing new, and the count
    // below stays at 1.
    await page.saveAndGetDataIfValid();
    expect(service.save).toHaveBeenCalledTimes(1);
  });

  it('drops a sale that was given up elsewhere', async () => {
    const sale = { id: 8, startDateTime: '2026-05-03T20:00:00.000Z' } as EntitySource<Trip>['sale'];
    const page = await open({ trip: { ...TRIP, sale } });
    showProgram();
    // The next load gives the trip without its sale, as if someone else had removed it.
    service.trip = Trip.fromObject(TRIP);
    await page.reload();
    await settle();
    // Gives the page something to save; the sale itself was not touched here.
    comment(page, 'Calm sea');
    await page.save();
    expect(service.save.mock.calls[0][0].sale).toBeUndefined();
  });

  it('changes nothing when the same program comes again', async () => {
    const page = await open();
    page.form.patchValue({ program: { id: 1, label: 'SEA' } });
    showProgram({ 'brenthal.trip.metiers.enable': 'true' });
    await settle();
    // Typed in after the program has arrived. A program that is applied again must not empty this
    // row.
    page.tripForm.metiersForm.setValue([{ id: 11 } as never]);
    page.showOperationTable = true;
    showProgram({ 'brenthal.trip.metiers.enable': 'true' });
    // Same label and same switches, with one more property: even a program that has changed must
    // leave the rows and the open tabs alone.
    showProgram({ 'brenthal.trip.metiers.enable': 'true', other: 'changed' });
    await settle();
    expect(page.tripForm.value.metiers).toEqual([{ id: 11 }]);
    expect([page.showGearTable, page.showOperationTable]).toEqual([true, true]);
  });

  it('begins a new trip at sea with the filter of the list', async () => {
    // The place of the filter becomes the departure of the trip, and its status is taken over as
    // well.
    const filter = {
      program: { id: 1, label: 'SEA' },
      vesselSnapshot: { id: 5, name: 'Nordet' },
      location: PORT,
      synchronizationStatus: 'DIRTY',
    };
    const page = await open({ usageMode: 'FIELD', filter });
    showProgram();
    expect(page.tripForm.value).toMatchObject({
      program: { label: 'SEA' },
      vesselSnapshot: { id: 5 },
      departureLocation: { id: 14 },
      synchronizationStatus: 'DIRTY',
    });
    expect(page.showGearTable).toBe(true);
  });

  it('offers the gears of a new trip again once the program that was given up is chosen again', async () => {
    const page = await open();
    const tabs = [];
    // The null in the middle stands for giving up the trip by a reload, after which the tab of the
    // gears has to be gone.
    for (const program of [{ id: 1, label: 'SEA' }, null, { id: 1, label: 'SEA' }]) {
      if (program) page.form.patchValue({ program });
      else await page.reload();
      await settle();
      tabs.push(page.showGearTable);
    }
    expect(tabs).toEqual([true, false, true]);
  });

  it('opens no operation of a trip whose changes are given up before it exists', async () => {
    const page = await open();
    comment(page, 'Calm sea');
    // The trip has no id yet, so the page must settle the changes first. The question is answered
    // with 'abort', so nothing opens and the edits stay.
    await page.onNewOperation();
    expect(navigate).not.toHaveBeenCalled();
    expect(page.dirty).toBe(true);
  });

  it('offers a deleted operation no more among the recent pages', async () => {
    const { operationsTable } = await open({ trip: TRIP });
    const forget = vi.spyOn(TestBed.inject(LocalSettingsService), 'removePageHistory');
    operationsTable.onAfterDeletedRows.emit([{ currentData: { id: 7 } } as never]);
    // The path is built from trip 3 and the deleted operation 7.
    expect(forget).toHaveBeenCalledWith('/trips/3/operation/7');
  });

  it('saves a new trip at sea as soon as its operations are asked for', async () => {
    const page = await open({ usageMode: 'FIELD' });
    page.tripForm.showMetiers = false;
    // Without an id the trip counts as new, though its other fields are filled in.
    page.tripForm.value = { ...TRIP, id: undefined };
    page.form.markAsDirty();
    page.showOperationTable = true;
    // Index 2 is the tab of the operations.
    const toOperations = { index: 2 } as MatTabChangeEvent;
    page.onTabChange(toOperations);
    await settle();
    page.onTabChange({ index: 0 } as MatTabChangeEvent);
    // A second visit. The first save has given the trip the id -1, so it is no longer new and must
    // not be saved again.
    page.onTabChange(toOperations);
    await settle();
    expect(service.save).toHaveBeenCalledTimes(1);
  });

  // The rank follows the id, so two gears never share one.
  const gear = (id: number) => PhysicalGear.fromObject({ id, gear: { id: 4 }, rankOrder: id });
  // One operation, which uses gear 9.
  const used = () => of({ data: [{ physicalGear: gear(9) }] });
  // Fails only for a caller that insists on a certain answer. Others get an empty list, which
  // would look as if no gear were in use, so the third case passes only if the page asks with
  // `mustBeKnown`.
  const unknown = (_filter: object, options?: { mustBeKnown?: boolean }) =>
    options?.mustBeKnown ? throwError(() => 'LOST') : of({ data: [] });
  it.each([
    ['that an operation uses', TRIP, 9, used, false],
    ['that no operation uses', TRIP, 10, used, true],
    ['while it is not known which are used', TRIP, 10, unknown, false],
    ['of a new trip', undefined, 9, used, true],
  ])('lets a gear be deleted or not: one %s', async (_, trip, id, operations, expected) => {
    watchAllByTrip.mockImplementation(operations);
    const page = await open({ trip });
    const success = vi.fn();
    const rows = [{ currentData: gear(id) }] as never;
    await page.onBeforeDeleteGears({
      type: 'canDelete',
      detail: { rows, success, error: vi.fn() },
    });
    // The table waits for this callback, so it has to come exactly once, for a refusal as well.
    expect(success.mock.calls).toEqual([[expected]]);
    // A refusal is explained in one alert, while a permitted deletion asks nothing here.
    expect(alerts).toHaveLength(expected ? 0 : 1);
  });
});
