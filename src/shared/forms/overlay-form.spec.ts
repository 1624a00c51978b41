/*
 * Checks what overlayForm does with an empty control: a key that the record lacks stays absent,
 * while a weather of 'sun' becomes null.
 */
import { FormControl, FormGroup } from '@angular/forms';
import { overlayForm } from './overlay-form';

it.each([
  ['leaves out what was never read and is still empty', {}, null, undefined],
  ['takes what was typed there', {}, 'rain', 'rain'],
  ['empties what was there', { weather: 'sun' }, null, null],
])('the record to save %s', (_case, record, typed, expected) => {
  const form = new FormGroup({ weather: new FormControl<string | null>(typed) });
  expect(overlayForm(record, form)['weather']).toBe(expected);
});
