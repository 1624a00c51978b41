import {
  booleanAttribute,
  ChangeDetectionStrategy,
  Component,
  EventEmitter,
  forwardRef,
  input,
  Output,
} from '@angular/core';
import { fieldAccessor, FieldBase } from './field.base';
import { FormFieldDefinition } from './form-field-definition';

/** The editor of one value that is described by a definition. */
@Component({
  selector: 'app-form-field',
  changeDetection: ChangeDetectionStrategy.OnPush,
  providers: [fieldAccessor(forwardRef(() => AppFormField))],
  template: '',
})
export class AppFormField extends FieldBase<unknown> {
  readonly definition = input.required<FormFieldDefinition>();
  readonly compact = input(false, { transform: booleanAttribute });
  readonly classList = input<string>('', { alias: 'class' });
  @Output('keyup.enter') readonly onKeyupEnter = new EventEmitter<Event>();

  focus(): void {
    throw new Error('Not built yet');
  }

  protected show(): void {
    throw new Error('Not built yet');
  }
}
