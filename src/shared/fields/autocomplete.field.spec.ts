import { Component, signal } from '@angular/core';
import { ComponentFixture, TestBed } from '@angular/core/testing';
import { FormControl, ReactiveFormsModule } from '@angular/forms';
import { provideTranslateService } from '@ngx-translate/core';
import { firstValueFrom, Subject } from 'rxjs';
import { SuggestResult } from '@core/form/autocomplete-field-config';
import { ErrorCodes } from '@core/functions';
import { DeviceKeyboard } from '@core/device/device-keyboard';
import { PlatformService } from '@core/platform/platform.service';
import { SharedValidators } from '@core/validators/shared-validators';
import { MatAutocompleteField } from './autocomplete.field';

const COD = { id: 1, label: 'COD', name: 'Cod' };
const HAKE = { id: 2, label: 'HKE', name: 'Hake' };
const SPECIES = [COD, HAKE];

@Component({
  imports: [MatAutocompleteField, ReactiveFormsModule],
  template: `
    <mat-autocomplete-field
      debounceTime="0"
      [formControl]="control"
      [config]="{ suggestFn, attributes: ['label', 'name'], filter: filter() }"
      [mobile]="mobile()"
      [required]="required()"
    />
  `,
})
class Host {
  readonly control = new FormControl<unknown>(null);
  readonly required = signal(false);
  readonly mobile = signal(false);
  readonly filter = signal<object | undefined>(undefined);
  found: unknown[] = SPECIES;
  fails = false;

  readonly suggestFn = vi.fn(async (value: unknown): Promise<SuggestResult<unknown>> => {
    if (this.fails) throw { code: 12, message: 'OPEN_IN_OTHER_TAB' };
    return typeof value === 'string' && value !== '*'
      ? this.found.filter((item) => (item as typeof COD).label.startsWith(value))
      : this.found;
  });
}

let fixture: ComponentFixture<Host>;
let host: Host;
let input: HTMLInputElement;

beforeEach(async () => {
  TestBed.configureTestingModule({
    providers: [
      provideTranslateService(),
      { provide: PlatformService, useValue: {} },
      { provide: DeviceKeyboard, useValue: {} },
    ],
  });
  fixture = TestBed.createComponent(Host);
  host = fixture.componentInstance;
  document.body.append(fixture.nativeElement);
  await settle();
  input = fixture.nativeElement.querySelector('input');
});

afterEach(() => fixture.nativeElement.remove());

async function settle(): Promise<void> {
  await new Promise((resolve) => setTimeout(resolve, 20));
  await fixture.whenStable();
}

function type(text: string): void {
  input.value = text;
  input.dispatchEvent(new Event('input'));
}

function pressEnter(): KeyboardEvent {
  const init = { key: 'Enter', keyCode: 13, bubbles: true, cancelable: true };
  const event = new KeyboardEvent('keydown', init);
  input.dispatchEvent(event);
  return event;
}

it.each([
  ['takes the only suggestion for the typed text', false, SPECIES, ['COD'], COD],
  ['keeps a text whose suggestions are not there yet', false, SPECIES, ['COD', 'H'], 'H'],
  ['keeps a text with several suggestions', false, [COD, { ...COD, id: 3 }], ['COD'], 'COD'],
  ['stays empty when it may', false, [COD], [], null],
  ['takes the only item there is when it must have one', true, [COD], [], COD],
])('%s when it is left', async (_, required, found, texts, expected) => {
  host.required.set(required);
  host.found = found;
  input.focus();
  await settle();
  const [first, then] = texts;
  if (first) type(first);
  await settle();
  if (then) type(then);
  input.blur();
  expect(host.control.value).toEqual(expected);
});

it('asks once more for suggestions whose answer got lost', async () => {
  input.focus();
  await settle();
  host.suggestFn.mockRejectedValueOnce({ code: ErrorCodes.UNKNOWN_NETWORK_ERROR });
  type('COD');
  await vi.waitFor(() => expect(document.querySelectorAll('mat-option')).toHaveLength(1));
  expect(document.querySelector('mat-option')!.textContent).toContain('Cod');
});

it.each([false, true])('takes the item that a text stands for; at once: %s', async (isQuick) => {
  host.suggestFn.mockResolvedValue({ data: SPECIES, meant: HAKE });
  input.focus();
  await settle();
  type('HKE');
  if (!isQuick) await settle();
  input.blur();
  await settle();
  expect(host.control.value).toBe(HAKE);
});

it('lets a text be typed over that the form writes into the entered field', async () => {
  input.focus();
  await settle();
  host.control.setValue(HAKE);
  await settle();
  expect([input.selectionStart, input.selectionEnd]).toEqual([0, 'HKE - Hake'.length]);
});

it('keeps its text selected after the click that enters it, also in Safari, which else sets the caret', () => {
  const isCaretSet = () => {
    input.dispatchEvent(new MouseEvent('mousedown', { bubbles: true }));
    input.focus();
    return input.dispatchEvent(new MouseEvent('mouseup', { bubbles: true, cancelable: true }));
  };
  expect([isCaretSet(), isCaretSet()]).toEqual([false, true]);
});

it('counts as unchanged when it becomes required', async () => {
  host.required.set(true);
  await settle();
  expect(host.control.dirty).toBe(false);
});

it('searches a text that is left at once, and takes the only suggestion', async () => {
  input.focus();
  await settle();
  type('HKE');
  input.blur();
  expect(host.control.value).toBe('HKE');
  await settle();
  expect(host.control.value).toBe(HAKE);

  type('C');
  input.blur();
  host.control.disable();
  await settle();
  expect(host.control.value).toBe('C');
});

it.each(['left', 'saved by Ctrl+S'])('is pending while it looks up a text when %s', async (end) => {
  const { control } = host;
  control.setValidators(SharedValidators.entity);
  input.focus();
  await settle();
  type('HKE');
  const save = { key: 's', ctrlKey: true, bubbles: true };
  if (end === 'left') input.blur();
  else input.dispatchEvent(new KeyboardEvent('keydown', save));
  expect(control.pending).toBe(true);
  await settle();
  expect([control.value, control.valid]).toEqual([HAKE, true]);

  type('unknown');
  input.blur();
  await settle();
  expect(control.errors).toEqual({ entity: true });
  type('HKE');
  input.blur();
  fixture.destroy();
  expect(control.errors).toEqual({ entity: true });
});

it('takes no option of an older text, though the answer is not drawn yet', async () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  input.focus();
  await settle();
  type('C');
  await settle();
  const answered = new Promise<void>((resolve) => {
    host.suggestFn.mockImplementationOnce(async () => {
      resolve();
      return [HAKE];
    });
  });
  type('HKE');
  await answered;
  for (let turns = 0; turns < 10; turns++) await Promise.resolve();
  expect(document.querySelector('mat-option')?.textContent).toContain('Cod');
  pressEnter();
  await settle();
  expect(host.control.value).toBe(HAKE);
});

it('holds back an Enter that comes ahead of the suggestions, then takes the only one', async () => {
  input.focus();
  await settle();
  type('HKE');
  expect([pressEnter().defaultPrevented, host.control.value]).toEqual([true, 'HKE']);
  await settle();
  expect(host.control.value).toBe(HAKE);
});

it('says why it finds nothing, and searches again', async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  host.fails = true;
  input.focus();
  await settle();
  expect(document.querySelector('mat-option')?.textContent).toContain('OPEN_IN_OTHER_TAB');
  type('HKE');
  await settle();
  host.fails = false;
  pressEnter();
  await settle();
  expect(host.control.value).toBe(HAKE);

  host.fails = true;
  host.control.setValue(null);
  input.blur();
  input.focus();
  await settle();
  input.blur();
  host.fails = false;
  input.focus();
  await settle();
  expect(document.querySelectorAll('mat-option')).toHaveLength(2);
});

it('offers everything when it is opened right after the form has written its value', async () => {
  host.control.setValue(COD);
  input.focus();
  await settle();
  expect(host.suggestFn.mock.lastCall?.[0]).toBe('*');
});

it.each([false, true])('searches again by another filter; on a phone: %s', async (isOnPhone) => {
  host.mobile.set(isOnPhone);
  input.focus();
  // A phone's list is searched after a while.
  await new Promise((resolve) => setTimeout(resolve, 300));
  input.blur();
  host.suggestFn.mockClear();
  host.filter.set({ levelIds: [3] });
  await settle();
  input.focus();
  await vi.waitFor(() => expect(host.suggestFn.mock.lastCall?.[0]).toBe('*'));
});

it('searches nothing for a value of the form until somebody opens its list', async () => {
  host.control.setValue(COD);
  host.mobile.set(true);
  await new Promise((resolve) => setTimeout(resolve, 300));
  expect(host.suggestFn).not.toHaveBeenCalled();
  const select = fixture.nativeElement.querySelector('mat-select');
  select.focus();
  select.querySelector('.mat-mdc-select-trigger').click();
  await vi.waitFor(() =>
    expect(document.querySelector('.mat-mdc-select-panel')?.textContent).toContain('Hake'),
  );
});

it('gives no blank text to the form', async () => {
  type('C');
  type('');
  expect(host.control.value).toBeNull();
});

it('does not say on a phone that there is nothing while its list is on its way', async () => {
  const answer = new Subject<SuggestResult<unknown>>();
  host.suggestFn.mockImplementation(() => firstValueFrom(answer));
  host.mobile.set(true);
  await settle();
  fixture.nativeElement.querySelector('.mat-mdc-select-trigger').click();
  await settle();
  const list = () => document.querySelector('.mat-mdc-select-panel')!.textContent;
  expect(list()).toContain('COMMON.LOADING');
  expect(list()).not.toContain('COMMON.NO_RESULT');
  answer.next({ data: [] });
  await vi.waitFor(() => expect(list()).toContain('COMMON.NO_RESULT'));
  expect(list()).not.toContain('COMMON.LOADING');
});

it('says on a phone that its list is cut, and leads to the search', async () => {
  host.suggestFn.mockResolvedValue({ data: SPECIES, total: 52 });
  host.mobile.set(true);
  await settle();
  fixture.nativeElement.querySelector('.mat-mdc-select-trigger').click();
  await settle();
  await settle();
  const more = document.querySelector<HTMLElement>('.mat-mdc-select-panel button')!;
  expect(more.textContent).toContain('COMMON.UNLISTED_RESULTS');
  more.click();
  await settle();
  expect(document.activeElement).toBe(fixture.nativeElement.querySelector('input'));
});
