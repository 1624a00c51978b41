/*
 * Checks the pipe with the application's own English and French texts, so that the expected units
 * are those of the interface.
 */
import { TestBed } from '@angular/core/testing';
import { provideTranslateService, TranslateService } from '@ngx-translate/core';
import dayjs from 'dayjs';
import en from '../../assets/i18n/en.json';
import fr from '../../assets/i18n/fr.json';
import { FileSizePipe } from './file-size.pipe';

function write(bytes: number | null, precision?: number, locale = 'en'): string {
  TestBed.configureTestingModule({ providers: [FileSizePipe, provideTranslateService()] });
  TestBed.inject(TranslateService).setTranslation(locale, locale === 'fr' ? fr : en);
  TestBed.inject(TranslateService).use(locale);
  dayjs.locale(locale);
  return TestBed.inject(FileSizePipe).transform(bytes, precision);
}

// 1023 stays in bytes, as the step is at 1024. After five divisions 2048 * 1024 ** 5 is still
// 2048, but PB is the last unit, so it is written as 2048 PB.
it.each<[number | null, number | undefined, string]>([
  [0, undefined, '0.00 bytes'],
  [1023, undefined, '1023.00 bytes'],
  [1536, undefined, '1.50 KB'],
  [3 * 1024 ** 2, 0, '3 MB'],
  [2048 * 1024 ** 5, 0, '2048 PB'],
  [null, undefined, '?'],
  [Infinity, undefined, '?'],
])('writes %s bytes with the precision %s as %s', (bytes, precision, text) => {
  expect(write(bytes, precision)).toBe(text);
});

it('writes sizes in the language of the interface', () =>
  expect(write(1536, undefined, 'fr')).toBe('1,50 Ko'));
