import { TestBed } from '@angular/core/testing';
import { FormControl, Validators } from '@angular/forms';
import { provideTranslateService, TranslateService } from '@ngx-translate/core';
import dayjs from 'dayjs';
import en from '../../assets/i18n/en.json';
import { ErrorTextPipe } from './error-text.pipe';
import { allErrorTexts, firstErrorText } from './error-texts';

it('says what is wrong, with the limits that the validators tell', () => {
  TestBed.configureTestingModule({ providers: [provideTranslateService()] });
  const translate = TestBed.inject(TranslateService);
  translate.setTranslation('en', en);
  translate.use('en');

  const code = new FormControl('FYKE_NET', [
    Validators.maxLength(4),
    Validators.pattern(/^[A-Z]*$/),
  ]);
  expect(firstErrorText(code.errors, translate)).toBe('Invalid format');
  expect(allErrorTexts({ ...code.errors, min: { min: 0 }, msg: 'Too late' }, translate)).toEqual([
    'At most 4 characters',
    'Invalid format',
    'Minimal value: 0',
    'Too late',
  ]);
  const pipe = TestBed.runInInjectionContext(() => new ErrorTextPipe());
  expect(pipe.transform({ maxDecimals: true })).toBe('Invalid number of decimals (2 max)');
  dayjs.locale('fr');
  expect(firstErrorText({ max: { max: 12.5 } }, translate)).toBe('Maximum value: 12,5');
  dayjs.locale('en');
});
