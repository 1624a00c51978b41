import { Directive, Input, OnInit, signal, Signal } from '@angular/core';
import { AppFormUtils } from '@core/form/app-form-utils';
import { messageOf } from '@core/functions';
import { AppForm } from '@shared/forms/app-form';
import { EditModal } from '@shared/modals/edit.modal';

/** Base of modals around one form. Their result is the form's value, or nothing. */
@Directive()
export abstract class FormModal<T> extends EditModal implements OnInit {
  /** False: only to look at. */
  @Input() canEdit = true;

  protected readonly title = signal('');
  protected abstract override readonly edited: Signal<AppForm<T>>;

  get enabled(): boolean {
    return this.edited().enabled;
  }
  get disabled(): boolean {
    return this.edited().disabled;
  }

  ngOnInit(): void {
    this.updateTitle();
    try {
      this.fillForm();
      if (this.canEdit) this.enable();
    } catch (error) {
      // What can't be shown can't be edited, and stays as it is stored.
      this.showError(error);
    }
  }

  enable(): void {
    this.edited().enable();
  }

  disable(): void {
    this.edited().disable();
  }

  abstract updateTitle(): void;

  async onSave(_event?: Event): Promise<void> {
    const form = this.edited();
    if (form.disabled || this.loading()) return;
    form.error = null;
    await AppFormUtils.waitWhilePending(form);
    if (form.invalid) {
      AppFormUtils.logFormErrors(form.form, '[form-modal]');
      form.showErrors();
      return;
    }
    this.loading.set(true);
    try {
      const { value } = form;
      this.disable();
      await this.modalCtrl.dismiss(value);
    } catch (error) {
      this.showError(error);
      this.enable();
    } finally {
      this.loading.set(false);
    }
  }

  protected abstract fillForm(): void;

  private showError(error: unknown): void {
    console.error('[form-modal]', error);
    this.edited().error = messageOf(error);
  }
}
