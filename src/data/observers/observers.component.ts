import {
  booleanAttribute,
  ChangeDetectionStrategy,
  Component,
  inject,
  Input,
  numberAttribute,
  OnInit,
} from '@angular/core';
import { FormArray, FormControl } from '@angular/forms';
import { addIcons } from 'ionicons';
import { person } from 'ionicons/icons';
import { MatAutocompleteFieldConfig } from '@core/form/autocomplete-field-config';
import { FormArrayHelper } from '@core/form/form-array-helper';
import { isNotNil, LoadResult } from '@core/functions';
import { Person, personToString, StatusIds, UserProfile, UserProfileLabels } from '@core/model';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { PersonFilter } from '@referential/model/person-filter';
import { PersonService } from '@referential/services/person.service';
import { MatAutocompleteFieldConfigHolder } from '@shared/fields/autocomplete-config-holder';
import { SharedModule } from '@shared/shared.module';

/** The observers of a record, one in each row. */
@Component({
  selector: 'app-observers',
  templateUrl: './observers.component.html',
  imports: [SharedModule],
  // Shows the controls of its form, and so is checked with it.
  // eslint-disable-next-line @angular-eslint/prefer-on-push-component-change-detection
  changeDetection: ChangeDetectionStrategy.Eager,
})
export class ObserversComponent implements OnInit {
  /** Of the form's array. */
  @Input({ required: true }) observersHelper!: FormArrayHelper<Person>;
  /** Whose users are offered. */
  @Input({ required: true }) userProfiles!: UserProfile[];
  @Input() label = 'OBSERVED_LOCATION.EDIT.OBSERVERS';
  @Input() placeholder = 'OBSERVED_LOCATION.EDIT.OBSERVER_PLACEHOLDER';
  @Input({ transform: booleanAttribute }) disabled = false;
  @Input({ transform: numberAttribute }) tabindex?: number;

  observerFocusIndex = -1;

  protected config!: MatAutocompleteFieldConfig;
  private readonly persons = inject(PersonService);
  private readonly settings = inject(LocalSettingsService);

  constructor() {
    addIcons({ person });
  }

  protected get rows(): FormArray<FormControl<Person | null>> {
    return this.observersHelper.formArray;
  }

  ngOnInit(): void {
    const fields = new MatAutocompleteFieldConfigHolder({
      getUserAttributes: (name, attributes) =>
        this.settings.getFieldDisplayAttributes(name, attributes),
    });
    this.config = fields.add<Person, PersonFilter>('person', {
      suggestFn: (value, filter) => this.suggestObservers(value, filter),
      attributes: ['lastName', 'firstName', 'department.name'],
      displayWith: personToString,
      showAllOnFocus: false,
      showPanelOnFocus: false,
      filter: {
        statusIds: [StatusIds.TEMPORARY, StatusIds.ENABLE],
        userProfiles: this.userProfiles.map((profile) => UserProfileLabels[profile]),
      },
    }) as MatAutocompleteFieldConfig;
  }

  addObserver(): void {
    this.observersHelper.add();
    if (!this.settings.mobile) this.observerFocusIndex = this.observersHelper.size() - 1;
  }

  /** Offers nobody twice. */
  async suggestObservers(value: unknown, filter?: PersonFilter): Promise<LoadResult<Person>> {
    const ownId = (value as Person | null | undefined)?.id;
    const excludedIds = this.rows.value
      .map((observer) => Number(observer?.id))
      .filter((id) => id && id !== ownId);
    return this.persons.suggest(isNotNil(ownId) ? '*' : value, { ...filter, excludedIds });
  }
}
