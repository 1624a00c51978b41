import { booleanAttribute, ChangeDetectionStrategy, Component, input } from '@angular/core';
import { FormControl, ReactiveFormsModule } from '@angular/forms';
import { MatInputModule } from '@angular/material/input';
import { TranslatePipe } from '@ngx-translate/core';
import { ErrorTextPipe } from '@shared/fields/error-text.pipe';

/** A text in a cell of the row that is edited. */
@Component({
  selector: 'app-cell-input',
  template: `
    <mat-form-field>
      <input
        matInput
        autocomplete="off"
        [type]="type()"
        [formControl]="control()"
        [placeholder]="withPlaceholder() ? (label() | translate) : ''"
        [attr.aria-label]="label() | translate"
      />
      <mat-error>{{ control().errors | errorText }}</mat-error>
    </mat-form-field>
  `,
  styles: ':host { display: contents }',
  imports: [ErrorTextPipe, MatInputModule, ReactiveFormsModule, TranslatePipe],
  // Shows the errors of its control, and so is checked with it.
  // eslint-disable-next-line @angular-eslint/prefer-on-push-component-change-detection
  changeDetection: ChangeDetectionStrategy.Eager,
})
export class CellInputComponent {
  readonly control = input.required<FormControl>();
  /** Translation key. */
  readonly label = input.required<string>();
  readonly withPlaceholder = input(true, { transform: booleanAttribute });
  readonly type = input('text');
}
