import { Directive, inject, signal, viewChild } from '@angular/core';
import { toObservable } from '@angular/core/rxjs-interop';
import { IonContent } from '@ionic/angular';
import { AlertController } from '@ionic/angular/alert-controller';
import { TranslateService } from '@ngx-translate/core';
import { filter, firstValueFrom } from 'rxjs';
import { getErrorText } from '@app/form-error.component';
import { Alerts } from '@core/messages/alerts';
import { AppForm } from '@shared/forms/app-form';
import { LeavablePage } from '@shared/routing/unsaved-changes.guard';

/** Base of the pages that are one form, saved as a whole. */
@Directive()
export abstract class FormPage<T> extends AppForm<T> implements LeavablePage {
  protected readonly alertCtrl = inject(AlertController);
  protected readonly translate = inject(TranslateService);

  readonly loading = signal(true);
  readonly saving = signal(false);

  private readonly content = viewChild(IonContent);
  private readonly idle$ = toObservable(this.saving).pipe(filter((saving) => !saving));

  /** The form stays dirty when the save fails. */
  abstract save(event?: Event): Promise<void>;

  async confirmLeave(): Promise<boolean> {
    // What is on its way to the server can no longer be given up.
    await firstValueFrom(this.idle$);
    if (!this.dirty) return true;
    const save = await Alerts.askSaveBeforeLeave(this.alertCtrl, this.translate);
    if (save) await this.save();
    return save === false || !this.dirty;
  }

  /** Above the form, where it comes into view. */
  protected showError(error: unknown): void {
    this.error = getErrorText(error);
    this.markForCheck();
    void this.content()?.scrollToTop(200);
  }
}
