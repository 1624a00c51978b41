import { ChangeDetectionStrategy, Component, inject, input } from '@angular/core';
import { AbstractControl, ControlContainer, ReactiveFormsModule } from '@angular/forms';
import { MatError, MatFormField, MatHint, MatLabel } from '@angular/material/form-field';
import { MatInput } from '@angular/material/input';
import { TranslatePipe } from '@ngx-translate/core';
import { COMMENTS_MAX_LENGTH } from '@core/form/text-lengths';
import { ErrorTextPipe } from './error-text.pipe';

/** Several lines of text, with a count of their letters: the comments of the form around it, unless told otherwise. */
@Component({
  selector: 'app-long-text-field',
  imports: [
    ErrorTextPipe,
    MatError,
    MatFormField,
    MatHint,
    MatInput,
    MatLabel,
    ReactiveFormsModule,
    TranslatePipe,
  ],
  viewProviders: [
    { provide: ControlContainer, useFactory: () => inject(ControlContainer, { skipSelf: true }) },
  ],
  template: `
    <mat-form-field>
      <mat-label>{{ label() | translate }}</mat-label>
      <textarea
        matInput
        rows="4"
        [formControlName]="name()"
        [maxlength]="maxLength()"
        [attr.tabindex]="tabindex()"
      ></textarea>
      <mat-hint align="end">{{ control.value?.length ?? 0 }} / {{ maxLength() }}</mat-hint>
      <mat-error>{{ control.errors | errorText }}</mat-error>
    </mat-form-field>
  `,
  styleUrl: './fields.scss',
  // Shows the state of its control, and so is checked with it.
  // eslint-disable-next-line @angular-eslint/prefer-on-push-component-change-detection
  changeDetection: ChangeDetectionStrategy.Eager,
})
export class LongTextField {
  private readonly container = inject(ControlContainer);

  readonly name = input('comments');
  readonly label = input('COMMON.COMMENTS');
  readonly maxLength = input(COMMENTS_MAX_LENGTH);
  readonly tabindex = input<number>();

  protected get control(): AbstractControl {
    return this.container.control!.get(this.name())!;
  }
}
