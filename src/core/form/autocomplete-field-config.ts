import { Observable } from 'rxjs';
import { isNotNil, LoadResult } from '@core/functions';

export interface Suggestions<T> extends LoadResult<T> {
  /** What a user who leaves the field with this text has meant, though others match, too. */
  meant?: T;
}

export type SuggestResult<T> = T[] | Suggestions<T> | null | undefined;

/** Gives the items that match what was typed, or a chosen item, under a filter. */
export type SuggestFn<T = unknown, F = unknown> = (
  value: unknown,
  filter?: F,
) => SuggestResult<T> | Promise<SuggestResult<T>>;

export type DisplayFn = (value: unknown) => string;
export type CompareFn = (a: unknown, b: unknown) => boolean;

export function hasSameId(a: unknown, b: unknown): boolean {
  const id = (a as { id?: unknown } | null | undefined)?.id;
  return isNotNil(id) && id === (b as { id?: unknown } | null | undefined)?.id;
}

/** How a reference field suggests and shows its items. Stays writable after its registration. */
export interface MatAutocompleteFieldConfig<T = unknown, F = unknown> {
  attributes: string[];
  suggestFn?: SuggestFn<T, F>;
  items?: T[] | Observable<T[]>;
  filter?: F;
  displayWith?: DisplayFn;
  compareWith?: CompareFn;
  /** Size of each column on a grid of 12 units. */
  columnSizes?: (number | 'auto' | undefined)[];
  /** Translation key of each column's title. */
  columnNames?: (string | undefined)[];
  showAllOnFocus?: boolean;
  showPanelOnFocus?: boolean;
  mobile?: boolean;
  class?: string;
}

/** What a form or a table gives when it registers a field. */
export interface MatAutocompleteFieldAddOptions<T = unknown, F = unknown> extends Partial<
  MatAutocompleteFieldConfig<T, F>
> {
  /** Suggests when there is no `suggestFn`. */
  service?: { suggest: SuggestFn<T, F> };
}
