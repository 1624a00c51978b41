import { NgTemplateOutlet } from '@angular/common';
import {
  booleanAttribute,
  Component,
  computed,
  EventEmitter,
  forwardRef,
  inject,
  InjectionToken,
  Injector,
  input,
  Output,
  viewChild,
} from '@angular/core';
import {
  AbstractControl,
  ControlContainer,
  FormControl,
  FormGroup,
  ReactiveFormsModule,
  Validators,
  ValueChangeEvent,
} from '@angular/forms';
import { MatFormFieldModule } from '@angular/material/form-field';
import { IonIcon } from '@ionic/angular';
import { MatInputModule } from '@angular/material/input';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { colorFill } from 'ionicons/icons';
import { Subscription } from 'rxjs';
import {
  contrastColor,
  DateValue,
  isNilOrBlank,
  joinPropertiesPath,
  selectOnClick,
  toBoolean,
  toDateISOString,
} from '@core/functions';
import { DisplayFn } from '@core/form/autocomplete-field-config';
import { MatAutocompleteField } from './autocomplete.field';
import { MatBooleanField } from './boolean.field';
import { MatChipsField } from './chips.field';
import { MatDateTimeField } from './date-time.field';
import { MatDateField } from './date.field';
import { ErrorKeys } from './error-texts';
import { fieldAccessor, FieldBase } from './field.base';
import {
  FormFieldDefinition,
  FormFieldType,
  FormFieldValue,
} from '@core/form/form-field-definition';
import { NumberInput } from './number-input';
import { PanelDefaults } from './panel-defaults';
import { SELECT_IMPORTS } from './select.imports';

/** Their release of Enter is handed on; the other editors use the key themselves. */
const TYPES_WITH_ENTER: FormFieldType[] = ['integer', 'double', 'enum', 'string'];

const COMPACT_ERROR_KEYS: ErrorKeys = {
  min: 'ERROR.FIELD_MIN_COMPACT',
  max: 'ERROR.FIELD_MAX_COMPACT',
  maxDecimals: 'ERROR.FIELD_MAXIMUM_DECIMALS_COMPACT',
};

/** The editor of one value that is described by a definition. Its inputs are bound to the form's own control. */
@Component({
  selector: 'app-form-field',
  imports: [
    IonIcon,
    MatAutocompleteField,
    MatBooleanField,
    MatChipsField,
    MatDateField,
    MatDateTimeField,
    MatFormFieldModule,
    MatInputModule,
    SELECT_IMPORTS,
    PanelDefaults,
    NgTemplateOutlet,
    NumberInput,
    ReactiveFormsModule,
    TranslatePipe,
  ],
  providers: [fieldAccessor(forwardRef(() => AppFormField))],
  templateUrl: './form-field.html',
  styleUrls: ['./fields.scss', './form-field.scss'],
})
export class AppFormField extends FieldBase<unknown> {
  readonly definition = input<FormFieldDefinition>();
  readonly compact = input(false, { transform: booleanAttribute });
  readonly classList = input<string>('', { alias: 'class' });
  @Output('keyup.enter') readonly onKeyupEnter = new EventEmitter<Event>();

  protected readonly type = computed(() => this.definition()?.type);
  /** What is drawn: the type, or the mere value of a text or number that can only be read. */
  protected readonly kind = computed(() => {
    const type = this.type();
    const isText = type === 'integer' || type === 'double' || type === 'string';
    return this.readonly() && isText ? 'value' : type;
  });
  protected readonly values = computed(() => getFieldValues(this.definition(), this.injector));
  protected readonly displayWith = computed(() => getDisplayValueFn(this.definition()!));
  protected readonly numberInputStep = computed(() => computeNumberInputStep(this.definition()));
  protected readonly selectInputContent = selectOnClick;
  /** Read once: an inner field may take the check over from the control. */
  private startsRequired = false;
  private readonly booleanField = viewChild(MatBooleanField);
  private readonly referenceField = viewChild(MatAutocompleteField);
  private readonly container = inject(ControlContainer, { optional: true });

  constructor() {
    super();
    addIcons({ colorFill });
  }

  override get formControl(): FormControl {
    return (this.ngControl ? this.ngControl.control : this.findControl()) as FormControl;
  }

  protected override get isRequired(): boolean {
    return this.required() ?? (toBoolean(this.definition()?.required) || this.startsRequired);
  }

  protected override get ownErrorKeys(): ErrorKeys {
    return this.compact() ? COMPACT_ERROR_KEYS : {};
  }

  protected override get errorParams(): Record<string, unknown> {
    return { max: this.definition()?.maximumNumberDecimals };
  }

  override ngOnInit(): void {
    const definition = this.definition();
    const name = '<app-form-field>';
    if (!definition) throw new Error(`Missing mandatory attribute 'definition' in ${name}.`);
    if (typeof definition !== 'object') {
      throw new Error(`Invalid attribute 'definition' in ${name}. Should be an object.`);
    }
    if (!definition.type) {
      throw new Error(`Invalid attribute 'definition' in ${name}. Missing type !`);
    }
    super.ngOnInit();
  }

  override focus(): void {
    if (this.type() === 'boolean') this.booleanField()?.focus();
    else super.focus();
  }

  /** To be called when something has changed on which the suggestions for a reference depend. */
  reloadItems(): void {
    this.referenceField()?.reloadItems();
  }

  override writeValue(written?: unknown): void {
    super.writeValue(written);
    if (this.formControl) this.normalize(this.formControl);
  }

  protected show(): void {
    // The inner input is bound to the same control.
  }

  protected onEnter(event: Event): void {
    event.stopPropagation();
    const type = this.type();
    if (type && TYPES_WITH_ENTER.includes(type)) this.onKeyupEnter.emit(event);
  }

  protected onColorChange(event: Event): void {
    this.emitChange((event.target as HTMLInputElement).value);
  }

  protected getColorContrast(color: unknown): string | undefined {
    return isHexColor(color) ? contrastColor(color, true) : undefined;
  }

  protected override onMissingControl(): void {
    const control = this.findControl();
    if (!control) {
      throw new Error(
        "Missing attribute 'formControl' or 'formControlName' in <app-form-field> component.",
      );
    }
    this.registerOnChange((value) => {
      control.markAsDirty();
      control.setValue(value, { emitModelToViewChange: false });
    });
  }

  protected override follow(control: FormControl): Subscription {
    this.value = control.value ?? null;
    this.startsRequired = control.hasValidator(Validators.required);
    this.normalize(control);
    const events = super.follow(control);
    events.add(
      control.events.subscribe((event) => {
        if (!(event instanceof ValueChangeEvent) || (control.value ?? null) === this.value) return;
        // The user has typed in a plain input: the other fields of the control can't know.
        this.value = control.value ?? null;
        control.setValue(control.value, { emitEvent: false, onlySelf: true });
      }),
    );
    if (!this.ngControl) {
      control.registerOnChange((value: unknown) => {
        if (!events.closed) this.writeValue(value);
      });
    }
    return events;
  }

  /** Without a name, the definition's key is that of the control. */
  private findControl(): AbstractControl | undefined {
    const group = this.container?.control as FormGroup | undefined;
    return group?.controls[this.definition()!.key];
  }

  /** Within the form's own write, so that it hears of one value and nothing becomes dirty. */
  private normalize(control: FormControl): void {
    const value = normalizeValue(this.type(), control.value);
    if (value !== control.value) control.setValue(value, { emitEvent: false });
  }
}

function normalizeValue(type: FormFieldType | undefined, value: unknown): unknown {
  switch (type) {
    case 'integer':
    case 'double':
      return Number.isNaN(value) ? null : value;
    case 'boolean':
      return typeof value === 'string' ? toBoolean(value) : value;
    case 'date':
      return value == null ? value : (toDateISOString(value as DateValue) ?? null);
    case 'entity':
      return isNilOrBlank(value) ? null : value;
    default:
      return value;
  }
}

/** The choices of an "enum". */
export function getFieldValues(
  definition: FormFieldDefinition | undefined,
  injector: Injector,
): FormFieldValue[] {
  const values = definition?.values;
  const found = values instanceof InjectionToken ? injector.get(values, []) : values;
  return (Array.isArray(found) ? found : []).map((item) =>
    typeof item === 'string' ? { key: item, value: item } : item,
  );
}

/** 2 decimals give 0.01. */
export function computeNumberInputStep(definition?: FormFieldDefinition): number {
  const decimals = Math.max(0, definition?.maximumNumberDecimals ?? 0);
  return Number((10 ** -decimals).toFixed(decimals));
}

/** How a reference is shown when its definition doesn't say. */
export function getDisplayValueFn(definition: FormFieldDefinition): DisplayFn {
  const { displayWith, attributes = ['label', 'name'] } = definition.autocomplete ?? {};
  return displayWith ?? ((value) => (value ? joinPropertiesPath(value, attributes) : ''));
}

function isHexColor(color: unknown): color is string {
  return typeof color === 'string' && /^#[\da-f]{6}$/i.test(color);
}
