/*
 * Builds the table of persons, which administrators can edit in place and others can read. The
 * constructor puts the columns together from fixed names and from those additional account fields
 * that have an autocomplete, then sets rights, labels and default sorting. Once the table starts,
 * the filter panel watches the filter form, and the refresh event brings the state of that form
 * back in line with the filter in use.
 */
import { Component, inject, OnInit } from '@angular/core';
import { FormControl, FormGroup } from '@angular/forms';
import { AccountService } from '@core/account/account.service';
import { FormFieldDefinition } from '@core/form/form-field-definition';
import { Person, UserProfileLabels } from '@core/model';
import { StatusLabelComponent } from '@referential/form/status-label.component';
import { StatusSelectComponent } from '@referential/form/status-select.component';
import { PersonFilter } from '@referential/model/person-filter';
import { IdenticonComponent } from '@shared/editor/identicon.component';
import { ClearButtonComponent } from '@shared/forms/clear-button.component';
import { FilterButtonComponent } from '@shared/forms/filter-button.component';
import { FilterFormComponent } from '@shared/forms/filter-form.component';
import { FilterPanel } from '@shared/forms/filter-panel';
import { RESERVED_END_COLUMNS, RESERVED_START_COLUMNS } from '@shared/table/app-table';
import { AppTablePage } from '@shared/table/table-page';
import { TABLE_IMPORTS } from '@shared/table/table.imports';
import { ResetOption } from '@shared/toolbar/reset-option.component';
import { PersonsDataSource } from './persons-data-source';

/** Everybody whom the server knows. Administrators give them their profile and status here. */
@Component({
  selector: 'app-users-table',
  templateUrl: './users.table.html',
  styleUrls: ['../../shared/table/list-page.scss', './users.table.scss'],
  host: { class: 'ion-page' },
  imports: [
    ClearButtonComponent,
    FilterButtonComponent,
    FilterFormComponent,
    IdenticonComponent,
    ResetOption,
    StatusLabelComponent,
    StatusSelectComponent,
    TABLE_IMPORTS,
  ],
})
export class UsersTable extends AppTablePage<Person, PersonFilter> implements OnInit {
  /**
   * Read once, in the constructor. A login with other rights does not alter a table that is
   * already open.
   */
  readonly canEdit: boolean;
  /** Names and labels, which the server can have changed. */
  readonly profiles = Object.entries(UserProfileLabels).sort();
  readonly additionalFields: FormFieldDefinition[];
  readonly filterForm = new FormGroup({ searchText: new FormControl<string | null>(null) });
  filterIsEmpty = true;

  protected showFilter = false;
  /**
   * The reload rule is a function, so that `mobile` is read when the panel asks for it and not
   * while the fields are being set up.
   */
  protected readonly filterPanel = new FilterPanel<PersonFilter>(this, this.filterForm, {
    reloadOnChange: () => this.mobile,
  });

  constructor() {
    const accountService = inject(AccountService);
    // The columns and the form definitions below come from this one list, so an additional column
    // has a definition with the same key. Fields without autocomplete get neither.
    const fields = accountService.additionalFields.filter(({ autocomplete }) => autocomplete);
    super(
      [
        ...RESERVED_START_COLUMNS,
        'avatar',
        'lastName',
        'firstName',
        'email',
        'profile',
        'status',
        'pubkey',
        ...fields.map(({ key }) => key),
        ...RESERVED_END_COLUMNS,
      ],
      new PersonsDataSource(),
    );
    // Field and autocomplete are copied, because the definitions belong to the account service and
    // are used by other forms too.
    this.additionalFields = fields.map((field) => ({
      ...field,
      autocomplete: this.registerAutocompleteField(field.key, { ...field.autocomplete }),
    }));
    this.canEdit = accountService.isAdmin();
    this.inlineEdition = this.canEdit;
    this.allowRowDetail = false;
    this.confirmBeforeDelete = true;
    this.i18nColumnPrefix = 'USER.';
    this.defaultSortBy = 'lastName';
    this.defaultSortDirection = 'asc';
    // Selecting rows and acting on them make sense for editors alone, so both columns follow
    // `canEdit`.
    this.setShowColumn('select', this.canEdit);
    this.setShowColumn('actions', this.canEdit);
  }

  override ngOnInit(): void {
    super.ngOnInit();
    this.registerSubscription(this.filterPanel.start());
    this.follow(this.onRefresh, () => this.onReload());
  }

  /**
   * Additional columns carry their own label. Other names go to the base class, which works with
   * the prefix set in the constructor.
   */
  override getI18nColumnName(column: string): string {
    const field = this.additionalFields.find(({ key }) => key === column);
    return field?.label ?? super.getI18nColumnName(column);
  }

  /**
   * Looks from the label back to the name, the reverse of how `UserProfileLabels` is keyed. A
   * label that no profile has gives undefined.
   */
  protected profileName(label: string | undefined): string | undefined {
    return this.profiles.find(([, other]) => other === label)?.[0];
  }

  /**
   * The form keeps its values. Its marks are cleared, so that what counts as changed is counted
   * from this reload on.
   */
  private onReload(): void {
    this.filterIsEmpty = PersonFilter.isEmpty(this.filter);
    this.filterForm.markAsPristine();
    this.filterForm.markAsUntouched();
  }
}
