import {
  afterNextRender,
  ChangeDetectorRef,
  Directive,
  inject,
  Injector,
  Input,
  OnDestroy,
  OnInit,
  Optional,
  ViewChild,
} from '@angular/core';
import { FormGroup } from '@angular/forms';
import { MatTabChangeEvent, MatTabGroup } from '@angular/material/tabs';
import { ActivatedRoute, Params, Router } from '@angular/router';
import { AlertController, IonContent, ToastController } from '@ionic/angular';
import { TranslateService } from '@ngx-translate/core';
import { Subscription } from 'rxjs';
import { AppFormHolder } from '@core/form/app-form-holder';
import { AppFormUtils } from '@core/form/app-form-utils';
import { ChildForm, FormUpdateOptions } from '@core/form/child-form';
import { toInt } from '@core/functions';
import { ShowToastOptions, ToastResult, Toasts } from '@core/messages/toasts';
import { Entity } from '@core/model';
import { DataServiceOptions } from '@core/services/data-service';
import { AppForm } from '@shared/forms/app-form';
import { GestureEvent } from '@shared/gestures/gestures.directive';
import { LeavablePage } from '@shared/routing/unsaved-changes.guard';
import { AppTable } from '@shared/table/app-table';
import { FormButtonsBar } from '@shared/toolbar/form-buttons-bar.component';
import { ToolbarComponent } from '@shared/toolbar/toolbar.component';
import { EditorFooter } from './editor-footer.component';
import { EditorToolbar } from './editor-toolbar.component';

/** What a page chooses for its tabs. A page may provide them to the editors inside it. */
export abstract class AppTabEditorOptions {
  tabCount?: number;
  tabGroupAnimationDuration?: string;
  /** Swiping on a touch screen changes the tab. */
  enableSwipe?: boolean;
}

export interface SelectTabOptions {
  realignInkBar?: boolean;
  emitEvent?: boolean;
}

type Answer = 'cancel' | 'abort' | 'save';

const ANSWER_BUTTONS: Record<Answer, { key: string; cssClass?: string }> = {
  cancel: { key: 'COMMON.BTN_CANCEL', cssClass: 'secondary' },
  abort: { key: 'COMMON.BTN_ABORT_CHANGES', cssClass: 'secondary' },
  save: { key: 'COMMON.BTN_SAVE' },
};

const BACK_DELAY = 300;
const INK_BAR_DELAY = 500;

/**
 * Base of pages and components made of tabs. Mirrors the selected tab in the address, tells how all forms and tables of
 * the page stand together, and asks before unsaved changes are lost; the page's route needs the guard
 * `confirmUnsavedChanges` for that. Loading and saving are up to the subclass.
 */
@Directive()
export abstract class AppTabEditor implements ChildForm, LeavablePage, OnInit, OnDestroy {
  protected readonly cd = inject(ChangeDetectorRef);
  protected readonly route = inject(ActivatedRoute);
  protected readonly router = inject(Router);
  protected readonly alertCtrl = inject(AlertController);
  protected readonly translate = inject(TranslateService);
  /** Given by subclasses that show toasts. */
  protected readonly toastController?: ToastController;
  protected readonly viewInjector = inject(Injector);

  /** Query parameter that holds the selected tab: "tab" unless given. */
  @Input() queryTabIndexParamName?: string;

  @ViewChild('tabGroup', { static: true }) tabGroup?: MatTabGroup;
  @ViewChild(ToolbarComponent, { static: true }) private readonly plainToolbar?: ToolbarComponent;
  @ViewChild(EditorToolbar, { static: true }) private readonly editorToolbar?: EditorToolbar;
  @ViewChild(FormButtonsBar, { static: true }) private readonly plainButtonsBar?: FormButtonsBar;
  @ViewChild(EditorFooter, { static: true }) private readonly editorFooter?: EditorFooter;
  @ViewChild(IonContent, { static: true }) content?: IonContent;

  tabCount: number;
  tabGroupAnimationDuration: string;
  enableSwipe: boolean;
  selectedTabIndex = 0;
  queryParams: Params = {};
  loading = true;
  /** A save was tried and refused, or failed. */
  submitted = false;
  error: string | null = null;
  debug = false;

  /** The user has decided about the changes, or they have no object any more: the page can be left. */
  protected changesSettled = false;
  /** The page is on its way out: another navigation would call that off. */
  protected leaving = false;
  protected destroyed = false;

  /** Changes that no child form knows of. */
  protected ownDirty = false;

  private _children: ChildForm[] = [];
  private readonly subscription = new Subscription();
  private _enabled = false;

  abstract get isNewData(): boolean;
  abstract load(id?: number, options?: DataServiceOptions): Promise<unknown>;
  /** Gives true when everything is saved. */
  abstract save(event?: Event, options?: DataServiceOptions): Promise<boolean>;
  abstract reload(): Promise<unknown>;

  constructor(@Optional() options?: AppTabEditorOptions) {
    this.tabCount = options?.tabCount ?? 1;
    this.tabGroupAnimationDuration = options?.tabGroupAnimationDuration ?? '200ms';
    this.enableSwipe = options?.enableSwipe ?? true;
  }

  get appToolbar(): ToolbarComponent | undefined {
    return this.plainToolbar ?? this.editorToolbar?.toolbar();
  }
  get formButtonsBar(): FormButtonsBar | undefined {
    return this.plainButtonsBar ?? this.editorFooter?.buttonsBar();
  }

  get children(): readonly ChildForm[] {
    return this._children;
  }
  /** Those of the editors inside it, too. */
  get tables(): AppTable<Entity>[] {
    return this._children.map(unwrap).flatMap((child) => {
      if (child instanceof AppTabEditor) return child.tables;
      return child instanceof AppTable ? [child] : [];
    });
  }

  get dirty(): boolean {
    return this.ownDirty || this._children.some((child) => child.dirty);
  }
  get valid(): boolean {
    return this._children.every((child) => !child.enabled || child.valid);
  }
  get invalid(): boolean {
    return this._children.some((child) => child.enabled && child.invalid);
  }
  get pending(): boolean {
    return this._children.some((child) => child.pending);
  }
  get empty(): boolean {
    return this._children.every((child) => child.empty);
  }
  get enabled(): boolean {
    return this._enabled;
  }
  get disabled(): boolean {
    return !this.enabled;
  }

  ngOnInit(): void {
    this.queryTabIndexParamName ||= 'tab';
    if (this.tabGroup && this.hasAddress) {
      this.registerSubscription(
        this.route.queryParams.subscribe((params) => this.followAddress(params)),
      );
    }
    if (this.appToolbar) {
      this.registerSubscription(
        this.appToolbar.onBackClick.subscribe((event) => this.onBackClick(event)),
      );
    }
    if (this.formButtonsBar) {
      this.registerSubscription(
        this.formButtonsBar.onBack.subscribe((event) => this.onBackClick(event)),
      );
    }
  }

  ngOnDestroy(): void {
    this.destroyed = true;
    this.subscription.unsubscribe();
  }

  /** @param child a form, a table, another editor, or a function that gives one as soon as it exists */
  addChildForm(child: ChildForm | (() => ChildForm | null | undefined)): this {
    if (!child) throw new Error('Trying to register an undefined child form');
    this._children.push(typeof child === 'function' ? new AppFormHolder(child) : child);
    return this;
  }

  addChildForms(children?: (ChildForm | (() => ChildForm | null | undefined))[]): this {
    children?.forEach((child) => this.addChildForm(child));
    return this;
  }

  protected removeChildForms(): void {
    this._children = [];
  }

  disable(options?: FormUpdateOptions): void {
    this._enabled = false;
    this._children.forEach((child) => child.disable(options));
    this.refreshAfterChange(options);
  }

  enable(options?: FormUpdateOptions): void {
    this._enabled = true;
    this._children.forEach((child) => child.enable(options));
    this.refreshAfterChange(options);
  }

  markAsPristine(options?: FormUpdateOptions): void {
    this.error = null;
    this.submitted = false;
    this.ownDirty = false;
    this._children.forEach((child) => child.markAsPristine(options));
    this.refreshAfterChange(options);
  }

  markAsUntouched(options?: FormUpdateOptions): void {
    this._children.forEach((child) => child.markAsUntouched(options));
    this.refreshAfterChange(options);
  }

  markAsTouched(options?: FormUpdateOptions): void {
    this._children.forEach((child) => child.markAsTouched(options));
    this.refreshAfterChange(options);
  }

  markAsDirty(options?: FormUpdateOptions): void {
    this.ownDirty = true;
    this.refreshAfterChange(options);
  }

  markAsLoading(options?: FormUpdateOptions): void {
    this.setLoading(true, options);
  }

  markAsLoaded(options?: FormUpdateOptions): void {
    this.setLoading(false, options);
  }

  /** Writes the new tab into the address. Gives false when it stands there already. */
  onTabChange(event: MatTabChangeEvent, paramName = this.queryTabIndexParamName): boolean {
    if (!paramName || !this.hasAddress) return true;
    if (this.leaving || Number(this.queryParams[paramName] || 0) === event.index) return false;

    this.queryParams = { ...this.queryParams, [paramName]: event.index };
    if (paramName === 'tab') delete this.queryParams['subtab'];
    void this.router.navigate(['.'], {
      relativeTo: this.route,
      queryParams: this.queryParams,
      replaceUrl: true,
    });
    return true;
  }

  onSubTabChange(event: MatTabChangeEvent): boolean {
    return this.onTabChange(event, 'subtab');
  }

  /** Opens the next enabled tab. Gives true when the swipe changes the tab. */
  onSwipeTab(event?: GestureEvent): boolean {
    if (!this.enableSwipe || !event || event.srcEvent.defaultPrevented) return false;
    if (event.pointerType !== 'touch') return false;
    const step = { swipeleft: 1, swiperight: -1 }[event.type as string];
    if (!step) {
      console.error('[tab-page] Unknown swipe action: ' + event.type);
      return false;
    }
    const index = this.findEnabledTab(step);
    if (index === undefined) return false;
    this.later(() => {
      this.selectedTabIndex = index;
      this.markForCheck();
    });
    return true;
  }

  setSelectedTabIndex(index: number, options?: SelectTabOptions): void {
    this.selectedTabIndex = Math.max(0, Math.min(index, this.tabCount - 1));
    if (options?.emitEvent !== false) this.markForCheck();
    if (options?.realignInkBar === false) return;
    this.later(() => {
      if (!this.tabGroup) return;
      this.tabGroup.selectedIndex = this.selectedTabIndex;
      this.tabGroup.realignInkBar();
    });
  }

  /** Takes the way back into its own hands, a little later; the route's guard asks about unsaved changes. */
  onBackClick(event: Event): void {
    if (event.defaultPrevented) return;
    event.preventDefault();
    this.later(() => void this.appToolbar?.goBack(), BACK_DELAY);
  }

  async confirmLeave(): Promise<boolean> {
    if (this.changesSettled || !this.dirty) return true;
    await this.waitWhilePending();
    const answer = this.valid
      ? await this.ask('CONFIRM.SAVE_BEFORE_CLOSE', ['cancel', 'abort', 'save'])
      : await this.ask('CONFIRM.CANCEL_CHANGES', ['abort', 'cancel']);
    return answer === 'save' ? this.saveBeforeLeave() : answer === 'abort';
  }

  async cancel(_event?: Event): Promise<void> {
    if (this.dirty) await this.reloadWithConfirmation();
  }

  async reloadWithConfirmation(confirmed?: boolean): Promise<void> {
    if (!confirmed && this.dirty) {
      const answer = await this.ask('CONFIRM.CANCEL_CHANGES', ['abort', 'cancel']);
      if (answer !== 'abort') return;
    }
    void this.scrollToTop();
    const { enabled } = this;
    this.disable();
    await this.reload();
    // It has failed, and the changes are still there. Locked, they could be saved without a check.
    if (enabled && this.disabled && this.dirty) this.enable();
  }

  /** For actions on what is saved. Gives false when the user wants to stay, or when the save failed. */
  async saveIfDirtyAndConfirm(event?: Event, options?: DataServiceOptions): Promise<boolean> {
    if (!this.dirty) return true;
    const answer = await this.ask('CONFIRM.SAVE', ['cancel', 'abort', 'save']);
    return answer === 'save' ? this.save(event, options) : answer === 'abort';
  }

  unload(options?: FormUpdateOptions): void {
    if (this.debug) console.debug('[tab-page] Unloading data...');
    this.loading = true;
    this.selectedTabIndex = 0;
    this._children.map(unwrap).forEach((child) => {
      if (child instanceof AppForm) child.reset(null, options);
      else if (child instanceof AppTable) child.dataSource?.disconnect();
    });
  }

  async scrollToTop(duration = 500): Promise<void> {
    if (this.content) return this.content.scrollToTop(duration);
    console.warn(`[tab-editor] Cannot scroll to top. (no 'ion-content' in ${this.logName})`);
    window.scrollTo({ top: 0, behavior: 'smooth' });
  }

  /** Tells in the console why the page is not valid. */
  logFormErrors(): void {
    if (this.debug) {
      console.debug('[root-editor-form] Page not valid. Checking where (forms, tables)...');
    }
    this._children.map(unwrap).forEach((child) => {
      if (child instanceof AppTabEditor) child.logFormErrors();
      else if (child instanceof AppForm) void logErrorsOf(child);
      else if (child instanceof AppTable && child.invalid) {
        logErrors(child.editedRow?.validator, child);
      }
    });
  }

  async showToast(options: ShowToastOptions): Promise<ToastResult | void> {
    if (!this.toastController) {
      throw new Error("Missing toastController in component's constructor");
    }
    return Toasts.show(this.toastController, this.translate, options);
  }

  async waitWhilePending(): Promise<void> {
    await AppFormUtils.waitWhilePending(this);
  }

  /** Keeps a subscription until the page is destroyed. */
  registerSubscription(subscription: Subscription): Subscription {
    this.subscription.add(subscription);
    return subscription;
  }

  unregisterSubscription(subscription: Subscription): void {
    this.subscription.remove(subscription);
  }

  /** The address may name a disabled tab. Which tabs are, shows only once they have been drawn for the page's data. */
  protected leaveDisabledTab(): void {
    if (this.destroyed) return;
    this.markForCheck();
    afterNextRender(
      () => {
        if (!this.destroyed && this.isTabDisabled(this.selectedTabIndex)) {
          this.setSelectedTabIndex(0);
        }
      },
      { injector: this.viewInjector },
    );
  }

  protected markForCheck(): void {
    this.cd.markForCheck();
  }

  /** Runs on a later turn, unless the page is gone by then. */
  protected later(task: () => void, delay = 0): void {
    const timer = setTimeout(task, delay);
    this.registerSubscription(new Subscription(() => clearTimeout(timer)));
  }

  /** Saves while a navigation waits for the answer. */
  protected async saveBeforeLeave(): Promise<boolean> {
    this.leaving = true;
    const saved = await this.saveAll();
    // The browser first returns to this page's entry of its history; only then can that entry be changed.
    this.later(() => {
      this.leaving = false;
      if (!saved && this.tabGroup) {
        this.onTabChange({ index: this.selectedTabIndex } as MatTabChangeEvent);
      }
    }, BACK_DELAY);
    return saved;
  }

  /** Gives true when nothing is left to save. */
  protected saveAll(): Promise<boolean> {
    return this.save();
  }

  /** False in a modal, whose address is that of the page below it. */
  protected get hasAddress(): boolean {
    return this.route !== this.router.routerState?.root;
  }

  protected get logName(): string {
    return this.constructor.name;
  }

  private followAddress(params: Params): void {
    const name = this.queryTabIndexParamName!;
    this.queryParams = { ...params };
    if (this.tabCount > 1) {
      // 0 is the initial tab: it leaves the selected one as it is.
      const index = toInt(params[name]) || undefined;
      this.queryParams[name] = index;
      if (index !== undefined) {
        this.selectedTabIndex = index;
        this.markForCheck();
        if (!this.loading) this.leaveDisabledTab();
      }
    }
    this.later(() => this.tabGroup?.realignInkBar(), INK_BAR_DELAY);
  }

  /** On a phone. Tabs that come with the data push it out: Material looks for it only when another is selected. */
  private showSelectedTab(): void {
    this.tabGroup?._tabHeader?._scrollToLabel(this.selectedTabIndex);
    this.markForCheck();
  }

  /** Seen from the selected tab, and round the end. */
  private findEnabledTab(step: number): number | undefined {
    for (let count = 1; count < this.tabCount; count++) {
      const index = (this.selectedTabIndex + count * (this.tabCount + step)) % this.tabCount;
      if (!this.isTabDisabled(index)) return index;
    }
    return undefined;
  }

  private isTabDisabled(index: number): boolean {
    return this.tabGroup?._tabs?.get(index)?.disabled ?? false;
  }

  private async ask(messageKey: string, answers: Answer[]): Promise<string | undefined> {
    const alert = await this.alertCtrl.create({
      header: this.translate.instant('CONFIRM.ALERT_HEADER'),
      message: this.translate.instant(messageKey),
      buttons: answers.map((role) => ({
        role,
        text: this.translate.instant(ANSWER_BUTTONS[role].key),
        cssClass: ANSWER_BUTTONS[role].cssClass,
      })),
    });
    await alert.present();
    return (await alert.onDidDismiss()).role;
  }

  private setLoading(loading: boolean, options?: FormUpdateOptions): void {
    if (this.loading === loading) return;
    this.loading = loading;
    if (options?.emitEvent !== false) this.markForCheck();
    if (!loading) this.later(() => this.showSelectedTab(), INK_BAR_DELAY);
  }

  private refreshAfterChange(options?: FormUpdateOptions): void {
    if (!this.loading && options?.emitEvent !== false) this.markForCheck();
  }
}

/** The form behind a child that was given as a function. */
function unwrap(child: ChildForm): ChildForm {
  return child instanceof AppFormHolder ? child.delegate : child;
}

async function logErrorsOf(form: AppForm<unknown>): Promise<void> {
  if (form.empty || form.valid) return;
  if (form.pending) {
    console.warn(`[root-editor-form] [${nameOf(form)}] - pending form state`);
    await AppFormUtils.waitWhilePending(form);
    if (!form.invalid) return;
  }
  logErrors(form.form, form);
}

function logErrors(group: FormGroup | null | undefined, child: ChildForm): void {
  if (group) AppFormUtils.logFormErrors(group, `[root-editor-form] [${nameOf(child)}] `);
}

function nameOf(child: ChildForm): string {
  return child.constructor.name.toLowerCase();
}
