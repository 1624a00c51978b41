import { Component, signal } from '@angular/core';
import { ComponentFixture, TestBed } from '@angular/core/testing';
import { FormControl, ReactiveFormsModule } from '@angular/forms';
import { provideTranslateService } from '@ngx-translate/core';
import { BooleanFieldStyle, MatBooleanField } from './boolean.field';

@Component({
  imports: [MatBooleanField, ReactiveFormsModule],
  template: `
    <mat-boolean-field
      placeholder="Alive"
      [formControl]="control"
      [style]="style()"
      [readonly]="readonly()"
      (keyup.enter)="presses.push($event.type)"
    />
  `,
})
class Host {
  readonly control = new FormControl<boolean | null>(null);
  readonly style = signal<BooleanFieldStyle>('radio');
  readonly readonly = signal(false);
  readonly presses: string[] = [];
}

let fixture: ComponentFixture<Host>;
let host: Host;

beforeEach(() => {
  TestBed.configureTestingModule({ providers: [provideTranslateService()] });
  fixture = TestBed.createComponent(Host);
  host = fixture.componentInstance;
});

const find = (selector: string): HTMLElement[] => [
  ...fixture.nativeElement.querySelectorAll(selector),
];
const text = () => fixture.nativeElement.textContent;

it('shows both answers of an open question, and none of them as given', async () => {
  await fixture.whenStable();
  const answers = find('input[type=radio]') as HTMLInputElement[];
  expect(answers.map(({ checked }) => checked)).toEqual([false, false]);
  answers[1].click();
  await fixture.whenStable();
  expect([host.control.value, host.control.dirty]).toEqual([false, true]);

  host.control.reset();
  await fixture.whenStable();
  expect(answers.map(({ checked }) => checked)).toEqual([false, false]);
});

it('tells a box that nobody has ticked from a "no"', async () => {
  host.style.set('checkbox');
  await fixture.whenStable();
  find('input')[0].dispatchEvent(new FocusEvent('focus'));
  const states: unknown[] = [];
  for (let clicks = 0; clicks < 3; clicks++) {
    await fixture.whenStable();
    const box = find('input[type=checkbox]')[0] as HTMLInputElement;
    states.push([host.control.value, box.indeterminate, box.checked]);
    box.click();
  }
  expect(states).toEqual([
    [null, true, false],
    [true, false, true],
    [false, false, false],
  ]);
});

it('takes the press of a button as an edit, and tells of it once', async () => {
  host.style.set('button');
  await fixture.whenStable();
  const values: unknown[] = [];
  host.control.valueChanges.subscribe((value) => values.push(value));
  const [yes] = find('button');
  // What a browser makes of the Enter key.
  yes.click();
  yes.dispatchEvent(new KeyboardEvent('keyup', { key: 'Enter', bubbles: true }));
  expect([values, host.control.dirty, host.presses]).toEqual([[true], true, ['click']]);
});

it.each([
  [true, 'COMMON.YES'],
  [false, 'COMMON.NO'],
  [null, 'COMMON.EMPTY_OPTION'],
])('shows %s as it is when it can not be changed', async (value, shown) => {
  host.style.set('button');
  host.control.reset({ value, disabled: true });
  await fixture.whenStable();
  expect(text()).toContain(shown);
  host.readonly.set(true);
  await fixture.whenStable();
  expect((find('input')[0] as HTMLInputElement).value).toBe(shown);
});
