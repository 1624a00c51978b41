import { Directive, DOCUMENT, EventEmitter, inject } from '@angular/core';
import type { Dayjs } from 'dayjs';
import { Subscription } from 'rxjs';
import { FormUpdateOptions } from '@core/form/child-form';
import {
  AppError,
  ErrorCodes,
  isNil,
  isNotNil,
  messageOf,
  ServerErrorCodes,
  sleep,
} from '@core/functions';
import { Entity, PlainObject } from '@core/model/entity';
import { ConnectionSequence } from '@core/network/connection-sequence';
import { DataServiceOptions, EditorDataService } from '@core/services/data-service';
import { isModalUnderWay } from '@shared/modals/modals-under-way';
import { topOverlay } from '@shared/modals/top-overlay';
import { EditorWithAddress } from './editor-with-address';
import { isSameContent } from './same-content';

/** How far a record was checked: once it is validated, neither it nor anything below it can be saved. */
export interface CheckedRecord {
  id?: number;
  controlDate?: Dayjs | null;
  validationDate?: Dayjs | null;
  qualificationDate?: Dayjs | null;
  qualityFlagId?: number | null;
}

/** Without network, the application has said so; after a logout in another tab, the next save does. */
const TOLD_ELSEWHERE: unknown[] = [ErrorCodes.UNKNOWN_NETWORK_ERROR, ServerErrorCodes.UNAUTHORIZED];

/** While a modal is open, its page looks this often whether it still is. */
const LOOK_AGAIN_MS = 500;

/**
 * The part of `AppEntityEditor` that knows of others, who may change the same record. What they save is shown as soon as
 * nobody is at work here. Who is, keeps his text with the date of the state that he has seen: by that, the server notices
 * when one would undo the other's work.
 */
@Directive()
export abstract class FollowingEditor<T extends Entity> extends EditorWithAddress<T> {
  protected abstract override readonly options: {
    pathIdAttribute?: string;
    enableListenChanges?: boolean;
  };
  protected abstract readonly dataService: EditorDataService<T> | null;
  protected readonly connection = inject(ConnectionSequence);
  private readonly document = inject(DOCUMENT);

  /** Emits the entity each time that it is shown anew, or was checked. */
  readonly onUpdateView = new EventEmitter<T>();
  saving = false;

  /** For who was typing when the data was validated. */
  protected readonly validatedMessage: string = 'QUALITY.ERROR.VALIDATED';
  protected loadOptions?: DataServiceOptions;

  /** What the server has told of last. The page may still show an older state. */
  private news?: T;
  private deletedId?: number;
  private isCatchingUp = false;
  private isStepUnderWay = false;
  private remoteChanges?: Subscription;
  private parentChanges?: Subscription;
  private readParent?: () => Promise<void>;

  abstract setError(error: unknown): void;
  abstract updateView(data: T | null, options?: { updateRoute?: boolean }): Promise<void>;
  protected abstract updateViewState(data: T, options?: FormUpdateOptions): void;
  /** From the service, with what the page adds. */
  protected abstract fetch(id: number, options?: DataServiceOptions): Promise<T>;

  override ngOnInit(): void {
    super.ngOnInit();
    this.follow(this.connection.onReturn, () => {
      this.startListenRemoteChanges();
      void this.onReturn();
    });
    this.follow(this.connection.onMissedNews, () => this.askForMissedNews());
  }

  markAsSaving(options?: FormUpdateOptions): void {
    this.saving = true;
    if (options?.emitEvent !== false) this.markForCheck();
  }

  markAsSaved(options?: FormUpdateOptions): void {
    this.saving = false;
    if (options?.emitEvent !== false) this.markForCheck();
    void this.catchUp();
  }

  override markAsLoaded(options?: FormUpdateOptions): void {
    super.markAsLoaded(options);
    void this.catchUp();
  }

  startListenRemoteChanges(): void {
    const id = this.data?.id;
    if (this.remoteChanges || !this.options.enableListenChanges || isNil(id) || id < 0) return;
    try {
      const subscription = this.requireService()
        .listenChanges(id)
        .subscribe({
          next: (change) => void (change ? this.onRemoteChange(change) : this.onRemoteDeletion()),
          error: (error) => {
            console.warn('[data-editor] Stopped listening to changes on server', error);
            this.remoteChanges = undefined;
            if (TOLD_ELSEWHERE.includes(error?.code)) return;
            void this.showToast({ type: 'warning', message: messageOf(error) });
          },
          complete: () => (this.remoteChanges = undefined),
        });
      if (!subscription.closed) this.remoteChanges = this.registerSubscription(subscription);
    } catch (error) {
      // Not every service has a subscription.
      console.debug('[data-editor] Cannot listen to changes on server', error);
    }
  }

  /** Shows the answer to a step that leaves the content as it is. What was typed stays. */
  async showChecked(latest: T): Promise<void> {
    if (!this.dirty) return this.updateView(latest);
    this.news = latest;
    if (this.data) this.followChecks(this.data, latest);
  }

  /**
   * For a step on the record as its user sees it, such as a validation. Nobody types meanwhile, nor is anything shown that
   * others have changed since: the answer fills the forms anew.
   */
  async whileClosed<R>(step: () => Promise<R>, options?: FormUpdateOptions): Promise<R> {
    const { enabled } = this;
    this.disable({ emitEvent: false });
    this.isStepUnderWay = true;
    try {
      return await step();
    } finally {
      this.isStepUnderWay = false;
      // What is saved by now opens the page itself.
      if (enabled && !this.saving) this.enable(options);
      void this.catchUp();
    }
  }

  /** Closes the page as soon as the record above it is validated, and opens it when that is taken back. */
  protected followParent(
    parent: CheckedRecord,
    service: Pick<EditorDataService<CheckedRecord>, 'load' | 'listenChanges'>,
  ): void {
    this.parentChanges?.unsubscribe();
    this.readParent = undefined;
    const { id } = parent;
    if (isNil(id) || id < 0) return;
    const follow = (latest: CheckedRecord | null | undefined) => {
      if (latest) this.onParentChange(parent, latest);
    };
    this.readParent = async () => follow(await service.load(id, { fetchPolicy: 'network-only' }));
    if (!this.options.enableListenChanges) return;
    const error = (reason: unknown) =>
      console.warn('[data-editor] Stopped listening to changes of the parent', reason);
    this.parentChanges = this.registerSubscription(
      service.listenChanges(id).subscribe({ next: follow, error }),
    );
  }

  /** For what was done to it before the page began to follow it. */
  protected async askForParent(): Promise<void> {
    await this.readParent?.().catch(warnOfOldState);
  }

  protected onParentChange(parent: CheckedRecord, latest: CheckedRecord): void {
    this.followChecks(parent, latest);
  }

  /** What was typed can't be saved any more, but stays readable. */
  protected closeValidated(): void {
    this.disable();
    if (!this.dirty) return;
    this.setError({ message: this.validatedMessage });
    void this.scrollToTop();
  }

  /** The notification is only a signal: what it carries may lack parts that the page shows. */
  protected async onRemoteChange(change: T): Promise<void> {
    if (!this.news?.updateDate?.isAfter(change.updateDate)) this.news = change;
    await this.catchUp();
  }

  /** A server answers again: nobody has told what others did meanwhile. */
  protected async onReturn(): Promise<void> {
    await this.askForMissedNews();
  }

  /** As the server has it by now, unless the user is changing it. When it can't be read, all that is shown stays. */
  protected async showLatest(data: T): Promise<void> {
    try {
      const latest = await this.fetchLatest(data.id!);
      const isUntouched = this.data === data && !this.dirty && !this.isInUse;
      // A page below the one on screen keeps its address, which leads to the record all the same.
      const updateRoute = latest.id !== data.id && this.router.url.split('?')[0] === this.pagePath;
      if (isUntouched && !this.isBusy) {
        await this.updateView(latest, { updateRoute });
      }
    } catch (error) {
      console.warn('[data-editor] Cannot load the changes of the server', error);
    }
  }

  /** Others may have saved the record without changing what it holds, as by completing it: that refuses nothing. */
  protected async saveOverSame(data: T, options?: DataServiceOptions): Promise<T> {
    try {
      return await this.requireService().save(data, options);
    } catch (error) {
      const isOutOfDate = codeOf(error) === ServerErrorCodes.BAD_UPDATE_DATE;
      const updateDate = isOutOfDate ? await this.findDateOfSame(data) : undefined;
      if (!updateDate) throw error;
      return this.saveOverSame(Object.assign(data, { updateDate }), options);
    }
  }

  /** All that makes a difference between two states of the record. */
  protected contentOf(record: T): PlainObject {
    return this.dataService?.asObject?.(record) ?? record.asObject();
  }

  /** Someone else has changed or closed the entity: a reload of the page must not find the old copy. */
  protected async followConflict(error: unknown): Promise<void> {
    const { BAD_UPDATE_DATE, DATA_LOCKED } = ServerErrorCodes;
    const code = codeOf(error);
    if (code !== BAD_UPDATE_DATE && code !== DATA_LOCKED) return;
    await this.askForParent();
    await this.askForNews();
  }

  protected requireService(): EditorDataService<T> {
    if (!this.dataService) throw new Error("Missing 'dataService'!");
    return this.dataService;
  }

  /** Compares what is shown with what the server has told of last, until both are the same or somebody types. */
  private async catchUp(): Promise<void> {
    if (this.isCatchingUp) return;
    this.isCatchingUp = true;
    while (this.isBehind) {
      if (this.isInUse) await sleep(LOOK_AGAIN_MS);
      else if (this.dirty) {
        this.followChecks(this.data!, this.news!);
        break;
      } else if (!(await this.showNews())) break;
    }
    this.isCatchingUp = false;
  }

  private get isBehind(): boolean {
    const { data, news } = this;
    return !!data && !!news && isNewer(news, data) && !this.isBusy;
  }

  private get isBusy(): boolean {
    return this.loading || this.saving || this.isStepUnderWay || this.destroyed;
  }

  /** What was opened has the state that the page shows, and gives it back. */
  private get isInUse(): boolean {
    const isRowOpen = !this.dirty && this.tables.some(({ editedRow }) => editedRow);
    return isRowOpen || isModalUnderWay() || !!topOverlay(this.document);
  }

  /** False when they can't be read now. */
  private async showNews(): Promise<boolean> {
    const { data, news } = this;
    // What the server gives may be older, or dated less exactly, than what it has told of.
    this.news = undefined;
    await this.showLatest(data!);
    if (this.data !== data) return true;
    this.news ??= news;
    return this.dirty || this.isInUse;
  }

  private async askForMissedNews(): Promise<void> {
    if (!this.remoteChanges) return;
    await this.askForParent();
    await this.askForNews();
  }

  /** For what the server has told while nobody listened. */
  private async askForNews(): Promise<void> {
    const id = this.data?.id;
    if (isNil(id) || id < 0) return;
    try {
      const latest = await this.requireService().load(id, { fetchPolicy: 'network-only' });
      if (latest) await this.onRemoteChange(latest);
      else this.onRemoteDeletion();
    } catch (reason) {
      warnOfOldState(reason);
    }
  }

  /** The page stays open: what was typed can still be read, and copied. */
  private onRemoteDeletion(): void {
    this.deletedId = this.data?.id;
    // The user may have deleted it here.
    if (this.saving || this.changesSettled) return;
    this.setError(this.deletion);
    void this.scrollToTop();
  }

  /** By others. What is saved here all the same goes to the trash of the device. */
  protected get deletion(): Partial<AppError> | undefined {
    const isDeleted = isNotNil(this.deletedId) && this.data?.id === this.deletedId;
    return isDeleted ? { message: 'ERROR.DATA_DELETED' } : undefined;
  }

  /** The date stays that of the state which the user has seen: what others have corrected since still counts. */
  private followChecks(record: CheckedRecord, latest: CheckedRecord): void {
    const { controlDate, validationDate, qualificationDate, qualityFlagId } = latest;
    const wasValidated = !!record.validationDate;
    Object.assign(record, { controlDate, validationDate, qualificationDate, qualityFlagId });
    if (validationDate && !wasValidated) this.closeValidated();
    if (!validationDate && wasValidated) this.openAgain();
    if (this.data) this.onUpdateView.emit(this.data);
  }

  private openAgain(): void {
    this.error = null;
    if (this.data) this.updateViewState(this.data);
  }

  private async findDateOfSame({ updateDate }: T): Promise<Dayjs | undefined> {
    const { data } = this;
    if (isNil(data?.id)) return undefined;
    const latest = await this.fetchLatest(data.id).catch(warnOfOldState);
    if (!latest?.updateDate?.isAfter(updateDate)) return undefined;
    const isSame = isSameContent(this.contentOf(data), this.contentOf(latest));
    return isSame ? latest.updateDate : undefined;
  }

  private fetchLatest(id: number): Promise<T> {
    return this.fetch(id, { ...this.loadOptions, fetchPolicy: 'network-only' });
  }
}

/** A validation may leave the date as it was. */
function isNewer(news: Entity & CheckedRecord, data: Entity & CheckedRecord): boolean {
  const { updateDate, validationDate } = news;
  const isOlder = !!updateDate?.isBefore(data.updateDate);
  const isValidated = !!validationDate && !data.validationDate;
  return !!updateDate?.isAfter(data.updateDate) || (isValidated && !isOlder);
}

function codeOf(error: unknown): number | undefined {
  return (error as Partial<AppError> | null)?.code;
}

function warnOfOldState(reason: unknown): void {
  console.warn('[data-editor] Cannot read the latest state from the server', reason);
}
