/*
 * Draws the search fields of a root list and binds them to the `filterForm` of the table it is
 * given. It keeps no state: what is typed goes into the controls of the table, and a submit calls
 * `search()` on its filter panel. The control names in the template must exist in that form, or
 * Angular throws. The keys of `autocompleteFields` differ from them for the recorder:
 * `recorderDepartment` is configured by `department`, and `recorderPerson` by `person`. Labels
 * start with the table's own prefix, except those two, whose keys are fixed.
 */
import { ChangeDetectionStrategy, Component, input } from '@angular/core';
import { RootDataEntity } from '@data/model/root-data-entity';
import { RootFilter } from '@data/model/root-filter';
import { FilterFormComponent } from '@shared/forms/filter-form.component';
import { SharedModule } from '@shared/shared.module';
import { AppRootTable } from './root-table';

/**
 * Above the lists of trips and of observed locations. Their filter form is made with `rootFilterControls`; what it has
 * besides stands after the program: `<app-root-filter-form [table]="this">…</app-root-filter-form>`
 */
@Component({
  selector: 'app-root-filter-form',
  template: `
    @let fields = table().autocompleteFields;
    @let prefix = table().i18nColumnPrefix + 'FILTER.';
    <form
      appFilterForm
      [formGroup]="table().filterForm"
      [list]="table()"
      (ngSubmit)="table().filterPanel.search()"
    >
      <mat-autocomplete-field
        clearable
        formControlName="program"
        [config]="fields['program']"
        [placeholder]="prefix + 'PROGRAM' | translate"
      />
      <ng-content />
      <mat-autocomplete-field
        clearable
        formControlName="location"
        [config]="fields['location']"
        [placeholder]="prefix + 'LOCATION' | translate"
      />
      <mat-date-field
        clearable
        formControlName="startDate"
        [placeholder]="prefix + 'START_DATE' | translate"
      />
      <mat-date-field
        clearable
        formControlName="endDate"
        [placeholder]="prefix + 'END_DATE' | translate"
      />
      <mat-autocomplete-field
        clearable
        formControlName="recorderDepartment"
        [config]="fields['department']"
        [placeholder]="'TRIP.TABLE.FILTER.RECORDER_DEPARTMENT' | translate"
      />
      <mat-autocomplete-field
        clearable
        formControlName="recorderPerson"
        i18nPrefix="USER."
        [config]="fields['person']"
        [placeholder]="'TRIP.TABLE.FILTER.RECORDER_PERSON' | translate"
      />
    </form>
  `,
  imports: [FilterFormComponent, SharedModule],
  // Shows the state of its table, and so is checked with it.
  // eslint-disable-next-line @angular-eslint/prefer-on-push-component-change-detection
  changeDetection: ChangeDetectionStrategy.Eager,
})
export class RootFilterFormComponent<T extends RootDataEntity, F extends RootFilter> {
  /**
   * The signal changes when another table is bound, not when something inside the table does. The
   * template sees such inner changes because it is checked along with the table.
   */
  readonly table = input.required<AppRootTable<T, F>>();
}
