import { Component, InjectionToken, signal } from '@angular/core';
import { ComponentFixture, TestBed } from '@angular/core/testing';
import { FormControl, FormGroup, ReactiveFormsModule } from '@angular/forms';
import { provideTranslateService } from '@ngx-translate/core';
import { AppFormField, computeNumberInputStep } from './form-field';
import { FormFieldDefinition, FormFieldType } from '@core/form/form-field-definition';

@Component({
  imports: [AppFormField, ReactiveFormsModule],
  template: `
    <form [formGroup]="form">
      @if (!alone()) {
        <app-form-field
          formControlName="option"
          [definition]="definition()"
          (keyup.enter)="enters = enters + 1"
        />
      }
      <app-form-field [definition]="definition()" />
    </form>
  `,
})
class Host {
  readonly definition = signal<FormFieldDefinition>({
    key: 'option',
    label: 'Option',
    type: 'string',
  });
  readonly form = new FormGroup({ option: new FormControl<unknown>(null) });
  readonly control = this.form.controls.option;
  readonly alone = signal(false);
  enters = 0;
}

const SPECIES = new InjectionToken<string[]>('species');
let fixture: ComponentFixture<Host>;
let host: Host;

async function open(definition: Partial<FormFieldDefinition>, value: unknown = null) {
  TestBed.configureTestingModule({
    providers: [provideTranslateService(), { provide: SPECIES, useValue: ['COD', 'HAKE'] }],
  });
  fixture = TestBed.createComponent(Host);
  host = fixture.componentInstance;
  host.definition.update((current) => ({ ...current, ...definition }));
  host.control.setValue(value);
  await fixture.whenStable();
}

const inputs = (): HTMLInputElement[] => [...fixture.nativeElement.querySelectorAll('input')];
function type(text: string): void {
  inputs()[0].value = text;
  inputs()[0].dispatchEvent(new Event('input'));
}

it.each<[FormFieldType, unknown, unknown]>([
  ['integer', NaN, null],
  ['boolean', 'false', false],
  ['boolean', '', false],
  ['boolean', 'true', true],
  ['date', '2021-03-04T01:00:00.000+01:00', '2021-03-04T00:00:00.000Z'],
  ['date', null, null],
])('a %s written as %o becomes %o, which is no edit', async (type, written, value) => {
  await open({ type }, written);
  expect(host.form.value).toEqual({ option: value });
  const values: unknown[] = [];
  host.control.valueChanges.subscribe((heard) => values.push(heard));
  host.control.setValue(written);
  expect([values, host.form.dirty]).toEqual([[value], false]);
});

it('leaves a click on an empty number to the browser, which opens the keyboard', async () => {
  await open({ type: 'integer' });
  const click = new MouseEvent('click', { bubbles: true, cancelable: true });
  expect(inputs()[0].dispatchEvent(click)).toBe(true);
});

it.each<[FormFieldType, string, unknown, object | null]>([
  ['double', '1,5', 1.5, null],
  ['double', '1,5,2', 3, { pattern: true }],
  ['integer', '1.5', 3, { integer: true }],
  ['integer', '-4', -4, null],
  ['integer', '', null, null],
])('a %s typed as "%s" gives %o and %o', async (fieldType, text, value, errors) => {
  await open({ type: fieldType }, 3);
  type(text);
  host.control.updateValueAndValidity();
  expect([host.control.value, host.control.errors]).toEqual([value, errors]);
  expect(inputs()[0].value).toBe(text);
});

it('goes up by one with the arrow key, and keeps the decimals', async () => {
  await open({ type: 'double' }, 12.55);
  inputs()[0].dispatchEvent(new KeyboardEvent('keydown', { key: 'ArrowUp' }));
  expect(host.control.value).toBe(13.55);
});

it('finds the control by the key of the definition, and follows the other field', async () => {
  await open({ type: 'string', required: true });
  expect(host.control.errors).toEqual({ required: true });
  const values: unknown[] = [];
  host.control.valueChanges.subscribe((value) => values.push(value));
  type('cod');
  inputs()[0].dispatchEvent(new KeyboardEvent('keyup', { key: 'Enter', bubbles: true }));
  expect([inputs()[1].value, values, host.enters]).toEqual(['cod', ['cod'], 1]);
});

it('found by its key, still puts right what the form writes', async () => {
  await open({ type: 'boolean' });
  host.alone.set(true);
  await fixture.whenStable();
  host.form.setValue({ option: 'false' }, { emitEvent: false });
  expect(host.form.value).toEqual({ option: false });
});

it('asks for the choices that a token stands for, and leaves the definition as it is', async () => {
  const definition = { type: 'enum', values: SPECIES } as const;
  await open(definition);
  fixture.nativeElement.querySelector('mat-select').click();
  await fixture.whenStable();
  const options = [...document.querySelectorAll('mat-option')].map(({ textContent }) =>
    textContent?.trim(),
  );
  expect(options).toEqual(['COD', 'HAKE']);
  expect(host.definition().values).toBe(SPECIES);
});

it('steps by the last decimal', () => {
  const steps = [undefined, -1, 0, 1, 4].map((maximumNumberDecimals) =>
    computeNumberInputStep({ maximumNumberDecimals } as FormFieldDefinition),
  );
  expect(steps).toEqual([1, 1, 1, 0.1, 0.0001]);
});
