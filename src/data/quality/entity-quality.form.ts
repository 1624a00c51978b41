import { ChangeDetectorRef, Component, DestroyRef, inject, Input, OnInit } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { AlertController } from '@ionic/angular/alert-controller';
import { ToastController } from '@ionic/angular/toast-controller';
import { TranslateService } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import {
  caretDown,
  checkmark,
  checkmarkCircle,
  cloudUpload,
  ribbon,
  warning,
} from 'ionicons/icons';
import { merge, Observable } from 'rxjs';
import { AccountService } from '@core/account/account.service';
import { FormUpdateOptions } from '@core/form/child-form';
import { AppError, isNil } from '@core/functions';
import { Alerts } from '@core/messages/alerts';
import { ShowToastOptions, Toasts } from '@core/messages/toasts';
import { DataEntity, ReferentialRef, StatusIds } from '@core/model';
import { ConnectionSequence } from '@core/network/connection-sequence';
import { NetworkService } from '@core/network/network.service';
import { goOnline } from '@core/network/require-online';
import { UsageMode } from '@core/settings/local-settings';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { UserEventService } from '@core/social/user-event.service';
import { isFollowing } from '@data/model/data-error-codes';
import { qualityFlagToColor, QualityFlags } from '@data/model/quality-flag';
import { RootDataEntity } from '@data/model/root-data-entity';
import { SynchronizationStatusEnum } from '@data/model/synchronization-status';
import {
  DataSynchroService,
  isRootDataSynchroService,
} from '@data/services/root-data-synchro.service';
import { isBeyondHelp } from '@data/services/refusal';
import { ReferentialRefService } from '@referential/services/referential-ref.service';
import { SharedModule } from '@shared/shared.module';
import { DataQualityService, isDataQualityService } from './data-quality-service';
import { isQualified } from './data-state';

/** What the card asks of the page around it. */
export interface QualityEditor<T extends RootDataEntity> {
  readonly data: T | null;
  readonly service: unknown;
  readonly onUpdateView: Observable<T>;
  readonly isOnFieldMode: boolean;
  /** Then nothing is entered below it any more. */
  readonly isParentValidated?: boolean;
  usageMode: UsageMode | undefined;
  saveAndGetDataIfValid(): Promise<T | undefined>;
  updateView(data: T | null, options?: { updateRoute?: boolean }): Promise<void>;
  /** As `updateView`, but what was typed stays. */
  showChecked(data: T): Promise<void>;
  setError(error: unknown): void;
  scrollToTop(): Promise<void>;
  markAsTouched(options?: FormUpdateOptions): void;
  whileClosed<R>(step: () => Promise<R>, options?: FormUpdateOptions): Promise<R>;
}

/**
 * Where a root record stands on its way from the observer to the qualified data, and the steps that the user may take:
 * control it, complete it, send it, validate and qualify it. One step at a time.
 */
@Component({
  selector: 'app-entity-quality-form',
  imports: [SharedModule],
  templateUrl: './entity-quality.form.html',
  styleUrl: './entity-quality.form.scss',
})
export class EntityQualityForm<T extends RootDataEntity> implements OnInit {
  @Input() editor!: QualityEditor<T>;
  /** By default that of the editor. */
  @Input() service?: DataQualityService<T>;
  /** By default the card follows its editor. */
  @Input()
  set value(value: T | null) {
    this.data = value;
    if (this.qualityService) this.updateView(value);
  }
  get value(): T | null {
    return this.data;
  }

  data: T | null = null;
  loading = true;
  /** An action is under way. */
  busy = false;
  canControl = false;
  canTerminate = false;
  canSynchronize = false;
  canValidate = false;
  canUnvalidate = false;
  canQualify = false;
  canUnqualify = false;
  qualityFlags?: ReferentialRef[];

  readonly qualityFlagToColor = qualityFlagToColor;
  protected readonly network = inject(NetworkService);
  private readonly connection = inject(ConnectionSequence);
  private readonly accounts = inject(AccountService);
  private readonly settings = inject(LocalSettingsService);
  private readonly userEvents = inject(UserEventService);
  private readonly referentialRefs = inject(ReferentialRefService);
  private readonly alerts = inject(AlertController);
  private readonly toasts = inject(ToastController);
  private readonly translate = inject(TranslateService);
  private readonly changes = inject(ChangeDetectorRef);
  private readonly destroyRef = inject(DestroyRef);
  private qualityService?: DataQualityService<T>;
  private synchroService?: DataSynchroService<RootDataEntity>;
  private controlling = false;

  constructor() {
    addIcons({ caretDown, checkmark, checkmarkCircle, cloudUpload, ribbon, warning });
  }

  ngOnInit(): void {
    if (!this.editor) throw new Error("Missing mandatory 'editor' input!");
    const service = this.service ?? this.editor.service;
    if (!isDataQualityService<T>(service)) {
      throw new Error("Missing mandatory 'dataService' input!");
    }
    this.qualityService = service;
    if (isRootDataSynchroService(service)) this.synchroService = service;
    merge(
      this.editor.onUpdateView,
      this.accounts.onLogin,
      this.network.onNetworkStatusChanges,
      this.connection.onReadable,
    )
      .pipe(takeUntilDestroyed(this.destroyRef))
      .subscribe(() => this.updateView(this.editor.data));
  }

  /** True when nothing is wrong with the record; otherwise the editor shows what is. */
  async control(_event?: Event, options?: FormUpdateOptions): Promise<boolean> {
    return !!(await this.act(() => this.findNoError(), options));
  }

  /** The observer has entered everything. A refusal shows what an office asks for, at sea too. */
  async terminate(event?: Event, options?: FormUpdateOptions): Promise<boolean> {
    const terminate = async () => {
      if (!(await this.findNoError()) || event?.defaultPrevented) {
        if (this.editor.isOnFieldMode) this.editor.usageMode = 'DESK';
        return false;
      }
      console.info('[quality] Terminate entity input...');
      await this.editor.whileClosed(async () => {
        const terminated = await this.qualityService!.terminate(this.editor.data!);
        if (options?.emitEvent === false) this.data = terminated;
        else await this.editor.updateView(terminated);
      }, options);
      return true;
    };
    return !!(await this.act(terminate, options));
  }

  /** Sends a record of the device. The page then goes on with that of the server. */
  async synchronize(event?: Event): Promise<void> {
    if (isNil(this.data?.id) || this.data.id >= 0) throw new Error('Need a local trip');
    await this.act(async () => {
      if (!(await goOnline(this.network, () => this.synchronize()))) return;
      if (!(await this.findNoError()) || event?.defaultPrevented) return;
      console.info('[quality] Synchronizing entity...');
      const path = location.pathname;
      await this.editor.whileClosed(async () => this.showSent(await this.send(), path));
    });
  }

  async validate(event?: Event): Promise<void> {
    await this.act(async () => {
      if (!(await this.findNoError()) || event?.defaultPrevented) return;
      console.info('[quality] Mark entity as validated...');
      await this.editor.whileClosed(async () =>
        this.editor.updateView(await this.qualityService!.validate(this.editor.data!)),
      );
    });
  }

  async unvalidate(_event?: Event): Promise<void> {
    await this.act(async () => {
      if (!(await this.mayDropQuality())) return;
      // Whoever was typing when others have validated the record keeps the state that he has seen.
      const answer = await this.qualityService!.unvalidate(this.data!.clone());
      await this.editor.showChecked(answer);
    });
  }

  async qualify(_event: Event | undefined, qualityFlagId: number): Promise<void> {
    await this.act(async () => {
      const answer = await this.qualityService!.qualify(this.data!.clone(), qualityFlagId);
      await this.editor.showChecked(answer);
    });
  }

  /** Asks again what may be done with the record. */
  updateView(data?: T | null): void {
    if (this.controlling) return;
    this.data = data ?? this.data ?? this.editor.data;
    this.loading = isNil(this.data?.id);
    this.updateActions();
    this.changes.markForCheck();
    if (this.canQualify || (this.canUnqualify && !this.qualityFlags)) void this.loadQualityFlags();
  }

  async loadQualityFlags(): Promise<void> {
    const filter = { entityName: 'QualityFlag', statusId: StatusIds.ENABLE };
    try {
      const { data } = await this.referentialRefs.loadAll(0, 100, 'id', 'asc', filter, {
        fetchPolicy: 'cache-first',
      });
      this.qualityFlags = data.map((flag) => {
        const named = flag.clone();
        named.label = this.getI18nQualityFlag(flag.id) ?? flag.label;
        return named;
      });
      this.changes.markForCheck();
    } catch (error) {
      console.error('[quality] Cannot load the quality flags', error);
    }
  }

  /** A translation key. */
  getI18nQualityFlag(qualityFlagId?: number, flags?: ReferentialRef[]): string | undefined {
    const listed = flags?.find(({ id }) => id === qualityFlagId)?.label;
    const known = QualityFlags.find(({ id }) => id === qualityFlagId)?.label;
    return listed ?? (known && `QUALITY.QUALITY_FLAGS.${known}`);
  }

  private updateActions(): void {
    const { data } = this;
    const isKnown = !this.loading && data instanceof DataEntity;
    const canWrite = isKnown && this.qualityService!.canUserWrite(data);
    const canSupervise = canWrite && this.accounts.isSupervisor();
    const isLocal = (data?.id ?? 0) < 0;
    const isDirty = data?.synchronizationStatus === SynchronizationStatusEnum.DIRTY;
    const isReady = data?.synchronizationStatus === SynchronizationStatusEnum.READY_TO_SYNC;
    const { controlDate, validationDate } = data ?? {};
    const hasLevel = !!data && isQualified(data);

    const canEnter = canWrite && !this.editor.isParentValidated;
    this.canControl = canEnter && ((isLocal && isDirty) || !controlDate);
    this.canTerminate = this.canControl && (!isLocal || isDirty);
    this.canSynchronize = canWrite && !!this.synchroService && isLocal && isReady;
    this.canValidate = canSupervise && !isLocal && !!controlDate && !validationDate;
    this.canUnvalidate = canSupervise && !!controlDate && !!validationDate;
    this.canQualify = canSupervise && !!validationDate && !hasLevel;
    this.canUnqualify = canSupervise && !!validationDate && hasLevel;
  }

  /** Nothing else can be asked for meanwhile: a second tap would send or complete the record twice. */
  private async act<R>(
    action: () => Promise<R>,
    options?: FormUpdateOptions,
  ): Promise<R | undefined> {
    if (this.busy) return undefined;
    this.busy = true;
    this.changes.markForCheck();
    try {
      return await action();
    } catch (error) {
      this.showError(error);
      return undefined;
    } finally {
      this.busy = false;
      this.changes.markForCheck();
      if (options?.emitEvent !== false) this.updateView(this.editor.data);
    }
  }

  private async findNoError(): Promise<boolean> {
    // A save within shows the record anew: the card waits for what the control says.
    this.controlling = true;
    try {
      const entity = await this.editor.saveAndGetDataIfValid();
      if (!entity) return false;
      console.debug(`[quality] Control ${entity.__typename}`);
      const errors = await this.editor.whileClosed(() => this.qualityService!.control(entity), {
        emitEvent: false,
      });
      if (!errors) {
        this.data = entity;
        return true;
      }
      this.showError({ message: 'QUALITY.ERROR.INVALID_FORM', details: { errors } });
      this.editor.markAsTouched({ emitEvent: true });
      return false;
    } finally {
      this.controlling = false;
    }
  }

  /** On a phone, it stands above the form, and the card below. */
  private showError(error: unknown): void {
    if (isFollowing(error)) return this.showToast({ type: 'info', message: error.message });
    this.editor.setError(error);
    void this.editor.scrollToTop();
  }

  private async send(): Promise<T> {
    const data = this.editor.data!;
    const service = this.synchroService!;
    try {
      return (await service.synchronize(data)) as T;
    } catch (error) {
      if (isFollowing(error) || isBeyondHelp(error)) throw error;
      // After a failure of the server, it may arrive by itself before its user asks for help.
      const context = () => service.load(data.id!, { withChildren: true, toEntity: false });
      void this.userEvents.showToastErrorWithContext({ error: error as AppError, context });
      throw error;
    }
  }

  /** It is no more on the device, whatever follows. */
  private async showSent(sent: T, formerPath: string): Promise<void> {
    await this.settings.removePageHistory(formerPath);
    await this.editor.updateView(sent, { updateRoute: true });
    const notice = await this.synchroService!.findNoticeOfSent?.([sent]);
    this.showToast({ type: 'info', message: 'INFO.SYNCHRONIZATION_SUCCEED', ...notice });
  }

  /** Taking back the validation takes the quality level, too. */
  private async mayDropQuality(): Promise<boolean> {
    if (!isQualified(this.data!)) return true;
    const label = this.getI18nQualityFlag(this.data!.qualityFlagId, this.qualityFlags);
    const flag = this.translate.instant(label ?? 'QUALITY.QUALITY_FLAG');
    const message = 'QUALITY.CONFIRM_DROP_FLAG';
    const { alerts, translate } = this;
    return !!(await Alerts.askConfirmation(message, alerts, translate, undefined, { flag }));
  }

  private showToast(options: ShowToastOptions): void {
    void Toasts.show(this.toasts, this.translate, { ...options, showCloseButton: true });
  }
}
