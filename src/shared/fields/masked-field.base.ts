import { Directive, input, Provider, Type } from '@angular/core';
import { AbstractControl, FormControl, ValidationErrors, Validator } from '@angular/forms';
import { Subscription } from 'rxjs';
import { FieldBase, fieldAccessor, fieldValidator } from './field.base';
import { DEFAULT_PLACEHOLDER_CHAR } from './masked-input';

/** What the user's texts say: a value, null when they are blank, or why they give none. */
export type Reading<T> = { value: T | null } | { errors: ValidationErrors };

/** The providers of a concrete field, in its own decorator: `maskedField(forwardRef(() => MyField))`. */
export function maskedField(field: Type<unknown>): Provider[] {
  return [fieldAccessor(field), fieldValidator(field)];
}

/**
 * Base of the fields whose value is typed as text. The form's control holds the value, `editor` what the user edits.
 *
 * A text without a value (incomplete, unreadable) leaves the control's value as it was, and makes the control invalid
 * for as long as the text stands: the field is one of the control's validators.
 */
@Directive({ host: { '(focusout)': 'onTouched()' } })
export abstract class MaskedFieldBase<T> extends FieldBase<T> implements Validator {
  readonly placeholderChar = input(DEFAULT_PLACEHOLDER_CHAR);

  /** The control or group that the template's inputs are bound to. */
  protected abstract readonly editor: AbstractControl;
  protected abstract read(): Reading<T>;
  /** The field's own check of the control's value. */
  protected check?(value: T | null): ValidationErrors | null;

  private errors: ValidationErrors | null = null;

  override ngOnDestroy(): void {
    super.ngOnDestroy();
    if (this.errors) {
      this.errors = null;
      this.formControl.updateValueAndValidity();
    }
  }

  validate(control: AbstractControl<T | null>): ValidationErrors | null {
    return this.errors ?? this.check?.(control.value) ?? null;
  }

  override writeValue(written?: T | null): void {
    // Forms write back what they have heard: a text that is being typed must not be touched.
    if ((written ?? null) === this.value && (this.writing || !this.errors)) return;
    this.errors = null;
    super.writeValue(written);
  }

  override setDisabledState(disabled: boolean): void {
    if (disabled) this.editor.disable({ emitEvent: false });
    else this.editor.enable({ emitEvent: false });
    super.setDisabledState(disabled);
  }

  /** To be called on each change made by the user, once. */
  protected edited(): void {
    const reading = this.read();
    this.errors = 'errors' in reading ? reading.errors : null;
    this.emitChange('errors' in reading ? (this.value ?? null) : reading.value);
  }

  protected override follow(control: FormControl): Subscription {
    const validator = this.ngControl!.validator!;
    return control.events.subscribe(() => {
      this.markForCheck();
      // Lost when the form sets other validators. Nobody hears of a change before this does.
      if (!control.hasValidator(validator)) {
        control.addValidators(validator);
        control.updateValueAndValidity({ emitEvent: false });
      }
    });
  }
}
