import { Component, signal } from '@angular/core';
import { ComponentFixture, TestBed } from '@angular/core/testing';
import { FormControl, ReactiveFormsModule, Validators } from '@angular/forms';
import { ModalController } from '@ionic/angular';
import { provideTranslateService, TranslateService } from '@ngx-translate/core';
import { DeviceKeyboard } from '@core/device/device-keyboard';
import { KEYBOARD_HIDE_DELAY_MS, sleep } from '@core/functions';
import { MatDateTimeField } from './date-time.field';
import { MatDateField } from './date.field';
import { MatDateShortField } from './year.field';

@Component({
  imports: [MatDateField, MatDateShortField, MatDateTimeField, ReactiveFormsModule],
  template: `
    <mat-date-field class="day" [formControl]="day" />
    <mat-date-field class="same" [formControl]="day" clearable />
    <mat-date-field class="shown" [formControl]="day" readonly />
    <mat-date-short-field class="year" [formControl]="year" [required]="yearRequired()" />
    <mat-date-time-field class="time" [formControl]="time" />
    <mat-date-time-field class="phone" [formControl]="phone" [mobile]="true" />
  `,
})
class Host {
  readonly day = new FormControl<string | null>('2021-03-04T00:00:00.000Z', Validators.required);
  readonly year = new FormControl<string | null>('2024-01-01T00:00:00.000Z');
  readonly yearRequired = signal(false);
  readonly time = new FormControl<string | null>(null);
  readonly phone = new FormControl<string | null>(null);
}

let fixture: ComponentFixture<Host>;
let host: Host;

/** Nothing when the user cancels the clock. */
let pickedTime: string | undefined;
let clocks: number;
let clockClosed: Promise<void>;

beforeEach(() => {
  pickedTime = undefined;
  clocks = 0;
  clockClosed = Promise.resolve();
});

async function open(timeZone = 'Europe/Paris'): Promise<void> {
  vi.stubEnv('TZ', timeZone);
  const timePicker = {
    style: {},
    present: vi.fn(),
    onDidDismiss: () => clockClosed.then(() => ({ data: pickedTime })),
  };
  const modals = { create: async () => ++clocks && timePicker };
  TestBed.configureTestingModule({
    providers: [provideTranslateService(), { provide: ModalController, useValue: modals }],
  });
  const translate = TestBed.inject(TranslateService);
  translate.setTranslation('en', {
    COMMON: { DATE_PATTERN: 'DD/MM/YYYY', DATE_YEAR_PATTERN: 'YYYY' },
  });
  translate.use('en');
  fixture = TestBed.createComponent(Host);
  host = fixture.componentInstance;
  await fixture.whenStable();
}

afterEach(() => vi.unstubAllEnvs());

const inputs = (field: string): HTMLInputElement[] => [
  ...fixture.nativeElement.querySelectorAll(`.${field} input:not([hidden])`),
];
function type(field: string, text: string, index = 0): void {
  const input = inputs(field)[index];
  input.value = text;
  input.setSelectionRange(text.length, text.length);
  input.dispatchEvent(new Event('input'));
}
function leave(field: string): void {
  inputs(field)[0].dispatchEvent(new FocusEvent('focusout', { bubbles: true }));
}
async function pick(field: string, cell: string): Promise<void> {
  fixture.nativeElement.querySelector(`.${field} button:last-of-type`).click();
  await fixture.whenStable();
  const cells = [...document.querySelectorAll<HTMLElement>('.mat-calendar-body-cell')];
  cells.find(({ textContent }) => textContent?.trim() === cell)!.click();
  await fixture.whenStable();
}

describe.each(['America/Guadeloupe', 'Europe/Paris', 'Pacific/Auckland'])('in %s', (timeZone) => {
  beforeEach(() => open(timeZone));

  it('a day and a year stay what they are, shown, typed or picked', async () => {
    expect(new Date().getTimezoneOffset()).not.toBe(0);
    expect(['day', 'shown', 'year'].map((field) => inputs(field)[0].value)).toEqual([
      '04/03/2021',
      '04/03/2021',
      '2024',
    ]);
    type('day', '05/03/2021');
    type('year', '2022');
    expect([host.day.value, host.year.value]).toEqual([
      '2021-03-05T00:00:00.000Z',
      '2022-01-01T00:00:00.000Z',
    ]);
    await pick('day', '9');
    await pick('year', '2020');
    expect([host.day.value, host.year.value]).toEqual([
      '2021-03-09T00:00:00.000Z',
      '2020-01-01T00:00:00.000Z',
    ]);
    expect([host.day.dirty, host.year.dirty]).toEqual([true, true]);
    expect([inputs('same')[0].value, inputs('year')[0].value]).toEqual(['09/03/2021', '2020']);
  });
});

describe('a day', () => {
  beforeEach(() => open());

  it.each([
    ['31/02/2021', { validDate: true }],
    ['04/03/', { validDate: true }],
    ['04/03/1969', { validDate: true }],
    ['', { required: true }],
    ['4/3/2022', null],
    ['4/03/2022', null],
  ])('typed as "%s" gives %o', (text, errors) => {
    type('day', text);
    host.day.updateValueAndValidity();
    expect(host.day.errors).toEqual(errors);
  });

  it('shows its leading zeros once the field is left', () => {
    type('day', '4/3/2022');
    leave('day');
    expect(inputs('day')[0].value).toBe('04/03/2022');
  });

  it('is forgotten with one change', () => {
    const values: unknown[] = [];
    host.day.valueChanges.subscribe((value) => values.push(value));
    fixture.nativeElement.querySelector('.same button').click();
    expect(values).toEqual([null]);
    expect(inputs('day')[0].value).toBe('');
  });
});

it('a year that is merely visited stays untouched by the form', async () => {
  await open();
  inputs('year')[0].dispatchEvent(new FocusEvent('focusout', { bubbles: true }));
  expect([host.year.touched, host.year.dirty]).toEqual([true, false]);
  host.yearRequired.set(true);
  await fixture.whenStable();
  type('year', '');
  expect(host.year.errors).toEqual({ required: true });
});

it('an optional date that was begun on a phone can be taken back', async () => {
  await open();
  await pick('phone', '9');
  expect(host.phone.errors).toEqual({ validDate: true });
  fixture.nativeElement.querySelector('.phone button[aria-label="COMMON.BTN_CLEAR"]').click();
  expect([host.phone.errors, inputs('phone')[0].value]).toEqual([null, '']);
});

it('a point in time needs its day and its hour, or neither', async () => {
  await open();
  const steps = [
    ['04/03/2021', 0],
    ['10:30', 1],
    ['31/02/2021', 0],
    ['', 0],
    ['', 1],
  ] as const;
  const results = steps.map(([text, index]) => {
    type('time', text, index);
    return [host.time.value, host.time.errors];
  });
  const kept = '2021-03-04T09:30:00.000Z';
  expect(results).toEqual([
    [null, { validDate: true }],
    [kept, null],
    [kept, { validDate: true }],
    [kept, { validDate: true }],
    [null, null],
  ]);
});

it('opens one clock after a double tap, and another one later', async () => {
  await open();
  let close!: () => void;
  clockClosed = new Promise((resolve) => (close = resolve));
  const tap = () => inputs('phone')[1].click();
  tap();
  tap();
  await sleep(KEYBOARD_HIDE_DELAY_MS + 100);
  expect(clocks).toBe(1);
  close();
  await fixture.whenStable();
  tap();
  await vi.waitFor(() => expect(clocks).toBe(2));
});

it.each(['day', 'time'])('asks for the other half when only a %s was picked', async (half) => {
  pickedTime = '10:30';
  await open();
  inputs('phone')[half === 'day' ? 0 : 1].click();
  const cells = () => [...document.querySelectorAll<HTMLElement>('.mat-calendar-body-cell')];
  await vi.waitFor(() => expect(cells()).not.toEqual([]));
  cells()
    .find(({ textContent }) => textContent?.trim() === '9')!
    .click();
  await fixture.whenStable();
  expect([host.phone.errors, inputs('phone').map(({ value }) => value)]).toEqual([
    null,
    [expect.stringMatching(/^09/), '10:30'],
  ]);
});

it('a phone opens the clock though nobody tells that the keyboard is hidden', async () => {
  vi.spyOn(DeviceKeyboard.prototype, 'isVisible', 'get').mockReturnValue(true);
  await open();
  inputs('phone')[1].click();
  await vi.waitFor(() => expect(clocks).toBe(1));
});
