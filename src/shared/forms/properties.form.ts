import { booleanAttribute, Component, computed, Input, input } from '@angular/core';
import {
  FormArray,
  FormControl,
  FormGroup,
  ReactiveFormsModule,
  ValidatorFn,
  Validators,
} from '@angular/forms';
import { MatButtonModule } from '@angular/material/button';
import { MatFormFieldModule } from '@angular/material/form-field';
import { MatIconModule } from '@angular/material/icon';
import { MatInputModule } from '@angular/material/input';
import { IonSkeletonText } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { isNil, isString } from '@core/functions';
import { FormArrayHelper, FormArrayHelperOptions } from '@core/form/form-array-helper';
import { EntityUtils, KeyValue, PropertyMap } from '@core/model';
import { ErrorTextPipe } from '@shared/fields/error-text.pipe';
import { AppFormField } from '@shared/fields/form-field';
import { SELECT_IMPORTS } from '@shared/fields/select.imports';
import { FormFieldDefinition } from '@core/form/form-field-definition';
import { ArrayForm } from './array-form';
import { focusLastRow } from './focus-last-row';
import { canHoldOption, optionToText } from './option-field-values';
import { RowButtonsComponent } from './row-buttons.component';

export type PropertyRow = FormGroup<{
  key: FormControl<string | null>;
  value: FormControl<unknown>;
}>;

const FIRST_TABINDEX = 20;

/** Edits options, each a key with a value, in the field that the key's definition asks for. */
@Component({
  selector: 'app-properties-form',
  imports: [
    AppFormField,
    ErrorTextPipe,
    IonSkeletonText,
    MatButtonModule,
    MatFormFieldModule,
    MatIconModule,
    MatInputModule,
    ReactiveFormsModule,
    RowButtonsComponent,
    SELECT_IMPORTS,
    TranslatePipe,
  ],
  templateUrl: './properties.form.html',
  styleUrl: './properties.form.scss',
})
export class PropertiesForm extends ArrayForm<KeyValue, KeyValue[] | PropertyMap> {
  readonly definitions = input<readonly FormFieldDefinition[]>();
  readonly options = input<FormArrayHelperOptions>();
  /** Longest text of a value; null for any length. */
  readonly maxLength = input<number | null>(100);
  /** Whether an option without a definition is edited as text. Else it is out of sight, and kept. */
  readonly showUnknown = input(true, { transform: booleanAttribute });
  /** Of the texts PROPERTY_KEY, PROPERTY_VALUE and BTN_ADD_PROPERTY. */
  readonly i18nPrefix = input('PROGRAM.');
  /** The options are more of what stands above them. */
  readonly showsMore = input(false, { transform: booleanAttribute });

  /** Placeholder rows until the first value is set. An owner that fills the array itself says when. */
  @Input({ transform: booleanAttribute }) loading = true;

  protected readonly definitionsMapByKey = computed(
    () => new Map(this.definitions()?.map((definition) => [definition.key, definition])),
  );

  /** In the order of the rows; every value as text. */
  override get value(): KeyValue<string | null>[] {
    return this.fieldForms.map((row) => {
      const { key, value } = row.getRawValue();
      return { key: key!, value: optionToText(value, this.findDefinition(key)) };
    });
  }
  override set value(value: KeyValue[] | PropertyMap) {
    this.setValue(value);
  }

  get fieldForms(): PropertyRow[] {
    return (this.formArray?.controls ?? []) as PropertyRow[];
  }

  override ngOnInit(): void {
    if (!this.definitions()?.length) throw new Error("Missing or invalid attribute 'definitions'");
    super.ngOnInit();
  }

  override setValue(value: KeyValue[] | PropertyMap | null | undefined): void {
    if (isNil(value)) return;
    this.fill(EntityUtils.getMapAsArray(value).map(({ key, value }) => ({ key, value })));
    this.loading = false;
  }

  /** Adds an empty row, unless the last one is. */
  add(): void {
    this.helper!.add();
    this.markForCheck();
  }

  protected addByButton(): void {
    this.add();
    focusLastRow(this.injector);
  }

  removeAt(index: number): void {
    this.helper!.removeAt(index);
    this.markForCheck();
  }

  /** To be called before the validity test: a blank row is no option. */
  removeAllEmpty(): void {
    const { dirty } = this;
    this.helper!.removeAllEmpty();
    if (!dirty) this.markAsPristine();
    this.markForCheck();
  }

  getDefinitionAt(index: number): FormFieldDefinition | undefined {
    return this.findDefinition(this.fieldForms[index]?.controls.key.value);
  }

  /**
   * To be called when a row has another key: a value that the new option can't hold goes. Anything can be written as
   * text, but only what was one before makes sense as one.
   */
  updateDefinitionAt(
    index: number,
    previous?: FormFieldDefinition,
  ): FormFieldDefinition | undefined {
    const definition = this.getDefinitionAt(index);
    const { value } = this.fieldForms[index].controls;
    const isForeign = definition?.type === 'string' && !!previous && previous.type !== 'string';
    if (isForeign || !canHoldOption(definition, value.value, this.injector)) value.setValue(null);
    // At once: Tab chooses a key and goes on to the field of its value.
    this.cd.detectChanges();
    return definition;
  }

  /** After the fields of forms that count theirs. With the tabindex 0, in reading order. */
  protected tabindexOf(position: number): number {
    return this.tabindex === 0 ? 0 : FIRST_TABINDEX + position;
  }

  protected get shownRows(): PropertyRow[] {
    return this.showUnknown()
      ? this.fieldForms
      : this.fieldForms.filter((row) => !this.isUnknownField(row));
  }

  /** What has a row needs no second one. */
  protected choicesOf(row: PropertyRow): FormFieldDefinition[] {
    const others = this.fieldForms.filter((other) => other !== row);
    const used = new Set(others.map(({ controls }) => controls.key.value));
    return (this.definitions() ?? []).filter(({ key }) => !used.has(key));
  }

  isUnknownField(row: PropertyRow): boolean {
    const { value } = row.controls.key;
    return !!value && !this.findDefinition(value);
  }

  getPropertyFormGroup(property?: KeyValue | null): PropertyRow {
    return new FormGroup({
      key: new FormControl(property?.key ?? null, Validators.required),
      value: new FormControl<unknown>(property?.value ?? null, [
        this.checkPresence,
        this.checkLength,
        this.checkText,
      ]),
    });
  }

  protected createHelper(array: FormArray): FormArrayHelper<KeyValue> {
    return new FormArrayHelper<KeyValue>(
      array,
      (property) => this.getPropertyFormGroup(property),
      (a, b) => (isNil(a) && isNil(b)) || a?.key === b?.key,
      (property) => isNil(property) || (isNil(property.key) && isNil(property.value)),
      this.options(),
    );
  }

  /** Nobody could fill what is out of sight. */
  private readonly checkPresence: ValidatorFn = (control) => {
    const row = control.parent as PropertyRow | null;
    const isHidden = !this.showUnknown() && !!row && this.isUnknownField(row);
    return isHidden ? null : Validators.required(control);
  };

  private readonly checkLength: ValidatorFn = ({ value }) => {
    const requiredLength = this.maxLength();
    return isString(value) && requiredLength !== null && value.length > requiredLength
      ? { maxlength: { requiredLength, actualLength: value.length } }
      : null;
  };

  /** A text typed for a reference is none until an item is chosen. What the owner has written is not questioned. */
  private readonly checkText: ValidatorFn = ({ dirty, parent, value }) => {
    const definition = this.findDefinition(parent?.get('key')?.value);
    if (!dirty || !value || !isString(value)) return null;
    if (definition?.type === 'entity') return { entity: true };
    const isWrongColor =
      definition?.type === 'color' && !canHoldOption(definition, value, this.injector);
    return isWrongColor ? { pattern: true } : null;
  };

  private findDefinition(key: string | null | undefined): FormFieldDefinition | undefined {
    return this.definitionsMapByKey().get(key ?? '');
  }
}
