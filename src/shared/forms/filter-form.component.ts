import { ChangeDetectionStrategy, Component, input } from '@angular/core';
import { FormGroup } from '@angular/forms';
import { MatButton } from '@angular/material/button';
import { TranslatePipe } from '@ngx-translate/core';
import { NumberFormatPipe } from '@core/pipes/number.pipes';

/** What the panel shows of the list that it filters. */
export interface FilteredList {
  readonly loading: boolean;
  readonly totalRowCount: number;
  readonly error: string | null;
}

/**
 * The panel above a list: its filter fields, what they have found, and the Search button. Submitting it asks for a
 * search: `<form appFilterForm [formGroup]="filterForm" [list]="this" (ngSubmit)="filterPanel.search()">`
 */
@Component({
  selector: 'form[appFilterForm]',
  template: `
    <div class="fields"><ng-content /></div>
    <div class="results">
      <span role="status">
        @if (!list().loading && !formGroup().dirty && !list().error) {
          @if (list().totalRowCount; as count) {
            {{ 'COMMON.RESULT_COUNT' | translate: { count: count | numberFormat } }}
          } @else {
            <span class="none">{{ 'COMMON.NO_RESULT' | translate }}</span>
          }
        }
      </span>
      <button
        type="submit"
        class="search hidden-mobile"
        [matButton]="formGroup().dirty ? 'filled' : 'text'"
      >
        {{ 'COMMON.BTN_SEARCH' | translate }}
      </button>
    </div>
  `,
  styles: `
    :host {
      display: block;
      padding: 8px 16px;
      border-block: 1px solid var(--app-line-color);
    }
    .fields {
      display: grid;
      grid-template-columns: repeat(auto-fit, minmax(min(100%, 15rem), 1fr));
      gap: 0 16px;
    }
    .results {
      display: flex;
      gap: 16px;
      align-items: center;
      justify-content: space-between;
      min-height: 40px;
    }
    .none {
      color: var(--app-error-color);
    }
    .search {
      --mat-button-filled-container-color: var(--ion-color-tertiary);
      --mat-button-filled-label-text-color: var(--ion-color-tertiary-contrast);
    }
  `,
  imports: [MatButton, NumberFormatPipe, TranslatePipe],
  // Shows the state of its list and form, and so is checked with them.
  // eslint-disable-next-line @angular-eslint/prefer-on-push-component-change-detection
  changeDetection: ChangeDetectionStrategy.Eager,
})
export class FilterFormComponent {
  readonly formGroup = input.required<FormGroup>();
  readonly list = input.required<FilteredList>();
}
