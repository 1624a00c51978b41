import { FormGroup } from '@angular/forms';
import {
  debounceTime,
  filter,
  map,
  merge,
  of,
  Subject,
  Subscription,
  switchMap,
  tap,
  timer,
} from 'rxjs';
import { FormUpdateOptions } from '@core/form/child-form';

const APPLY_DELAY = 250;
const STORE_DELAY = 500;

export interface FilterPanelOptions<F> {
  /** The list's filter, made from the form's value; that value itself unless given. */
  toFilter?: (value: FormGroup['value']) => F;
  /** Whether a change reloads the list by itself, or waits for Search or Enter. */
  reloadOnChange?: () => boolean;
  /** Keeps the form's value for the next visit. */
  store?: (value: FormGroup['value']) => void;
}

/**
 * Ties the filter form above a list to the list: what is typed becomes its filter a moment after the last key, and at
 * once with `search`. An invalid form changes nothing.
 */
export class FilterPanel<F> {
  private readonly searches = new Subject<void>();

  constructor(
    private readonly list: { setFilter(filter: F, options: FormUpdateOptions): unknown },
    private readonly form: FormGroup,
    private readonly options: FilterPanelOptions<F> = {},
  ) {}

  /** Follows the form until the subscription ends. */
  start(): Subscription {
    const { toFilter = (value) => value as F, reloadOnChange, store } = this.options;
    return merge(this.searches.pipe(map(() => true)), this.form.valueChanges.pipe(map(() => false)))
      .pipe(
        switchMap((asked) => (asked ? of(asked) : timer(APPLY_DELAY).pipe(map(() => asked)))),
        filter(() => this.form.valid),
        tap((asked) =>
          this.list.setFilter(toFilter(this.form.value), {
            emitEvent: asked || reloadOnChange?.() === true,
          }),
        ),
        debounceTime(STORE_DELAY),
      )
      .subscribe(() => store?.(this.form.value));
  }

  /** For the Search button and the Enter key: applies what is typed by now, and reloads. */
  search(): void {
    this.searches.next();
  }
}
