import {
  booleanAttribute,
  ChangeDetectionStrategy,
  Component,
  Input,
  input,
  OnInit,
} from '@angular/core';
import { FormArray, FormControl, FormGroup } from '@angular/forms';
import { FormArrayHelper, FormArrayHelperOptions } from '@core/form/form-array-helper';
import { KeyValue, PropertyMap } from '@core/model';
import { FormFieldDefinition } from '@shared/fields/form-field-definition';
import { ArrayForm } from './array-form';

export type PropertyRow = FormGroup<{
  key: FormControl<string | null>;
  value: FormControl<unknown>;
}>;

/** Edits options, each a key with a value, in the field that the key's definition asks for. */
@Component({
  selector: 'app-properties-form',
  changeDetection: ChangeDetectionStrategy.OnPush,
  template: '',
})
export class PropertiesForm
  extends ArrayForm<KeyValue, KeyValue[] | PropertyMap>
  implements OnInit
{
  readonly definitions = input<readonly FormFieldDefinition[]>();
  readonly options = input<FormArrayHelperOptions>();
  /** Longest text of a value; null for any length. */
  readonly maxLength = input<number | null>(100);
  /** Whether an option without a definition can be chosen and edited as text. Else it shows blank, and is kept. */
  readonly showUnknown = input(true, { transform: booleanAttribute });
  /** Of the texts PROPERTY_KEY, PROPERTY_VALUE, BTN_ADD_PROPERTY and BTN_SHOW_MORE_HELP. */
  readonly i18nPrefix = input('PROGRAM.');
  /** Placeholder rows until the first value is set. An owner that fills the array itself says when. */
  @Input({ transform: booleanAttribute }) loading = true;

  /** In the order of the rows; every value as text. */
  override get value(): KeyValue<string | null>[] {
    throw new Error('Not built yet');
  }
  override set value(value: KeyValue[] | PropertyMap) {
    this.setValue(value);
  }

  get fieldForms(): PropertyRow[] {
    return (this.formArray?.controls ?? []) as PropertyRow[];
  }

  override setValue(_value: KeyValue[] | PropertyMap | null | undefined): void {
    throw new Error('Not built yet');
  }

  add(): void {
    throw new Error('Not built yet');
  }

  removeAt(_index: number): void {
    throw new Error('Not built yet');
  }

  /** To be called before the validity test: a blank last row is no option. */
  removeAllEmpty(): void {
    throw new Error('Not built yet');
  }

  getDefinitionAt(_index: number): FormFieldDefinition | undefined {
    throw new Error('Not built yet');
  }

  updateDefinitionAt(_index: number): FormFieldDefinition | undefined {
    throw new Error('Not built yet');
  }

  isUnknownField(_row: PropertyRow): boolean {
    throw new Error('Not built yet');
  }

  getPropertyFormGroup(_property?: KeyValue | null): PropertyRow {
    throw new Error('Not built yet');
  }

  protected createHelper(_array: FormArray): FormArrayHelper<KeyValue> {
    throw new Error('Not built yet');
  }
}
