import { getSupportedInputTypes } from '@angular/cdk/platform';
import {
  AfterContentChecked,
  booleanAttribute,
  ChangeDetectorRef,
  computed,
  contentChild,
  Directive,
  ElementRef,
  inject,
  Injector,
  Input,
  input,
  OnDestroy,
  OnInit,
  Provider,
  Type,
} from '@angular/core';
import {
  AbstractControl,
  ControlValueAccessor,
  FormControl,
  NG_VALIDATORS,
  NG_VALUE_ACCESSOR,
  NgControl,
  Validators,
} from '@angular/forms';
import { ErrorStateMatcher } from '@angular/material/core';
import { FloatLabelType, MatPrefix, MatSuffix } from '@angular/material/form-field';
import { TranslateService } from '@ngx-translate/core';
import { Subscription } from 'rxjs';
import { whenIdle } from '@shared/routing/link-preloading';
import { ERROR_KEYS, ErrorKeys, firstErrorText } from './error-texts';

// Both take a phone a while the first time: it has that while before somebody opens a form.
whenIdle(() => {
  getSupportedInputTypes();
  (0).toLocaleString();
}, 0);

/** The provider of a concrete field, in its own decorator: `fieldAccessor(forwardRef(() => MyField))`. */
export function fieldAccessor(field: Type<unknown>): Provider {
  return { provide: NG_VALUE_ACCESSOR, useExisting: field, multi: true };
}

/** For a field that is also a validator of its control. */
export function fieldValidator(field: Type<unknown>): Provider {
  return { provide: NG_VALIDATORS, useExisting: field, multi: true };
}

/**
 * Base of all input fields: the value accessor of the control given as `formControl` or `formControlName`.
 *
 * A field shows what the form writes (`show`) and hands on what the user does (`emitChange`). The form then hears of
 * one change, and the other fields of the same control follow.
 */
@Directive({ host: { '(focusout)': 'onFocusOut($event)' } })
export abstract class FieldBase<T>
  implements ControlValueAccessor, OnInit, AfterContentChecked, OnDestroy
{
  readonly placeholder = input<string | null>();
  readonly floatLabel = input<FloatLabelType | 'never' | null>('auto');
  readonly readonly = input(false, { transform: booleanAttribute });
  /** Not given: the field is required when its control is. */
  readonly required = input(undefined, {
    transform: (value: unknown) => (value == null ? undefined : booleanAttribute(value)),
  });

  /** Read and set by the forms that lead the user from field to field. */
  @Input()
  set tabindex(tabindex: number | string | null | undefined) {
    this._tabindex = tabindex == null ? undefined : Number(tabindex);
    this.markForCheck();
  }
  get tabindex(): number | undefined {
    return this._tabindex;
  }
  private _tabindex?: number;

  /** What the form has written or the user has given last. Undefined before the first. */
  value?: T | null;

  /** Material has no label that never floats: such a field goes without. */
  protected readonly label = computed(() =>
    this.floatLabel() === 'never' ? undefined : this.placeholder(),
  );
  protected readonly labelMode = computed(() =>
    this.floatLabel() === 'always' ? 'always' : 'auto',
  );
  /** An empty prefix or suffix would shift the text. */
  protected readonly prefix = contentChild(MatPrefix);
  protected readonly suffix = contentChild(MatSuffix);
  /** What the template's inputs are bound to, where that is not the form's control. */
  protected readonly editor?: AbstractControl;
  /** For the inputs inside the field: they are in error when the form's control is. */
  protected readonly errorStateMatcher: ErrorStateMatcher = {
    isErrorState: (_, form) => this.defaultMatcher.isErrorState(this.formControl, form),
  };
  protected readonly changes = inject(ChangeDetectorRef);
  readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  /** True while the field itself writes into its control. */
  protected writing = false;
  protected onTouched: () => void = () => undefined;

  protected ngControl: NgControl | null = null;
  protected readonly injector = inject(Injector);
  private readonly translate = inject(TranslateService);
  private readonly defaultMatcher = inject(ErrorStateMatcher);
  private onChange: (value?: T | null) => void = () => undefined;
  private followed?: FormControl;
  private events?: Subscription;

  /** Shows a value of the form, without telling anyone. */
  protected abstract show(value: T | null): void;

  /** The control that the form has given to this field. */
  get formControl(): FormControl {
    return this.ngControl!.control as FormControl;
  }

  get disabled(): boolean {
    return this.ngControl?.control?.disabled ?? false;
  }

  protected get isRequired(): boolean {
    return this.required() ?? this.formControl.hasValidator(Validators.required);
  }

  /** Of errors that read otherwise in this field. */
  protected get ownErrorKeys(): ErrorKeys {
    return {};
  }

  /** For the texts whose error lacks them. */
  protected get errorParams(): Record<string, unknown> {
    return {};
  }

  protected get errorText(): string {
    const keys = { ...ERROR_KEYS, ...this.ownErrorKeys };
    return firstErrorText(this.formControl.errors, this.translate, keys, this.errorParams);
  }

  ngOnInit(): void {
    // Not injected at construction: the form directive needs this field first, as its accessor.
    this.ngControl = this.injector.get(NgControl, null, { self: true, optional: true });
    if (!this.ngControl) this.onMissingControl();
  }

  ngAfterContentChecked(): void {
    // A form may replace the control behind a name.
    if (this.formControl === this.followed) return;
    this.followed = this.formControl;
    this.events?.unsubscribe();
    this.events = this.follow(this.followed);
  }

  ngOnDestroy(): void {
    this.events?.unsubscribe();
  }

  writeValue(written?: T | null): void {
    const value = written ?? null;
    // What the field has just handed on comes back to it: what is being typed must not be touched.
    if (this.writing && value === this.value) return;
    this.value = value;
    this.show(value);
    this.changes.markForCheck();
  }

  registerOnChange(onChange: (value?: T | null) => void): void {
    this.onChange = onChange;
  }

  registerOnTouched(onTouched: () => void): void {
    this.onTouched = onTouched;
  }

  setDisabledState(disabled: boolean): void {
    if (disabled) this.editor?.disable({ emitEvent: false });
    else this.editor?.enable({ emitEvent: false });
    this.changes.markForCheck();
  }

  /** Gives the focus to the first input of the field. */
  focus(): void {
    setTimeout(() =>
      this.element.querySelector<HTMLElement>('input:not([hidden]), mat-select')?.focus(),
    );
  }

  markForCheck(): void {
    this.changes.markForCheck();
  }

  protected onMissingControl(): void {
    throw new Error(
      `Missing mandatory attribute 'formControl' or 'formControlName' in <${this.element.localName}>.`,
    );
  }

  /** The field counts as touched when the focus leaves it whole, not when it moves within. */
  protected onFocusOut(event: FocusEvent): void {
    if (!this.element.contains(event.relatedTarget as Node | null)) this.onTouched();
  }

  /** Called at the start, and for each other control that takes the place of the first. */
  protected follow(control: FormControl): Subscription {
    return control.events.subscribe(() => this.changes.markForCheck());
  }

  /** To be called once for each change made by the user. */
  protected emitChange(value: T | null): void {
    this.value = value;
    this.writing = true;
    try {
      // Writes the value into the other fields of the same control; the form then hears of one change.
      this.formControl.setValue(value, { emitEvent: false, onlySelf: true });
      this.onChange(value);
    } finally {
      this.writing = false;
    }
  }
}
