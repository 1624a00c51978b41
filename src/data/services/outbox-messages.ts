import { inject, Injectable } from '@angular/core';
import { ToastController } from '@ionic/angular/toast-controller';
import { TranslateService } from '@ngx-translate/core';
import { AppError, messageOf } from '@core/functions';
import { ShowToastOptions, Toasts } from '@core/messages/toasts';

/** What the user is told of records that are sent while no form waits for them. */
@Injectable({ providedIn: 'root' })
export class OutboxMessages {
  private readonly toastController = inject(ToastController);
  private readonly translate = inject(TranslateService);

  refused(name: string, error: AppError): void {
    const { messageParams, details } = error;
    const text = this.translate.instant(messageOf(error), messageParams);
    const reason: string = typeof details === 'string' ? details : text;
    this.show({
      type: 'error',
      message: 'NETWORK.ERROR.CHANGE_REFUSED',
      // One message within another: its markup would show.
      messageParams: { name, reason: reason.replace(/<[^>]*>/g, ' ') },
    });
  }

  movedToTrash(name: string): void {
    this.show({
      type: 'error',
      message: 'NETWORK.ERROR.CHANGE_WITHOUT_RECORD',
      messageParams: { name },
    });
  }

  waitForOthers(count: number, names: string[]): void {
    this.show({
      type: 'warning',
      message: 'NETWORK.INFO.RECORDS_OF_OTHERS',
      messageParams: { count, names: names.join(', ') },
    });
  }

  private show(options: ShowToastOptions): void {
    Toasts.show(this.toastController, this.translate, {
      ...options,
      showCloseButton: true,
      duration: 0,
    }).catch((error) => console.error('[outbox] Cannot show a message', error));
  }
}
