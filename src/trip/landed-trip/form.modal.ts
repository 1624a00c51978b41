import { Directive, inject, Input, OnInit, signal, Signal } from '@angular/core';
import { ModalController } from '@ionic/angular';
import { TranslateService } from '@ngx-translate/core';
import { AppFormUtils } from '@core/form/app-form-utils';
import { messageOf } from '@core/functions';
import { AppForm } from '@shared/forms/app-form';

/** Base of modals around one form. Their result is the form's value, or nothing. */
@Directive()
export abstract class FormModal<T> implements OnInit {
  protected readonly translate = inject(TranslateService);
  private readonly modalCtrl = inject(ModalController);

  /** False: only to look at. */
  @Input() canEdit = true;

  protected readonly title = signal('');
  protected readonly loading = signal(false);
  protected abstract readonly form: Signal<AppForm<T>>;

  get enabled(): boolean {
    return this.form().enabled;
  }
  get disabled(): boolean {
    return this.form().disabled;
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
    this.form().enable();
  }

  disable(): void {
    this.form().disable();
  }

  abstract updateTitle(): void;

  async onSave(_event?: Event): Promise<void> {
    const form = this.form();
    if (form.disabled || this.loading()) return;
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
      form.error = null;
    } catch (error) {
      this.showError(error);
      this.enable();
    } finally {
      this.loading.set(false);
    }
  }

  async cancel(): Promise<void> {
    await this.modalCtrl.dismiss();
  }

  protected abstract fillForm(): void;

  private showError(error: unknown): void {
    console.error('[form-modal]', error);
    this.form().error = messageOf(error);
  }
}
