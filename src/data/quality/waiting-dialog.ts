import { inject, Injectable } from '@angular/core';
import { AlertController } from '@ionic/angular/alert-controller';
import { TranslateService } from '@ngx-translate/core';
import { escapeHtml } from '@core/functions';
import { Alerts } from '@core/messages/alerts';
import { plainReasonOf } from '@core/messages/plain-reason';
import { PlainObject } from '@core/model';
import { NetworkService } from '@core/network/network.service';
import { DateFormatPipe } from '@core/pipes/date.pipes';
import { UserEventService } from '@core/social/user-event.service';
import { DeviceTrash } from '@data/services/device-trash';
import { Outbox } from '@data/services/outbox';
import { isBeyondHelp, refusalOf } from '@data/services/refusal';
import { dateOf, isStoppedBefore, Waiting } from '@data/services/outbox-waiting';
import type { EditedPage } from '@shared/editor/edited-page';
import { waitingStateOf } from './data-state';
import { Difference, RecordTexts } from './record-texts';

export interface WaitingDialogOptions {
  /** On which the record is open. */
  page?: EditedPage;
  /** False where the record lies beneath the one that is shown. */
  canGiveUp?: boolean;
}

interface Question {
  /** Markup. */
  message: string;
  /** Their texts by what they answer. */
  answers: Record<string, string>;
}

const MOST_DIFFERENCES = 20;

/** Why a record waits for the server, and what its user can do about it. */
@Injectable({ providedIn: 'root' })
export class WaitingDialog {
  private readonly outbox = inject(Outbox);
  private readonly trash = inject(DeviceTrash);
  private readonly network = inject(NetworkService);
  private readonly userEvents = inject(UserEventService);
  private readonly texts = inject(RecordTexts);
  private readonly dates = inject(DateFormatPipe);
  private readonly alertCtrl = inject(AlertController);
  private readonly translate = inject(TranslateService);

  async open(entry: Waiting, options: WaitingDialogOptions = {}): Promise<void> {
    const isOfServer = entry.record.id >= 0;
    const isConflict = !!entry.error && refusalOf(entry.error) !== 'other';
    if (entry.alike?.length) await this.askWhetherSame(entry, options.page);
    else if (isOfServer && isConflict) await this.orTell(() => this.judge(entry, options.page));
    else await this.askWhetherToSend(entry, options);
  }

  private async askWhetherToSend(entry: Waiting, options: WaitingDialogOptions): Promise<void> {
    const { error, record, failures } = entry;
    const { canGiveUp = true, page } = options;
    const isNew = record.id < 0;
    const isStopped = !error && isStoppedBefore(entry);
    const canGetHelp = isStopped || (!!error && !isBeyondHelp(error));
    const answer = await this.ask(entry, {
      message: isStopped
        ? this.text('QUALITY.ERROR.STOPPED_BEFORE', failures)
        : error
          ? escapeHtml(plainReasonOf(error, this.translate))
          : '',
      answers: {
        ...(canGetHelp && { help: 'CONFIRM.BTN_SEND_DEBUG_DATA' }),
        ...(canGiveUp && isNew && { delete: 'COMMON.BTN_DELETE' }),
        ...(canGiveUp && !isNew && { 'give-up': 'QUALITY.BTN_GIVE_UP' }),
        retry: 'QUALITY.BTN_SEND_AGAIN',
      },
    });
    if (answer === 'retry') await this.sendAgain();
    if (answer === 'help') await this.askForHelp(entry);
    if (answer === 'delete') await this.delete(entry, page);
    if (answer === 'give-up') await this.giveWay(entry, page);
  }

  private askForHelp(entry: Waiting): Promise<void> {
    const { type, error, failures } = entry;
    return this.userEvents.askForHelp({
      ...(error ? { error } : { message: 'QUALITY.ERROR.STOPPED_BEFORE', messageParams: failures }),
      context: async () => ({ ...(await this.outbox.readHere(entry)), __typename: type }),
    });
  }

  /** Of two texts of one record, its user chooses one. */
  private async judge(waiting: Waiting, page?: EditedPage): Promise<void> {
    if (!(await this.isOnline())) {
      const message = this.text('QUALITY.CONFLICT.OFFLINE');
      const answers = { retry: 'NETWORK.BTN_CHECK_ALIVE' };
      if ((await this.ask(waiting, { message, answers })) === 'retry') {
        await this.judge(waiting, page);
      }
      return;
    }
    // What was validated may be open again.
    if (refusalOf(waiting.error!) === 'validated') await this.outbox.sendAll();
    const entry = await this.outbox.load(waiting.type, waiting.record.id);
    if (!entry?.error || entry.sent) return void page?.reloadWithConfirmation();
    const stored = await this.outbox.readStored(entry);
    if (!stored) return this.outbox.sendAll();
    const isValidated = refusalOf(entry.error) === 'validated';
    const answer = await this.ask(entry, {
      message: isValidated
        ? this.text('QUALITY.CONFLICT.VALIDATED')
        : await this.describe(entry, stored as PlainObject),
      answers: {
        ...(!isValidated && { send: 'QUALITY.BTN_SEND_MINE' }),
        take: 'QUALITY.BTN_TAKE_SERVERS',
      },
    });
    if (answer === 'take' && (await this.confirmTaking())) await this.giveWay(entry, page);
    if (answer !== 'send') return;
    await this.orTell(() => this.outbox.replace(entry, stored));
    await page?.reloadWithConfirmation();
  }

  /** The answer to a new record was lost, and the server has one that others have changed or added. */
  private async askWhetherSame(entry: Waiting, page?: EditedPage): Promise<void> {
    const alike = entry.alike!;
    const texts = alike.map((stored) => this.describe(entry, stored as PlainObject));
    const choices = alike.map((_stored, index) => {
      const number = alike.length > 1 ? ` (${index + 1})` : '';
      return [`same-${index}`, this.text('QUALITY.BTN_THE_SAME') + number];
    });
    const answer = await this.ask(entry, {
      message: `<p>${this.text('QUALITY.LOOKS_ALIKE_HELP')}</p>${(await Promise.all(texts)).join('')}`,
      answers: { ...Object.fromEntries(choices), another: 'QUALITY.BTN_ANOTHER_ONE' },
    });
    if (!answer) return;
    const same = alike[Number(answer.slice('same-'.length))];
    await this.orTell(() =>
      answer === 'another' ? this.outbox.isAnother(entry) : this.outbox.isSame(entry, same),
    );
    await page?.reloadWithConfirmation();
    if (answer === 'another') return;
    // What was typed here beside a correction waits for its choice.
    const change = await this.outbox.load(entry.type, same.id);
    if (change?.error && !change.sent) await this.open(change, { page });
  }

  private async describe({ record }: Waiting, stored: PlainObject): Promise<string> {
    const parent = await this.trash.findParent(record as PlainObject);
    const differences = await this.texts.compare(record as PlainObject, stored, parent);
    const date = this.dates.transform(dateOf(stored), { time: true });
    const shown = differences.slice(0, MOST_DIFFERENCES).map((each) => this.toMarkup(each));
    const rest = differences.length - shown.length;
    return [
      `<p>${this.text('QUALITY.CONFLICT.CHANGED_ON', { date })}</p>`,
      differences.length
        ? `<dl>${shown.join('')}</dl>`
        : `<p>${this.text('QUALITY.CONFLICT.NO_DIFFERENCE')}</p>`,
      rest > 0 ? `<p>${this.text('QUALITY.CONFLICT.MORE', { count: rest })}</p>` : '',
    ].join('');
  }

  private toMarkup({ name, mine, theirs }: Difference): string {
    const line = (key: string, text: string) =>
      `<dd><small>${this.text(key)}</small> ${escapeHtml(text || '–')}</dd>`;
    return [
      `<dt>${escapeHtml(name)}</dt>`,
      line('QUALITY.CONFLICT.MINE', mine),
      line('QUALITY.CONFLICT.THEIRS', theirs),
    ].join('');
  }

  /** The server never had it: it goes as all that is deleted. */
  private async delete({ type, record }: Waiting, page?: EditedPage): Promise<void> {
    if (page) {
      await page.delete();
    } else if (await Alerts.askDeleteConfirmation(this.alertCtrl, this.translate)) {
      await this.orTell(() => this.trash.delete(type, record as PlainObject));
    }
  }

  /** What was typed here stays in the trash, to be read. */
  private async giveWay({ type, record }: Waiting, page?: EditedPage): Promise<void> {
    await this.orTell(async () => {
      await this.outbox.delete(type, record.id, true);
      await page?.reloadWithConfirmation();
    });
  }

  private async confirmTaking(): Promise<boolean> {
    const question = 'QUALITY.CONFLICT.CONFIRM_TAKE_SERVERS';
    return !!(await Alerts.askConfirmation(question, this.alertCtrl, this.translate));
  }

  private async sendAgain(): Promise<void> {
    if (await this.isOnline()) await this.outbox.sendAll();
    else void this.network.showOfflineToast({ showRetryButton: false });
  }

  /** A phone that has lost its network stays offline until it is told to look for it again. */
  private async isOnline(): Promise<boolean> {
    if (this.network.offline) await this.network.tryOnline({ showOnlineToast: false });
    return !this.network.offline;
  }

  private async orTell(action: () => Promise<unknown>): Promise<void> {
    try {
      await action();
    } catch (error) {
      const reason = plainReasonOf(error, this.translate);
      await Alerts.showError(escapeHtml(reason), this.alertCtrl, this.translate);
    }
  }

  private async ask(entry: Waiting, { message, answers }: Question): Promise<string | undefined> {
    const alert = await this.alertCtrl.create({
      header: this.text(waitingStateOf(entry).text),
      subHeader: await this.outbox.nameOf(entry),
      message,
      cssClass: 'alert-waiting',
      buttons: [
        { text: this.text('COMMON.BTN_CANCEL'), role: 'cancel' },
        ...Object.entries(answers).map(([role, key]) => ({ role, text: this.text(key) })),
      ],
    });
    await alert.present();
    const { role } = await alert.onDidDismiss();
    return role && role in answers ? role : undefined;
  }

  private text(key: string, params?: object): string {
    return this.translate.instant(key, params);
  }
}
