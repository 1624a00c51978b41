import { inject } from '@angular/core';
import { ToastController } from '@ionic/angular/toast-controller';
import { TranslateService } from '@ngx-translate/core';
import { isNotNil } from '@core/functions';
import { plainReasonOf } from '@core/messages/plain-reason';
import { ShowToastOptions, Toasts } from '@core/messages/toasts';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { ErrorWithContext, UserEventService } from '@core/social/user-event.service';
import { FieldErrorList } from '@data/editor/field-error-list';
import { FOLLOWS_BY_ITSELF } from '@data/model/data-error-codes';
import { RootDataEntity } from '@data/model/root-data-entity';
import { DataQualityService } from '@data/quality/data-quality-service';
import {
  DataSynchroService,
  RootDataSynchroService,
} from '@data/services/root-data-synchro.service';
import { ProgramRefService } from '@referential/services/program-ref.service';

type SynchroService<T extends RootDataEntity> = Pick<
  RootDataSynchroService<T>,
  'load' | 'terminate' | 'terminateById' | 'synchronizeById'
> &
  Pick<DataSynchroService<T>, 'findNoticeOfSent'> &
  Partial<Pick<DataQualityService<T>, 'control'>>;

/**
 * Completes and sends records of the device, one after the other, and tells the user how it went. The first failure ends
 * it: what was not sent stays on the device. One without an answer follows by itself.
 */
export class DeviceRecordsSender<T extends RootDataEntity> {
  private readonly userEvents = inject(UserEventService);
  private readonly settings = inject(LocalSettingsService);
  private readonly toasts = inject(ToastController);
  private readonly translate = inject(TranslateService);
  private readonly programs = inject(ProgramRefService);
  private readonly fieldErrors = new FieldErrorList();

  constructor(private readonly service: SynchroService<T>) {}

  /** Gives the records that are complete now. The prefix is that of the names of their fields. */
  async terminate(ids: number[], i18nPrefix: string): Promise<number[]> {
    let count = 0;
    try {
      for (; count < ids.length; count++) {
        const fields = await this.findMissing(ids[count], i18nPrefix);
        if (fields) {
          this.tellMissing(fields);
          break;
        }
        await this.service.terminateById(ids[count]);
      }
    } catch (error) {
      this.tellFailure(error, ids.slice(count));
    }
    return ids.slice(0, count);
  }

  async synchronize(ids: number[]): Promise<void> {
    const sent: (T | undefined)[] = [];
    const following: number[] = [];
    try {
      for (const id of ids) {
        const entity = await this.send(id);
        if (entity === 'follows') following.push(id);
        else sent.push(entity);
      }
    } catch (error) {
      const reason = plainReasonOf(error, this.translate);
      this.tellFailure(error, ids.slice(sent.length + following.length), {
        message: 'QUALITY.ERROR.SENT_IN_PART',
        messageParams: { sent: sent.length, count: ids.length, reason },
      });
    }
    if (following.length) this.tellFollowing(sent.length, following.length);
    if (!sent.length) return;
    // The home page still leads to the records that have left.
    void this.settings.clearPageHistory();
    const refusal = await this.terminateOnServer(sent.filter(isNotNil));
    if (refusal) this.tellRefusal(refusal.reason);
    else if (sent.length === ids.length) {
      const notice = await this.service.findNoticeOfSent?.(sent.filter(isNotNil));
      this.showToast({ type: 'info', message: 'INFO.SYNCHRONIZATION_SUCCEED', ...notice });
    }
  }

  private async send(id: number): Promise<T | undefined | 'follows'> {
    try {
      return await this.service.synchronizeById(id);
    } catch (error) {
      if (error === FOLLOWS_BY_ITSELF) return 'follows';
      throw error;
    }
  }

  /** As from its own page, a record arrives complete. Gives the first refusal; such a record stays sent. */
  private async terminateOnServer(entities: T[]): Promise<{ reason: string } | undefined> {
    let refusal: { reason: string } | undefined;
    for (const entity of entities) {
      try {
        await this.service.terminate(entity);
      } catch (error) {
        console.error('[root-table] Cannot terminate a record that was sent', error);
        refusal ??= { reason: plainReasonOf(error, this.translate) };
      }
    }
    return refusal;
  }

  private async findMissing(id: number, i18nPrefix: string): Promise<string | undefined> {
    const entity = await this.service.load(id);
    const errors = entity && (await this.service.control?.(entity));
    if (!errors) return undefined;
    const program = await this.programs.loadByLabel(entity.program!.label!);
    return this.fieldErrors.toTexts(errors, i18nPrefix, program).join('; ');
  }

  private tellMissing(fields: string): void {
    this.showToast({
      type: 'warning',
      message: 'QUALITY.ERROR.INCOMPLETE',
      messageParams: { fields },
      showCloseButton: true,
    });
  }

  /** Offers to send the records concerned to the administrators. */
  private tellFailure(
    error: unknown,
    remaining: number[],
    message?: Pick<ErrorWithContext, 'message' | 'messageParams'>,
  ): void {
    console.error('[root-table] Cannot send records of the device', error);
    const context = () => this.loadAll(remaining);
    void this.userEvents.showToastErrorWithContext({ error: error as Error, ...message, context });
  }

  /** A single one comes as itself: administrators are then offered what can be done with its type. */
  private async loadAll(ids: number[]): Promise<unknown> {
    const records: unknown[] = [];
    for (const id of ids) {
      records.push(await this.service.load(id, { withOperation: true, toEntity: false }));
    }
    return records.length === 1 ? records[0] : records;
  }

  private tellFollowing(sent: number, count: number): void {
    const messageParams = { sent, count };
    const message = sent ? 'QUALITY.SENT_AND_FOLLOWING' : FOLLOWS_BY_ITSELF.message;
    this.showToast({ type: 'info', message, messageParams, showCloseButton: true });
  }

  private tellRefusal(reason: string): void {
    this.showToast({
      type: 'warning',
      message: 'QUALITY.ERROR.SENT_NOT_COMPLETED',
      messageParams: { reason },
      showCloseButton: true,
    });
  }

  private showToast(options: ShowToastOptions): void {
    void Toasts.show(this.toasts, this.translate, options);
  }
}
