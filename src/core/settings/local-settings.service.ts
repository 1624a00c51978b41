/*
 * Keeps one settings record in memory and mirrors it as a JSON text in the key-value storage. The
 * record is built in layers: defaults in the constructor, then what the device reports, then the
 * stored record, so stored values can be relied on only after `start()` has resolved. `apply`
 * replaces the record, asks for a write and emits it on `onChange`, while other setters edit it in
 * place. Delayed writes pass through a debounced queue, and each finished write signals the other
 * tabs, which read the record again and put their own unsaved fields back on top.
 */
import { inject, Injectable, Injector } from '@angular/core';
import { Platform } from '@ionic/angular/platform';
import { ToastController } from '@ionic/angular/toast-controller';
import { TranslateService } from '@ngx-translate/core';
import { Dayjs } from 'dayjs';
import { debounce, filter, fromEvent, Observable, race, Subject, timer } from 'rxjs';
import { ENVIRONMENT, LatLongFormat } from '@core/config/environment';
import {
  optionAsBoolean,
  optionAsInt,
  optionAsNumbers,
  optionAsStrings,
} from '@core/config/option-values';
import { TabLogin } from '@core/account/tab-login';
import { pageHidden } from '@core/device/page-hidden';
import { hasTouchInterface } from '@core/device/touch-interface';
import {
  DateValue,
  fromDateISOString,
  getPropertyByPath,
  isNil,
  isNilOrBlank,
  toBoolean,
  toDateISOString,
} from '@core/functions';
import { Toasts } from '@core/messages/toasts';
import { Peer } from '@core/network/peer';
import { KeyValueStorage } from '@core/storage/key-value-storage';
import { FormFieldDefinition } from '@core/form/form-field-definition';
import {
  DEFAULT_LOCAL_SETTINGS,
  HistoryPageReference,
  LOCAL_SETTINGS_OPTIONS,
  LocalSettings,
  OfflineFeature,
  PageSettings,
  SETTINGS_STORAGE_KEY,
  UsageMode,
} from './local-settings';
import { indexOfFeature, readFeature } from './offline-features';
import {
  addPage,
  PageHistoryOptions,
  removePage,
  shortenHistory,
  toHistoryPage,
} from './page-history';

export interface ApplySettingsOptions {
  /** Write now and wait for it. */
  persistImmediate?: boolean;
  /**
   * Only an explicit `false` keeps `onChange` silent; left out, the event is sent.
   */
  emitEvent?: boolean;
}

/**
 * Each new request starts this delay again, so a burst of changes ends in one write.
 */
const PERSIST_DELAY_MS = 2000;
/** In the browser's local storage, of whose changes the other tabs are told. */
const WRITTEN_KEY = 'brenthal-settings';
const DEFAULT_DISPLAY_ATTRIBUTES = ['label', 'name'];

/** Keeps the settings of this installation, in memory and on the device. */
@Injectable({ providedIn: 'root' })
export class LocalSettingsService {
  private readonly storage = inject(KeyValueStorage);
  private readonly platform = inject(Platform);
  private readonly translate = inject(TranslateService);
  private readonly injector = inject(Injector);
  private readonly environment = inject(ENVIRONMENT);
  private readonly tabLogin = inject(TabLogin);
  /**
   * Must stand below `environment`, which it reads while the fields are initialised. The injected
   * defaults are spread last and so win over the built-in ones; without a provider, `null` is
   * spread, which adds nothing.
   */
  private readonly defaults: LocalSettings = {
    accountInheritance: true,
    locale: this.environment.defaultLocale,
    latLongFormat: this.environment.defaultLatLongFormat ?? 'DDMM',
    pageHistoryMaxSize: 3,
    ...inject(DEFAULT_LOCAL_SETTINGS, { optional: true }),
  };

  private data: LocalSettings = {};
  /**
   * Shared by callers that come while the first start is still running, so the record is restored
   * once.
   */
  private starting?: Promise<LocalSettings>;
  private _started = false;
  /**
   * Set with each request to write and cleared when a write begins; tells `followOtherTab` whether
   * this tab has something to keep.
   */
  private isUnsaved = false;
  /** The record that the device has, as far as this tab knows. */
  private written = '{}';
  private readonly changes = new Subject<LocalSettings>();
  private readonly persistRequests = new Subject<void>();

  readonly onChange: Observable<LocalSettings> = this.changes.asObservable();
  readonly optionDefs: FormFieldDefinition[] = Object.values(
    inject(LOCAL_SETTINGS_OPTIONS, { optional: true }) ?? {},
  );

  constructor() {
    this.resetData();
    // Racing the timer against `pageHidden` writes at once when the page is hidden, since the tab
    // may not live long enough for the timer.
    this.persistRequests
      .pipe(debounce(() => race(timer(PERSIST_DELAY_MS), pageHidden)))
      .subscribe(() => this.persistNow());
    // The browser sends this event to the other tabs, not to the one that wrote, so a tab does not
    // follow itself. Before the start there is nothing to follow: `restore` reads the record
    // anyway.
    fromEvent<StorageEvent>(window, 'storage')
      .pipe(filter(({ key }) => key === WRITTEN_KEY && this._started && this.tabLogin.isCurrent))
      .subscribe(() => void this.followOtherTab());
  }

  get started(): boolean {
    return this._started;
  }

  /** The record itself: `apply` replaces it. */
  get settings(): LocalSettings {
    return this.data;
  }

  get locale(): string {
    return this.data.locale || this.translationLocale;
  }

  get latLongFormat(): LatLongFormat {
    return this.data.latLongFormat || 'DDMM';
  }

  /**
   * A stored mode wins over the one that follows from the device.
   */
  get usageMode(): UsageMode {
    return this.data.usageMode || (this.mobile ? 'FIELD' : 'DESK');
  }

  get mobile(): boolean {
    return toBoolean(this.data.mobile, this.platform.is('mobile'));
  }

  /**
   * Edits the record in place, without an event or a write. `takeStored` drops the stored value,
   * so the choice does not outlast a restart.
   */
  set mobile(value: boolean) {
    this.data.mobile = value;
  }

  get touchUi(): boolean {
    return !!this.data.touchUi;
  }

  set touchUi(value: boolean) {
    this.data.touchUi = value;
  }

  /**
   * Gives the record's own array, or a new empty one that is not yet part of the record. Whoever
   * edits it must hand it back through `applyProperty`.
   */
  get pageHistory(): HistoryPageReference[] {
    return this.data.pageHistory ?? [];
  }

  start(): Promise<LocalSettings> {
    if (this._started) return Promise.resolve(this.data);
    this.starting ??= this.restore();
    return this.starting;
  }

  ready(): Promise<LocalSettings> {
    return this.start();
  }

  isUsageMode(mode: UsageMode): boolean {
    return this.usageMode === mode;
  }

  isOnFieldMode(mode?: UsageMode): boolean {
    return (mode || this.usageMode) === 'FIELD';
  }

  /** Lists that are not named in the changes stay the same objects. */
  async apply(changes: Partial<LocalSettings>, options?: ApplySettingsOptions): Promise<void> {
    // The copy is shallow, and a key that is given as `undefined` clears its field.
    this.data = { ...this.data, ...changes };
    // An immediate write turns the record into text before the event goes out, so what listeners
    // change in response is not in it. Waiting comes last: listeners are told even when the write
    // fails.
    const writing = this.persistLocally(options?.persistImmediate);
    if (options?.emitEvent !== false) this.changes.next(this.data);
    await writing;
  }

  applyProperty<K extends keyof LocalSettings>(
    field: K,
    value: LocalSettings[K],
    options?: ApplySettingsOptions,
  ): Promise<void> {
    return this.apply({ [field]: value }, options);
  }

  getProperty(option: string | FormFieldDefinition, defaultValue?: unknown): string | undefined {
    const definition = typeof option === 'string' ? undefined : option;
    const key = definition?.key ?? (option as string);
    // The stored value comes first, then the caller's default, then the definition's. An empty
    // stored text counts as a value; `null` and `undefined` do not.
    const value = this.data.properties?.[key] ?? defaultValue ?? definition?.defaultValue;
    return (value ?? undefined) as string | undefined;
  }

  getPropertyAsBoolean(
    option: string | FormFieldDefinition,
    defaultValue?: unknown,
  ): boolean | undefined {
    return optionAsBoolean(this.getProperty(option, defaultValue));
  }

  getPropertyAsInt(
    option: string | FormFieldDefinition,
    defaultValue?: unknown,
  ): number | undefined {
    return optionAsInt(this.getProperty(option, defaultValue));
  }

  getPropertyAsNumbers(
    option: string | FormFieldDefinition,
    defaultValue?: unknown,
  ): number[] | undefined {
    return optionAsNumbers(this.getProperty(option, defaultValue));
  }

  getPropertyAsStrings(
    option: string | FormFieldDefinition,
    defaultValue?: unknown,
  ): string[] | undefined {
    return optionAsStrings(this.getProperty(option, defaultValue));
  }

  /** In memory only: the value reaches the device with the next write of the record. */
  setProperty(option: string | FormFieldDefinition, value: unknown): void {
    const key = typeof option === 'string' ? option : option.key;
    this.data.properties ??= {};
    // Stored as text: 5 becomes "5" and [1, 2] becomes "1,2". `undefined` brings the default back,
    // and JSON leaves such a key out of the written record.
    this.data.properties[key] = isNil(value) ? undefined : String(value);
  }

  /** What the user wants to see of the items of a list field. */
  getFieldDisplayAttributes(fieldName: string, defaultAttributes?: string[]): string[] {
    return (
      this.getPropertyAsStrings(`brenthal.field.${fieldName}.attributes`) ??
      defaultAttributes ??
      DEFAULT_DISPLAY_ATTRIBUTES
    );
  }

  registerOption(definition: FormFieldDefinition): void {
    if (this.optionDefs.some(({ key }) => key === definition.key)) {
      throw new Error(`Additional additional property {${definition.key}} already define.`);
    }
    this.debug(`Adding additional property {${definition.key}}`);
    // The list was built from the values of the injected map, so the map itself stays as it was.
    this.optionDefs.push(definition);
  }

  registerOptions(definitions?: FormFieldDefinition[]): void {
    // A duplicate key throws and ends the loop; the definitions before it stay registered.
    definitions?.forEach((definition) => this.registerOption(definition));
  }

  getPageSettings<T = PageSettings>(pageId: string, settingName?: string): T | undefined {
    return getPropertyByPath<T>(this.data.pages?.[pageKey(pageId)], settingName);
  }

  /** @param settingName without a dot; the value stands for all settings of the page when there is none */
  async savePageSetting(pageId: string, value: unknown, settingName?: string): Promise<void> {
    // Edits the record in place: the write is delayed and `onChange` says nothing.
    const pages = (this.data.pages ??= {});
    const key = pageKey(pageId);
    if (settingName) (pages[key] ??= {})[settingName] = value;
    else pages[key] = value as PageSettings;
    await this.persistLocally();
  }

  getPageFieldDefaultValue<T = unknown>(pageId: string, fieldName: string): T | undefined {
    return this.getPageSettings<T>(pageId, `field.${fieldName}.defaultValue`);
  }

  getOfflineFeature<F = Record<string, unknown>>(name: string): OfflineFeature<F> | undefined {
    const features = this.data.offlineFeatures;
    if (!features?.length) return undefined;
    if (!name) throw new Error("Missing 'featureName' argument");
    // An unknown name gives index -1 and thus `undefined`. Case does not matter, as the name is
    // lowered for the search.
    const feature = features[indexOfFeature(features, name)];
    return feature ? (readFeature(feature) as OfflineFeature<F>) : undefined;
  }

  getOfflineFeatureLastSyncDate(name: string): Dayjs | undefined {
    return fromDateISOString(this.getOfflineFeature(name)?.lastSyncDate);
  }

  hasOfflineFeature(name?: string): boolean {
    return name ? !!this.getOfflineFeature(name) : !!this.data.offlineFeatures?.length;
  }

  saveOfflineFeature<F = Record<string, unknown>>(feature: OfflineFeature<F>): void {
    // Changes the caller's object, which the list then keeps. `indexOfFeature` compares object
    // names as they stand, so a name with capitals would not be found again.
    feature.name = feature.name.toLowerCase();
    const features = (this.data.offlineFeatures ??= []);
    const index = indexOfFeature(features, feature.name);
    // Replaces the entry, even an old text one, or appends. With two entries and no match,
    // `splice(2, 1, feature)` removes nothing and adds a third.
    features.splice(index < 0 ? features.length : index, 1, feature as OfflineFeature);
    this.persistNow();
  }

  /** @param date when the import began: what the server has changed since then is not in it */
  markOfflineFeatureAsSync(name: string, date: DateValue = new Date()): void {
    // An existing entry keeps its filter; an unknown name gets a new entry with just the date.
    const feature = this.getOfflineFeature(name) ?? { name };
    this.saveOfflineFeature({ ...feature, lastSyncDate: toDateISOString(date) });
  }

  /** Makes the lists offer a new import. Without any feature, nobody could log in offline. */
  outdateOfflineFeatures(): void {
    if (!this.data.offlineFeatures?.length) return;
    // The date becomes 1970-01-01T00:00:00.000Z, and old text entries turn into objects on the
    // way.
    this.data.offlineFeatures = this.data.offlineFeatures.map((feature) => ({
      ...readFeature(feature),
      lastSyncDate: new Date(0).toISOString(),
    }));
    this.persistNow();
  }

  async addToPageHistory(page: HistoryPageReference, options?: PageHistoryOptions): Promise<void> {
    const history = this.pageHistory;
    // A page without path or title throws here, before the history is touched.
    addPage(history, toHistoryPage(page, options));
    // Comes after adding, so the last entry gives way: with a maximum of 3 and three pages, a new
    // one in front pushes out the third. `Infinity` removes nothing.
    shortenHistory(history, this.data.pageHistoryMaxSize ?? Infinity);
    await this.applyProperty('pageHistory', history);
  }

  async removePageHistory(path: string): Promise<boolean> {
    const history = this.pageHistory;
    const removed = removePage(history, path);
    if (removed) await this.applyProperty('pageHistory', history);
    return removed;
  }

  clearPageHistory(): Promise<void> {
    return this.applyProperty('pageHistory', [], { persistImmediate: true });
  }

  async restoreLocally(): Promise<LocalSettings> {
    return this.takeStored(await this.readStored());
  }

  /** Without the flag, the record is written once nothing has changed for a while. */
  async persistLocally(immediate?: boolean): Promise<void> {
    this.isUnsaved = true;
    if (immediate) await this.persist();
    else this.persistRequests.next();
  }

  /**
   * Keeps fields that neither the defaults nor the list below name, such as `pages` and
   * `offlineFeatures`. Nothing is written, and the event is left out when the constructor calls
   * this.
   */
  resetData(): void {
    this.data = {
      ...this.data,
      ...this.defaults,
      locale: this.translationLocale,
      mobile: undefined,
      usageMode: undefined,
      pageHistory: [],
      peerUrl: Peer.fromObject(this.environment.defaultPeer)?.url,
    };
    if (this._started) this.changes.next(this.data);
  }

  private get translationLocale(): string {
    return (
      this.translate.getCurrentLang() ||
      this.translate.getFallbackLang() ||
      this.defaults.locale ||
      this.environment.defaultLocale
    );
  }

  private async restore(): Promise<LocalSettings> {
    console.info('[settings] Starting settings...');
    await this.platform.ready();
    // Device values go in first, so that a stored `usageMode` can replace the one derived here.
    this.data.mobile = this.mobile;
    this.data.touchUi = this.mobile || hasTouchInterface(this.platform);
    this.data.usageMode = this.mobile ? 'FIELD' : 'DESK';
    await this.restoreLocally();
    // Set last: until then `persistNow` writes nothing, and the event from `takeStored` reaches
    // listeners while `started` is still false.
    this._started = true;
    return this.data;
  }

  /** What cannot be read counts as none: the next write replaces it, and nobody is locked out of the application. */
  private async readStored(): Promise<LocalSettings | undefined> {
    try {
      return parseSettings(await this.storage.get<string>(SETTINGS_STORAGE_KEY));
    } catch (error) {
      console.error('[settings] Unable to read the stored settings. Using the defaults', error);
      // Not awaited, so the start does not depend on the message being shown.
      Toasts.show(this.injector.get(ToastController), this.translate, {
        type: 'warning',
        message: 'SETTINGS.ERROR.UNREADABLE',
        showCloseButton: true,
      }).catch((toastError) => console.error('[settings] Cannot show an error', toastError));
      return undefined;
    }
  }

  /** Also for what the user is told at once: he may switch the device off in the next moment. */
  private persistNow(): void {
    // Before the stored record has been read, a write would replace it with defaults.
    if (!this._started) return;
    this.persist().catch((error) => console.error('[settings] Unable to store', error));
  }

  private async persist(): Promise<void> {
    // The pages that somebody else has opened are not to be written back.
    if (!this.tabLogin.isCurrent) return;
    this.debug('Store local settings');
    // Cleared before the wait, so a change made during the write marks the record as unsaved
    // again.
    this.isUnsaved = false;
    this.written = JSON.stringify(this.data);
    await this.storage.set(SETTINGS_STORAGE_KEY, this.written);
    // Only after the storage has finished, because the other tabs read it as soon as they are
    // told.
    tellOtherTabs();
  }

  /** Each tab writes the whole record: with an old one, it would undo what was set or imported in another. */
  private async followOtherTab(): Promise<void> {
    const stored = await this.readStored();
    // The flag is read after the wait, so changes made during the reading are kept too.
    this.takeStored(stored, this.isUnsaved ? this.unsavedFields() : {});
  }

  private takeStored(stored?: LocalSettings, unsaved: LocalSettings = {}): LocalSettings {
    if (stored) {
      console.info('[settings] Restoring previous settings...');
      // The device itself knows these two.
      delete stored.mobile;
      delete stored.touchUi;
      Object.assign(this.data, stored);
    }
    // Taken before the unsaved fields return, so they still differ from it and are found next
    // time. With "fr" stored and "en" unsaved here, `written` holds "fr" and the record "en".
    this.written = JSON.stringify(this.data);
    Object.assign(this.data, unsaved);
    this.changes.next(this.data);
    return this.data;
  }

  private unsavedFields(): LocalSettings {
    // Compares whole top-level fields as JSON text, which also finds lists edited in place and
    // treats a Dayjs time like its stored ISO text.
    const written = JSON.parse(this.written);
    return Object.fromEntries(
      Object.entries(this.data).filter(
        ([field, value]) => JSON.stringify(value) !== JSON.stringify(written[field]),
      ),
    );
  }

  private debug(message: string): void {
    if (!this.environment.production) console.debug(`[settings] ${message}`);
  }
}

function tellOtherTabs(): void {
  try {
    // The event fires only when the value changes, hence a random one; it carries no settings.
    localStorage.setItem(WRITTEN_KEY, String(Math.random()));
  } catch (error) {
    console.warn('[settings] Unable to tell other tabs', error);
  }
}

/**
 * "/trips/new" becomes "__trips__new"; reading and saving must both use this form.
 */
function pageKey(pageId: string): string {
  return pageId.replace(/\//g, '__');
}

function parseSettings(text: string | null): LocalSettings | undefined {
  if (isNilOrBlank(text)) return undefined;
  // Texts such as "null" or "5" parse well but are no record, so they end in the error below and
  // `readStored` reports them.
  const value: unknown = JSON.parse(text);
  if (value && typeof value === 'object') return value as LocalSettings;
  throw new Error('Not a record');
}
