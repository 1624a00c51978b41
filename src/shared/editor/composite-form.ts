import { ChangeDetectorRef, Directive, inject, OnDestroy } from '@angular/core';
import { FormGroup } from '@angular/forms';
import { Observable, Subscription } from 'rxjs';
import { AppFormHolder } from '@core/form/app-form-holder';
import { AppFormUtils } from '@core/form/app-form-utils';
import { ChildForm, FormUpdateOptions } from '@core/form/child-form';
import { Entity } from '@core/model';
import { AppForm } from '@shared/forms/app-form';
import { AppTable } from '@shared/table/app-table';

/** Base of components that hold several forms and tables, and stand for all of them. */
@Directive()
export abstract class CompositeForm implements ChildForm, OnDestroy {
  protected readonly cd = inject(ChangeDetectorRef);

  loading = false;
  /** A save was tried and refused, or failed. */
  submitted = false;
  error: string | null = null;
  debug = false;

  protected destroyed = false;
  /** Changes that no child form knows of. */
  protected ownDirty = false;

  private _children: ChildForm[] = [];
  private readonly subscription = new Subscription();
  private _enabled = false;

  get children(): readonly ChildForm[] {
    return this._children;
  }
  /** Those of the composite forms inside it, too. */
  get tables(): AppTable<Entity>[] {
    return this._children.map(unwrap).flatMap((child) => {
      if (child instanceof CompositeForm) return child.tables;
      return child instanceof AppTable ? [child] : [];
    });
  }

  get dirty(): boolean {
    return this.ownDirty || this._children.some((child) => child.dirty);
  }
  get valid(): boolean {
    return this._children.every((child) => !child.enabled || child.valid);
  }
  get invalid(): boolean {
    return this._children.some((child) => child.enabled && child.invalid);
  }
  get pending(): boolean {
    return this._children.some((child) => child.pending);
  }
  get empty(): boolean {
    return this._children.every((child) => child.empty);
  }
  get enabled(): boolean {
    return this._enabled;
  }
  get disabled(): boolean {
    return !this.enabled;
  }

  ngOnDestroy(): void {
    this.destroyed = true;
    this.subscription.unsubscribe();
  }

  /** @param child a form, a table, another editor, or a function that gives one as soon as it exists */
  addChildForm(child: ChildForm | (() => ChildForm | null | undefined)): this {
    if (!child) throw new Error('Trying to register an undefined child form');
    this._children.push(typeof child === 'function' ? new AppFormHolder(child) : child);
    return this;
  }

  addChildForms(children?: (ChildForm | (() => ChildForm | null | undefined))[]): this {
    children?.forEach((child) => this.addChildForm(child));
    return this;
  }

  protected removeChildForms(): void {
    this._children = [];
  }

  disable(options?: FormUpdateOptions): void {
    this._enabled = false;
    this._children.forEach((child) => child.disable(options));
    this.refreshAfterChange(options);
  }

  enable(options?: FormUpdateOptions): void {
    this._enabled = true;
    this._children.forEach((child) => child.enable(options));
    this.refreshAfterChange(options);
  }

  markAsPristine(options?: FormUpdateOptions): void {
    this.error = null;
    this.submitted = false;
    this.ownDirty = false;
    this._children.forEach((child) => child.markAsPristine(options));
    this.refreshAfterChange(options);
  }

  markAsUntouched(options?: FormUpdateOptions): void {
    this._children.forEach((child) => child.markAsUntouched(options));
    this.refreshAfterChange(options);
  }

  markAsTouched(options?: FormUpdateOptions): void {
    this._children.forEach((child) => child.markAsTouched(options));
    this.refreshAfterChange(options);
  }

  markAsDirty(options?: FormUpdateOptions): void {
    this.ownDirty = true;
    this.refreshAfterChange(options);
  }

  /** Tells in the console what is not valid. */
  logFormErrors(): void {
    if (this.debug) {
      console.debug('[root-editor-form] Page not valid. Checking where (forms, tables)...');
    }
    this._children.map(unwrap).forEach((child) => {
      if (child instanceof CompositeForm) child.logFormErrors();
      else if (child instanceof AppForm) void logErrorsOf(child);
      else if (child instanceof AppTable && child.invalid) {
        logErrors(child.editedRow?.validator, child);
      }
    });
  }

  /** Listens until the component is destroyed. */
  protected follow<V>(source: Observable<V>, onValue: (value: V) => void): void {
    this.registerSubscription(source.subscribe(onValue));
  }

  /** Keeps a subscription until the component is destroyed. */
  registerSubscription(subscription: Subscription): Subscription {
    this.subscription.add(subscription);
    return subscription;
  }

  unregisterSubscription(subscription: Subscription): void {
    this.subscription.remove(subscription);
  }

  protected markForCheck(): void {
    this.cd.markForCheck();
  }

  /** Runs on a later turn, unless the component is gone by then. */
  protected later(task: () => void, delay = 0): void {
    const timer = setTimeout(task, delay);
    this.registerSubscription(new Subscription(() => clearTimeout(timer)));
  }

  private refreshAfterChange(options?: FormUpdateOptions): void {
    if (!this.loading && options?.emitEvent !== false) this.markForCheck();
  }
}

/** The form behind a child that was given as a function. */
export function unwrap(child: ChildForm): ChildForm {
  return child instanceof AppFormHolder ? child.delegate : child;
}

async function logErrorsOf(form: AppForm<unknown>): Promise<void> {
  if (form.empty || form.valid) return;
  if (form.pending) {
    console.warn(`[root-editor-form] [${nameOf(form)}] - pending form state`);
    await AppFormUtils.waitWhilePending(form);
    if (!form.invalid) return;
  }
  logErrors(form.form, form);
}

function logErrors(group: FormGroup | null | undefined, child: ChildForm): void {
  if (group) AppFormUtils.logFormErrors(group, `[root-editor-form] [${nameOf(child)}] `);
}

function nameOf(child: ChildForm): string {
  return child.constructor.name.toLowerCase();
}
