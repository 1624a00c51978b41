/*
 * Tests the pipes and the context service as plain objects or through the injector, without a page
 * except where change detection matters. A fresh translation service is set up before each test,
 * and `translations` fills it and switches the language. Tests that need texts must call it first;
 * several make the pipe before that, to show that texts are read when used.
 */
import { Component } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { provideTranslateService, TranslateService } from '@ngx-translate/core';
import dayjs from 'dayjs';
import { firstValueFrom } from 'rxjs';
import { ArrayPluckPipe, IsArrayLengthPipe } from './array.pipes';
import { DateDiffDurationPipe, DateFormatPipe, DateFromNowPipe, DurationPipe } from './date.pipes';
import { HighlightPipe } from './highlight.pipe';
import { MapGetPipe } from './map.pipes';
import { NumberFormatPipe } from './number.pipes';
import { TranslateContextService } from './translate-context.service';
import { TranslateHtmlPipe } from './translate.pipes';

let translate: TranslateService;
beforeEach(() => {
  // `TranslateHtmlPipe` is listed because it is not provided in root, unlike the other pipes
  // injected here.
  TestBed.configureTestingModule({ providers: [provideTranslateService(), TranslateHtmlPipe] });
  translate = TestBed.inject(TranslateService);
});

function translations(texts: Record<string, string>, language = 'en') {
  translate.setTranslation(language, texts);
  translate.use(language);
}

it('writes numbers in the language of the interface', () => {
  const pipe = TestBed.inject(NumberFormatPipe);
  const write = (language: string) => {
    translations({}, language);
    // French groups digits with a special no-break space; `\s` matches it, so the expected text
    // can hold a plain one.
    return [pipe.transform(1234.5678).replace(/\s/g, ' '), pipe.toInput(1234.5678)];
  };
  // "fr_FR" checks that the underscore is turned into a hyphen before formatting.
  expect(['fr', 'en', 'fr_FR'].map(write)).toEqual([
    ['1 234,568', '1234,5678'],
    ['1,234.568', '1234.5678'],
    ['1 234,568', '1234,5678'],
  ]);
});

describe('dates', () => {
  const patterns = {
    'COMMON.DATE_PATTERN': 'DD/MM/YYYY',
    'COMMON.DATE_TIME_PATTERN': 'DD/MM/YYYY HH:mm',
    'COMMON.DATE_TIME_SECONDS_PATTERN': 'DD/MM/YYYY HH:mm:ss',
    'COMMON.DAY_UNIT': 'j',
  };

  it('are shown with patterns that arrive after the pipe is made', () => {
    const pipe = TestBed.inject(DateFormatPipe);
    // Set after the pipe is injected: a pipe that read its patterns in the constructor would fail
    // here.
    translations(patterns);
    // Months count from 0, so 2 is March.
    const date = dayjs(new Date(2021, 2, 4, 8, 5, 9));
    expect(pipe.transform(date)).toBe('04/03/2021');
    expect(pipe.transform(date, { time: true })).toBe('04/03/2021 08:05');
    expect(pipe.transform(date, { time: true, seconds: true })).toBe('04/03/2021 08:05:09');
    expect(pipe.transform(date, { pattern: 'YYYY' })).toBe('2021');
    expect(pipe.transform(null)).toBe('');
  });

  it('of a moment are its day on this device, and others the day that is stored', () => {
    // Four hours behind UTC: midnight UTC on the 15th is 20:00 on the 14th there, so `dayOf` and
    // `transform` must differ.
    vi.stubEnv('TZ', 'America/Martinique');
    const pipe = TestBed.inject(DateFormatPipe);
    translations(patterns);
    const midnight = '2026-03-15T00:00:00.000Z';
    expect([pipe.dayOf(midnight), pipe.transform(midnight)]).toEqual(['14/03/2026', '15/03/2026']);
    vi.unstubAllEnvs();
  });

  it('of a moment ago age while they are shown', async () => {
    // Only these two are faked. `setTimeout` stays real, so that waiting for the page to be stable
    // does not hang on a stopped clock.
    vi.useFakeTimers({ toFake: ['setInterval', 'Date'] });
    try {
      @Component({
        template: '{{ date | dateFromNow }}',
        imports: [DateFromNowPipe],
      })
      class Page {
        readonly date = dayjs();
      }
      const page = TestBed.createComponent(Page);
      await page.whenStable();
      expect(page.nativeElement.textContent).toBe('a few seconds ago');
      // Moves the clock by 3 minutes and fires the intervals due in that time, with no new input
      // to the pipe.
      vi.advanceTimersByTime(180_000);
      await page.whenStable();
      expect(page.nativeElement.textContent).toBe('3 minutes ago');
    } finally {
      vi.useRealTimers();
    }
  });

  // Hours are rounded to the minute: 0.33 is 19.8 minutes, shown as 20, and 1.99999 carries over
  // to 02:00. Whole days are split off: 800 is 33 * 24 + 8. Zero shows nothing.
  it.each([
    [0, ''],
    [0.33, '00:20'],
    [0.75, '00:45'],
    [1.99999, '02:00'],
    [26.5, '1j 02:30'],
    [800, '33j 08:00'],
  ])('show %d hours as %o', (hours, text) => {
    translations(patterns);
    expect(TestBed.inject(DurationPipe).transform(hours)).toBe(text);
  });

  // An end before the start shows nothing, while equal times show 00:00. The 30 seconds beyond two
  // days do not appear.
  it.each([
    ['2021-03-04T10:00:00Z', '2021-03-04T09:59:00Z', ''],
    ['2021-03-04T10:00:00Z', '2021-03-04T10:00:00Z', '00:00'],
    ['2021-03-04T10:00:00Z', '2021-03-06T10:00:30Z', '2j 00:00'],
    ['2021-03-04T10:00:00Z', null, ''],
  ])('show the time from %s to %s as %o', (startValue, endValue, text) => {
    translations(patterns);
    expect(TestBed.inject(DateDiffDurationPipe).transform({ startValue, endValue })).toBe(text);
  });
});

// A space before the match goes inside the bold part. The text is escaped, yet a search for "amp"
// must not match within the `&amp;` that escaping makes. An empty search, "*" or an object marks
// nothing, and brackets are taken literally.
it.each([
  ['Dupont', 'dup', '<b>Dup</b>ont'],
  ['Le Dupuis, Dupont', 'dup', 'Le<b> Dup</b>uis,<b> Dup</b>ont'],
  ['A<B & C', 'b', 'A&lt;<b>B</b> &amp; C'],
  ['A<B', '', 'A&lt;B'],
  ['A<B', '*', 'A&lt;B'],
  ['A<B', { id: 1 }, 'A&lt;B'],
  ['a (b) [c', '(b) [', 'a<b> (b) [</b>c'],
  ['amp & lt', 'amp', '<b>amp</b> &amp; lt'],
  [12, '2', '1<b>2</b>'],
])('highlights in %o the search %o', (text, search, markup) => {
  expect(new HighlightPipe().transform(text, { search })).toBe(markup);
});

describe('a translation within a context', () => {
  const texts = {
    'TRIP.EDIT.TITLE': 'Trip',
    'TRIP.EDIT.LANDING.TITLE': 'Landing {{rank}}',
    NAME: 'Name',
  };

  // "LANDING" and "LANDING." both lead to TRIP.EDIT.LANDING.TITLE. "SALE" has no text there, so
  // the plain key answers; a blank context goes straight to it. A key without any text comes back
  // as itself.
  it.each([
    ['TRIP.EDIT.TITLE', 'LANDING', 'Landing 1'],
    ['TRIP.EDIT.TITLE', 'LANDING.', 'Landing 1'],
    ['TRIP.EDIT.TITLE', 'SALE', 'Trip'],
    ['TRIP.EDIT.TITLE', ' ', 'Trip'],
    ['NAME', 'SALE', 'Name'],
    ['OTHER', 'SALE', 'OTHER'],
  ])('of %s in %o is %o', async (key, context, text) => {
    translations(texts);
    const service = TestBed.inject(TranslateContextService);
    expect(service.instant(key, context, { rank: 1 })).toBe(text);
    await expect(firstValueFrom(service.get(key, context, { rank: 1 }))).resolves.toBe(text);
  });

  it('follows the language', () => {
    translations(texts);
    const seen: string[] = [];
    TestBed.inject(TranslateContextService)
      .get('TRIP.EDIT.TITLE', 'SALE')
      .subscribe((text) => seen.push(text));
    // English has no text for SALE, French has one, so the open subscription must move from the
    // plain key to the contextual one.
    translations({ 'TRIP.EDIT.TITLE': 'Marée', 'TRIP.EDIT.SALE.TITLE': 'Vente' }, 'fr');
    // Only the ends are compared, since loading and switching may emit values in between.
    expect([seen[0], seen.at(-1)]).toEqual(['Trip', 'Vente']);
  });
});

it('keeps the markup of a translation and shows its parameters literally', () => {
  translations({ DELETED: 'Vessel <b>{{name}}</b> deleted' });
  const pipe = TestBed.inject(TranslateHtmlPipe);
  // The `<b>` of the translation stays markup, the `<i>` of the parameter becomes text.
  expect(pipe.transform('DELETED', { name: '<i>A' })).toBe('Vessel <b>&lt;i&gt;A</b> deleted');
});

it('reads lists and maps that may be missing', () => {
  const length = new IsArrayLengthPipe();
  // A missing list counts as one of length 0.
  expect([length.transform(null, { equals: 0 }), length.transform([1], {})]).toEqual([true, false]);
  const pluck = new ArrayPluckPipe();
  const list = [{ id: 1 }, null, { id: undefined }];
  // A null item keeps its place as undefined, so positions match the list unless `omitNil` drops
  // it.
  expect(pluck.transform(list, { property: 'id' })).toEqual([1, undefined, undefined]);
  expect(pluck.transform(list, { property: 'id', omitNil: true })).toEqual([1]);
  const get = new MapGetPipe();
  expect([
    get.transform({ a: 1 }, { key: 'a' }),
    get.transform({ a: 1 }, null),
    get.transform(null, 'a'),
  ]).toEqual([1, null, null]);
});
