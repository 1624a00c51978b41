/*
 * Drives a PropertiesForm with six definitions, made anew for each test. Some tests call its
 * methods and read value and validity; others wait for the drawing with whenStable, then click
 * buttons or look at the fields. A value set from outside goes through the same text conversion
 * and validators as one that the user edits.
 */
import { ComponentFixture, TestBed } from '@angular/core/testing';
import { provideTranslateService } from '@ngx-translate/core';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { FormFieldDefinition } from '@core/form/form-field-definition';
import { PropertiesForm } from './properties.form';

const DEFINITIONS: FormFieldDefinition[] = [
  { key: 'enabled', label: 'Enabled', type: 'boolean' },
  { key: 'zoom', label: 'Zoom', type: 'integer' },
  { key: 'editor', label: 'Editor', type: 'enum', values: ['legacy', 'sampling'] },
  { key: 'title', label: 'Title', type: 'string' },
  { key: 'color', label: 'Color', type: 'color' },
  {
    key: 'place',
    label: 'Place',
    type: 'entity',
    autocomplete: { items: [], filter: { joinAttribute: 'label' } },
  },
];
const PLACE = { id: 7, label: 'XBL', name: 'Boulogne' };

let fixture: ComponentFixture<PropertiesForm>;
let form: PropertiesForm;

beforeEach(() => {
  vi.spyOn(console, 'warn').mockReturnValue();
  TestBed.configureTestingModule({
    providers: [
      provideTranslateService(),
      { provide: LocalSettingsService, useValue: { getFieldDisplayAttributes: () => ['label'] } },
    ],
  });
  fixture = TestBed.createComponent(PropertiesForm);
  // Before ngOnInit, which throws without definitions.
  fixture.componentRef.setInput('definitions', DEFINITIONS);
  fixture.componentRef.setInput('options', { allowEmptyArray: true });
  form = fixture.componentInstance;
  form.ngOnInit();
});

it('gives every value back as text, in its order', () => {
  form.value = { unknown: 'kept', enabled: true, zoom: 5, place: PLACE };
  expect(form.value).toEqual([
    { key: 'unknown', value: 'kept' },
    { key: 'enabled', value: 'true' },
    { key: 'zoom', value: '5' },
    { key: 'place', value: 'XBL' },
  ]);
  // A disabled array is not valid either: its status is neither of the two.
  expect([form.dirty, form.valid, form.formArray!.disabled]).toEqual([false, false, true]);
});

it.each([
  ['place', PLACE, 'title', null],
  ['title', 'other', 'editor', null],
  ['title', 'sampling', 'editor', 'sampling'],
  ['enabled', true, 'zoom', null],
  ['title', '12', 'zoom', '12'],
  ['editor', 'sampling', 'title', null],
])('keeps the value of %s (%o) for %s only if it can hold it', (key, value, newKey, expected) => {
  form.value = { [key]: value };
  // Read before the key changes, since afterwards the row gives only the new definition. With it,
  // 'sampling' is dropped on the way from the enum to the title, though it is a string; from the
  // title to the enum it stays, being one of the values.
  const previous = form.getDefinitionAt(0);
  form.fieldForms[0].controls.key.setValue(newKey);
  form.updateDefinitionAt(0, previous);
  expect(form.fieldForms[0].value.value).toBe(expected);
});

it('bounds the length of values only where asked, and never that of keys', () => {
  // 101 characters, one above the default limit of 100; the key of 60 has only to be present.
  form.value = { ['k'.repeat(60)]: 'x'.repeat(101) };
  form.enable();
  expect(form.valid).toBe(false);
  fixture.componentRef.setInput('maxLength', null);
  // A changed input doesn't run the validators again by itself.
  form.formArray!.at(0).get('value')!.updateValueAndValidity();
  expect(form.valid).toBe(true);
});

it('refuses a typed text that is no color, and leaves a stored one alone', () => {
  form.value = { color: 'red' };
  form.enable();
  const { value } = form.fieldForms[0].controls;
  expect(value.valid).toBe(true);
  // setValue from code doesn't make a control dirty, and checkText passes over those that aren't,
  // as it did with 'red'. Then '#a9cbeex' fails for its seventh character, and capitals pass.
  value.markAsDirty();
  value.setValue('#a9cbeex');
  expect(value.errors).toEqual({ pattern: true });
  value.setValue('#A9CBEE');
  expect(value.valid).toBe(true);
});

it('offers no option to add while it is disabled', async () => {
  // Never enabled here, so the click below must leave the list empty.
  form.value = {};
  await fixture.whenStable();
  fixture.nativeElement.querySelector('button').click();
  expect(form.length).toBe(0);
});

it('gives the focus to the option that a button has added', async () => {
  // Only an element within the document can take the focus.
  document.body.append(fixture.nativeElement);
  form.value = { title: 'A' };
  form.enable();
  await fixture.whenStable();
  fixture.nativeElement.querySelector('[aria-label="PROGRAM.BTN_ADD_PROPERTY"]').click();
  await fixture.whenStable();
  const selects = fixture.nativeElement.querySelectorAll('mat-select');
  expect([selects.length, document.activeElement]).toEqual([2, selects[1]]);
});

it('keeps options of others out of sight where it is asked to', async () => {
  fixture.componentRef.setInput('showUnknown', false);
  form.value = { title: 'A', unknown: '' };
  form.enable();
  await fixture.whenStable();
  expect(fixture.nativeElement.querySelectorAll('mat-select')).toHaveLength(1);
  // The empty text would fail as required, but the row is hidden, so checkPresence lets it pass,
  // and the value still contains it.
  expect([form.valid, form.value[1]]).toEqual([true, { key: 'unknown', value: '' }]);
  // Beside the last one in sight.
  fixture.nativeElement.querySelector('[aria-label="PROGRAM.BTN_ADD_PROPERTY"]').click();
  // The title, the hidden option and the new row: the hidden one counts, although two are in
  // sight.
  expect(form.length).toBe(3);
});

it('forgets the blank last row without becoming dirty', () => {
  form.value = { title: 'A' };
  form.enable();
  form.add();
  // Adds nothing, as the last row is still blank. That row lacks its key and value, which makes
  // the form invalid until removeAllEmpty.
  form.add();
  expect([form.length, form.valid]).toEqual([2, false]);
  form.removeAllEmpty();
  expect([form.length, form.valid, form.dirty]).toEqual([1, true, false]);
});

it('shows each row in the field of its key, also after other values', async () => {
  // The second child of a row holds the field of its value; the name of its tag tells which kind
  // was drawn.
  const fields = async () => {
    await fixture.whenStable();
    return [...fixture.nativeElement.querySelectorAll('.row > :nth-child(2)')].map(
      (element: Element) => element.querySelector('mat-boolean-field, input')!.localName,
    );
  };
  form.value = { enabled: 'true', title: 'A' };
  expect(await fields()).toEqual(['mat-boolean-field', 'input']);
  // The same keys in reverse order: a row that kept the field of its position would now show the
  // wrong one.
  form.value = { title: 'A', enabled: 'true' };
  expect(await fields()).toEqual(['input', 'mat-boolean-field']);
});

it('has the field of a chosen key at once, for who goes on with Tab', async () => {
  form.value = {};
  form.enable();
  form.add();
  await fixture.whenStable();
  const select: HTMLElement = fixture.nativeElement.querySelector('mat-select');
  select.click();
  await fixture.whenStable();
  // Tab takes the active choice, here the first definition, and closes the list. The key manager
  // of the select goes by keyCode, so key alone wouldn't do. No whenStable follows: the field must
  // be there already, through the detectChanges in updateDefinitionAt.
  select.dispatchEvent(new KeyboardEvent('keydown', { key: 'Tab', keyCode: 9 }));
  expect(form.fieldForms[0].value.key).toBe('enabled');
  expect(fixture.nativeElement.querySelector('mat-boolean-field')).not.toBeNull();
});
