import {
  ChangeDetectorRef,
  Directive,
  EventEmitter,
  inject,
  Input,
  numberAttribute,
  OnDestroy,
  OnInit,
  Optional,
  Output,
} from '@angular/core';
import { FormGroup } from '@angular/forms';
import { Subscription } from 'rxjs';
import { ChildForm, FormUpdateOptions } from '@core/form/child-form';
import { MatAutocompleteFieldConfigHolder } from '@shared/fields/autocomplete-config-holder';
import {
  MatAutocompleteFieldAddOptions,
  MatAutocompleteFieldConfig,
} from '@shared/fields/autocomplete-field-config';

/**
 * Base of every form: wraps one form group, fills it from an entity, and tells its owner how it stands. It starts
 * disabled; its owner enables it once there is something to edit.
 */
@Directive()
export abstract class AppForm<T> implements ChildForm, OnInit, OnDestroy {
  protected readonly cd = inject(ChangeDetectorRef);

  readonly tabGroupAnimationDuration: string = '200ms';
  /** Set by the form's owner, shown by its template: a translation key or a plain text. */
  error: string | null = null;

  @Input() debug = false;
  @Input({ transform: numberAttribute }) tabindex?: number;

  @Output() readonly onCancel = new EventEmitter<void>();
  @Output() readonly onSubmit = new EventEmitter<Event | undefined>();

  private readonly subscription = new Subscription();
  private readonly autocomplete = new MatAutocompleteFieldConfigHolder();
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

  get autocompleteFields(): Record<string, MatAutocompleteFieldConfig> {
    return this.autocomplete.fields;
  }

  get value(): T {
    return this.form.value;
  }
  set value(value: T) {
    this.setValue(value);
  }

  get dirty(): boolean {
    return this.group?.dirty ?? false;
  }
  get invalid(): boolean {
    return this.group?.invalid ?? true;
  }
  get valid(): boolean {
    return this.group?.valid ?? false;
  }
  get pending(): boolean {
    return !this.group || (this.group.dirty && this.group.pending);
  }
  get empty(): boolean {
    return !this.group || !(this.group.dirty || this.group.touched);
  }
  get untouched(): boolean {
    return this.group?.untouched ?? true;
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

  setForm(_form: FormGroup): void {
    throw new Error('Not ready');
  }
  setValue(_data: T | null | undefined, _options?: FormUpdateOptions): void | Promise<void> {
    throw new Error('Not ready');
  }
  reset(_data?: T | null, _options?: FormUpdateOptions): void {
    throw new Error('Not ready');
  }
  enable(_options?: FormUpdateOptions): void {
    throw new Error('Not ready');
  }
  disable(_options?: FormUpdateOptions): void {
    throw new Error('Not ready');
  }
  markAsPristine(_options?: FormUpdateOptions): void {
    throw new Error('Not ready');
  }
  markAsUntouched(_options?: FormUpdateOptions): void {
    throw new Error('Not ready');
  }
  markAsTouched(_options?: FormUpdateOptions): void {
    throw new Error('Not ready');
  }
  markAsDirty(_options?: FormUpdateOptions): void {
    throw new Error('Not ready');
  }
  updateValueAndValidity(_options?: FormUpdateOptions): void {
    throw new Error('Not ready');
  }
  async doSubmit(_event?: Event): Promise<void> {
    throw new Error('Not ready');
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

  /** Keeps a subscription until the form is destroyed. */
  protected registerSubscription(subscription: Subscription): Subscription {
    this.subscription.add(subscription);
    return subscription;
  }

  protected markForCheck(): void {
    this.cd.markForCheck();
  }
}
