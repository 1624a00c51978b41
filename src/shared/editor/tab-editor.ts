import {
  afterNextRender,
  Directive,
  inject,
  Injector,
  Input,
  OnInit,
  Optional,
  ViewChild,
} from '@angular/core';
import { MatTabChangeEvent, MatTabGroup } from '@angular/material/tabs';
import { ActivatedRoute, NavigationExtras, Params, Router } from '@angular/router';
import { AlertController, IonContent, ToastController } from '@ionic/angular';
import { TranslateService } from '@ngx-translate/core';
import { AppFormUtils } from '@core/form/app-form-utils';
import { FormUpdateOptions } from '@core/form/child-form';
import { toInt } from '@core/functions';
import { Alerts } from '@core/messages/alerts';
import { ShowToastOptions, ToastResult, Toasts } from '@core/messages/toasts';
import { DataServiceOptions } from '@core/services/data-service';
import { AppForm } from '@shared/forms/app-form';
import { GestureEvent } from '@shared/gestures/gestures.directive';
import { CHANGES_SETTLED, LeavablePage } from '@shared/routing/unsaved-changes.guard';
import { AppTable } from '@shared/table/app-table';
import { FormButtonsBar } from '@shared/toolbar/form-buttons-bar.component';
import { ToolbarComponent } from '@shared/toolbar/toolbar.component';
import { CompositeForm, unwrap } from './composite-form';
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

const BACK_DELAY = 300;
const INK_BAR_DELAY = 500;
/** Goes with the navigation that writes the selected tab into the address. */
const TAB_SHOWN = Symbol();

/**
 * Base of pages and components made of tabs. Mirrors the selected tab in the address, and asks before unsaved changes are
 * lost; the page's route needs the guard `confirmUnsavedChanges` for that. Loading and saving are up to the subclass.
 */
@Directive()
export abstract class AppTabEditor extends CompositeForm implements LeavablePage, OnInit {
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
  override loading = true;

  /** The user has decided about the changes, or they have no object any more: the page can be left. */
  protected changesSettled = false;
  /** The page is on its way out: another navigation would call that off. */
  protected leaving = false;
  private openQuestion?: Promise<boolean | undefined>;

  abstract get isNewData(): boolean;
  abstract load(id?: number, options?: DataServiceOptions): Promise<unknown>;
  /** Gives true when everything is saved. */
  abstract save(event?: Event, options?: DataServiceOptions): Promise<boolean>;
  abstract reload(): Promise<unknown>;

  constructor(@Optional() options?: AppTabEditorOptions) {
    super();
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

  ngOnInit(): void {
    this.queryTabIndexParamName ||= 'tab';
    if (this.tabGroup && this.hasAddress) {
      this.follow(this.route.queryParams, (params) => this.followAddress(params));
    }
    if (this.appToolbar) {
      this.follow(this.appToolbar.onBackClick, (event) => this.onBackClick(event));
    }
    if (this.formButtonsBar) {
      this.follow(this.formButtonsBar.onBack, (event) => this.onBackClick(event));
    }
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
      info: TAB_SHOWN,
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

  /**
   * Takes the way back into its own hands; the route's guard asks about unsaved changes. The field that was left last may
   * still be looking for what its text means: only a page without changes goes at once.
   */
  onBackClick(event: Event): void {
    if (event.defaultPrevented) return;
    event.preventDefault();
    this.later(() => void this.appToolbar?.goBack(), this.dirty ? BACK_DELAY : 0);
  }

  async confirmLeave(): Promise<boolean> {
    if (this.changesSettled || !this.dirty) return true;
    await this.waitWhilePending();
    const save = await this.askAboutChanges(this.valid, 'CONFIRM.SAVE_BEFORE_CLOSE');
    return save ? this.saveBeforeLeave() : save === false;
  }

  async cancel(_event?: Event): Promise<void> {
    if (this.dirty) await this.reloadWithConfirmation();
  }

  async reloadWithConfirmation(confirmed?: boolean): Promise<void> {
    const asks = !confirmed && this.dirty;
    if (asks && !(await Alerts.askToDropChanges(this.alertCtrl, this.translate))) return;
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
    const save = await this.askAboutChanges();
    return save ? this.save(event, options) : save === false;
  }

  unload(options?: FormUpdateOptions): void {
    if (this.debug) console.debug('[tab-page] Unloading data...');
    this.loading = true;
    this.selectedTabIndex = 0;
    this.children.map(unwrap).forEach((child) => {
      if (child instanceof AppForm) child.reset(null, options);
      else if (child instanceof AppTable) child.dataSource?.disconnect();
    });
  }

  async scrollToTop(duration = 500): Promise<void> {
    if (this.content) return this.content.scrollToTop(duration);
    console.warn(`[tab-editor] Cannot scroll to top. (no 'ion-content' in ${this.logName})`);
    window.scrollTo({ top: 0, behavior: 'smooth' });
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

  /**
   * True: save them. False: give them up. Nothing: stay. A page that was closed meanwhile, as by a validation, can't be
   * saved. After a double tap, both get the answer to one question: a second one would save what was just given up.
   */
  private askAboutChanges(canSave = true, message?: string): Promise<boolean | undefined> {
    const { alertCtrl, translate } = this;
    const ask = async () => {
      if (canSave && this.enabled)
        return Alerts.askSaveBeforeLeave(alertCtrl, translate, undefined, message);
      return (await Alerts.askToDropChanges(alertCtrl, translate)) ? false : undefined;
    };
    return (this.openQuestion ??= ask().finally(() => (this.openQuestion = undefined)));
  }

  /**
   * Opens another page, once the user has decided about the changes here. Who has left during a wait, as for the server, is
   * at work elsewhere by now, and stays there.
   */
  protected async openPage(path: unknown[], extras?: NavigationExtras): Promise<void> {
    if (this.destroyed) return;
    await this.router.navigate(path, { ...extras, info: CHANGES_SETTLED });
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
      // The address comes after the tab: meanwhile, another one may have been selected.
      const isLate = this.router.getCurrentNavigation()?.extras.info === TAB_SHOWN;
      if (index !== undefined && !isLate) {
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

  private setLoading(loading: boolean, options?: FormUpdateOptions): void {
    if (this.loading === loading) return;
    this.loading = loading;
    if (options?.emitEvent !== false) this.markForCheck();
    if (!loading) this.later(() => this.showSelectedTab(), INK_BAR_DELAY);
  }
}
