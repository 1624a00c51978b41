/*
 * Runs the page without its template, against fake services that note what is asked of them.
 * `open` builds the page and waits for its first load. The tests then change it and compare
 * `asked`, which gets one entry per request for cells, with what the page's signals show.
 * `cellCounts` and `hasList` are read at each call, so a test can change them while a page is
 * open.
 */
import { TestBed } from '@angular/core/testing';
import { ActivatedRoute, Router } from '@angular/router';
import { ModalController, ToastController } from '@ionic/angular';
import { provideTranslateService } from '@ngx-translate/core';
import { defer, of, throwError } from 'rxjs';
import { AccountService } from '@core/account/account.service';
import { ConnectionSequence } from '@core/network/connection-sequence';
import { PlatformService } from '@core/platform/platform.service';
import { ExtractionCriteriaForm } from '@extraction/criteria/extraction-criteria.form';
import { AggregationStrata } from '@extraction/model/aggregation-strata';
import { AggregationType } from '@extraction/model/aggregation-type';
import { Criterion, ExtractionFilter } from '@extraction/model/extraction-filter';
import { AggregationService } from '@extraction/services/aggregation.service';
import { ExtractionService } from '@extraction/services/extraction.service';
import { ExtractionMapPage } from './extraction-map.page';

const strata = (sheetName: string, aggColumnName: string, isDefault = false) =>
  AggregationStrata.fromObject({
    sheetName,
    aggColumnName,
    isDefault,
    spatialColumnName: 'square',
    techColumnName: 'gear',
    timeColumnName: 'quarter',
  });
/**
 * The strata cover OP and CT but not TR, so the page is expected to offer two of the three sheets.
 * The default is the weight of CT, although it doesn't come first.
 */
const [product, other] = ['catches-1', 'catches-2'].map((label) =>
  AggregationType.fromObject({
    category: 'PRODUCT',
    label,
    name: 'Catches',
    sheetNames: ['TR', 'OP', 'CT'],
    stratum: [strata('OP', 'fishing_time'), strata('CT', 'weight', true), strata('CT', 'count')],
  }),
);

interface Asked {
  strata: AggregationStrata;
  offset: number;
  filter: ExtractionFilter;
}

describe('ExtractionMapPage', () => {
  let asked: Asked[];
  let criteria: Criterion[];
  /** How many cells each year has. */
  let cellCounts: Record<string, number>;
  let hasList: boolean;
  // Dismissing with an empty object means that nothing was chosen.
  const overlay = { present: async () => undefined, onDidDismiss: async () => ({}) };
  const toast = vi.fn(async () => overlay);
  const openModal = vi.fn(async (): Promise<object> => overlay);

  // The years come out of order and with a null among them, yet 2019 is expected as the last.
  async function open(queryParams = {}, years = [2019, null, 2018]): Promise<ExtractionMapPage> {
    asked = [];
    criteria = [];
    vi.clearAllMocks();
    const products = {
      // `defer` looks at `hasList` on each subscription, so a later one can succeed after the
      // first has failed.
      watchAll: () =>
        defer(() => (hasList ? of([product, other]) : throwError(() => new Error('No list')))),
      loadColumns: async () => [{ columnName: 'year', values: years }],
      loadGeoJson: async (
        _type: unknown,
        layer: AggregationStrata,
        offset: number,
        size: number,
        filter: ExtractionFilter,
      ) => {
        asked.push({ strata: layer, offset, filter });
        // The year travels as a criterion of the filter. A request without one fails here.
        const year = filter.criteria!.find(({ name }) => name === 'year')!.value as string;
        // Gives what is left from the offset on, at most one page and at least nothing: of 3000
        // cells, offset 3000 leaves 0.
        const count = Math.max(0, Math.min(size, (cellCounts[year] ?? 0) - offset));
        return { features: Array.from({ length: count }, () => ({ properties: { weight: 12 } })) };
      },
      loadAggByTech: async () => ({ OTB: 12 }),
      loadAggMinMaxByTech: async () => ({ min: 0, max: 12 }),
    };
    const provide = (token: unknown, useValue: object) => ({ provide: token, useValue });
    // A width of 1280 is above the 768 from which the chart is shown, so its values are read along
    // with the cells.
    TestBed.configureTestingModule({
      providers: [
        provideTranslateService(),
        provide(AccountService, { hasMinProfile: () => false }),
        provide(PlatformService, { width: () => 1280 }),
        provide(ExtractionService, {}),
        provide(AggregationService, products),
        provide(ModalController, { create: openModal }),
        provide(ToastController, { create: toast }),
        provide(Router, { currentNavigation: () => null, navigate: async () => true }),
        provide(ActivatedRoute, { snapshot: { queryParams } }),
      ],
    });
    // The fields of the page call `inject`, which works only in an injection context. No template
    // provides the form, so it is set by hand before `ngOnInit` starts the page.
    const page = TestBed.runInInjectionContext(() => new ExtractionMapPage());
    page.criteriaForm = {
      invalid: false,
      enable: () => undefined,
      // What is set comes back as the filter, so criteria from the address reach the requests.
      setCriteria: (read: Criterion[]) => (criteria = read),
      getValueAsCriteriaArray: () => criteria,
    } as Partial<ExtractionCriteriaForm> as ExtractionCriteriaForm;
    page.ngOnInit();
    await vi.waitFor(() => expect(page.loading()).toBe(false));
    return page;
  }

  beforeEach(() => {
    cellCounts = { 2018: 2, 2019: 3 };
    hasList = true;
  });

  const askedOf = ({ strata: { sheetName, aggColumnName }, filter }: Asked) => [
    sheetName,
    aggColumnName,
    filter.criteria!.map(({ name, value }) => `${name}=${value}`).join(),
  ];

  it('begins with the default layer of a product, in its last year', async () => {
    const page = await open();
    expect(asked.map(askedOf)).toEqual([['CT', 'weight', 'year=2019']]);
    expect([page.sheetNames(), page.year(), page.cells().length]).toEqual([['OP', 'CT'], 2019, 3]);
    // Not awaited: the next ask must already find 2018, because another sheet keeps the year.
    page.setYear(2018);
    await page.ask({ sheetName: 'OP' });
    expect(askedOf(asked.at(-1)!)).toEqual(['OP', 'fishing_time', 'year=2018']);
  });

  it('begins as its address says, and tells which periods it leaves out', async () => {
    const address = { category: 'PRODUCT', label: 'catches-1', sheet: 'CT', indicator: 'count' };
    const page = await open({ ...address, q: 'gear=OTB;year=2018;quarter=2' });
    // The quarter is missing from the request, and leaving it out brings one toast.
    expect(askedOf(asked[0])).toEqual(['CT', 'count', 'gear=OTB,year=2018']);
    expect(toast).toHaveBeenCalledOnce();
    expect(page['getQueryParams']()).toEqual({ ...address, q: 'gear=OTB;year=2018' });
  });

  it('opens what was chosen while its own list could not be read, and stays there', async () => {
    vi.spyOn(console, 'error').mockReturnValue();
    hasList = false;
    const page = await open();
    const onDidDismiss = async () => ({ data: other });
    openModal.mockResolvedValueOnce({ ...overlay, onDidDismiss });
    await page.openSelectTypeModal();
    // Without a list nothing was asked for at first, so the choice makes the only request: 2019,
    // with its 3 cells.
    expect([page.type(), page.cells().length, page.error()]).toEqual([other, 3, null]);
    hasList = true;
    // A login makes the page read its list again. The chosen type must survive that without a
    // second request.
    TestBed.inject(ConnectionSequence)['logins'].next();
    await vi.waitFor(() => expect(page.types()).toHaveLength(2));
    expect([page.type(), asked.length]).toEqual([other, 1]);
  });

  it('searches a year with data where the sheet names none', async () => {
    const year = new Date().getFullYear() - 4;
    cellCounts = { [year]: 1 };
    // The columns name no year, so `findYear` has to come upon the one year that has a cell.
    const page = await open({}, []);
    expect([page.year(), page.cells().length]).toEqual([year, 1]);
  });

  it('offers other maps when the first has nothing to show', async () => {
    cellCounts = {};
    await open();
    // The modal opens after the first load has ended, which is as far as `open` waits.
    await vi.waitFor(() => expect(openModal).toHaveBeenCalledOnce());
  });

  it('takes over a column that is chosen during an animation', async () => {
    const page = await open();
    page.toggleAnimation();
    page['chooseColumn']('spatialColumnName', 'sub_polygon');
    // The first step comes after half a second of real time, and its request must carry the column
    // chosen meanwhile.
    await vi.waitFor(() => expect(asked.length).toBeGreaterThan(1));
    // Ends the loop, which would otherwise go on asking after the test.
    page.toggleAnimation();
    expect(asked[1].strata.spatialColumnName).toBe('sub_polygon');
  });

  it('reads all cells, and reads them no more for another chart', async () => {
    cellCounts = { 2019: 3000 };
    const page = await open();
    // The second request finds no cells left, which ends the reading.
    expect(asked.map(({ offset }) => offset)).toEqual([0, 3000]);
    page.setTechStrata('species');
    await vi.waitFor(() => expect(page.loading()).toBe(false));
    // Another chart needs no other cells, so there are still just two requests.
    expect([page.cells().length, asked.length]).toEqual([3000, 2]);
    expect(page.shownStrata()?.techColumnName).toBe('species');
    await page.ask();
    // An ask that changes nothing reads the cells anew: two more requests make four.
    expect(asked).toHaveLength(4);
  });
});
