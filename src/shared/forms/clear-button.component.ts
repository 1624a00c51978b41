import { ChangeDetectionStrategy, Component, input } from '@angular/core';
import { AbstractControl } from '@angular/forms';
import { isNilOrBlank } from '@core/functions';
import { IconButtonComponent } from '@shared/toolbar/icon-button.component';

/** Empties a field: `<app-clear-button matSuffix [control]="form.controls.name" />`. Shown while there is something. */
@Component({
  selector: 'app-clear-button',
  template: `
    @if (control().enabled && !isEmpty) {
      <app-icon-button
        icon="close"
        text="COMMON.BTN_CLEAR"
        tabindex="-1"
        (click)="clearControlValue($event, control())"
      />
    }
  `,
  styles: `
    /* The room that a field without it has at its end. */
    :host:empty {
      display: block;
      width: 16px;
    }
  `,
  imports: [IconButtonComponent],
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
