/*
 * Shows one autocomplete field in many settings, in a mobile and a desktop section. Cards are
 * plain data that refer by name to a control of the form and to a field configuration. Those
 * configurations are registered when the page starts, after which the form gets its values at once
 * and the observable list its items a second later. This way fields can be seen holding a value
 * before their list has arrived.
 */
import { JsonPipe } from '@angular/common';
import { Component, DestroyRef, inject, OnInit } from '@angular/core';
import { FormControl, FormGroup } from '@angular/forms';
import { ReplaySubject } from 'rxjs';
import { SharedValidators } from '@core/validators/shared-validators';
import { MatAutocompleteFieldConfigHolder } from '@shared/fields/autocomplete-config-holder';
import { SharedModule } from '@shared/shared.module';
import {
  compareWithFn,
  createLargeTestItems,
  entityToString,
  suggestTestItems,
  TestItem,
} from './test-items';

/**
 * `control` has to be a key of the page's form and `config` a name that ngOnInit() registers. The
 * compiler checks the first against this union, but accepts any string for the second.
 */
interface Card {
  title: string;
  subtitle?: string;
  control: 'entity' | 'missingEntity' | 'disableEntity';
  config: string;
  readonly?: boolean;
  class?: string;
  panelWidth?: string;
  /** In quarters of the row; the others share one of equal columns. */
  size?: number;
}

const FULL_SIZE = 'mat-autocomplete-panel-full-size';

/**
 * Four cards without a size and one of size 1, so toRows() gives a row of four and a row of one.
 */
const MOBILE_CARDS: Card[] = [
  {
    title: 'Suggest() function',
    subtitle: 'mobile: true, suggestFn: (searchText, filter) => any[]',
    control: 'entity',
    config: 'entity-suggestFn',
  },
  {
    title: 'Items is an Observable',
    subtitle: 'mobile: true, items: Observable<any[]>',
    control: 'entity',
    config: 'entity-$items',
  },
  {
    title: 'Control value if missing in items',
    subtitle: 'mobile: true, items: Observable<any[]>',
    control: 'missingEntity',
    config: 'entity-$items',
  },
  { title: 'Disabled control', control: 'disableEntity', config: 'entity-$items' },
  {
    title: 'Large combo',
    subtitle: 'class: min-width-large',
    control: 'entity',
    config: 'entity-items-large',
    class: 'min-width-large',
    panelWidth: '400px',
    size: 1,
  },
];
/**
 * The two sized cards take 3 and 1 quarters and so fill their row together.
 */
const DESKTOP_CARDS: Card[] = [
  { title: 'Items is an array', control: 'entity', config: 'entity-items' },
  {
    title: 'Items is an Observable',
    subtitle: 'items: Observable<any[]>',
    control: 'entity',
    config: 'entity-$items',
  },
  {
    title: 'Control value if missing in items',
    subtitle: 'items: Observable<any[]>',
    control: 'missingEntity',
    config: 'entity-$items',
  },
  {
    title: 'Full size panel',
    subtitle: `class: ${FULL_SIZE}`,
    control: 'entity',
    config: 'entity-$items',
    class: FULL_SIZE,
  },
  { title: 'Disabled control', control: 'disableEntity', config: 'entity-$items' },
  { title: 'Readonly control', control: 'entity', config: 'entity-$items', readonly: true },
  {
    title: 'Full size combo',
    subtitle: `class: ${FULL_SIZE}`,
    control: 'entity',
    config: 'entity-items-large',
    class: FULL_SIZE,
    panelWidth: '100vw',
    size: 3,
  },
  {
    title: 'Large combo',
    subtitle: 'panelWidth: 400px',
    control: 'entity',
    config: 'entity-items-large',
    panelWidth: '400px',
    size: 1,
  },
];

/** Tries out the field for one reference, as a list and as a searched text, with items from several sources. */
@Component({
  selector: 'app-autocomplete-test',
  imports: [JsonPipe, SharedModule],
  host: { class: 'ion-page' },
  templateUrl: './autocomplete-test.page.html',
  styleUrl: './field-test.scss',
})
export class AutocompleteTestPage implements OnInit {
  readonly autocompleteFields = new MatAutocompleteFieldConfigHolder();
  /**
   * Several cards name the same control and so share its value: a choice made in one of them
   * counts for the others too.
   */
  readonly form = new FormGroup({
    entity: newControl(),
    missingEntity: newControl(),
    disableEntity: newControl(),
  });
  readonly compareWithFn = compareWithFn;
  readonly entityToString = entityToString;

  protected readonly sections = [
    { title: 'Mobile mode', mobile: true, rows: toRows(MOBILE_CARDS) },
    { title: 'Desktop mode', mobile: false, rows: toRows(DESKTOP_CARDS) },
  ];
  private readonly items = createLargeTestItems();
  /**
   * Remembers the last list, so a field that subscribes after loadItems() still gets it. Before
   * that call, subscribers get nothing.
   */
  private readonly $items = new ReplaySubject<TestItem[]>(1);
  private readonly destroyed = inject(DestroyRef);

  constructor() {
    // A disabled control is left out of `form.value`, yet setValue() still has to name it.
    this.form.controls.disableEntity.disable();
  }

  ngOnInit(): void {
    // Shared by the three configurations that show two columns; the large one below lists its own
    // four.
    const small = { attributes: ['label', 'name'], displayWith: entityToString };
    const fields = this.autocompleteFields;
    fields.add('entity-suggestFn', {
      ...small,
      // An arrow function, so that `this` is still the page when the field calls it.
      suggestFn: (value, filter?: object) => this.suggest(value, filter),
    });
    fields.add('entity-items', { ...small, items: createLargeTestItems() });
    // Registered while still silent; the items follow through the timer below.
    fields.add('entity-$items', { ...small, items: this.$items });
    fields.add('entity-items-large', {
      attributes: ['label', 'name', 'description', 'comments'],
      displayWith: entityToString,
      items: createLargeTestItems(),
    });
    this.loadData();
    // One second without items, long enough to see how fields behave while they wait.
    const timer = setTimeout(() => this.loadItems(), 1000);
    // Leaving the page within that second cancels the load.
    this.destroyed.onDestroy(() => clearTimeout(timer));
  }

  loadData(): void {
    // Skips the first item: the second goes to `entity`, the third to the disabled control.
    const [, second, third] = createLargeTestItems();
    // Needs a value for each control of the form, as setValue() throws when one is missing or
    // unknown.
    this.form.setValue({
      entity: second,
      missingEntity: { id: -1, label: '??', name: 'Missing item' },
      disableEntity: third,
    });
  }

  loadItems(): void {
    // Can be called again: each call hands a new list to the fields that are subscribed.
    this.$items.next(createLargeTestItems());
  }

  suggest(value: unknown, filter?: object) {
    return suggestTestItems(this.items, value, filter);
  }

  doSubmit(): void {
    // The value of the disabled control doesn't appear here.
    console.debug('Validate form: ', this.form.value);
  }
}

function newControl(): FormControl<TestItem | null> {
  // Begins at null; loadData() fills it in.
  return new FormControl<TestItem | null>(null, SharedValidators.entity);
}

function toRows(cards: Card[]): Card[][] {
  // Unsized cards come first, sized ones second, each in their original order. A size of 0 would
  // count as none. The desktop cards split into six and two.
  return [cards.filter(({ size }) => !size), cards.filter(({ size }) => size)];
}
