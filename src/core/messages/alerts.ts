import { AlertController } from '@ionic/angular';
import { TranslateService } from '@ngx-translate/core';

const soon = (): never => {
  throw new Error('Not written yet');
};

/** Questions and errors that stand in front of the page until the user answers. */
export class Alerts {
  /** True: save. False: leave without saving. Nothing: stay. */
  static askSaveBeforeLeave(
    _alertCtrl: AlertController,
    _translate: TranslateService,
    _event?: Event,
  ): Promise<boolean | undefined> {
    return soon();
  }

  static askDeleteConfirmation(
    _alertCtrl: AlertController,
    _translate: TranslateService,
    _event?: Event,
  ): Promise<boolean | undefined> {
    return soon();
  }

  /** @param immediate the action cannot be undone */
  static askActionConfirmation(
    _alertCtrl: AlertController,
    _translate: TranslateService,
    _immediate?: boolean,
    _event?: Event,
  ): Promise<boolean | undefined> {
    return soon();
  }

  static askConfirmation(
    _messageKey: string,
    _alertCtrl: AlertController,
    _translate: TranslateService,
    _event?: Event,
    _messageParams?: Record<string, unknown>,
  ): Promise<boolean | undefined> {
    return soon();
  }

  static showError(
    _messageKey: string,
    _alertCtrl: AlertController,
    _translate: TranslateService,
    _options?: { titleKey?: string },
    _messageParams?: Record<string, unknown>,
  ): Promise<void> {
    return soon();
  }
}
