/*
 * Tests what PmfmsForm does for its two kinds of form: one that keeps measured values as a map
 * inside a record, and one that keeps them as a list of measurements. The program service is
 * replaced by a stub that reads `answers` and `delays`, so a test changes these before it sets the
 * program or gear that triggers the load. Loading is asynchronous: tests await ready() before they
 * rely on the fields, and whenStable() before they rely on the page.
 */
import { Component } from '@angular/core';
import { ComponentFixture, TestBed } from '@angular/core/testing';
import { FormControl, FormGroup, Validators } from '@angular/forms';
import { provideTranslateService } from '@ngx-translate/core';
import { AccountService } from '@core/account/account.service';
import { sleep } from '@core/functions';
import { DataEntity, EntitySource } from '@core/model';
import { PlatformService } from '@core/platform/platform.service';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { Measurement } from '@data/model/measurement';
import { MeasurementValues } from '@data/model/measurement-values-utils';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { ProgramRefService } from '@referential/services/program-ref.service';
import { MeasurementValuesForm } from './measurement-values.form';
import { MeasurementsForm } from './measurements.form';

/**
 * A minimal record with a program, fields of its own and measured values. Its nested objects are
 * shared with the source that it was filled from, not cloned.
 */
class Haul extends DataEntity {
  program?: { label: string };
  comments?: string | null = null;
  tripId?: number;
  measurementValues?: MeasurementValues;

  override fromObject(source: EntitySource<Haul>): void {
    super.fromObject(source);
    Object.assign(this, source);
  }
}

/**
 * Has one control from the start and adds another when the measured fields come, to show that a
 * late control is filled from the record too.
 */
@Component({ template: '' })
class HaulForm extends MeasurementValuesForm<Haul> {
  constructor() {
    super(
      new FormGroup({ comments: new FormControl<string | null>(null, Validators.maxLength(200)) }),
      { onUpdateControls: (form) => this.addWeather(form) },
    );
  }

  private async addWeather(form: FormGroup): Promise<void> {
    // Puts the new control off to a later task, after the measured fields are in place. The form
    // must stay pending until then, or `tripId` would be missed when the record is written to the
    // controls.
    await sleep(0);
    // The hook runs again for each new list; adding the control twice would replace it and lose
    // what it holds.
    if (!form.get('tripId')) form.addControl('tripId', new FormControl(null));
  }
}

const pmfm = (id: number, type: string, more: object = {}) =>
  DenormalizedPmfmStrategy.fromObject({ id, type, name: `Measure ${id}`, ...more } as never);

const DEPTH = pmfm(1, 'double');
const CREW = pmfm(2, 'integer');
const SEX = pmfm(3, 'qualitative_value', { qualitativeValues: [{ id: 31, label: 'M' }] });
/**
 * The default is written as it would be stored, as text; in the field it becomes the boolean
 * false.
 */
const IS_SAMPLED = pmfm(4, 'boolean', { defaultValue: 'false' });

/** What is measured, by program or by gear; a failure where there is an error. */
let answers: Record<string | number, DenormalizedPmfmStrategy[] | Error>;
/**
 * Milliseconds to wait before an answer, under the same keys; a key that is left out answers after
 * sleep(0).
 */
let delays: Record<string | number, number>;

function open<C>(component: new () => C): { form: C; fixture: ComponentFixture<C> } {
  // A gear takes the place of the program as the key: with gear 7 the answer is answers[7],
  // whatever the program is.
  const loadProgramPmfms = async (label: string, { gearId }: { gearId?: number }) => {
    const key = gearId ?? label;
    await sleep(delays[key] ?? 0);
    const answer = answers[key];
    if (answer instanceof Error) throw answer;
    return answer;
  };
  TestBed.configureTestingModule({
    providers: [
      provideTranslateService(),
      { provide: ProgramRefService, useValue: { loadProgramPmfms } },
      { provide: PlatformService, useValue: {} },
      { provide: AccountService, useValue: {} },
      { provide: LocalSettingsService, useValue: { getFieldDisplayAttributes: () => ['label'] } },
    ],
  });
  const fixture = TestBed.createComponent(component);
  return { form: fixture.componentInstance, fixture };
}

const haul = (measurementValues: MeasurementValues, more: Partial<Haul> = {}) =>
  Object.assign(
    new Haul(),
    { id: 5, tripId: 9, program: { label: 'SEA' }, measurementValues },
    more,
  );

// Tests add keys to `answers` or replace it, so each one starts from a fresh object.
beforeEach(() => {
  answers = { SEA: [DEPTH, CREW, SEX, IS_SAMPLED] };
  delays = {};
});

describe('MeasurementValuesForm', () => {
  // No program is set here: it comes with the record that a test assigns as the value.
  function openHaul() {
    const { form, fixture } = open(HaulForm);
    form.acquisitionLevel = 'OPERATION';
    form.enable();
    fixture.detectChanges();
    return form;
  }
  // setValue() from code leaves a control pristine, so it is marked by hand to count as the user's
  // edit.
  const type = (form: HaulForm, id: number, value: unknown) => {
    const control = form.measurementValuesForm.get(String(id))!;
    control.setValue(value);
    control.markAsDirty();
  };

  it('gives back a record that was only shown as it was, but for the defaults', async () => {
    const form = openHaul();
    // Frozen, so that any write into the record's own values would throw instead of passing
    // unnoticed.
    const stored = Object.freeze({ 1: '1.50', 3: '77', 99: 'from another program' });
    form.value = haul(stored);
    expect([form.loading, form.pending]).toEqual([true, true]);
    await form.ready();
    expect(form.measurementValuesForm.value).toEqual({
      1: 1.5,
      2: null,
      3: { id: 77, label: '77', name: '77' },
      4: false,
    });
    expect(form.value).toEqual(haul({ ...stored, 4: 'false' }));
    expect([form.value.constructor, form.dirty, form.pending]).toEqual([Haul, false, false]);
    type(form, 1, 2);
    expect(form.value.measurementValues).toEqual({ ...stored, 1: '2', 4: 'false' });
  });

  // Gear 8 answers before the slower gear 7, whose late list must not replace the newer one. The
  // typed depth of 120 survives since gear 8 measures it too, while the untouched default of field
  // 4 changes from false to true.
  it('loses nothing typed when the gear is chosen after it, and shows the fields of the last gear', async () => {
    const isSampled = pmfm(4, 'boolean', { defaultValue: 'true' });
    answers = { SEA: [DEPTH, IS_SAMPLED], 7: [CREW], 8: [DEPTH, SEX, isSampled] };
    delays = { 7: 20 };
    const form = openHaul();
    form.value = haul({});
    await form.ready();
    type(form, 1, 120);
    form.gearId = 7;
    // Lets the load for gear 7 begin before the next gear is chosen.
    await sleep(0);
    form.form.get('comments')!.setValue('strong current');
    form.gearId = 8;
    await form.ready();
    // Outlasts the 20 ms of gear 7, so its answer has come by the time of the checks.
    await sleep(30);
    expect(form.form.getRawValue()).toEqual({
      comments: 'strong current',
      tripId: 9,
      measurementValues: { 1: 120, 3: null, 4: true },
    });
    expect(form.value.measurementValues).toEqual({ 1: '120', 4: 'true' });
    expect(form.dirty).toBe(true);
  });

  // Value 1 had a field under the program and has none under gear 7, so it is dropped. Value 99
  // never had a field in this form, so there is no ground to drop it.
  it('forgets what the new gear has no field for, and nothing else', async () => {
    answers[7] = [CREW];
    const form = openHaul();
    form.value = haul({ 1: '50', 2: '4', 99: 'x' });
    await form.ready();
    form.gearId = 7;
    await form.ready();
    expect(form.value.measurementValues).toEqual({ 2: '4', 99: 'x' });
  });

  it('keeps all measures of a record whose program cannot be read, and says why it shows none', async () => {
    // Keeps the expected error out of the test output.
    vi.spyOn(console, 'error').mockReturnValue();
    answers['SEA'] = Object.assign(new Error('ERROR.NOT_IMPORTED'), { code: 1 });
    const form = openHaul();
    form.value = haul({ 1: '50' });
    await form.ready();
    expect([form.error, form.pending]).toEqual(['ERROR.NOT_IMPORTED', false]);
    form.form.get('comments')!.setValue('late');
    // The fields are gone after the failure, so the measure comes from what was stored, next to
    // the comment typed since.
    expect(form.value).toMatchObject({ comments: 'late', measurementValues: { 1: '50' } });
  });

  it('shows another record without the defaults or values of the program before', async () => {
    answers['PORT'] = [DEPTH, pmfm(4, 'boolean')];
    const form = openHaul();
    form.value = haul({ 1: '50' });
    await form.ready();
    form.value = haul({ 2: '3' }, { program: { label: 'PORT' } });
    // Read before PORT has answered: the fields of SEA are still known, but their default for
    // field 4 must not get into the new record.
    expect(form.value.measurementValues).toEqual({ 2: '3' });
    await form.ready();
    expect(form.value.measurementValues).toEqual({ 2: '3' });
  });

  // One edit gives exactly one event. Neither the record, nor the arriving fields, nor the default
  // is announced by itself, though the default travels along with the edit.
  it('stays disabled when fields come, and tells of edits alone', async () => {
    const form = openHaul();
    form.disable();
    const heard: unknown[] = [];
    form.valueChanges.subscribe(({ measurementValues }) => heard.push(measurementValues));
    form.value = haul({});
    await form.ready();
    expect([form.form.disabled, form.form.enabled]).toEqual([true, false]);
    // Enabling would otherwise emit a value change of its own.
    form.enable({ emitEvent: false });
    type(form, 2, 3);
    expect(heard).toEqual([{ 2: '3', 4: 'false' }]);
  });
});

describe('MeasurementsForm', () => {
  // The list is set before the program, as a page may do it. Waiting for ready() brings the
  // controls, and waiting for whenStable() then brings their inputs to the page.
  async function openTrip(measurements: Measurement[], programLabel = 'SEA') {
    const { form, fixture } = open(MeasurementsForm);
    form.entityName = 'VesselUseMeasurement';
    form.acquisitionLevel = 'TRIP';
    form.value = measurements;
    form.programLabel = programLabel;
    form.enable();
    fixture.detectChanges();
    await form.ready();
    await fixture.whenStable();
    // Looks the field up again at each call, so an index means the position in the list shown at
    // that moment.
    const input = (index: number): HTMLInputElement =>
      fixture.nativeElement.querySelectorAll('app-pmfm-field')[index].querySelector('input');
    return { form, fixture, input };
  }
  const crew = Measurement.fromObject({ id: 50, pmfmId: 2, numericalValue: 4, rankOrder: 3 });
  // No list in these tests has a PMFM 99, so this measurement never gets a field.
  const other = Measurement.fromObject({ id: 51, pmfmId: 99, alphanumericalValue: 'x' });

  // The decimal comma in '12,5' is understood. Ranks follow the position of the fields, so the
  // stored crew moves from 3 to 2, and the untouched default false is given as 0. With the list
  // shown, the measurement without a field is left out.
  it('gives one measurement for each field, the untouched default among them', async () => {
    const { form, input } = await openTrip([crew, other]);
    input(0).value = '12,5';
    input(0).dispatchEvent(new Event('input'));
    expect(form.value).toMatchObject([
      { pmfmId: 1, numericalValue: 12.5, rankOrder: 1, entityName: 'VesselUseMeasurement' },
      { id: 50, pmfmId: 2, numericalValue: 4, rankOrder: 2 },
      { pmfmId: 3, qualitativeValue: undefined },
      { pmfmId: 4, numericalValue: 0 },
    ]);
    // The new rank is given to a copy; the measurement that was passed in keeps its own.
    expect(crew.rankOrder).toBe(3);
  });

  // With an empty list there are no fields to read, so both measurements come back unchanged and
  // the form is valid.
  it('gives all back for a program that measures nothing here, and shows the fields of the next', async () => {
    answers['PORT'] = [];
    const { form, fixture } = await openTrip([crew, other], 'PORT');
    expect([form.value, form.valid]).toEqual([[crew, other], true]);
    form.programLabel = 'SEA';
    await form.ready();
    await fixture.whenStable();
    expect(form.value.map(({ numericalValue }) => numericalValue)).toEqual([
      undefined,
      4,
      undefined,
      0,
    ]);
  });

  // Crew moves from the second place to the first. Its text '12-' is no number yet, so it survives
  // only if the field is moved along and not written again or rebuilt.
  it('keeps a number that is still being typed, and the focus, when another list comes', async () => {
    answers[7] = [CREW, DEPTH];
    const { form, fixture, input } = await openTrip([crew]);
    // Only an element within the document can be its activeElement.
    document.body.append(fixture.nativeElement);
    input(1).focus();
    input(1).value = '12-';
    input(1).dispatchEvent(new Event('input'));
    form.gearId = 7;
    await fixture.whenStable();
    await form.ready();
    await fixture.whenStable();
    expect([input(0).value, document.activeElement === input(0), form.valid]).toEqual([
      '12-',
      true,
      false,
    ]);
  });

  it('keeps what was typed when the fields of the chosen gear cannot be loaded', async () => {
    vi.spyOn(console, 'error').mockReturnValue();
    answers[7] = new Error('ERROR.UNKNOWN_NETWORK_ERROR');
    const { form, fixture, input } = await openTrip([crew, other]);
    input(0).value = '80';
    input(0).dispatchEvent(new Event('input'));
    form.gearId = 7;
    await form.ready();
    await fixture.whenStable();
    expect(fixture.nativeElement.textContent).toContain('ERROR.UNKNOWN_NETWORK_ERROR');
    // Stored measurements come back first with their old ranks, and the typed depth follows as a
    // new one. There are exactly three entries: the untouched default of field 4 isn't stored when
    // the fields are lost.
    expect(form.value).toMatchObject([
      { id: 50, numericalValue: 4, rankOrder: 3 },
      { id: 51, alphanumericalValue: 'x' },
      { pmfmId: 1, numericalValue: 80 },
    ]);
  });
});
