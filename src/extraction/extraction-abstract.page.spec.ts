/*
 * Drives a small subclass of the abstract page through questions that overlap, fail or are
 * incomplete, without a template or a server. `open` builds the page, gives it a plain object as
 * criteria form and waits until the list of types has been handled. Each question then lies in
 * `asked` until the test gives or refuses its answer, so the test sets the order in which answers
 * arrive. The criteria are a variable that the form object reads, so a test changes them by
 * assignment.
 */
import { Directive } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { ActivatedRoute, Router } from '@angular/router';
import { ModalController } from '@ionic/angular';
import { provideTranslateService } from '@ngx-translate/core';
import { defer, Observable, of, throwError } from 'rxjs';
import { AccountService } from '@core/account/account.service';
import { sleep } from '@core/functions';
import { ConnectionSequence } from '@core/network/connection-sequence';
import { PlatformService } from '@core/platform/platform.service';
import { ExtractionCriteriaForm } from './criteria/extraction-criteria.form';
import { ExtractionAbstractPage } from './extraction-abstract.page';
import { Criterion } from './model/extraction-filter';
import { ExtractionQuestion } from './model/extraction-question';
import { ExtractionType } from './model/extraction-type';
import { ExtractionService } from './services/extraction.service';

const catches = ExtractionType.fromObject({
  category: 'LIVE',
  label: 'catches',
  sheetNames: ['OP', 'CT'],
});

interface Asked {
  question: ExtractionQuestion;
  give(answer: string): void;
  refuse(error: unknown): void;
}

/**
 * How many of the next subscriptions to the list fail. At 0 or below, the list is given.
 */
let listFailures = 0;

/** Answers when the test says so. */
@Directive()
class TestPage extends ExtractionAbstractPage<ExtractionType, string> {
  readonly asked: Asked[] = [];

  protected watchTypes(): Observable<ExtractionType[]> {
    // `defer` decides anew at each subscription, so the page's `retry` can succeed after a
    // failure.
    return defer(() =>
      listFailures-- > 0 ? throwError(() => new Error('No list')) : of([catches]),
    );
  }
  protected answer(question: ExtractionQuestion): Promise<string> {
    return new Promise((give, refuse) => this.asked.push({ question, give, refuse }));
  }
}

describe('ExtractionAbstractPage', () => {
  let criteria: Criterion[];
  let form: { invalid: boolean };
  let downloads: unknown[];
  const navigate = vi.fn(async () => true);

  // The page logs its failures, and several tests cause them on purpose.
  beforeEach(() => vi.spyOn(console, 'error').mockImplementation(() => undefined));

  async function open(queryParams = {}): Promise<TestPage> {
    criteria = [];
    downloads = [];
    // Filters and addresses go into one array, which also shows their order.
    const downloadFile = async (_type: unknown, filter: unknown) => {
      downloads.push(filter);
      return 'https://server/file.csv';
    };
    const provide = (token: unknown, useValue: object) => ({ provide: token, useValue });
    TestBed.configureTestingModule({
      providers: [
        provideTranslateService(),
        provide(AccountService, {}),
        provide(PlatformService, { download: (url: string) => downloads.push(url) }),
        provide(ExtractionService, { downloadFile }),
        provide(ModalController, {}),
        provide(Router, { currentNavigation: () => null, navigate }),
        provide(ActivatedRoute, { snapshot: { queryParams } }),
      ],
    });
    const page = TestBed.runInInjectionContext(() => new TestPage());
    form = {
      invalid: false,
      enable: () => undefined,
      markAsTouched: () => undefined,
      setCriteria: (read: Criterion[]) => (criteria = read),
      getValueAsCriteriaArray: () => criteria,
    } as Partial<ExtractionCriteriaForm> as ExtractionCriteriaForm;
    page.criteriaForm = form as ExtractionCriteriaForm;
    page.ngOnInit();
    await settled();
    return page;
  }

  // A timer runs after the promise callbacks that are already waiting, so the page has dealt with
  // an answer by then.
  const settled = () => new Promise((resolve) => setTimeout(resolve));
  const shown = (page: TestPage) => [page.shown()?.question.sheetName, page.shown()?.answer];

  it('begins as soon as a list that had failed can be read', async () => {
    listFailures = 1;
    const page = await open();
    expect([page.error(), page.loading(), page.asked.length]).toEqual(['No list', false, 0]);
    // Sets off the next attempt at once, where the page's own timer would take ten seconds.
    TestBed.inject(ConnectionSequence)['logins'].next();
    await settled();
    expect([page.error(), page.type(), page.asked.length]).toEqual([null, catches, 1]);
  });

  it('shows the answer to the last question, whichever comes first', async () => {
    const page = await open();
    void page.ask({ sheetName: 'CT' });
    const last = page.ask({ sheetName: 'OP' });
    // `ask` reaches `answer` without waiting, so the question is already here. Index 0 is the one
    // that opening the page asked.
    page.asked[2].give('operations');
    expect(await last).toBe(true);
    page.asked[1].give('catches');
    // A late failure must not show either: the page compares the question with the current one
    // before it tells an error.
    page.asked[0].refuse('too late');
    await settled();
    expect([...shown(page), page.error(), page.loading()]).toEqual([
      'OP',
      'operations',
      null,
      false,
    ]);
  });

  it('keeps data until other data of its sheet is there, and never beside another sheet or a failure', async () => {
    const page = await open();
    page.asked[0].give('first');
    await settled();
    // The same sheet again: its data stays while the page loads, and goes when the answer fails.
    void page.ask();
    expect(shown(page)).toEqual(['OP', 'first']);
    page.asked[1].refuse({ code: 1, message: 'NO_ROWS' });
    await settled();
    expect([page.shown(), page.error()]).toEqual([undefined, 'NO_ROWS']);
    void page.ask();
    page.asked[2].give('again');
    await settled();
    // Another sheet clears the data at once, before any answer.
    void page.ask({ sheetName: 'CT' });
    expect(page.shown()).toBeUndefined();
  });

  it('asks nothing while a criterion is incomplete, and says so', async () => {
    const page = await open();
    form.invalid = true;
    expect(await page.ask()).toBe(false);
    // The one question is that of the opening; the filter opens to show what is lacking.
    expect([page.asked.length, page.filterOpen()]).toEqual([1, true]);
  });

  it('applies new criteria before it downloads', async () => {
    const page = await open();
    page.asked[0].give('all');
    await settled();
    criteria = [{ name: 'gear', operator: '=', value: 'OTB', sheetName: 'CT' }];
    expect(page.isFilterApplied).toBe(false);
    const download = page.downloadAsFile();
    // The download waits for this answer, since the changed criteria had to be asked first.
    page.asked[1].give('some');
    await download;
    expect(page.isFilterApplied).toBe(true);
    // The filter names no sheet, as the file holds all of them.
    expect(downloads).toEqual([{ criteria }, 'https://server/file.csv']);
  });

  it('begins as its address says', async () => {
    const address = { category: 'LIVE', label: 'catches', sheet: 'CT', q: 'gear=OTB' };
    const [{ question }] = (await open(address)).asked;
    expect(question).toMatchObject({
      type: catches,
      sheetName: 'CT',
      filter: { criteria: [{ name: 'gear', value: 'OTB', sheetName: 'CT' }] },
    });
  });

  it('leads nobody back who has left it while a product was saved', async () => {
    const page = await open();
    navigate.mockClear();
    // Destroys the page's injector. The choice below starts its address timer only afterwards, so
    // clearing timers on destruction can't stop it; the check inside the timer must.
    TestBed.resetTestingModule();
    void page.setType(catches);
    // Longer than the 500 ms after which the address is written.
    await sleep(600);
    expect(navigate).not.toHaveBeenCalled();
  });

  it('asks for no type that is not offered to the user, and forgets its address with the next choice', async () => {
    const page = await open({ category: 'PRODUCT', label: 'secret' });
    expect([page.asked, page.error(), page.loading()]).toEqual([[], 'ERROR.DATA_NO_FOUND', false]);
    void page.setType(catches);
    const queryParams = { category: 'LIVE', label: 'catches', sheet: 'OP' };
    // The first question normally leaves the address alone. Here an error is on screen, so the
    // address is replaced, after its delay.
    await vi.waitFor(() =>
      expect(navigate).toHaveBeenCalledWith([], expect.objectContaining({ queryParams })),
    );
  });
});
