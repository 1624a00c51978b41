/*
 * Takes ids of records on the device through two separate steps, completing and sending, and turns
 * the outcome into toasts. Completing checks a record first and skips it when fields are missing;
 * sending sorts the ids into sent, remaining and following, and the messages are counted from
 * these. Failures that an administrator can help with go to the user event service with a way to
 * load the records, the others to a plain toast. Errors of the service end here: callers learn of
 * them by the messages, and from `terminate` by the ids it returns.
 */
import { inject } from '@angular/core';
import { ToastController } from '@ionic/angular/toast-controller';
import { TranslateService } from '@ngx-translate/core';
import { AppError, ErrorCodes, isNotNil } from '@core/functions';
import { plainReasonOf } from '@core/messages/plain-reason';
import { ShowToastOptions, Toasts } from '@core/messages/toasts';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { ErrorWithContext, UserEventService } from '@core/social/user-event.service';
import { FieldErrorList } from '@data/editor/field-error-list';
import { FOLLOWS_BY_ITSELF, isFollowing } from '@data/model/data-error-codes';
import { RootDataEntity } from '@data/model/root-data-entity';
import { DataQualityService } from '@data/quality/data-quality-service';
import {
  DataSynchroService,
  RootDataSynchroService,
} from '@data/services/root-data-synchro.service';
import { isBeyondHelp } from '@data/services/refusal';
import { ProgramRefService } from '@referential/services/program-ref.service';

/**
 * `control` may be absent: records then count as complete without a check.
 */
type SynchroService<T extends RootDataEntity> = Pick<
  RootDataSynchroService<T>,
  'load' | 'terminateById' | 'synchronizeById'
> &
  Pick<DataSynchroService<T>, 'findNoticeOfSent'> &
  Partial<Pick<DataQualityService<T>, 'control'>>;

/**
 * Typed with undefined, so that the code of an error that has none can be looked up too.
 */
const DISCONNECTED: (number | undefined)[] = [
  ErrorCodes.UNKNOWN_NETWORK_ERROR,
  ErrorCodes.UNREACHABLE_NETWORK_ERROR,
];

/**
 * Completes and sends records of the device, one after the other, and tells the user how it went. One that is refused stays
 * on the device, and keeps no others from leaving: only a lost connection does. One without an answer follows by itself.
 */
export class DeviceRecordsSender<T extends RootDataEntity> {
  /**
   * These fields call `inject`, so an instance has to be made in an injection context, such as a
   * field initializer of a component.
   */
  private readonly userEvents = inject(UserEventService);
  private readonly settings = inject(LocalSettingsService);
  private readonly toasts = inject(ToastController);
  private readonly translate = inject(TranslateService);
  private readonly programs = inject(ProgramRefService);
  private readonly fieldErrors = new FieldErrorList();

  constructor(private readonly service: SynchroService<T>) {}

  /** Gives the records that are complete now. The prefix is that of the names of their fields. */
  async terminate(ids: number[], i18nPrefix: string): Promise<number[]> {
    const complete: number[] = [];
    const missing: string[] = [];
    try {
      // One that lacks fields is skipped, but an error ends the loop, whatever its kind.
      for (const id of ids) {
        const fields = await this.findMissing(id, i18nPrefix);
        if (fields) {
          missing.push(fields);
          continue;
        }
        await this.service.terminateById(id);
        complete.push(id);
      }
    } catch (error) {
      // Each id handled so far is in exactly one of the two lists, so their lengths tell where the
      // loop stopped. With one complete and one incomplete out of [-1, -2, -3], the slice from 2
      // leaves [-3], the one that failed.
      this.tellFailure(error, ids.slice(complete.length + missing.length));
    }
    // Just the fields of the first incomplete record are named, however many there are.
    if (missing.length) this.tellMissing(missing[0]);
    return complete;
  }

  /**
   * Expects distinct ids: `remaining` holds an id once, while the counts go by the length of the
   * list.
   */
  async synchronize(ids: number[]): Promise<void> {
    const sent: (T | undefined)[] = [];
    const remaining = new Set(ids);
    const failures = new Map<number, unknown>();
    let delay = FOLLOWS_BY_ITSELF;
    for (const id of ids) {
      try {
        sent.push(await this.service.synchronizeById(id));
        remaining.delete(id);
      } catch (error) {
        // Taken off `remaining` without being added to `sent`: that difference is how it is
        // counted below, and it keeps the record out of the offer for help.
        if (isFollowing(error)) {
          remaining.delete(id);
          delay = error;
        } else failures.set(id, error);
        // Those not tried yet stay in `remaining` without a failure of their own.
        if (DISCONNECTED.includes((error as Partial<AppError>).code)) break;
      }
    }
    // Of 3 ids with 1 sent and 1 refused, 3 - 1 - 1 leaves 1 that follows.
    const following = ids.length - sent.length - remaining.size;
    if (failures.size) {
      const errors = [...failures.values()];
      // A set, so that records refused for the same reason have it told once.
      const reasons = new Set(errors.map((error) => plainReasonOf(error, this.translate)));
      const message = {
        message: 'QUALITY.ERROR.SENT_IN_PART',
        messageParams: { sent: sent.length, count: ids.length, reason: [...reasons].join(' ') },
      };
      // Also has those never tried after a lost connection, for which there is no failure to look
      // up.
      const sendable = [...remaining].filter((id) => !isBeyondHelp(failures.get(id)));
      if (sendable.length) this.tellFailure(errors[0], sendable, message);
      else this.showToast({ type: 'error', ...message, showCloseButton: true });
    }
    if (following) this.tellFollowing(sent.length, following, delay);
    if (!sent.length) return;
    // The home page still leads to the records that have left.
    void this.settings.clearPageHistory();
    // The message of success is for a list that has left as a whole. Otherwise one of the toasts
    // above has told the rest.
    if (sent.length < ids.length) return;
    const notice = await this.service.findNoticeOfSent?.(sent.filter(isNotNil));
    // The notice is spread last, so it can replace the type and the message.
    this.showToast({ type: 'info', message: 'INFO.SYNCHRONIZATION_SUCCEED', ...notice });
  }

  private async findMissing(id: number, i18nPrefix: string): Promise<string | undefined> {
    const entity = await this.service.load(id);
    const errors = entity && (await this.service.control?.(entity));
    if (!errors) return undefined;
    // Loaded after the check, as the program is needed just for the texts of the errors.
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
    // A function, so the records are loaded when the context is asked for and not when the toast
    // appears.
    const context = () => this.loadAll(remaining);
    void this.userEvents.showToastErrorWithContext({ error: error as Error, ...message, context });
  }

  /** A single one comes as itself: administrators are then offered what can be done with its type. */
  private async loadAll(ids: number[]): Promise<unknown> {
    const records: unknown[] = [];
    // One after the other, which keeps the order of the ids.
    for (const id of ids) {
      records.push(await this.service.load(id, { withChildren: true, toEntity: false }));
    }
    return records.length === 1 ? records[0] : records;
  }

  private tellFollowing(sent: number, count: number, delay: AppError): void {
    const messageParams = { sent, count };
    // Compared by identity: another error that counts as following brings its own message, and so
    // does this one when nothing was sent.
    const isUnanswered = delay === FOLLOWS_BY_ITSELF;
    const message = sent && isUnanswered ? 'QUALITY.SENT_AND_FOLLOWING' : delay.message;
    this.showToast({ type: 'info', message, messageParams, showCloseButton: true });
  }

  private showToast(options: ShowToastOptions): void {
    void Toasts.show(this.toasts, this.translate, options);
  }
}
