import {
  afterNextRender,
  ChangeDetectorRef,
  Directive,
  ElementRef,
  EventEmitter,
  inject,
  Injector,
  Input,
  numberAttribute,
  OnDestroy,
  OnInit,
  Optional,
  Output,
  signal,
} from '@angular/core';
import { FormArray, FormGroup } from '@angular/forms';
import { Observable, Subscription } from 'rxjs';
import { AppFormUtils } from '@core/form/app-form-utils';
import { ChildForm, FormUpdateOptions } from '@core/form/child-form';
import { isNil } from '@core/functions';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { MatAutocompleteFieldConfigHolder } from '@shared/fields/autocomplete-config-holder';
import {
  MatAutocompleteFieldAddOptions,
  MatAutocompleteFieldConfig,
} from '@core/form/autocomplete-field-config';
import { showInvalidField } from './show-invalid-field';

/**
 * Base of every form: wraps one form group, fills it from an entity, and tells its owner how it stands. It starts
 * disabled; its owner enables it once there is something to edit. `S` is what it emits when it is submitted.
 */
@Directive()
export abstract class AppForm<T, S = Event | undefined> implements ChildForm, OnInit, OnDestroy {
  protected readonly cd = inject(ChangeDetectorRef);
  protected readonly settings = inject(LocalSettingsService);
  protected readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  protected readonly injector = inject(Injector);

  readonly tabGroupAnimationDuration: string = '200ms';
  @Input() debug = false;
  @Input({ transform: numberAttribute }) tabindex?: number;

  @Output() readonly onCancel = new EventEmitter<void>();
  @Output() readonly onSubmit = new EventEmitter<S>();

  private readonly shownError = signal<string | null>(null);
  private readonly subscription = new Subscription();
  private readonly autocomplete = new MatAutocompleteFieldConfigHolder({
    getUserAttributes: (fieldName, defaultAttributes) =>
      this.settings.getFieldDisplayAttributes(fieldName, defaultAttributes),
  });
  private group?: FormGroup;
  private _enabled = false;

  constructor(@Optional() form?: FormGroup) {
    if (form) this.setForm(form);
  }

  @Input()
  set form(form: FormGroup) {
    this.setForm(form);
  }
  get form(): FormGroup {
    return this.group!;
  }

  /** Set by the form's owner, shown by its template: a translation key or a plain text. */
  get error(): string | null {
    return this.shownError();
  }
  set error(error: string | null) {
    this.shownError.set(error);
  }

  get autocompleteFields(): Record<string, MatAutocompleteFieldConfig> {
    return this.autocomplete.fields;
  }

  get value(): T {
    return this.form.value;
  }
  set value(value: T) {
    this.setValue(value);
  }

  /** Whose state the form tells, and to which its orders go. */
  protected get control(): FormGroup | FormArray | undefined {
    return this.group;
  }

  /** Forms inside this one, whose controls are not in its group. */
  protected get innerForms(): readonly ChildForm[] {
    return [];
  }

  get dirty(): boolean {
    return !!this.control?.dirty || this.innerForms.some((inner) => inner.dirty);
  }
  get invalid(): boolean {
    return !this.control || this.control.invalid || this.innerForms.some((inner) => inner.invalid);
  }
  get valid(): boolean {
    return !!this.control?.valid && this.innerForms.every((inner) => inner.valid);
  }
  get pending(): boolean {
    const isPending = !this.group || (this.group.dirty && this.group.pending);
    return isPending || this.innerForms.some((inner) => inner.pending);
  }
  get empty(): boolean {
    return !this.group || !(this.group.dirty || this.group.touched);
  }
  get untouched(): boolean {
    return this.control?.untouched ?? true;
  }
  get enabled(): boolean {
    return this._enabled;
  }
  get disabled(): boolean {
    return !this._enabled;
  }

  ngOnInit(): void {
    if (this._enabled) this.enable();
    else this.disable();
  }

  ngOnDestroy(): void {
    this.subscription.unsubscribe();
  }

  /** Takes another group; the form's own enabled state does not touch it. */
  setForm(form: FormGroup): void {
    if (!form || form === this.group) return;
    this.group = form;
    this.follow(form.statusChanges, () => this.markForCheck());
  }

  /** Fills the controls from the members of the same names. Resize form arrays first. */
  setValue(data: T | null | undefined, options?: FormUpdateOptions): void | Promise<void> {
    if (isNil(data)) {
      console.warn('[form] Trying to set an empty value to form. Skipping');
      return;
    }
    if (this.debug) console.debug('[form] Updating form (using entity)', data);
    AppFormUtils.copyEntity2Form(data as object, this.form, {
      emitEvent: false,
      onlySelf: true,
      ...options,
    });
    if (options?.emitEvent) this.markForCheck();
  }

  reset(data?: T | null, options?: FormUpdateOptions): void {
    if (this.debug && data) console.debug('[form] Resetting form (using entity)', data);
    const value = data ? AppFormUtils.getFormValueFromEntity(data as object, this.form) : null;
    this.form.reset(value, { emitEvent: false, onlySelf: true });
    if (options?.emitEvent) this.markForCheck();
  }

  enable(options?: FormUpdateOptions): void {
    this.control?.enable(options);
    this.setEnabled(true, options);
  }

  disable(options?: FormUpdateOptions): void {
    // First: what follows the values would open again what depends on them.
    this.setEnabled(false, options);
    this.control?.disable(options);
  }

  markAsPristine(options?: FormUpdateOptions): void {
    this.control?.markAsPristine(options);
    this.innerForms.forEach((inner) => inner.markAsPristine(options));
    this.markForCheck();
  }

  markAsUntouched(options?: FormUpdateOptions): void {
    this.control?.markAsUntouched(options);
    this.innerForms.forEach((inner) => inner.markAsUntouched(options));
    this.markForCheck();
  }

  markAsTouched(options?: FormUpdateOptions): void {
    if (this.control) AppFormUtils.markAsTouched(this.control, options);
    this.innerForms.forEach((inner) => inner.markAsTouched(options));
    this.markForCheck();
  }

  markAsDirty(options?: FormUpdateOptions): void {
    this.control?.markAsDirty(options);
    this.markForCheck();
  }

  updateValueAndValidity(options?: FormUpdateOptions): void {
    AppFormUtils.updateValueAndValidity(this.form, options);
    this.markForCheck();
  }

  /** Submits a valid form, once it is checked; otherwise shows what is wrong with it. */
  doSubmit(event?: Event): void | Promise<void> {
    if (this.group?.pending) {
      return AppFormUtils.waitWhilePending(this.group)!.then(() => this.doSubmit(event));
    }
    if (this.group?.valid) this.onSubmit.emit(event as S);
    else this.showErrors();
  }

  /** For who wants to submit it: marks what is wrong, and brings the first of it in sight. */
  showErrors(): void {
    this.markAsTouched({ emitEvent: true });
    afterNextRender(() => showInvalidField(this.element), { injector: this.injector });
  }

  cancel(): void {
    this.onCancel.emit();
  }

  registerAutocompleteField<E = unknown, F = unknown>(
    fieldName: string,
    options?: MatAutocompleteFieldAddOptions<E, F>,
  ): MatAutocompleteFieldConfig<E, F> {
    return this.autocomplete.add(fieldName, options);
  }

  /** Listens until the form is destroyed. */
  protected follow<V>(source: Observable<V>, onValue: (value: V) => void): void {
    this.registerSubscription(source.subscribe(onValue));
  }

  /** Keeps a subscription until the form is destroyed. */
  protected registerSubscription(subscription: Subscription): Subscription {
    this.subscription.add(subscription);
    return subscription;
  }

  protected markForCheck(): void {
    this.cd.markForCheck();
  }

  protected setEnabled(enabled: boolean, options?: FormUpdateOptions): void {
    if (this._enabled === enabled && !options?.emitEvent) return;
    this._enabled = enabled;
    this.markForCheck();
  }
}
