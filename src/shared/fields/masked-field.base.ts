import { Directive, input, Provider, Type } from '@angular/core';
import { AbstractControl } from '@angular/forms';
import { DEFAULT_PLACEHOLDER_CHAR } from '@core/functions';
import { fieldAccessor, fieldValidator } from './field.base';
import { TextFieldBase } from './text-field.base';

/** The providers of a concrete field, in its own decorator: `maskedField(forwardRef(() => MyField))`. */
export function maskedField(field: Type<unknown>): Provider[] {
  return [fieldAccessor(field), fieldValidator(field)];
}

/** Base of the fields made of masked inputs. The form's control holds the value, `editor` what the user edits. */
@Directive()
export abstract class MaskedFieldBase<T> extends TextFieldBase<T> {
  readonly placeholderChar = input(DEFAULT_PLACEHOLDER_CHAR);

  protected abstract override readonly editor: AbstractControl;
}
