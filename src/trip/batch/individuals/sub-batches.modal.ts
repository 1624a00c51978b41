import {
  AfterViewInit,
  booleanAttribute,
  Component,
  inject,
  Input,
  OnInit,
  signal,
  ViewChild,
} from '@angular/core';
import { MatMenuTrigger } from '@angular/material/menu';
import { IonContent } from '@ionic/angular';
import { isObservable, Observable, of } from 'rxjs';
import { AudioProvider } from '@core/device/audio-provider';
import { escapeHtmlParameters, isTypedIn } from '@core/functions';
import { Alerts } from '@core/messages/alerts';
import { SetRecordOptions } from '@data/measurement/base-measurements.table';
import { PmfmColumnComponent } from '@data/measurement/pmfm-column.component';
import { TableElement } from '@shared/table/table-element';
import { TABLE_IMPORTS } from '@shared/table/table.imports';
import { Batch } from '@trip/model/batch';
import { BatchGroup } from '@trip/model/batch-group';
import { SubBatch } from '@trip/model/sub-batch';
import { SubBatchForm } from './sub-batch.form';
import { ResetFormOptions, SubBatchesTable } from './sub-batches.table';

const HIGHLIGHT_DURATION = 1500;

/** An individual that is back in the form. */
interface Correction {
  row: TableElement<SubBatch>;
  /** What the form was ready for, and will be again. */
  next: SubBatch;
}

/**
 * The individuals of one species, entered one after the other. Its result are those of all species, or nothing when there
 * is no change.
 */
@Component({
  selector: 'app-sub-batches-modal',
  templateUrl: './sub-batches.modal.html',
  styleUrl: './sub-batches.modal.scss',
  imports: [PmfmColumnComponent, SubBatchForm, TABLE_IMPORTS],
})
export class SubBatchesModal extends SubBatchesTable implements OnInit, AfterViewInit {
  @Input() parentGroup?: BatchGroup | null;
  /** Of all species. */
  @Input() availableSubBatches?: SubBatch[] | Observable<SubBatch[]>;
  /** Otherwise the title names the species. */
  @Input({ transform: booleanAttribute }) showParentGroup = true;
  @Input() onNewParentClick?: () => Promise<BatchGroup | null | undefined>;

  @ViewChild(IonContent) private readonly content?: IonContent;
  @ViewChild(MatMenuTrigger) private readonly rowMenu?: MatMenuTrigger;

  protected readonly closing = signal(false);
  protected readonly title = signal('');
  protected menuPlace = { x: 0, y: 0 };
  protected correction?: Correction;
  private readonly audio = inject(AudioProvider);
  private initialMaxRankOrder = 0;
  private highlight?: ReturnType<typeof setTimeout>;

  constructor() {
    super({ prependNewElements: true });
    this.inlineEdition = false;
    this.allowRowDetail = false;
    this.confirmBeforeDelete = true;
    this.defaultSortDirection = 'desc';
    this.setShowColumn('select', false);
    this.showCommentsColumn = false;
  }

  override ngOnInit(): void {
    if (this.initialized) return;
    super.ngOnInit();
    this.showForm = this.enabled;
    this.setShowColumn('parentGroup', this.showParentGroup);
    this.setShowColumn('actions', this.enabled);
    this.title.set(this.computeTitle());
    const { availableSubBatches: given = [] } = this;
    this.follow(isObservable(given) ? given : of(given), (list) => {
      // The table sorts its own.
      this.value = [...list];
      this.initialMaxRankOrder = this.getMaxRankOrder();
    });
    this.follow(this.onAfterDeletedRows, (rows) => {
      if (this.correction && rows.some((row) => this.isCorrected(row))) this.resetForm();
    });
  }

  override ngAfterViewInit(): void {
    super.ngAfterViewInit();
    if (this.disabled) return;
    this.resetForm(Object.assign(new SubBatch(), { parentGroup: this.parentGroup }));
    this.follow(this.form!.form.controls['parentGroup'].valueChanges, (parent) =>
      this.onParentChange(parent),
    );
  }

  /** The modal has come to rest: the panel of a field would have opened in the wrong place. */
  ionViewDidEnter(): void {
    const form = this.form!;
    if (this.mobile || this.disabled || form.dirty || isTypedIn(this.element)) return;
    form.focusFirstEmptyInput();
  }

  override getRowValidator(): null {
    return null;
  }

  /** The last individual stays on top. */
  override enableSort(): void {}

  /** Opens what can be done with a row. */
  override clickRow(event: Event | undefined, row: TableElement<SubBatch>): boolean {
    if (this.disabled || event?.defaultPrevented) return false;
    // The menu is for the selected row, which may have just been added.
    clearTimeout(this.highlight);
    this.selection.setSelection(row);
    const { left, bottom } = (event!.target as Element).getBoundingClientRect();
    const { clientX, clientY } = event as MouseEvent;
    this.menuPlace = { x: clientX || left, y: clientY || bottom };
    this.cd.detectChanges();
    this.rowMenu!.openMenu();
    return true;
  }

  /**
   * Takes an individual back into the form. One that is being typed there is submitted first; one whose measures were only
   * erased keeps them.
   */
  async correct(row: TableElement<SubBatch> | undefined = this.selection.selected[0]) {
    if (!row) throw new Error('Missing row argument, or a row selection.');
    const form = this.form!;
    const isErased = !!this.correction && form.invalid && !form.hasTypedMeasure;
    if (isErased) this.resetForm();
    else if (!(await this.submitEntry())) return;
    this.correction = { row, next: this.correction?.next ?? form.createNext(form.value) };
    this.selection.clear();
    form.value = this.toEntity(row, true);
    this.markForCheck();
    await this.content?.scrollToTop();
    form.focusMeasure();
  }

  override async doSubmitForm(event?: Event): Promise<boolean> {
    const { correction } = this;
    const isTaken = await super.doSubmitForm(event, correction?.row);
    // Otherwise it would come a second time, as another fish.
    if (!isTaken) this.correction = correction;
    return isTaken;
  }

  override resetForm(previous?: SubBatch, options?: ResetFormOptions): void {
    const { correction } = this;
    this.correction = undefined;
    super.resetForm(correction?.next ?? previous, options);
    this.markForCheck();
  }

  override async addEntityToTable(
    subBatch: SubBatch,
    options?: SetRecordOptions,
  ): Promise<TableElement<SubBatch>> {
    const row = await super.addEntityToTable(subBatch, options);
    this.onRowChanged(row);
    return row;
  }

  override async updateEntityToTable(
    subBatch: SubBatch,
    row: TableElement<SubBatch>,
    options?: SetRecordOptions,
  ): Promise<TableElement<SubBatch>> {
    const updated = await super.updateEntityToTable(subBatch, row, options);
    this.onRowChanged(updated);
    return updated;
  }

  /** Stays open when the entry that is being typed is invalid. */
  async close(event?: Event): Promise<void> {
    if (this.closing()) return;
    this.closing.set(true);
    try {
      if (!this.dirty || this.disabled) await this.modalCtrl.dismiss();
      else if (await this.submitEntry()) {
        await this.save();
        await this.modalCtrl.dismiss(this.value);
      }
    } catch (error) {
      event?.preventDefault();
      console.error('[sub-batches-modal] Could not save the individuals', error);
    } finally {
      this.closing.set(false);
    }
  }

  override async cancel(event?: Event): Promise<void> {
    if (this.closing()) return;
    const save =
      this.dirty &&
      this.enabled &&
      (await Alerts.askSaveBeforeLeave(this.alertCtrl, this.translate, event));
    if (save) await this.close(event);
    else if (save === false) await this.modalCtrl.dismiss();
  }

  override classOf(row: TableElement<SubBatch>): string {
    return (row.currentData.rankOrder ?? 0) > this.initialMaxRankOrder ? 'new' : '';
  }

  protected override get shownParents(): BatchGroup[] {
    return this.parentGroup ? [this.parentGroup] : this.parents;
  }

  /** Without their counts, only single individuals can be told from each other. */
  protected override isShown({ parentGroup, individualCount }: SubBatch): boolean {
    if (!this.parentGroup) return true;
    const isCountClear = this.showIndividualCount || (individualCount ?? 1) === 1;
    return isCountClear && Batch.equals(parentGroup, this.parentGroup);
  }

  protected override get hasTypedEntry(): boolean {
    return this.correction ? this.form!.dirty : super.hasTypedEntry;
  }

  protected override onInvalidForm(): void {
    if (this.isOnFieldMode) void this.audio.playBeepError();
    super.onInvalidForm();
    this.form!.error ??= 'COMMON.FORM.HAS_ERROR';
    // Who looks at the list would not see it.
    void this.content?.scrollToTop();
  }

  private get isOnFieldMode(): boolean {
    return this.settings.isOnFieldMode(this.usageMode);
  }

  private isCorrected(row: TableElement<SubBatch>): boolean {
    return this.toEntity(row).equals(this.toEntity(this.correction!.row));
  }

  private onRowChanged(row: TableElement<SubBatch>): void {
    if (this.isOnFieldMode) void this.audio.playBeepConfirm();
    this.selection.setSelection(row);
    this.markForCheck();
    clearTimeout(this.highlight);
    this.highlight = setTimeout(() => {
      this.selection.deselect(row);
      this.markForCheck();
    }, HIGHLIGHT_DURATION);
  }

  private async onParentChange(parent: BatchGroup | null): Promise<void> {
    if (!this.showParentGroup || !parent || Batch.equals(parent, this.parentGroup)) return;
    this.parentGroup = parent;
    try {
      if (this.hasUnsavedRows) await this.save();
    } catch (error) {
      console.error('[sub-batches-modal] Could not save the table', error);
      this.form!.error = 'ERROR.SAVE_DATA_ERROR';
      return;
    }
    this.updateColumns();
    this.onRefresh.emit();
  }

  private computeTitle(): string {
    const title = this.translate.instant('TRIP.BATCH.EDIT.INDIVIDUAL.TITLE');
    if (this.showParentGroup || !this.parentGroup) return title;
    const label = this.parentToString(this.parentGroup);
    const params = escapeHtmlParameters({ label });
    return this.translate.instant('TRIP.BATCH.EDIT.INDIVIDUAL.TITLE_PREFIX', params) + title;
  }
}
