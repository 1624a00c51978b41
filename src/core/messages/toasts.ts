import type { AnimationBuilder, IonicSafeString, ToastButton, ToastOptions } from '@ionic/angular';
import { AnimationController } from '@ionic/angular/animation-controller';
import { ToastController } from '@ionic/angular/toast-controller';
import { TranslateService } from '@ngx-translate/core';
import { firstValueFrom } from 'rxjs';
import { isNotNilOrBlank, isString } from '@core/functions';
import { escapeMessageParams, MessageParams } from './message-params';

export interface ShowToastOptions extends Omit<ToastOptions, 'buttons'> {
  /** Translation key; the text may hold markup. */
  message?: string | IonicSafeString;
  /** Texts among them are escaped. */
  messageParams?: MessageParams;
  /** Translation key. */
  header?: string;
  type?: 'error' | 'warning' | 'info';
  showCloseButton?: boolean;
  /** Their texts are shown as they are. */
  buttons?: ToastButton[];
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

const TYPE_CLASSES = { error: 'danger', warning: 'accent', info: 'secondary' };
const MAX_STACK_SIZE = 4;
const PLACE_HEIGHT = 75;
const CLOSE = 'close';

/** Short messages, stacked at the top of the screen. */
export class Toasts {
  /** Toasts that were asked for and are not closed yet. */
  static counter = 0;
  /** Places of the stack in use. */
  static stackSize = 0;

  /** With buttons, settles when the toast is closed; without, when it is shown. */
  static async show(
    toastController: ToastController,
    translate: TranslateService,
    options: ShowToastOptions,
  ): Promise<ToastResult | void> {
    const { message, messageParams, type, showCloseButton, onWillPresent, ...kitOptions } = options;
    const key = (isString(message) ? message : message?.value) ?? '';
    if (!toastController || !translate) {
      console.error("Missing required argument 'toastController' or 'translate'");
      console.info(`[toasts] message: ${translate?.instant(key || ' ', messageParams) ?? key}`);
      return;
    }

    const { place, release } = takePlace();
    try {
      const buttons = withCloseButton(options.buttons ?? [], showCloseButton);
      const closeText = showCloseButton ? buttons.find(isCloseButton)?.text : undefined;
      const keys = [key, options.header, closeText].filter(isNotNilOrBlank);
      const texts = await firstValueFrom(translate.get(keys, escapeMessageParams(messageParams)));
      const position = options.position ?? (options.mode === 'ios' ? 'bottom' : 'top');
      const toast = await toastController.create({
        ...kitOptions,
        position,
        message: texts[key],
        header: options.header && texts[options.header],
        cssClass: [...classesOf(options.cssClass), ...(type ? [TYPE_CLASSES[type]] : [])],
        duration: options.duration ?? (showCloseButton ? 10_000 : 4000),
        // Beside two buttons, a phone has no room for a text.
        layout: options.layout ?? (buttons.length > 1 ? 'stacked' : 'baseline'),
        enterAnimation:
          options.enterAnimation ?? (position === 'middle' ? undefined : slideIn(place)),
        buttons: buttons.map((button) =>
          closeText && isCloseButton(button) ? { ...button, text: texts[closeText] } : button,
        ),
      });
      onWillPresent?.(toast);
      const closed = toast.onDidDismiss<unknown>().finally(release);
      await toast.present();
      return buttons.length ? await closed : undefined;
    } catch (error) {
      release();
      throw error;
    }
  }
}

/** The fifth toast covers the first one. */
function takePlace(): { place: number; release: () => void } {
  const place = Toasts.stackSize < MAX_STACK_SIZE ? Toasts.stackSize : 0;
  Toasts.stackSize = place + 1;
  Toasts.counter++;
  let released = false;
  const release = () => {
    if (released) return;
    released = true;
    Toasts.counter--;
    if (Toasts.counter === 0) Toasts.stackSize = 0;
    else if (Toasts.stackSize === place + 1) Toasts.stackSize--;
  };
  return { place, release };
}

function isCloseButton(button: ToastButton): boolean {
  return button.role === CLOSE;
}

function withCloseButton(buttons: ToastButton[], showCloseButton?: boolean): ToastButton[] {
  if (!showCloseButton) return buttons;
  const withClose = buttons.some(isCloseButton) ? buttons : [...buttons, { role: CLOSE }];
  return withClose.map((button) =>
    isCloseButton(button) ? { ...button, text: button.text || 'COMMON.BTN_OK' } : button,
  );
}

function classesOf(cssClass: string | string[] | undefined): string[] {
  return (isString(cssClass) ? cssClass.split(',') : (cssClass ?? [])).map((name) => name.trim());
}

/** The kit gives the distance that keeps a toast clear of the screen's edge: the stack begins there. */
function slideIn(place: number): AnimationBuilder {
  return (toast: HTMLElement, { position, top, bottom }) => {
    const direction = position === 'top' ? 1 : -1;
    const edge = position === 'top' ? top : bottom;
    const at = (offset: number) => `translateY(calc(${edge} + ${offset}px))`;
    const wrapper = toast.shadowRoot?.querySelector('.toast-wrapper') ?? toast;
    const still = matchMedia('(prefers-reduced-motion: reduce)').matches;
    return new AnimationController()
      .create()
      .addElement(wrapper)
      .duration(still ? 0 : 250)
      .fromTo(
        'transform',
        at(PLACE_HEIGHT * (place - direction)),
        at(PLACE_HEIGHT * place * direction),
      )
      .fromTo('opacity', 0, 1);
  };
}
