/*
 * Offers the entries of `StatusList` and writes the chosen id straight into the control that the
 * host passes, so the value stays with the host and no copy is kept here. `isFilter` switches
 * between two looks: a filter has a visible label, an empty option and a clear button, while a
 * table row has the name only as placeholder and `aria-label`.
 */
import { booleanAttribute, ChangeDetectionStrategy, Component, input } from '@angular/core';
import { FormControl } from '@angular/forms';
import { StatusList } from '@core/model';
import { ClearButtonComponent } from '@shared/forms/clear-button.component';
import { SharedModule } from '@shared/shared.module';
import { StatusLabelComponent } from './status-label.component';

/** Chooses a status: in the edited row of a table, or among the filters above it. */
@Component({
  selector: 'app-status-select',
  template: `
    @let name = 'REFERENTIAL.STATUS' | translate;
    @let ownName = isFilter() ? '' : name;
    <mat-form-field>
      @if (isFilter()) {
        <mat-label>{{ name }}</mat-label>
      }
      <mat-select
        [formControl]="control()"
        [panelWidth]="isFilter() ? 'auto' : null"
        [placeholder]="ownName"
        [aria-label]="ownName"
      >
        <mat-select-trigger><app-status-label [statusId]="control().value" /></mat-select-trigger>
        @if (isFilter()) {
          <mat-option>{{ 'COMMON.EMPTY_OPTION' | translate }}</mat-option>
        }
        @for (status of statusList; track status.id) {
          <mat-option [value]="status.id"><app-status-label [statusId]="status.id" /></mat-option>
        }
      </mat-select>
      @if (isFilter()) {
        <app-clear-button matSuffix [control]="control()" />
      }
      <mat-error>{{ 'ERROR.FIELD_REQUIRED' | translate }}</mat-error>
    </mat-form-field>
  `,
  styles: ':host { display: contents }',
  imports: [ClearButtonComponent, SharedModule, StatusLabelComponent],
  // Shows the state of its control, and so is checked with it.
  // eslint-disable-next-line @angular-eslint/prefer-on-push-component-change-detection
  changeDetection: ChangeDetectionStrategy.Eager,
})
export class StatusSelectComponent {
  /**
   * May become undefined: the empty option has no value, and choosing it makes Angular Material
   * clear the selection.
   */
  readonly control = input.required<FormControl<number | null | undefined>>();
  /**
   * With `booleanAttribute`, the bare attribute `isFilter` counts as true.
   */
  readonly isFilter = input(false, { transform: booleanAttribute });
  /**
   * A template reaches only members of its class, not imports, hence this field.
   */
  protected readonly statusList = StatusList;
}
