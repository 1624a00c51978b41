import { booleanAttribute, Directive, input, Input, numberAttribute } from '@angular/core';
import { BehaviorSubject, isObservable, Observable, Subscription } from 'rxjs';
import {
  CompareFn,
  DisplayFn,
  MatAutocompleteFieldAddOptions,
  SuggestFn,
} from './autocomplete-field-config';
import { FieldBase } from './field.base';

/** A registered configuration, or what a definition holds of one; whatever its items and its filter are. */
export type ReferenceFieldConfig = Omit<
  Partial<MatAutocompleteFieldAddOptions<unknown, never>>,
  'filter'
> & { filter?: unknown };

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
  readonly appAutofocus = input(false, { transform: booleanAttribute });
  readonly debug = input(false, { transform: booleanAttribute });

  /** Number of results of the last search. */
  itemCount = 0;

  private readonly itemList = new BehaviorSubject<readonly unknown[] | null | undefined>(undefined);
  private readonly filterRecord = new BehaviorSubject<unknown>(undefined);
  private followedItems?: Subscription;

  /** Searched on the device when there is no function that suggests. */
  @Input()
  set items(items: readonly unknown[] | Observable<readonly unknown[]> | null | undefined) {
    this.followedItems?.unsubscribe();
    if (isObservable(items)) {
      this.followedItems = items.subscribe((list) => this.itemList.next(list));
    } else this.itemList.next(items);
  }
  get items(): Observable<readonly unknown[] | null | undefined> {
    return this.itemList;
  }

  @Input()
  set filter(filter: unknown) {
    if (filter !== this.filterRecord.value) this.filterRecord.next(filter);
  }
  get filter(): unknown {
    return this.filterRecord.value;
  }

  async suggest(_value: unknown, _filter?: unknown): Promise<unknown[] | undefined> {
    throw new Error('Not built yet');
  }
}
