import {
  booleanAttribute,
  computed,
  Directive,
  effect,
  input,
  Input,
  numberAttribute,
  signal,
  Signal,
  untracked,
} from '@angular/core';
import { toObservable } from '@angular/core/rxjs-interop';
import {
  BehaviorSubject,
  catchError,
  debounceTime,
  defer,
  filter,
  finalize,
  firstValueFrom,
  isObservable,
  map,
  merge,
  Observable,
  of,
  retry,
  startWith,
  Subject,
  Subscription,
  switchAll,
  switchMap,
  tap,
  throwError,
  timer,
} from 'rxjs';
import {
  changeCaseToUnderscore,
  ErrorCodes,
  isAppError,
  isNil,
  isNotNil,
  isString,
  joinPropertiesPath,
  suggestFromArray,
  SuggestOptions,
  toBoolean,
} from '@core/functions';
import {
  CompareFn,
  DisplayFn,
  hasSameId,
  MatAutocompleteFieldAddOptions,
  SuggestFn,
  Suggestions,
  SuggestResult,
} from '@core/form/autocomplete-field-config';
import { FieldBase } from './field.base';
import { SuggestionColumn } from './suggestion-row.component';

/** A registered configuration, or what a definition holds of one; whatever its items and its filter are. */
export type ReferenceFieldConfig = Omit<
  Partial<MatAutocompleteFieldAddOptions<unknown, never>>,
  'filter'
> & { filter?: unknown };

type Items = readonly unknown[] | null | undefined;

/** What was searched last, and what was found. No list when the search failed or had no answer. */
export interface Found {
  value: unknown;
  items?: unknown[];
  /** The one item that the value stands for. */
  meant?: unknown;
}

export const EVERYTHING = '*';
/** Options drawn at first, and each time that the user reaches their end. */
const OPTIONS_STEP = 15;
/** A shorter search shows no progress. */
export const SLOW_SEARCH_MS = 250;
const NOTHING_SEARCHED = Symbol();

const optionalBoolean = (value: unknown) => (value == null ? undefined : booleanAttribute(value));

/** What the fields for one and for several references share: where suggestions come from and how they are shown. */
@Directive()
export abstract class ReferenceFieldBase<T> extends FieldBase<T> {
  /** The other inputs win over it. */
  readonly config = input<ReferenceFieldConfig | null>();
  readonly suggestFn = input<SuggestFn<unknown, never>>();
  readonly displayAttributes = input<string[]>();
  readonly displayWith = input<DisplayFn>();
  readonly displayColumnSizes = input<(number | 'auto' | undefined)[]>();
  readonly displayColumnNames = input<(string | undefined)[]>();
  readonly compareWith = input<CompareFn>();
  /** Prefix of the column titles that have no name of their own. */
  readonly i18nPrefix = input('REFERENTIAL.');
  readonly noResultMessage = input('COMMON.NO_RESULT');
  readonly showAllOnFocus = input(undefined, { transform: optionalBoolean });
  readonly showPanelOnFocus = input(undefined, { transform: optionalBoolean });
  readonly mobile = input(undefined, { transform: optionalBoolean });
  readonly clearable = input(false, { transform: booleanAttribute });
  readonly debounceTime = input(250, { transform: numberAttribute });
  readonly panelClass = input<string | undefined>(undefined, { alias: 'class' });
  readonly debug = input(false, { transform: booleanAttribute });
  readonly appAutofocus = input(false, { transform: booleanAttribute });

  /** Number of results of the last search. */
  itemCount = 0;

  /** The field's value, for the template. */
  protected readonly current = signal<T | null>(null);
  protected readonly found = signal<Found | undefined>(undefined);
  protected readonly isSlow = signal(false);
  /** Why the last search has failed. */
  protected readonly failure = signal<string | undefined>(undefined);
  protected readonly optionLimit = signal(OPTIONS_STEP);
  /** Somebody has come into the field. Before that, a page that opens has better things to load. */
  protected readonly isEntered = signal(false);
  /** Emits when the user wants to see suggestions. */
  protected readonly asked = new Subject<void>();
  /** Emits what is typed, and what the form writes. */
  protected readonly changed = new Subject<unknown>();
  /** Emits what is to be searched at once, though it was searched last. */
  protected readonly reload = new Subject<unknown>();

  protected readonly isMobile = computed(
    () => this.mobile() ?? toBoolean(this.config()?.mobile, false),
  );
  protected readonly showsAll = computed(() => this.focusOption('showAllOnFocus'));
  protected readonly showsPanel = computed(() => this.focusOption('showPanelOnFocus'));
  protected readonly attributes = computed(
    () =>
      this.displayAttributes() ??
      this.config()?.attributes ??
      (this.filter as { attributes?: string[] } | undefined)?.attributes ?? ['label', 'name'],
  );
  protected readonly columns = computed(() => this.findColumns());
  protected readonly panelClasses = computed(
    () => `suggestions ${this.panelClass() ?? this.config()?.class ?? ''}`,
  );
  protected readonly areSame: Signal<CompareFn> = computed(
    () => this.compareWith() ?? this.haveSameId,
  );
  protected readonly haveSameId: CompareFn = hasSameId;

  private readonly configFilter = computed(() => this.config()?.filter);
  private readonly configFilter$ = toObservable(this.configFilter);
  private readonly itemList = new BehaviorSubject<Items>(undefined);
  private readonly filterRecord = new BehaviorSubject<unknown>(undefined);
  private followedItems?: Subscription;
  private lastSearched: unknown = NOTHING_SEARCHED;

  /** What a search starts from when the user has asked for nothing else. */
  protected abstract readonly searchedValue: unknown;
  /** Whether there is a text input, whose suggestions are to be kept up to date. */
  protected abstract readonly isSearching: Signal<boolean>;

  constructor() {
    super();
    // What was found by another filter answers no wish any more.
    effect(() => {
      if (!this.configFilter()) return;
      this.lastSearched = NOTHING_SEARCHED;
      this.found.set(undefined);
    });
    effect((onCleanup) => {
      if (!this.isSearching()) return;
      const searches = untracked(() => this.followSearches());
      onCleanup(() => searches.unsubscribe());
    });
  }

  /** Searched on the device when there is no function that suggests. */
  @Input()
  set items(items: Items | Observable<Items>) {
    if (this.followedItems) {
      console.warn(`[${this.element.localName}] Items received twice !`);
      this.followedItems.unsubscribe();
      this.followedItems = undefined;
    }
    if (isObservable(items)) {
      this.followedItems = items.subscribe((list) => this.itemList.next(list));
    } else if (items !== this.itemList.value) this.itemList.next(items);
  }
  get items(): Observable<Items> {
    return this.itemList;
  }

  @Input()
  set filter(record: unknown) {
    if (record !== this.filterRecord.value) this.filterRecord.next(record);
  }
  get filter(): unknown {
    return this.filterRecord.value ?? this.config()?.filter;
  }

  override ngOnInit(): void {
    super.ngOnInit();
    const items = this.config()?.items;
    if (items && !this.followedItems && !this.itemList.value && !this.findSuggestFn()) {
      this.items = items;
    }
  }

  override ngOnDestroy(): void {
    super.ngOnDestroy();
    this.followedItems?.unsubscribe();
    this.itemList.complete();
  }

  /** What matches. There may be more: see `itemCount`. */
  async suggest(value: unknown, filterRecord = this.filter): Promise<Found> {
    const suggest = this.findSuggestFn() ?? ((text, record) => this.suggestItems(text, record));
    const result = await suggest(value, filterRecord);
    const found: Partial<Suggestions<unknown>> = Array.isArray(result)
      ? { data: result }
      : (result ?? {});
    const { data: items, total, meant } = found;
    this.itemCount = Number(total ?? items?.length ?? 0);
    return { value, items, meant: items?.length === 1 ? items[0] : meant };
  }

  protected show(value: T | null): void {
    this.current.set(value);
  }

  protected override emitChange(value: T | null): void {
    this.current.set(value);
    super.emitChange(value);
  }

  /** A typed text is shown as it is. */
  protected readonly toText = (value: unknown): string => {
    if (isNil(value) || isString(value)) return value ?? '';
    const display = this.displayWith() ?? this.config()?.displayWith;
    return display ? (display(value) ?? '') : joinPropertiesPath(value, this.attributes());
  };

  /** The list of a field without text input. */
  protected watchAllItems(delay: number): Observable<unknown[]> {
    return merge(
      merge(this.filterRecord, this.configFilter$).pipe(debounceTime(delay)),
      this.itemList.pipe(filter(isNotNil)),
      this.reload,
    ).pipe(
      switchMap(() => this.search(EVERYTHING)),
      map(({ items }) => items ?? []),
    );
  }

  protected onFound(found: Found): void {
    this.optionLimit.set(OPTIONS_STEP);
    this.found.set(found);
  }

  protected showMoreOptions(): void {
    this.optionLimit.update((limit) => limit + OPTIONS_STEP);
  }

  private followSearches(): Subscription {
    this.lastSearched = NOTHING_SEARCHED;
    return merge(
      merge(this.watchWishes(), this.filterRecord.pipe(map(() => this.searchedValue))).pipe(
        filter((value) => this.isEntered() && value !== this.lastSearched),
      ),
      this.itemList.pipe(
        filter((items) => isNotNil(items) && !this.findSuggestFn()),
        map(() => this.searchedValue),
      ),
      this.reload,
    )
      .pipe(
        tap((value) => (this.lastSearched = value)),
        switchMap((value) => this.search(value)),
      )
      .subscribe((found) => this.onFound(found));
  }

  /** Who opens the list sees all of it: what the form has written just before is not searched any more. */
  private watchWishes(): Observable<unknown> {
    return merge(
      this.asked.pipe(map(() => of(this.showsAll() ? EVERYTHING : this.searchedValue))),
      this.changed.pipe(
        startWith(this.searchedValue),
        filter(isNotNil),
        map((value) => timer(this.debounceTime()).pipe(map(() => value))),
      ),
    ).pipe(switchAll());
  }

  /** A failed search neither ends the field's searches nor counts as done. */
  protected search(value: unknown): Observable<Found> {
    return defer(() => {
      const progress = timer(SLOW_SEARCH_MS).subscribe(() => this.isSlow.set(true));
      return defer(() => this.suggest(value)).pipe(
        // When the line fell silent, the device has what the server did not give.
        retry({
          count: 1,
          delay: (error) =>
            error?.code === ErrorCodes.UNKNOWN_NETWORK_ERROR ? timer(500) : throwError(() => error),
        }),
        finalize(() => {
          progress.unsubscribe();
          this.isSlow.set(false);
        }),
      );
    }).pipe(
      tap(() => this.failure.set(undefined)),
      catchError((error) => {
        console.error(`[${this.element.localName}] Could not load suggestions`, error);
        this.failure.set(isAppError(error) ? error.message : 'ERROR.LOAD_DATA_ERROR');
        this.itemCount = 0;
        this.lastSearched = NOTHING_SEARCHED;
        return of({ value });
      }),
    );
  }

  private findSuggestFn(): SuggestFn | undefined {
    const config = this.config();
    const service = config?.service;
    return (this.suggestFn() ?? config?.suggestFn ?? service?.suggest.bind(service)) as
      SuggestFn | undefined;
  }

  private async suggestItems(value: unknown, record: unknown): Promise<SuggestResult<unknown>> {
    if (this.debug() && !this.itemList.value) {
      console.debug(`[${this.element.localName}] Waiting items to be set...`);
    }
    const items = await firstValueFrom(this.itemList.pipe(filter(isNotNil)));
    const searched = record as SuggestOptions | undefined;
    const hasAttributes = searched?.searchAttribute || searched?.searchAttributes;
    const options = hasAttributes ? searched : { searchAttributes: this.attributes() };
    return suggestFromArray(items, value, options);
  }

  private focusOption(name: 'showAllOnFocus' | 'showPanelOnFocus'): boolean {
    const config = this.config();
    return this[name]() ?? (config ? toBoolean(config[name], true) : false);
  }

  private findColumns(): SuggestionColumn[] {
    const config = this.config();
    const sizes = this.displayColumnSizes() ?? config?.columnSizes;
    const names = this.displayColumnNames() ?? config?.columnNames;
    return this.attributes().map((path, index) => {
      const size = sizes ? sizes[index] : defaultSize(path);
      return {
        path,
        title: names?.[index] ?? this.i18nPrefix() + titleOf(path),
        flex: typeof size === 'number' ? flexOf(size) : undefined,
      };
    });
  }
}

/** On a grid of 12, but wide enough for a code on a phone. What is wider than that gives way first. */
function flexOf(size: number): string {
  const width = `max(${((size / 12) * 100).toFixed(1)}%, ${size * 44}px)`;
  return `0 ${size > 2 ? 9 : 1} ${width}`;
}

function defaultSize(path: string): number | undefined {
  if (path.endsWith('label')) return 2;
  return path.endsWith('rankOrder') ? 1 : undefined;
}

function titleOf(path: string): string {
  return changeCaseToUnderscore<never>(path).toUpperCase();
}
