import { inject, Injectable } from '@angular/core';
import { ToastController } from '@ionic/angular/toast-controller';
import { TranslateService } from '@ngx-translate/core';
import { AppError } from '@core/functions';
import { plainReasonOf } from '@core/messages/plain-reason';
import { ShowToastOptions, Toasts } from '@core/messages/toasts';
import { Refusal, refusalOf } from './refusal';

const REFUSALS: Record<Refusal, string> = {
  changed: 'CHANGED_ELSEWHERE',
  validated: 'VALIDATED_ELSEWHERE',
  other: 'CHANGE_REFUSED',
};

/** What the user is told of records that are sent while no form waits for them. */
@Injectable({ providedIn: 'root' })
export class OutboxMessages {
  private readonly toastController = inject(ToastController);
  private readonly translate = inject(TranslateService);
  private loginRequest?: Promise<void>;

  refused(name: string, error: AppError): void {
    void this.show({
      type: 'error',
      message: `NETWORK.ERROR.${REFUSALS[refusalOf(error)]}`,
      messageParams: { name, reason: plainReasonOf(error, this.translate) },
    });
  }

  /** It has arrived. */
  notCompleted(name: string, error: AppError): void {
    void this.show({
      type: 'warning',
      message: 'QUALITY.ERROR.SENT_NOT_COMPLETED',
      messageParams: { name, reason: plainReasonOf(error, this.translate) },
    });
  }

  /** A change has arrived, but not all that had to follow it. */
  leftBehind({ message, messageParams }: AppError): void {
    void this.show({ type: 'warning', message, messageParams });
  }

  /** @param isOrphan others have deleted the record above it */
  movedToTrash(name: string, isOrphan: boolean): void {
    void this.show({
      type: 'error',
      message: `NETWORK.ERROR.${isOrphan ? 'CHANGE_WITHOUT_RECORD' : 'CHANGE_OF_DELETED'}`,
      messageParams: { name },
    });
  }

  /** The server's texts hold where others have typed in the same fields. */
  gaveWay(name: string, texts: string[]): void {
    void this.show({
      type: 'warning',
      message: 'NETWORK.INFO.TEXTS_GAVE_WAY',
      messageParams: { name, texts: texts.join(', ') },
    });
  }

  /** Once for all that is saved meanwhile. */
  waitForLogin(): void {
    this.loginRequest ??= this.show({
      type: 'warning',
      message: 'NETWORK.INFO.WAITS_FOR_LOGIN',
      duration: 10_000,
    }).finally(() => (this.loginRequest = undefined));
  }

  waitForOthers(count: number, names: string[]): void {
    void this.show({
      type: 'warning',
      message: 'NETWORK.INFO.RECORDS_OF_OTHERS',
      messageParams: { count, names: names.join(', ') },
    });
  }

  waitForServer(count: number, url: string): void {
    void this.show({
      type: 'warning',
      message: 'NETWORK.INFO.RECORDS_OF_FORMER_SERVER',
      messageParams: { count, url },
    });
  }

  private async show(options: ShowToastOptions): Promise<void> {
    const { toastController, translate } = this;
    try {
      await Toasts.show(toastController, translate, {
        showCloseButton: true,
        duration: 0,
        ...options,
      });
    } catch (error) {
      console.error('[outbox] Cannot show a message', error);
    }
  }
}
