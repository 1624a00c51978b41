import { ToastController, ToastOptions } from '@ionic/angular';
import { TranslateService } from '@ngx-translate/core';

export interface ShowToastOptions extends Omit<ToastOptions, 'message' | 'header' | 'cssClass'> {
  /** Translation key; the text may hold markup. */
  message?: string;
  /** Texts from outside are escaped. */
  messageParams?: Record<string, unknown>;
  /** Translation key. */
  header?: string;
  type?: 'error' | 'warning' | 'info';
  showCloseButton?: boolean;
  /** Classes, as a list or separated by ",". */
  cssClass?: string | string[];
  /** Gives the caller the toast, to close it later. */
  onWillPresent?: (toast: HTMLIonToastElement) => void;
}

/** How a toast with buttons was closed. */
export interface ToastResult {
  data?: unknown;
  role?: string;
}

/** Short messages, stacked at the top of the screen. */
export class Toasts {
  static show(
    _toastController: ToastController,
    _translate: TranslateService,
    _options: ShowToastOptions,
  ): Promise<ToastResult | void> {
    throw new Error('Not written yet');
  }
}
