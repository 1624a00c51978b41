import { AlertButton, AlertController } from '@ionic/angular';
import { TranslateService } from '@ngx-translate/core';
import { firstValueFrom } from 'rxjs';
import { escapeMessageParams, MessageParams } from './message-params';

const CONFIRM = 'confirm';
const CANCEL = 'cancel';
const ABORT = 'abort';

interface Question {
  headerKey: string;
  messageKey: string;
  messageParams?: MessageParams;
  /** Their texts are translation keys. */
  buttons: AlertButton[];
  /** Role of the button that Enter presses at once. */
  focused?: string;
}

const CANCEL_BUTTON: AlertButton = {
  text: 'COMMON.BTN_CANCEL',
  role: CANCEL,
  cssClass: 'secondary',
};

const ABORT_BUTTON: AlertButton = {
  text: 'COMMON.BTN_ABORT_CHANGES',
  role: ABORT,
  cssClass: 'secondary',
};

/** Questions and errors that stand in front of the page until the user answers. */
export class Alerts {
  /** True: save. False: leave without saving. Nothing: stay, also when the question was closed without an answer. */
  static async askSaveBeforeLeave(
    alertCtrl: AlertController,
    translate: TranslateService,
    event?: Event,
    messageKey = 'CONFIRM.SAVE',
  ): Promise<boolean | undefined> {
    const role = await show(alertCtrl, translate, {
      headerKey: 'CONFIRM.ALERT_HEADER',
      messageKey,
      buttons: [CANCEL_BUTTON, ABORT_BUTTON, { text: 'COMMON.BTN_SAVE', role: CONFIRM }],
    });
    if (role === CONFIRM) return true;
    if (role === ABORT) return false;
    event?.preventDefault();
    return undefined;
  }

  /** For changes that can't be saved as they are, or that the user has asked to take back. */
  static async askToDropChanges(
    alertCtrl: AlertController,
    translate: TranslateService,
  ): Promise<boolean> {
    const role = await show(alertCtrl, translate, {
      headerKey: 'CONFIRM.ALERT_HEADER',
      messageKey: 'CONFIRM.CANCEL_CHANGES',
      buttons: [ABORT_BUTTON, CANCEL_BUTTON],
      focused: CANCEL,
    });
    return role === ABORT;
  }

  static askDeleteConfirmation(
    alertCtrl: AlertController,
    translate: TranslateService,
    event?: Event,
  ): Promise<boolean | undefined> {
    return ask(alertCtrl, translate, event, 'CONFIRM.DELETE', 'COMMON.BTN_YES_DELETE');
  }

  /** @param immediate the action cannot be undone */
  static askActionConfirmation(
    alertCtrl: AlertController,
    translate: TranslateService,
    immediate?: boolean,
    event?: Event,
  ): Promise<boolean | undefined> {
    const messageKey = immediate ? 'CONFIRM.ACTION_IMMEDIATE' : 'CONFIRM.ACTION';
    return Alerts.askConfirmation(messageKey, alertCtrl, translate, event);
  }

  /** True: continue. Nothing: cancelled, the event's default action is prevented. False: closed without an answer. */
  static async askConfirmation(
    messageKey: string,
    alertCtrl: AlertController,
    translate: TranslateService,
    event?: Event,
    messageParams?: MessageParams,
  ): Promise<boolean | undefined> {
    if (!alertCtrl || !translate) {
      throw new Error("Missing required argument 'alertCtrl' or 'translate'");
    }
    return ask(alertCtrl, translate, event, messageKey, 'COMMON.BTN_YES_CONTINUE', messageParams);
  }

  /** The answers have their texts by their names. Gives the chosen one, or nothing when the user stays. */
  static async askToChoose<A extends string>(
    alertCtrl: AlertController,
    translate: TranslateService,
    messageKey: string,
    answers: Record<A, string>,
  ): Promise<A | undefined> {
    const choices = Object.entries<string>(answers).map(([role, text]) => ({ role, text }));
    const role = await show(alertCtrl, translate, {
      headerKey: 'CONFIRM.ALERT_HEADER',
      messageKey,
      buttons: [CANCEL_BUTTON, ...choices],
    });
    return role && role in answers ? (role as A) : undefined;
  }

  static async showError(
    messageKey: string,
    alertCtrl: AlertController,
    translate: TranslateService,
    options?: { titleKey?: string },
    messageParams?: MessageParams,
  ): Promise<void> {
    if (!messageKey || !alertCtrl || !translate) {
      throw new Error("Missing a required argument ('messageKey', 'alertCtrl' or 'translate')");
    }
    await show(alertCtrl, translate, {
      headerKey: options?.titleKey || 'ERROR.ALERT_HEADER',
      messageKey,
      messageParams,
      buttons: [{ text: 'COMMON.BTN_OK', role: CANCEL }],
    });
  }
}

async function ask(
  alertCtrl: AlertController,
  translate: TranslateService,
  event: Event | undefined,
  messageKey: string,
  confirmKey: string,
  messageParams?: MessageParams,
): Promise<boolean | undefined> {
  const role = await show(alertCtrl, translate, {
    headerKey: 'CONFIRM.ALERT_HEADER',
    messageKey,
    messageParams,
    buttons: [CANCEL_BUTTON, { text: confirmKey, role: CONFIRM }],
  });
  if (role !== CANCEL) return role === CONFIRM;
  event?.preventDefault();
  return undefined;
}

/** Those that wait for an answer, by their texts. */
const openQuestions = new WeakMap<AlertController, Set<string>>();

/**
 * Gives the role of the pressed button, or the kit's own role when the alert was closed otherwise. A slow phone shows a
 * question only after a double tap: its second half changes nothing.
 */
async function show(
  alertCtrl: AlertController,
  translate: TranslateService,
  question: Question,
): Promise<string | undefined> {
  const open = openQuestions.get(alertCtrl) ?? new Set();
  openQuestions.set(alertCtrl, open);
  const text = JSON.stringify(question);
  if (open.has(text)) return CANCEL;
  open.add(text);
  return present(alertCtrl, translate, question).finally(() => open.delete(text));
}

async function present(
  alertCtrl: AlertController,
  translate: TranslateService,
  { headerKey, messageKey, messageParams, buttons, focused }: Question,
): Promise<string | undefined> {
  const keys = [headerKey, messageKey, ...buttons.map(({ text }) => text)];
  const texts = await firstValueFrom(translate.get(keys, escapeMessageParams(messageParams)));
  const alert = await alertCtrl.create({
    header: texts[headerKey],
    message: texts[messageKey],
    buttons: buttons.map((button) => ({ ...button, text: texts[button.text] })),
  });
  await alert.present();
  document.querySelector<HTMLElement>(`ion-alert .alert-button-role-${focused}`)?.focus();
  return (await alert.onDidDismiss()).role;
}
