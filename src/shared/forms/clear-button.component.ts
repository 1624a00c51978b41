import { ChangeDetectionStrategy, Component, input } from '@angular/core';
import { AbstractControl } from '@angular/forms';
import { MatIconButton } from '@angular/material/button';
import { MatIcon } from '@angular/material/icon';
import { isNilOrBlank } from '@core/functions';
import { TitleDirective } from '@shared/toolbar/title.directive';

/** Empties a field: `<app-clear-button matSuffix [control]="form.controls.name" />`. Shown while there is something. */
@Component({
  selector: 'app-clear-button',
  template: `
    @if (control().enabled && !isEmpty) {
      <button
        mat-icon-button
        type="button"
        tabindex="-1"
        appTitle="COMMON.BTN_CLEAR"
        (click)="clearControlValue($event, control())"
      >
        <mat-icon>close</mat-icon>
      </button>
    }
  `,
  styles: `
    /* The room that a field without it has at its end. */
    :host:empty {
      display: block;
      width: 16px;
    }
  `,
  imports: [MatIcon, MatIconButton, TitleDirective],
  // Shows the state of its control, and so is checked with it.
  // eslint-disable-next-line @angular-eslint/prefer-on-push-component-change-detection
  changeDetection: ChangeDetectionStrategy.Eager,
})
export class ClearButtonComponent {
  readonly control = input.required<AbstractControl>();

  protected get isEmpty(): boolean {
    return isNilOrBlank(this.control().value);
  }

  /** The field under the button does not see the event, which would open a select. */
  clearControlValue(event: Event, control: AbstractControl): boolean {
    event.stopPropagation();
    control.markAsDirty();
    control.setValue(null);
    return false;
  }
}
