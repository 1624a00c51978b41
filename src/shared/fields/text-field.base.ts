import { Directive } from '@angular/core';
import { AbstractControl, FormControl, ValidationErrors, Validator } from '@angular/forms';
import { Subscription } from 'rxjs';
import { FieldBase } from './field.base';

/** What the user's text says: a value, null when it is blank, or why it gives none. */
export type Reading<T> = { value: T | null } | { errors: ValidationErrors };

/**
 * Base of the fields whose value is typed as text.
 *
 * A text without a value (incomplete, unreadable) leaves the control's value as it was, and makes the control invalid
 * for as long as the text stands: the field is one of the control's validators.
 */
@Directive()
export abstract class TextFieldBase<T> extends FieldBase<T> implements Validator {
  protected abstract read(): Reading<T>;
  /** The field's own check of the control's value. */
  protected check?(control: AbstractControl): ValidationErrors | null;

  private errors: ValidationErrors | null = null;

  override ngOnDestroy(): void {
    super.ngOnDestroy();
    if (this.errors) {
      this.errors = null;
      this.formControl.updateValueAndValidity();
    }
  }

  validate(control: AbstractControl): ValidationErrors | null {
    return this.errors ?? this.check?.(control) ?? null;
  }

  override writeValue(written?: T | null): void {
    // Forms write back what they have heard: a text that is being typed must not be touched.
    if ((written ?? null) === this.value && (this.writing || !this.errors)) return;
    this.errors = null;
    super.writeValue(written);
  }

  /** Empties the field, as the user does. */
  clear(): void {
    this.errors = null;
    this.show(null);
    this.emitChange(null);
  }

  /** To be called on each change made by the user, once. */
  protected edited(): void {
    const reading = this.read();
    this.errors = 'errors' in reading ? reading.errors : null;
    this.emitChange('errors' in reading ? (this.value ?? null) : reading.value);
  }

  /** Writes the text again when the way in which it is written has changed. */
  protected refresh(): void {
    if (this.value !== undefined && !this.errors) this.show(this.value);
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
