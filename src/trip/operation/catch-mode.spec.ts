import { FormControl, FormGroup } from '@angular/forms';
import { PmfmIds } from '@core/model/model-constants';
import { answersOf, putBack } from './catch-mode';

it('puts an answer back that was erased before another one was typed, though a second question stayed answered', () => {
  const { SURVIVAL_SAMPLING_TYPE, IS_SAMPLING } = PmfmIds;
  const survival = new FormControl<object | null>({ label: 'CATCH_HAUL' });
  const form = new FormGroup({
    [SURVIVAL_SAMPLING_TYPE]: survival,
    [IS_SAMPLING]: new FormControl(true),
  });
  const stored = form.getRawValue();
  let answers = answersOf(form);
  survival.markAsDirty();
  survival.setValue(null);
  answers = answersOf(form, answers);
  survival.setValue({ label: 'UNSAMPLED' });
  putBack(form, answers);
  expect(form.getRawValue()).toEqual(stored);
  expect(form.dirty).toBe(false);
});
