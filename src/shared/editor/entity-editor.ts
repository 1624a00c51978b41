import { Location } from '@angular/common';
import {
  afterNextRender,
  AfterViewInit,
  Directive,
  ElementRef,
  inject,
  OnInit,
  viewChildren,
} from '@angular/core';
import { FormGroup } from '@angular/forms';
import { Params } from '@angular/router';
import { ToastController } from '@ionic/angular';
import { TranslateService } from '@ngx-translate/core';
import { merge, Subscription, take } from 'rxjs';
import { ENVIRONMENT } from '@core/config/environment';
import { FormUpdateOptions } from '@core/form/child-form';
import {
  AppError,
  appError,
  escapeHtml,
  framePainted,
  isNil,
  isNilOrBlank,
  isNotNil,
  messageOf,
} from '@core/functions';
import { Alerts } from '@core/messages/alerts';
import { escapeMessageParams } from '@core/messages/message-params';
import { plainReasonOf } from '@core/messages/plain-reason';
import { ProgressBarService } from '@core/messages/progress-bar.service';
import { Entity, EntitySource } from '@core/model/entity';
import { DateFormatPipe } from '@core/pipes/date.pipes';
import { DataServiceOptions, EditorDataService } from '@core/services/data-service';
import { UsageMode } from '@core/settings/local-settings';
import { EntitiesStorage } from '@core/storage/entities-storage';
import { overlayForm } from '@shared/forms/overlay-form';
import { showInvalidField } from '@shared/forms/show-invalid-field';
import { FollowingEditor } from './following-editor';
import { KeptFocus } from './kept-focus';
import { OwnTurn } from './own-turn.directive';
import { AppTabEditorOptions } from './tab-editor';

export abstract class AppEntityEditorOptions extends AppTabEditorOptions {
  /** Reload when the server tells of a change; by default as the build says. */
  enableListenChanges?: boolean;
  /** Route parameter that holds the identifier, named by the route's `pathIdParam` too: "id" unless given. */
  pathIdAttribute?: string;
  autoLoad?: boolean;
  /** In milliseconds. */
  autoLoadDelay?: number;
  /** Give a new entity its own address once it is saved. */
  autoUpdateRoute?: boolean;
  /** Open the next tab after the first save; by default not in the field. */
  autoOpenNextTab?: boolean;
  i18nPrefix?: string;
}

export interface UpdateViewOptions extends DataServiceOptions {
  /** False: only fill the forms. */
  emitEvent?: boolean;
  openTabIndex?: number;
  updateRoute?: boolean;
}

/** Details of an error that the application itself wrote as markup, such as a list of fields. */
export class MarkupDetails {
  constructor(readonly message: string) {}
}

const DETAILS_MAX_LENGTH = 70;
const DELETE_DELAY = 500;
/** The tab has to be there first. */
const TAB_DELAY = 300;
/** Until then, a phone shows the record on the open tab. */
const HIDDEN_TABS_DELAY = 1000;
/** For the styles: such a page shows no empty form. */
const WITHOUT_RECORD = 'without-record';

/**
 * Base of pages that edit one entity: loads it by the route, shows, saves and deletes it. What others do with it, and where
 * it is found, stand in the classes below.
 */
@Directive({ host: { class: WITHOUT_RECORD } })
export abstract class AppEntityEditor<T extends Entity>
  extends FollowingEditor<T>
  implements OnInit, AfterViewInit
{
  protected override readonly toastController = inject(ToastController);
  protected readonly dateFormat = inject(DateFormatPipe);
  private readonly location = inject(Location);
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;

  readonly i18nContext: { prefix: string; suffix: string };

  protected readonly options: AppEntityEditorOptions;
  private _usageMode?: UsageMode;
  /** Unset before the first view, null after that of a new entity. */
  private previousId?: number | null;
  private nextAttempt?: Subscription;
  /** The one that was open when the record could not be loaded: the first one tells why. */
  private tabBeforeFailure = 0;
  private readonly ownTurns = viewChildren(OwnTurn);
  private markAsDrawn!: () => void;
  /** Only then can the forms take a record, or the page show why there is none. */
  private readonly drawn = new Promise<void>((resolve) => (this.markAsDrawn = resolve));
  /** Those under way, from the user's wish to the new title of the page. */
  private readonly saves = new Set<Promise<boolean>>();
  private readonly progress = inject(ProgressBarService);
  /** During a save, which closes the page. */
  private focus?: KeptFocus;

  abstract get form(): FormGroup;
  protected abstract registerForms(): void;
  protected abstract setValue(data: T): void | Promise<void>;
  protected abstract canUserWrite(data: T): boolean;

  /** @param dataService none for an editor inside a page that loads and saves for it */
  protected constructor(
    protected readonly dataType: new () => T,
    protected readonly dataService: EditorDataService<T> | null,
    options?: AppEntityEditorOptions,
  ) {
    super(options);
    this.options = {
      enableListenChanges: inject(ENVIRONMENT, { optional: true })?.listenRemoteChanges === true,
      pathIdAttribute: 'id',
      autoLoad: true,
      autoLoadDelay: 0,
      autoUpdateRoute: true,
      i18nPrefix: '',
      ...options,
    };
    this.i18nContext = { prefix: this.options.i18nPrefix ?? '', suffix: '' };
    // The server answers while the page is drawn for the first time.
    if (this.loadsEarly) queueMicrotask(() => void this.loadFromRoute());
  }

  get service(): EditorDataService<T> | null {
    return this.dataService;
  }

  get usageMode(): UsageMode | undefined {
    return this._usageMode;
  }
  set usageMode(mode: UsageMode | undefined) {
    if (mode === this._usageMode) return;
    this._usageMode = mode;
    this.markForCheck();
  }

  /** Reset gives up the changes, or tries again to load what could not be loaded. */
  get canReset(): boolean {
    return !this.loading && !this.saving && (this.dirty || !this.data);
  }

  /** What was typed before others closed the record can only be given up. */
  get canSave(): boolean {
    return !this.loading && this.dirty && (this.enabled || this.saving);
  }

  get isOnFieldMode(): boolean {
    return this.settings.isOnFieldMode(this.usageMode);
  }

  override ngOnInit(): void {
    super.ngOnInit();
    this.options.autoOpenNextTab ??= !this.isOnFieldMode;
    this.registerForms();
    this.disable();
  }

  ngAfterViewInit(): void {
    const { autoLoad, autoLoadDelay } = this.options;
    this.later(() => this.ownTurns().forEach((turn) => turn.drawIfOpen()));
    this.later(() => this.markAsDrawn());
    this.later(() => this.drawAll(), HIDDEN_TABS_DELAY);
    if (autoLoad && !this.loadsEarly) this.later(() => void this.loadFromRoute(), autoLoadDelay);
  }

  override ngOnDestroy(): void {
    super.ngOnDestroy();
    this.title$.complete();
    this.focus?.giveBack();
    this.focus = undefined;
  }

  protected async onNewEntity(_data: T, _options?: DataServiceOptions): Promise<void> {}
  protected async onEntityLoaded(_data: T, _options?: DataServiceOptions): Promise<void> {}
  protected async onEntitySaved(_data: T): Promise<void> {}
  protected async onEntityDeleted(_data: T): Promise<void> {}

  async loadFromRoute(): Promise<void> {
    const { pathIdAttribute } = this.options;
    if (!this.route?.snapshot || isNilOrBlank(pathIdAttribute)) {
      throw new Error("Unable to load from route: missing 'route' or 'options.pathIdAttribute'.");
    }
    const params: Params = this.route.snapshot.params;
    const id = params[pathIdAttribute];
    await this.load(isNil(id) || id === 'new' ? undefined : Number(id), params);
  }

  /** Shows the entity of that identifier, or a new one. A failure is shown on the page. */
  async load(id?: number, options?: DataServiceOptions): Promise<void> {
    if (!this.dataService) throw new Error("Cannot load data: missing 'dataService'!");
    this.nextAttempt?.unsubscribe();
    this.error = null;
    this.loadOptions = options;
    try {
      if (isNil(id)) {
        const data = new this.dataType();
        this.usageMode = this.computeUsageMode(data);
        await this.onNewEntity(data, options);
        await this.updateView(data, { openTabIndex: 0, ...options });
      } else {
        const data = await this.fetch(id, options);
        if (this.destroyed) return;
        this.returnToTab();
        const shown = this.updateView(data, options);
        // Left to the framework, it may be drawn within the browser's frame: a phone would stand still for both.
        this.cd.detectChanges();
        await shown;
        this.onceShown(() => this.startListenRemoteChanges());
      }
    } catch (error) {
      this.setError(error);
      if (!this.data) {
        this.tabBeforeFailure ||= this.selectedTabIndex;
        this.title$.next(this.translate.instant('ERROR.LOAD_ERROR'));
        this.loadOnceReadable(id, options);
      }
      this.selectedTabIndex = 0;
    }
    this.markAsLoaded({ emitEvent: false });
    this.leaveDisabledTab();
  }

  async reload(): Promise<void> {
    this.markAsLoading();
    // Without data, the first load has failed: the route still knows what to load.
    await (this.data ? this.load(this.data.id, this.loadOptions) : this.loadFromRoute());
  }

  override async cancel(event?: Event): Promise<void> {
    if (this.data) await super.cancel(event);
    else await this.reload();
  }

  override unload(): void {
    this.form.reset();
    this.removeChildForms();
    this.registerForms();
    this.ownDirty = false;
    this.takeData(null);
    this.saving = false;
  }

  /** Ends once the page has its new address, if it gets one. */
  async updateView(data: T | null, options?: UpdateViewOptions): Promise<void> {
    const { previousId } = this;
    const idChanged = isNotNil(data?.id) && previousId !== undefined && previousId !== data.id;
    const isFirstId = idChanged && previousId === null;
    const { updateRoute, openTabIndex } = {
      updateRoute: this.options.autoUpdateRoute && idChanged && !this.loading,
      openTabIndex:
        this.options.autoOpenNextTab && isFirstId && this.selectedTabIndex < this.tabCount - 1
          ? this.selectedTabIndex + 1
          : undefined,
      ...options,
    };

    const wasLoading = this.loading;
    this.takeData(data);
    this.previousId = data?.id ?? null;
    if (data) this.showValue(data);
    if (options?.emitEvent === false || !data) return;

    this.markAsPristine();
    this.markAsUntouched();
    this.updateViewState(data);
    this.markAsUsable();
    if (!this.leaving) {
      if (updateRoute) await this.updateTabAndRoute(data, { openTabIndex });
      else this.updateTabIndex(openTabIndex);
      if (!wasLoading) this.leaveDisabledTab();
    }
    await this.updateTitle(data);
    this.onUpdateView.emit(data);
  }

  protected updateViewState(data: T, options?: FormUpdateOptions): void {
    if (this.canUserWrite(data)) {
      this.enable(options);
    } else {
      this.disable(options);
      this.tables.forEach((table) => table.enableSort());
    }
  }

  override markAsSaving(options?: FormUpdateOptions): void {
    this.focus ??= new KeptFocus(this.element.ownerDocument);
    super.markAsSaving(options);
  }

  override markAsSaved(options?: FormUpdateOptions): void {
    super.markAsSaved(options);
    // Only then are the fields open again.
    if (this.focus) afterNextRender(() => this.giveBackFocus(), { injector: this.viewInjector });
  }

  /** Gives true when everything is saved, also when there was nothing to save. Shows what went wrong otherwise. */
  save(_event?: Event, options?: DataServiceOptions): Promise<boolean> {
    return this.awaitBeforeLeave(this.saveOnce(options));
  }

  /** Who leaves the page during this save waits for it, and isn't asked what to do with the changes. */
  protected awaitBeforeLeave(saving: Promise<boolean>): Promise<boolean> {
    this.progress.increase();
    const save = saving.finally(() => {
      this.progress.decrease();
      this.saves.delete(save);
    });
    this.saves.add(save);
    return save;
  }

  /** A form that was not drawn yet doesn't know what it lacks, nor what it has to wait for. */
  override async waitWhilePending(): Promise<void> {
    this.drawAll();
    await super.waitWhilePending();
  }

  private async saveOnce(options?: DataServiceOptions): Promise<boolean> {
    let answer = this.answerWithoutSaving();
    if (answer === undefined) {
      await this.waitWhilePending();
      // Another save may have begun, or ended, meanwhile.
      answer = this.answerWithoutSaving();
    }
    if (answer !== undefined) return answer;
    if (this.invalid) {
      this.showInvalidFields();
      return false;
    }

    this.markAsSaving();
    this.error = null;
    this.log('Saving data...');
    try {
      // Before the page is disabled: a disabled table saves none of its rows.
      const data = await this.getValue();
      this.disable();
      await this.saveRecord(data, options);
      this.startListenRemoteChanges();
      this.submitted = false;
      return true;
    } catch (error) {
      this.showFailure(error);
      void this.scrollToTop();
      this.markAsDirty();
      this.enable();
      this.markAsSaved();
      void this.followConflict(error);
      return false;
    }
  }

  /** What is on its way to the server can no longer be given up. */
  override async confirmLeave(): Promise<boolean> {
    if (this.saves.size && this.dirty && !this.changesSettled) await this.saveBeforeLeave();
    return super.confirmLeave();
  }

  async saveAndClose(event?: Event): Promise<boolean> {
    const saved = await this.save(event);
    // Who has left meanwhile would be led one page further.
    if (saved && !this.leaving) await this.close(event);
    return saved;
  }

  /** What a save answers at once, when the page is busy or has nothing to save. */
  private answerWithoutSaving(): boolean | undefined {
    if (this.loading || this.saving) {
      this.log('Skip save: editor is busy (loading or saving)');
      return false;
    }
    // Closed meanwhile, it still shows what was typed.
    if (this.disabled && this.dirty) {
      void this.scrollToTop();
      return false;
    }
    if (this.dirty) return undefined;
    this.log('Skip save: editor not dirty');
    return true;
  }

  /** For actions on the stored entity. Gives nothing when it is not valid or could not be saved. */
  async saveAndGetDataIfValid(): Promise<T | undefined> {
    if (!this.valid) await this.waitWhilePending();
    if (this.invalid) {
      this.showInvalidFields();
      return undefined;
    }
    if (this.dirty && !(await this.save(new Event('save')))) return undefined;
    return this.data ?? undefined;
  }

  async close(event?: Event): Promise<void> {
    if (event?.defaultPrevented) return;
    event?.preventDefault();
    event?.stopPropagation();
    if (this.appToolbar?.canGoBack) await this.appToolbar.goBack();
    else await this.router.navigateByUrl(this.defaultBackHref ?? '/');
  }

  /**
   * Deletes the entity as it was last saved, whatever has been typed since. Gives false when it was not deleted, and
   * nothing when it was or when the user declined.
   */
  async delete(event?: Event): Promise<boolean | undefined> {
    if (this.loading || this.saving || !this.data) return false;
    if (!(await this.askDeleteConfirmation(event))) return undefined;
    this.log('Asking to delete...');
    this.markAsSaving();
    this.error = null;
    try {
      const { data } = this;
      this.disable();
      if (!this.isNewData) await this.requireService().delete(data);
      void this.onEntityDeleted(data);
      void this.removePageHistory();
    } catch (error) {
      this.showFailure(error);
      this.markAsSaved();
      this.enable();
      return false;
    }
    this.changesSettled = true;
    // The toolbar must know a way back that leads past what is gone.
    this.markForCheck();
    this.later(() => {
      if (this.appToolbar?.canGoBack) void this.appToolbar.goBack();
      else void this.router.navigateByUrl('/');
    }, DELETE_DELAY);
    return undefined;
  }

  protected async askDeleteConfirmation(event?: Event): Promise<boolean> {
    return !!(await Alerts.askDeleteConfirmation(this.alertCtrl, this.translate, event));
  }

  setError(error: unknown): void {
    if (isNil(error)) return;
    const { messageParams, details } = (isRecord(error) ? error : {}) as Partial<AppError>;
    const text = messageOf(error);
    console.error(`[data-editor] ${text}`, error);
    const translation: string = this.translate.instant(text, escapeMessageParams(messageParams));
    // A text without translation may come from anywhere.
    this.error =
      (translation === text ? escapeHtml(text) : translation) + describe(details, this.translate);
    this.markForCheck();
  }

  /** The first tab with an invalid form, or -1. */
  protected getFirstInvalidTabIndex(): number {
    return 0;
  }

  openFirstInvalidTab(): void {
    const index = this.getFirstInvalidTabIndex();
    if (index >= 0) this.updateTabIndex(index);
  }

  protected computeUsageMode(_data: T): UsageMode {
    return this.settings.isUsageMode('FIELD') ? 'FIELD' : 'DESK';
  }

  /**
   * The entity with what its form shows. A page on which a part of the entity can be replaced by a new one overrides this,
   * since that part keeps its identifier here.
   */
  protected async getJsonValueToSave(): Promise<EntitySource<T>> {
    return overlayForm(this.data, this.form) as EntitySource<T>;
  }

  /** Asked for once the value to save has been gathered. */
  protected getSaveOptions(options?: DataServiceOptions): DataServiceOptions | undefined {
    return options;
  }

  protected async getValue(): Promise<T> {
    const data = new this.dataType();
    data.fromObject(await this.getJsonValueToSave());
    return data;
  }

  protected override async saveBeforeLeave(): Promise<boolean> {
    const wasNew = this.isNewData;
    if (!(await super.saveBeforeLeave())) return false;
    // Going forward, the browser still stands on this page: a later Back must find the entity, not an empty form.
    const { trigger } = this.router.getCurrentNavigation() ?? {};
    if (wasNew && this.hasAddress && trigger === 'imperative') {
      this.location.replaceState(this.pagePath, '', this.location.getState());
    }
    return true;
  }

  protected override async saveAll(): Promise<boolean> {
    if (!this.saves.size) return super.saveAll();
    await Promise.all(this.saves);
    return !this.dirty;
  }

  private drawAll(): void {
    this.ownTurns().forEach((turn) => turn.draw());
  }

  /** The address names a stored entity. */
  private get loadsEarly(): boolean {
    const { autoLoad, autoLoadDelay, pathIdAttribute } = this.options;
    const id = this.route.snapshot?.params[pathIdAttribute!];
    return !!autoLoad && !autoLoadDelay && isNotNil(id) && id !== 'new';
  }

  /** From now on the user can type, and save: the address and the title, which may take a request, keep nobody waiting. */
  private markAsUsable(): void {
    this.markAsLoaded({ emitEvent: false });
    this.markAsSaved();
  }

  protected async fetch(id: number, options?: DataServiceOptions): Promise<T> {
    const loading = this.requireService().load(id, options);
    const data = await loading.finally(() => this.drawn);
    if (!data) {
      throw appError('DATA_NOT_FOUND_ERROR', 'ERROR.DATA_NO_FOUND');
    }
    this.usageMode = this.computeUsageMode(data);
    await this.onEntityLoaded(data, options);
    return data;
  }

  /** For what nobody sees: the record itself is drawn first. */
  protected onceShown(task: () => void): void {
    void framePainted().then(() => {
      if (!this.destroyed) task();
    });
  }

  /** The network may have been missing. */
  private loadOnceReadable(id?: number, options?: DataServiceOptions): void {
    const load = () => {
      this.markAsLoading();
      void this.load(id, options);
    };
    const { onTakeOver } = this.viewInjector.get(EntitiesStorage);
    this.nextAttempt = this.registerSubscription(
      merge(this.connection.onReadable, onTakeOver).pipe(take(1)).subscribe(load),
    );
  }

  private returnToTab(): void {
    if (this.tabBeforeFailure) this.updateTabIndex(this.tabBeforeFailure);
    this.tabBeforeFailure = 0;
  }

  /** Bound to the page, its class would change only with what is around it: the record was drawn, and hidden for a frame. */
  private takeData(data: T | null): void {
    this.data = data;
    this.element.classList.toggle(WITHOUT_RECORD, !data);
  }

  /** Not awaited: a form may wait for what the rest of the view brings. */
  private showValue(data: T): void {
    this.setValue(data)?.catch((error) => this.setError(error));
  }

  /** Fails only when the record was not saved. What could not be saved with it, or read after it, is told beside it. */
  private async saveRecord(data: T, options?: DataServiceOptions): Promise<void> {
    let failure: Partial<AppError> | undefined;
    // Each try gives another object: by the one that is shown, the service recognises the record.
    const saveOptions = { ...this.getSaveOptions(options), form: this.data ?? undefined };
    const saving = this.saveOverSame(data, saveOptions);
    const saved = await saving.catch((error) => {
      if (!error?.saved) throw error;
      failure = error;
      return error.saved as T;
    });
    this.keepIdentity(saved);
    await this.onEntitySaved(saved).catch((error) => (failure = error));
    const shown = this.updateView(saved, options);
    this.setError(failure ?? this.deletion);
    await shown;
  }

  /** Whatever fails after the server has saved, the next save must not create the entity again. */
  private keepIdentity({ id, updateDate }: T): void {
    if (this.data) Object.assign(this.data, { id, updateDate });
    const values = { id, updateDate: updateDate?.toISOString() };
    this.form.patchValue(values, { emitEvent: false });
  }

  private giveBackFocus(): void {
    const isTypedOn = this.focus?.giveBack();
    this.focus = undefined;
    if (isTypedOn) void this.showToast({ type: 'warning', message: 'INFO.TYPED_WHILE_SAVING' });
  }

  private showInvalidFields(): void {
    this.error = null;
    this.markAsTouched({ emitEvent: true });
    this.logFormErrors();
    this.openFirstInvalidTab();
    this.submitted = true;
    this.markForCheck();
    this.later(() => showInvalidField(this.element), TAB_DELAY);
  }

  private showFailure(error: unknown): void {
    this.submitted = true;
    this.setError(error);
    this.selectedTabIndex = 0;
  }

  private log(message: string): void {
    if (this.debug) console.debug('[data-editor] ' + message);
  }
}

function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null;
}

/** Smaller, below the message. Phones have no room for technical details. */
function describe(details: unknown, translate: TranslateService): string {
  if (details instanceof MarkupDetails) {
    return `<br/><small>${details.message}</small>`;
  }
  const reason = isRecord(details) && details['message'] ? details['message'] : details;
  if (typeof reason !== 'string' || !reason) return '';
  // What the server has said is shown as it stands, also when it looks like markup.
  const isOurs = translate.instant(reason) !== reason;
  const text = isOurs ? plainReasonOf(reason, translate) : reason;
  const shown =
    text.length < DETAILS_MAX_LENGTH ? text : text.slice(0, DETAILS_MAX_LENGTH - 3) + '...';
  return `<br/><small class="hidden-xs hidden-sm" title="${escapeHtml(text)}">${escapeHtml(shown)}</small>`;
}
