/*
 * Turns a question (type, sheet, layer, year) into the cells of one year and the values of a
 * chart. Changes go through `ask`, which completes the question; `answer` then loads the columns
 * first, because they name the years, and after them cells and chart together. What is drawn
 * derives from `shown`, the last answer with its question, while `strata` holds a choice that may
 * still wait. The animation takes the same path, calling `ask` for each year and keeping what was
 * read until it stops.
 */
import { Component, computed, inject, linkedSignal, signal } from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { Params } from '@angular/router';
import { ToastController } from '@ionic/angular';
import { asyncScheduler, map, Observable, of, Subject, switchMap, throttleTime, timer } from 'rxjs';
import { getFromModal } from '@app/open-modal';
import { escapeHtml, isNil, isNumber, toInt } from '@core/functions';
import { Toasts } from '@core/messages/toasts';
import { StatusIds } from '@core/model';
import { NumberFormatPipe } from '@core/pipes/number.pipes';
import { ExtractionCriteriaForm } from '@extraction/criteria/extraction-criteria.form';
import { ExtractionUtils } from '@extraction/criteria/extraction-utils';
import { ExtractionAbstractPage } from '@extraction/extraction-abstract.page';
import { AggregationStrata } from '@extraction/model/aggregation-strata';
import { AggregationType, AggregationTypeFilter } from '@extraction/model/aggregation-type';
import { Cell } from '@extraction/model/cell';
import { Criterion } from '@extraction/model/extraction-filter';
import { ExtractionQuestion, isSameSheet } from '@extraction/model/extraction-question';
import {
  AggregatedValues,
  AggregationService,
  MinMax,
} from '@extraction/services/aggregation.service';
import { fadeInAnimation, fadeInOutAnimation } from '@shared/animations';
import { SharedModule } from '@shared/shared.module';
import { CellsMap } from './cells.map';
import { ChartClick } from './chart/chart.component';
import { TechChartComponent } from './chart/tech-chart.component';
import { YearlyAnimation } from './chart/yearly-animation';
import { CellDetailsComponent } from './legend/cell-details.component';
import {
  createLegendScale,
  DEFAULT_LEGEND,
  LegendOptions,
  toLegendMax,
} from './legend/legend-options';
import { MapLegendComponent } from './legend/map-legend.component';
import { getLargestValue, MapDataService, MapQuestion, toCellsKey } from './map-data.service';
import { MapSheet, toMapSheet } from './map-sheet';
import { findStrata, sheetNamesOf } from './strata';

type Question = ExtractionQuestion<AggregationType>;

interface MapAnswer {
  /** Unless the user has chosen one, the last with data. */
  year?: number;
  cells: Cell[];
  /** Of the chart. */
  techValues?: AggregatedValues;
  /** Over all years, for an animation. */
  techRange?: MinMax;
}

const OVER_MS = 300;
/** The details stay long enough to be read. */
const OUT_MS = 4000;

/** Shows a product on the map, year by year: the value of each cell by its colour. */
@Component({
  selector: 'app-extraction-map-page',
  templateUrl: './extraction-map.page.html',
  styleUrl: './extraction-map.page.scss',
  host: { class: 'ion-page' },
  imports: [
    CellDetailsComponent,
    CellsMap,
    ExtractionCriteriaForm,
    MapLegendComponent,
    SharedModule,
    TechChartComponent,
  ],
})
export class ExtractionMapPage extends ExtractionAbstractPage<AggregationType, MapAnswer> {
  private readonly products = inject(AggregationService);
  private readonly data = inject(MapDataService);
  private readonly toasts = inject(ToastController);
  private readonly numbers = inject(NumberFormatPipe);

  protected readonly fadeInAnimation = fadeInAnimation;
  protected readonly fadeInOutAnimation = fadeInOutAnimation;
  /**
   * `name` is a field of the strata. `as const` keeps it a literal type, which `chooseColumn`
   * demands.
   */
  protected readonly selects = [
    { name: 'spatialColumnName', columns: 'spatialColumns', label: 'EXTRACTION.MAP.SPACE' },
    { name: 'techColumnName', columns: 'techColumns', label: 'EXTRACTION.MAP.TECH_VALUE' },
  ] as const;

  /**
   * A type without a name gives an empty title. The text of the menu stands there only while there
   * is no type.
   */
  readonly title = computed(() => {
    const type = this.type();
    return type ? escapeHtml(type.name ?? '') : this.translate.instant('MENU.MAP');
  });
  readonly sheetNames = computed(() => {
    const type = this.type();
    return type ? sheetNamesOf(type) : [];
  });
  /** As the user is choosing it: some changes wait to be applied. */
  readonly strata = linkedSignal(() => this.question()?.strata);
  /**
   * With 2018 on the map and 2019 asked for, this is 2018 while the animation runs and 2019
   * otherwise. `ask` relies on the latter to keep a year whose answer is still on its way.
   */
  readonly year = computed(() => {
    const shown = this.shown()?.answer.year;
    const asked = this.question()?.year;
    // An animation changes the year together with the map.
    return this.animation.running() ? (shown ?? asked) : (asked ?? shown);
  });
  /**
   * The question is kept beside its sheet so that `sheet` can tell whether the two still belong
   * together. Otherwise the years and names of a former sheet would serve for the next one.
   */
  private readonly loadedSheet = signal<{ question: Question; sheet: MapSheet } | null>(null);
  /** Nothing while another one is loading. */
  readonly sheet = computed(() => {
    const loaded = this.loadedSheet();
    return loaded && isSameSheet(loaded.question, this.question()) ? loaded.sheet : undefined;
  });
  readonly columnNames = computed(() => this.sheet()?.names ?? new Map<string, string>());

  readonly cells = computed(() => this.shown()?.answer.cells ?? []);
  readonly hasData = computed(() => this.cells().length > 0);
  /** The layer whose values are on the map, whatever has been chosen since. */
  readonly shownStrata = computed(() => this.shown()?.question.strata);

  private choosing?: Promise<void>;
  private readonly pointer = new Subject<Cell | undefined>();
  /**
   * A first cell passes at once, later ones at most every 300 ms, and the last one is not lost.
   * Leaving a cell starts the 4 seconds of `OUT_MS`, but a new cell within them cancels the timer,
   * so the details go from cell to cell without a gap.
   */
  private readonly pointed = toSignal(
    this.pointer.pipe(
      throttleTime(OVER_MS, asyncScheduler, { leading: true, trailing: true }),
      switchMap((cell) => (cell ? of(cell) : timer(OUT_MS).pipe(map(() => undefined)))),
    ),
  );
  /**
   * Without an animation the very same object must still be on the map, so the details vanish when
   * other cells arrive.
   */
  readonly selectedCell = computed(() => {
    const pointed = this.pointed();
    if (!pointed || !this.animation.running()) return this.cells().find((cell) => cell === pointed);
    // The details follow the years.
    const place = this.shownStrata()?.spatialColumnName ?? '';
    // Another year brings other objects, so cells are matched by the value of their spatial
    // column, such as the same square.
    return this.cells().find(({ properties }) => properties[place] === pointed.properties[place]);
  });

  /** Phones have no room for it beside the map, unless the user wants it. */
  readonly showTechChart = signal(this.platform.width() >= 768);
  /**
   * Each step is an ordinary ask. If it ends with false, the animation stops.
   */
  readonly animation = new YearlyAnimation((year) => this.ask({ year }));

  /** Names what the range of the legend was chosen for. */
  private readonly legendSubject = linkedSignal<string | undefined, string | undefined>({
    // Gives for example "catches-1,CT,weight". The year is not part of it, so a range the user has
    // set stays from year to year.
    source: () => {
      const { type, sheetName, strata } = this.shown()?.question ?? {};
      return strata && [type!.label, sheetName, strata.aggColumnName].join();
    },
    // Keeps the former subject while nothing is shown. A gap between two answers would otherwise
    // reset the range.
    computation: (subject, previous) => subject ?? previous?.value,
  });
  /** The colours stay when the map shows something else. */
  readonly legendOptions = linkedSignal<string | undefined, LegendOptions>({
    source: this.legendSubject,
    // Runs when the subject changes. An undefined `max` leaves the upper bound to `legendScale`.
    computation: (_subject, previous) => ({
      ...(previous?.value ?? DEFAULT_LEGEND),
      min: DEFAULT_LEGEND.min,
      max: undefined,
    }),
  });
  protected readonly editsLegend = signal(false);
  /**
   * A maximum set by the user wins. Without one it follows the largest value among the cells
   * shown, so the same colour may stand for another value in another year.
   */
  readonly legendScale = computed(() => {
    const strata = this.shownStrata();
    const largest = strata ? getLargestValue(this.cells(), strata) : 0;
    const options = this.legendOptions();
    const max = options.max ?? toLegendMax(largest);
    return createLegendScale({ ...options, max }, (bound) => this.numbers.transform(bound));
  });
  /**
   * Gives a new function whenever scale or column changes, which tells its users to colour again.
   * The column is that of the shown layer, since the cells carry their values under the name they
   * were read with.
   */
  protected readonly getColor = computed(() => {
    const scale = this.legendScale();
    const column = this.shownStrata()?.aggColumnName ?? '';
    return ({ properties }: Cell) => scale.getValueColor(properties[column]);
  });

  constructor() {
    super();
    // The loop doesn't end by itself and would go on asking for years after the page is gone.
    this.destroyRef.onDestroy(() => this.animation.stop());
  }

  /** False also while a choice of columns waits. */
  override get isFilterApplied(): boolean {
    // Compared by identity: `chooseColumn` builds its layer from a fresh object, so even going
    // back to the former column counts as a change until it is applied.
    return super.isFilterApplied && this.strata() === this.shownStrata();
  }

  /** Another sheet begins with its own layer, another type also with its last year, unless the address names them. */
  override ask(change: Partial<Question> = {}): Promise<boolean> {
    const type = change.type ?? this.type();
    // The same sheet stays, so the change is laid over the current choice. This is also how a
    // waiting column gets applied.
    if (!type || !(change.type || change.sheetName)) {
      return super.ask({ strata: this.strata(), year: this.year(), ...change });
    }
    // The loop holds the years of the former sheet. Stopping comes before `year` is read below,
    // which then gives the year asked for rather than the one shown.
    this.animation.stop();
    const strata = change.strata ?? findStrata(type, change.sheetName);
    const year = change.type ? undefined : this.year();
    // The sheet is taken from the layer found, so the two can't disagree. Without a layer there is
    // no sheet either, and `answer` gives no cells.
    return super.ask({ year, ...change, sheetName: strata?.sheetName, strata });
  }

  setSheet(sheetName: string): void {
    // The current sheet is asked for again only after an error, which makes choosing it a retry.
    if (sheetName !== this.sheetName() || this.error()) void this.ask({ sheetName });
  }

  setAggStrata(aggColumnName: string): void {
    // Has to come before `ask`, which reads `strata`. A spatial column that was waiting is applied
    // along with it.
    this.chooseColumn('aggColumnName', aggColumnName);
    void this.ask();
  }

  setTechStrata(techColumnName: string): void {
    this.chooseColumn('techColumnName', techColumnName);
    void this.ask();
  }

  setYear(year: number): void {
    // Stopping first makes `year` the year asked for. If the animation shows 2018 and is loading
    // 2019, choosing 2019 needs no new request, but choosing 2018 does.
    this.animation.stop();
    if (year !== this.year()) void this.ask({ year });
  }

  toggleAnimation(): void {
    // While no sheet is loaded the list is empty, and `start` returns without running.
    if (this.animation.running()) this.animation.stop();
    else void this.animation.start(this.sheet()?.years ?? []);
  }

  /** Applies what the filter panel holds. */
  protected onRefreshClick(): void {
    // This also drops the answers kept for the next round, so the ask below reads everything anew.
    this.animation.stop();
    void this.ask();
  }

  /** Filters by what was tapped. With the Ctrl key several are collected first. */
  protected onChartClick({ label, ctrlKey }: ChartClick): void {
    // A chart belongs to a shown answer, hence the `!`. Its labels are values of the shown layer's
    // column, whatever has been chosen since.
    const { strata, sheetName } = this.shown()!.question;
    const criterion: Criterion = {
      name: strata!.techColumnName,
      operator: '=',
      value: label,
      sheetName,
    };
    this.criteriaForm.addFilterCriterion(criterion, { appendValue: ctrlKey });
    this.filterOpen.set(true);
    // With Ctrl the criterion waits in the form until the next ask.
    if (!ctrlKey) void this.ask();
  }

  /** Waits to be applied. */
  protected chooseColumn(
    name: 'aggColumnName' | 'spatialColumnName' | 'techColumnName',
    column: string,
  ): void {
    this.strata.update((strata) => AggregationStrata.fromObject({ ...strata, [name]: column }));
  }

  /** Once, however often it is asked for. */
  openSelectTypeModal(): Promise<void> {
    // Calls made while the modal is open share its promise instead of opening a second one.
    // `finally` clears it after a failure too, so that it can be opened again.
    this.choosing ??= this.chooseType().finally(() => (this.choosing = undefined));
    return this.choosing;
  }

  private async chooseType(): Promise<void> {
    const data = await getFromModal<AggregationType>(
      this.modalCtrl,
      () => import('./aggregation-type-select.modal').then((m) => m.AggregationTypeSelectModal),
      { componentProps: { filter: this.typesFilter } },
    );
    // `hasData` tells about the new type only once `showType` has ended. With nothing to show, the
    // open panel lets the user change the filter.
    if (data && (await this.showType(data)) && !this.hasData()) this.filterOpen.set(true);
  }

  protected onPointed(cell: Cell | undefined): void {
    this.pointer.next(cell);
  }

  protected watchTypes(): Observable<AggregationType[]> {
    return this.products.watchAll(this.typesFilter);
  }

  protected override async start(types: AggregationType[]): Promise<void> {
    await super.start(types);
    // Looked at after the wait, because the user may have left meanwhile and the modal would open
    // over another page.
    if (this.hasData() || this.error() || this.destroyRef.destroyed) return;
    await this.openSelectTypeModal();
  }

  protected async answer(question: Question): Promise<MapAnswer> {
    const { years } = await this.loadSheet(question);
    const { strata } = question;
    // Without a layer there is nothing to ask the server for.
    if (!strata) return { cells: [] };
    // A year that was asked for is kept even if it has no cells. Otherwise the last of the sheet
    // is taken, and a search is made only when the sheet names none.
    const year =
      question.year ?? years.at(-1) ?? (await this.data.findYear({ ...question, strata }));
    const asked = { ...question, strata, year };
    const [cells, chart] = await Promise.all([this.loadCells(asked), this.loadTechData(asked)]);
    // With no cells this spreads 0, which adds nothing, so the chart is left out as well.
    return { year, cells, ...(cells.length && chart) };
  }

  protected override getQueryParams(): Params {
    return { ...super.getQueryParams(), indicator: this.strata()?.aggColumnName };
  }

  /**
   * `useAddress` takes the year out of the criteria, so it has to be put back here: "gear=OTB"
   * becomes "gear=OTB;year=2018".
   */
  protected override getAddressCriteria(): Criterion[] {
    const sheetName = this.sheetName();
    const year = this.year();
    const criteria = super.getAddressCriteria();
    return isNil(year)
      ? criteria
      : [...criteria, { name: 'year', operator: '=', value: year, sheetName }];
  }

  /** The map shows one year. Other periods can't be applied to it. */
  protected override useAddress(
    criteria: Criterion[],
    type?: AggregationType,
    sheetName?: string,
  ): Partial<Question> {
    const times = criteria.filter(({ name }) => ExtractionUtils.isTimeColumn(name));
    // Takes the first criterion that sets one year. A range, or a second year, counts as left out.
    const year = times.find(
      ({ name, operator, value }) => name === 'year' && operator === '=' && isNumber(value),
    );
    // "year=2018" alone gives no warning; "year=2018;quarter=2" does, for the quarter.
    if (times.some((criterion) => criterion !== year)) {
      void Toasts.show(this.toasts, this.translate, {
        type: 'warning',
        message: 'EXTRACTION.MAP.PERIODS_LEFT_OUT',
      });
    }
    super.useAddress(criteria.filter((criterion) => !times.includes(criterion)));
    const strata = AggregationStrata.fromObject(type && findStrata(type, sheetName));
    const { indicator } = this.route.snapshot.queryParams;
    // Replaces only the column of the values: sheet CT with the indicator "count" keeps the other
    // columns of the layer found for CT.
    if (strata && indicator) strata.aggColumnName = indicator;
    return { sheetName, strata, year: toInt(year?.value) };
  }

  /**
   * The list and the modal share this filter, so both offer the same types.
   */
  private get typesFilter(): AggregationTypeFilter {
    const { ENABLE, DISABLE, TEMPORARY } = StatusIds;
    const isSupervisor = this.accounts.hasMinProfile('SUPERVISOR');
    return { statusIds: isSupervisor ? [DISABLE, ENABLE, TEMPORARY] : [ENABLE], isSpatial: true };
  }

  private async loadCells(question: MapQuestion): Promise<Cell[]> {
    const { question: before, answer } = this.shown() ?? {};
    const key = toCellsKey(question);
    // Only a change of chart may reuse the cells. With the same chart, an equal key means that the
    // user wants them read again.
    const isOtherChart = before?.strata?.techColumnName !== question.strata.techColumnName;
    // The former question may have named no year, so the year of its answer is filled in before
    // the keys are compared.
    if (answer && isOtherChart && key === toCellsKey({ ...before!, year: answer.year })) {
      return answer.cells;
    }
    return this.animation.read(key, () => this.data.loadCells(question));
  }

  /** Without a chart, the map is still of use. */
  private async loadTechData(question: MapQuestion): Promise<Partial<MapAnswer>> {
    const { aggColumnName, techColumnName } = question.strata;
    // A hidden chart costs no request.
    if (!this.showTechChart() || !aggColumnName || !techColumnName) return {};
    const { animation, data } = this;
    // `JSON.stringify` leaves out an undefined year, so the years of an animation share one key
    // and the range is read once for all of them.
    const allYears = { ...question, year: undefined };
    try {
      const [techValues, techRange] = await Promise.all([
        animation.read(question, () => data.loadTechValues(question)),
        animation.running()
          ? animation.read(allYears, () => data.loadTechRange(question))
          : undefined,
      ]);
      return { techValues, techRange };
    } catch (error) {
      // Passing the error on would make `Promise.all` in `answer` fail, and the cells would be
      // lost with the chart.
      console.error('[extraction-map] Cannot load tech values:', error);
      return {};
    }
  }

  private async loadSheet(question: Question): Promise<MapSheet> {
    const known = this.sheet();
    if (known) return known;
    const { type, sheetName } = question;
    const columns = await this.products.loadColumns(type, sheetName);
    const sheet = toMapSheet(this.titles.translateColumns(columns, type));
    // A slow answer to a former question must not replace the sheet of the current one. Its caller
    // still gets it.
    if (question === this.question()) this.loadedSheet.set({ question, sheet });
    return sheet;
  }
}
