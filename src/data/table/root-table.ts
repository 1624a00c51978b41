import { Directive, inject, Input, OnInit, Type } from '@angular/core';
import { FormGroup } from '@angular/forms';
import dayjs from 'dayjs';
import {
  asyncScheduler,
  BehaviorSubject,
  distinctUntilChanged,
  filter,
  lastValueFrom,
  map,
  tap,
  throttleTime,
} from 'rxjs';
import { AccountService } from '@core/account/account.service';
import { isNotNil, JobOptions, ObjectUtils } from '@core/functions';
import { plainReasonOf } from '@core/messages/plain-reason';
import { EntityUtils, personToString, StatusIds } from '@core/model';
import { ReferentialFilter } from '@core/model/referential-filter';
import { ConnectionType, NetworkService } from '@core/network/network.service';
import { goOnline } from '@core/network/require-online';
import { EntitiesStorage } from '@core/storage/entities-storage';
import { RootDataEntity } from '@data/model/root-data-entity';
import { RootFilter } from '@data/model/root-filter';
import { SynchronizationStatus } from '@data/model/synchronization-status';
import { askToDeleteUnanswered } from '@data/quality/ask-to-delete-unanswered';
import { RootDataSynchroService } from '@data/services/root-data-synchro.service';
import { PersonService } from '@referential/services/person.service';
import { ReferentialRefService } from '@referential/services/referential-ref.service';
import { FilterPanel } from '@shared/forms/filter-panel';
import { AppTable } from '@shared/table/app-table';
import { EntitiesTableDataSource } from '@shared/table/entities-table-data-source';
import { TableElement } from '@shared/table/table-element';
import { DeviceRecordsSender } from './device-records-sender';

export interface PrepareOfflineOptions {
  /** False: the list stays as it is. */
  toggleToOfflineMode?: boolean;
  showToast?: boolean;
}

interface FilterValue {
  synchronizationStatus?: SynchronizationStatus | null;
  [control: string]: unknown;
}

interface SendingSteps {
  terminate?: boolean;
  synchronize?: boolean;
}

const FILTER_SETTING_KEY = 'filter';
const IMPORT_CHECK_MINUTES = 10;
const PROGRESS_PERIOD_MS = 100;

/**
 * Base of the lists of root records. Such a list shows either those of the server or those made on this device, prepares
 * the device for work without network, and sends what was recorded there. Its rows are never edited in place.
 */
@Directive()
export abstract class AppRootTable<T extends RootDataEntity, F extends RootFilter>
  extends AppTable<T, F>
  implements OnInit
{
  /** By default for users. */
  @Input() canEdit?: boolean;
  /** By default for administrators. */
  @Input() canDelete?: boolean;
  /**
   * Holds whatever the user searches for. A list with one begins with the server's records, and neither takes the filter
   * of an earlier visit nor keeps its own.
   */
  @Input() ownFilter?: F;

  readonly synchronizationStatusList: readonly SynchronizationStatus[] = ['DIRTY', 'SYNC'];
  readonly $importProgression = new BehaviorSubject(0);
  isAdmin = false;
  offline = false;
  importing = false;
  filterIsEmpty = true;
  /** What was imported for work without network is older than what the server has. */
  showUpdateOfflineFeature = false;

  /** Has a control `synchronizationStatus`, without a field. Its value is kept for the next visit. */
  abstract readonly filterForm: FormGroup;
  /** The name under which the service notes its imports. */
  protected abstract readonly featureId: string;
  /** Ties the filter form to the list, once the table is initialised. */
  filterPanel!: FilterPanel<F>;

  protected readonly network = inject(NetworkService);
  protected readonly accountService = inject(AccountService);
  private readonly entities = inject(EntitiesStorage);
  private readonly sender: DeviceRecordsSender<T>;

  /** What the user wants to see. Without network it is the device's records all the same. */
  private chosenStatus: SynchronizationStatus | null = null;
  private hasOfflineData = false;

  constructor(
    columns: string[],
    dataType: Type<T>,
    protected readonly dataService: RootDataSynchroService<T, F>,
  ) {
    super(columns, new EntitiesTableDataSource<T, F>(dataType, dataService));
    this.sender = new DeviceRecordsSender(dataService);
    this.autoLoad = false;
    this.confirmBeforeDelete = true;
    this.saveBeforeSort = false;
    this.saveBeforeFilter = false;
    this.saveBeforeDelete = false;
  }

  /** The list's filter, from the form's value. */
  protected abstract toFilter(value: FormGroup['value']): F;
  /** Whatever the status. */
  protected abstract isFilterEmpty(filter: F | null | undefined): boolean;

  /** There is something to choose from: the list can show the server's records or the device's. */
  get hasOfflineMode(): boolean {
    return this.hasOfflineData || this.synchronizationStatus !== 'SYNC';
  }

  get synchronizationStatus(): SynchronizationStatus {
    return this.filterForm.controls['synchronizationStatus'].value || 'SYNC';
  }
  set synchronizationStatus(status: SynchronizationStatus) {
    void this.setSynchronizationStatus(status);
  }

  /** What the service is told when it imports. */
  protected get importOptions(): JobOptions {
    return { maxProgression: 100 };
  }

  get isLogin(): boolean {
    return this.accountService.isLogin();
  }

  get hasReadyToSyncSelection(): boolean {
    return this.canSend && this.selectedIds('READY_TO_SYNC').length > 0;
  }
  get hasDirtySelection(): boolean {
    return this.canSend && this.selectedIds('DIRTY').length > 0;
  }

  override ngOnInit(): void {
    super.ngOnInit();
    this.isAdmin = this.accountService.isAdmin();
    this.canEdit ??= this.accountService.isUser();
    this.canDelete ??= this.isAdmin;
    this.setShowColumn('select', !!this.canEdit);
    this.filterPanel = new FilterPanel<F>(this, this.filterForm, {
      toFilter: (value) => this.withStatus(this.toFilter(value)),
      reloadOnChange: () => this.mobile,
      store: () => this.storeFilter(),
    });
    this.registerSubscription(this.filterPanel.start());
    this.follow(this.onRefresh, () => this.onReload());
    this.offline = this.network.offline;
    this.follow(
      this.network.onNetworkStatusChanges.pipe(filter(isNotNil), distinctUntilChanged()),
      (type) => this.onNetworkStatusChanged(type),
    );
    this.follow(this.entities.onTakeOver, () => this.onOfflineDataOpened());
  }

  override clickRow(event: Event | undefined, row: TableElement<T>): boolean {
    this.highlightedRow = row;
    return super.clickRow(event, row);
  }

  /** Loads the list as the user left it. For the end of the subclass's initialisation. */
  async restoreFilterOrLoad(): Promise<void> {
    const { synchronizationStatus, ...criteria } = this.findStoredFilter();
    this.filterForm.patchValue(criteria, { emitEvent: false });
    // The panel applies no invalid value, and so would never load the list.
    if (this.filterForm.invalid) this.filterForm.reset(undefined, { emitEvent: false });
    await this.lookForOfflineData();
    const isEmpty = ObjectUtils.isEmpty(criteria, null, { blankStringLikeEmpty: true });
    this.chosenStatus ??=
      synchronizationStatus || (isEmpty && this.hasOfflineData ? 'DIRTY' : null);
    this.updateStatus();
    this.filterPanel.search();
  }

  async setSynchronizationStatus(status: SynchronizationStatus): Promise<void> {
    if (!status) return;
    const retry = () => this.setSynchronizationStatus(status);
    if (status === 'SYNC' && !(await goOnline(this.network, retry))) return;
    this.chosenStatus = status;
    this.showChosenStatus();
    this.storeFilter();
  }

  /** A view that the network takes away returns with it, unless the user has chosen another one meanwhile. */
  onNetworkStatusChanged(type: ConnectionType): void {
    const offline = type === 'none';
    if (offline === this.offline) return;
    this.offline = offline;
    this.markForCheck();
    if (this.statusToShow !== this.synchronizationStatus) this.showChosenStatus();
  }

  async toggleOfflineMode(_event?: Event): Promise<void> {
    await this.network.setForceOffline(this.network.online, { showToast: true });
    this.onRefresh.emit();
  }

  /**
   * Imports what work without network needs. True when that is done, false when it has failed, nothing when it was not
   * begun. The import goes on when the user leaves the list.
   */
  async prepareOfflineMode(
    _event?: Event,
    options?: PrepareOfflineOptions,
  ): Promise<boolean | undefined> {
    if (this.importing) return undefined;
    this.importing = true;
    this.$importProgression.next(0);
    this.resetError();
    this.markForCheck();
    const retry = () => this.prepareOfflineMode(undefined, options);
    try {
      if (!(await goOnline(this.network, retry))) return undefined;
      await this.runImport();
      this.hasOfflineData = true;
      this.showUpdateOfflineFeature = false;
      if (options?.toggleToOfflineMode !== false) await this.setSynchronizationStatus('DIRTY');
      if (options?.showToast !== false) this.tellImported();
      return true;
    } catch (error) {
      const reason = plainReasonOf(error, this.translate);
      this.setError({ message: 'NETWORK.ERROR.IMPORTATION_FAILED', messageParams: { reason } });
      return false;
    } finally {
      this.importing = false;
      this.markForCheck();
    }
  }

  /** Offers a new import when the reference data has changed on the server since the last one. */
  async checkUpdateOfflineNeed(): Promise<void> {
    const isNeeded = this.network.online && (await this.isImportOutdated());
    if (isNeeded === this.showUpdateOfflineFeature) return;
    this.showUpdateOfflineFeature = isNeeded;
    this.markForCheck();
  }

  /** Completes the selected records of the device. They stay there. */
  terminateSelection(): Promise<void> {
    return this.sendSelection({ terminate: true });
  }

  /** Sends the selected records of the device that are complete. */
  synchronizeSelection(): Promise<void> {
    return this.sendSelection({ synchronize: true });
  }

  terminateAndSynchronizeSelection(): Promise<void> {
    return this.sendSelection({ terminate: true, synchronize: true });
  }

  override async askDeleteConfirmation(event?: Event): Promise<boolean> {
    const records = this.selection.selected.map(({ currentData }) => currentData);
    const answer = await askToDeleteUnanswered(records, this.alertCtrl, this.translate, event);
    return answer ?? super.askDeleteConfirmation(event);
  }

  /** What is listed may lack details: saved from here, records would lose them. */
  override async save(): Promise<boolean> {
    return false;
  }

  /** Nor is there ever anything to save, not even after a deletion. */
  override markAsDirty(): void {
    // Stays pristine.
  }

  /** Those of `RootFilterFormComponent`. The place is of one of these levels. */
  protected registerFilterFields(locationLevelIds: number[]): void {
    const { injector, mobile } = this;
    const service = injector.get(ReferentialRefService);
    const register = (name: string, filter: Partial<ReferentialFilter>) =>
      this.registerAutocompleteField(name, { service, filter, mobile });
    register('program', { entityName: 'Program' });
    register('location', { entityName: 'Location', levelIds: locationLevelIds });
    register('department', { entityName: 'Department' });
    this.registerAutocompleteField('person', {
      service: injector.get(PersonService),
      filter: { statusIds: [StatusIds.TEMPORARY, StatusIds.ENABLE] },
      attributes: ['lastName', 'firstName', 'department.name'],
      displayWith: personToString,
      class: 'min-width-large',
      mobile,
    });
  }

  private get canSend(): boolean {
    return this.enabled && !this.loading && !this.selection.isEmpty();
  }

  private get statusToShow(): SynchronizationStatus {
    return this.offline ? 'DIRTY' : (this.chosenStatus ?? 'SYNC');
  }

  private selectedIds(status: SynchronizationStatus): number[] {
    return this.selection.selected
      .map(({ currentData }) => currentData)
      .filter((entity) => EntityUtils.isLocal(entity) && entity.synchronizationStatus === status)
      .map(({ id }) => id!);
  }

  private updateStatus(): void {
    this.filterForm.patchValue({ synchronizationStatus: this.statusToShow }, { emitEvent: false });
  }

  private withStatus(filter: F | null | undefined): F {
    const { ownFilter, synchronizationStatus } = this;
    return { ...filter, ...ownFilter, synchronizationStatus } as F;
  }

  /** Also while the form is invalid, whose value no search would apply. */
  private showChosenStatus(): void {
    this.updateStatus();
    this.resetError();
    this.applyFilter(this.withStatus(this.filter), { emitEvent: true });
  }

  private findStoredFilter(): FilterValue {
    if (this.ownFilter) return { synchronizationStatus: 'SYNC' };
    return this.settings.getPageSettings<FilterValue>(this.settingsId, FILTER_SETTING_KEY) ?? {};
  }

  private storeFilter(): void {
    if (this.ownFilter) return;
    const value: FilterValue = {
      ...this.filterForm.value,
      synchronizationStatus: this.chosenStatus,
    };
    void this.settings.savePageSetting(this.settingsId, value, FILTER_SETTING_KEY);
  }

  private onReload(): void {
    this.filterIsEmpty = this.isFilterEmpty(this.filter);
    this.filterForm.markAsUntouched();
    this.filterForm.markAsPristine();
    this.markForCheck();
    void this.lookForOfflineData();
    void this.checkUpdateOfflineNeed();
  }

  /** Another tab had the offline data until now. The load under way, if any, was refused for that. */
  private onOfflineDataOpened(): void {
    if (this.synchronizationStatus !== 'SYNC') this.onRefresh.emit();
  }

  /** A record made on the device meanwhile must be found. */
  private async lookForOfflineData(): Promise<void> {
    if (this.hasOfflineData) return;
    try {
      this.hasOfflineData = await this.dataService.hasOfflineData();
    } catch (error) {
      // The server's records can be shown all the same.
      console.error('[root-table] Cannot look for offline data', error);
    }
    this.markForCheck();
  }

  private async runImport(): Promise<void> {
    const progression = this.dataService.executeImport(this.importOptions).pipe(
      throttleTime(PROGRESS_PERIOD_MS, asyncScheduler, { leading: true, trailing: true }),
      map((progress) => Math.min(Math.trunc(progress), 100)),
      tap((progress) => this.$importProgression.next(progress)),
    );
    await lastValueFrom(progression, { defaultValue: 100 });
  }

  private tellImported(): void {
    const message = 'NETWORK.INFO.IMPORTATION_SUCCEED';
    void this.showToast({ type: 'info', message, showCloseButton: true });
  }

  private async isImportOutdated(): Promise<boolean> {
    const importDate = this.settings.getOfflineFeatureLastSyncDate(this.featureId);
    if (!importDate || Math.abs(dayjs().diff(importDate, 'minutes')) < IMPORT_CHECK_MINUTES) {
      return false;
    }
    const serverDate = await this.dataService.lastUpdateDate();
    if (!serverDate) return false;
    // A date in the future is that of a clock which was wrong, unless the server has given it.
    const isFuture = importDate.isAfter(dayjs()) && importDate.isAfter(serverDate);
    return isFuture || importDate.isBefore(serverDate);
  }

  /** A retry takes what is selected by then. */
  private async sendSelection(steps: SendingSteps): Promise<void> {
    const dirty = steps.terminate ? this.selectedIds('DIRTY') : [];
    const ready = steps.synchronize ? this.selectedIds('READY_TO_SYNC') : [];
    if (!this.canSend || dirty.length + ready.length === 0) return;
    this.markAsLoading();
    this.resetError();
    if (!(await goOnline(this.network, () => this.sendSelection(steps))))
      return this.markAsLoaded();
    const terminated = await this.sender.terminate(dirty, this.i18nColumnPrefix);
    if (steps.synchronize) await this.sender.synchronize([...ready, ...terminated]);
    this.selection.clear();
    this.onRefresh.emit();
  }
}
