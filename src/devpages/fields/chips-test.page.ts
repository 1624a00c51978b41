/*
 * Shows a field for several references in four cards that share one suggest function and one field
 * configuration. Each card names a control of the form, whose value is printed below the field as
 * JSON. The configuration is registered and the form filled in ngOnInit(), before the template is
 * first rendered and looks the configuration up by name.
 */
import { JsonPipe } from '@angular/common';
import { Component, OnInit } from '@angular/core';
import { FormControl, FormGroup } from '@angular/forms';
import { MatAutocompleteFieldConfigHolder } from '@shared/fields/autocomplete-config-holder';
import { SharedModule } from '@shared/shared.module';
import {
  compareWithFn,
  createTestItems,
  entityToString,
  suggestTestItems,
  TestItem,
} from './test-items';

const SUGGEST_FN = 'suggestFn: (searchText, filter) => any[]';

/** Tries out the field for several references: empty, filled, disabled, read-only. */
@Component({
  selector: 'app-chips-test',
  imports: [JsonPipe, SharedModule],
  host: { class: 'ion-page' },
  template: `
    <app-toolbar title="Chips field test page" defaultBackHref="/testing/shared" />
    <ion-content>
      <form [formGroup]="form" (ngSubmit)="doSubmit()">
        <div class="cards">
          @for (card of cards; track card.title) {
            <ion-card>
              <ion-card-header>
                <ion-card-title>{{ card.title }}</ion-card-title>
                <ion-card-subtitle>{{ card.subtitle }}</ion-card-subtitle>
              </ion-card-header>
              <ion-card-content>
                <mat-chips-field
                  placeholder="Entities"
                  [formControlName]="card.control"
                  [config]="autocompleteFields.get('entity-suggestFn')"
                  [compareWith]="compareWithFn"
                  [readonly]="card.readonly"
                />
                <small>{{ form.controls[card.control].value | json }}</small>
              </ion-card-content>
            </ion-card>
          }
        </div>
      </form>
    </ion-content>
  `,
  styleUrl: './field-test.scss',
})
export class ChipsTestPage implements OnInit {
  readonly autocompleteFields = new MatAutocompleteFieldConfigHolder();
  /**
   * Three controls serve four cards: the first and the read-only card both use `entity`, so what
   * is picked in the one appears in the other.
   */
  readonly form = new FormGroup({
    entity: newControl(),
    entityInitial: newControl(),
    disableEntity: newControl(),
  });
  readonly compareWithFn = compareWithFn;

  /**
   * `as const` keeps the control names as literal types, without which the template couldn't use
   * them as keys of `form.controls`. Titles have to differ, since the template tracks cards by
   * them.
   */
  protected readonly cards = [
    { title: 'Suggest() function', subtitle: SUGGEST_FN, control: 'entity', readonly: false },
    {
      title: 'Suggest() function with initial value',
      subtitle: SUGGEST_FN,
      control: 'entityInitial',
      readonly: false,
    },
    { title: 'Disabled control', subtitle: '', control: 'disableEntity', readonly: false },
    { title: 'Readonly control', subtitle: '', control: 'entity', readonly: true },
  ] as const;
  private readonly items = createTestItems();

  constructor() {
    // Disabled through the control and not in the template, as reactive forms expect. Its value is
    // still shown on its card, but missing from `form.value`.
    this.form.controls.disableEntity.disable();
  }

  ngOnInit(): void {
    // The name has to match the one in the template. Suggestions are searched in `items` at each
    // call, and the arrow function keeps `this` bound to the page.
    this.autocompleteFields.add('entity-suggestFn', {
      suggestFn: (value, filter?: object) => suggestTestItems(this.items, value, filter),
      attributes: ['label', 'name'],
      displayWith: entityToString,
    });
    this.loadData();
  }

  loadData(): void {
    const second = createTestItems()[1];
    // setValue() wants all three controls, the disabled one included. The same item goes into two
    // of them, each with an array of its own, so a change to one list can't alter the other.
    this.form.setValue({ entity: [], entityInitial: [second], disableEntity: [second] });
  }

  doSubmit(): void {
    // Prints `entity` and `entityInitial` only, because the third control is disabled.
    console.debug('Validate form: ', this.form.value);
  }
}

function newControl(): FormControl<TestItem[] | null> {
  // Null until loadData() runs, which sets an array even where nothing is chosen. No validator, so
  // an empty list is valid.
  return new FormControl<TestItem[] | null>(null);
}
