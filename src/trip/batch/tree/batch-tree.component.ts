/*
 * Edits one catch as a form for the whole, a table of species and, where shown, a table of
 * individuals. A catch that is set empties the tables at once, then waits for its turn, for the
 * options of the program and for the tables before it is shown. Saving takes a turn as well, reads
 * form and tables into a new tree and puts it in place of the former one. Loading, saving, filling
 * in and changes of the program share one queue, so none of them sees the tables half filled. The
 * program is followed separately, and its label is released to those who wait once its options are
 * applied or its reading has failed.
 */
import {
  AfterViewInit,
  booleanAttribute,
  Component,
  inject,
  Input,
  ViewChild,
} from '@angular/core';
import { FormGroup } from '@angular/forms';
import { MatTabChangeEvent } from '@angular/material/tabs';
import { addIcons } from 'ionicons';
import { fileTray, fish } from 'ionicons/icons';
import { BehaviorSubject, debounceTime, defer, filter, firstValueFrom, map, switchMap } from 'rxjs';
import { ChildForm, FormUpdateOptions } from '@core/form/child-form';
import { filterNotNil, isNil, isNilOrBlank, isNotNilOrBlank, Turns } from '@core/functions';
import { AcquisitionLevelCodes } from '@core/model/model-constants';
import { ConnectionSequence } from '@core/network/connection-sequence';
import { PlatformService } from '@core/platform/platform.service';
import { UsageMode } from '@core/settings/local-settings';
import { Program } from '@referential/model/program';
import { ProgramProperties } from '@referential/model/program-options';
import { ProgramRefService } from '@referential/services/program-ref.service';
import { AppTabEditor, SelectTabOptions } from '@shared/editor/tab-editor';
import { TabLabelComponent } from '@shared/editor/tab-label.component';
import { SharedModule } from '@shared/shared.module';
import { Batch } from '@trip/model/batch';
import { BatchUtils } from '@trip/model/batch-utils';
import { SubBatch } from '@trip/model/sub-batch';
import { AutoFillOptions, BatchGroupsTable } from '../groups/batch-groups.table';
import { SubBatchesTable } from '../individuals/sub-batches.table';
import { CatchBatchForm } from './catch-batch.form';
import { CatchSize, CatchTables, sizeOf } from './catch-tables';

const { CATCH_BATCH } = AcquisitionLevelCodes;
/**
 * Milliseconds without a further change among the species before the individuals are offered the
 * new list of parents.
 */
const PARENTS_DELAY = 400;

/**
 * Edits the catch of a fishing operation. Its owner sets `value`, and after `save()` reads it back: a new tree, while the
 * one that was given stays as it was.
 */
@Component({
  selector: 'app-batch-tree',
  templateUrl: './batch-tree.component.html',
  styleUrl: './batch-tree.component.scss',
  imports: [BatchGroupsTable, CatchBatchForm, SharedModule, SubBatchesTable, TabLabelComponent],
})
export class BatchTreeComponent extends AppTabEditor implements AfterViewInit {
  private readonly programs = inject(ProgramRefService);
  private readonly connection = inject(ConnectionSequence);

  /** The way in which species and individuals are typed; by default that of the device. */
  @Input({ transform: booleanAttribute }) mobile = inject(PlatformService).mobile;
  @Input() usageMode?: UsageMode;
  @Input({ transform: booleanAttribute }) showCatchForm = true;
  @Input({ transform: booleanAttribute }) showBatchTables = true;
  /** By default where there is room for it. */
  @Input({ transform: booleanAttribute }) showSubBatchesTable?: boolean;

  /**
   * This query and the next are static because inputs such as the gear or the catch are passed on
   * to them before the first change detection. The table of individuals is not, so code that uses
   * it has to cope with its absence.
   */
  @ViewChild('catchBatchForm', { static: true }) catchBatchForm!: CatchBatchForm;
  @ViewChild('batchGroupsTable', { static: true }) batchGroupsTable!: BatchGroupsTable;
  @ViewChild('subBatchesTable') subBatchesTable?: SubBatchesTable;

  /**
   * Holds the given object itself until a save replaces it. Loads compare it by identity to notice
   * that another catch has been set meanwhile.
   */
  data: Batch | null = null;
  enableSubBatchesTab = false;

  /**
   * Keeps the last label, so one that is set before the view exists still reaches the subscription
   * made later.
   */
  protected readonly $programLabel = new BehaviorSubject<string | null | undefined>(undefined);
  /** Its options are applied, or can't be read. */
  private readonly knownProgram = new BehaviorSubject<string | undefined>(undefined);
  /**
   * Passed as a function, since the table of individuals doesn't exist yet at this point and the
   * tables may be hidden later on.
   */
  private readonly catchTables = new CatchTables(() => ({
    species: this.batchGroupsTable,
    individuals: this.subBatchesTable,
    hidden: !this.showBatchTables,
  }));
  /** The catch was refused: it is given back as it came. */
  private refused = false;
  /** Loading, saving and filling in wait for each other. */
  private readonly turns = new Turns();

  constructor() {
    super({ tabCount: 2 });
    // A name of its own keeps these tabs apart from those of the page, which share the same
    // address.
    this.queryTabIndexParamName = 'subtab';
    addIcons({ fileTray, fish });
  }

  @Input()
  set value(value: Batch | null) {
    // A setter can't be awaited. Whoever needs to know when the catch is shown, or that it was
    // refused, calls the method instead.
    void this.setValue(value);
  }
  get value(): Batch | null {
    return this.getValue();
  }

  @Input()
  set programLabel(label: string | null | undefined) {
    this.$programLabel.next(label);
  }
  get programLabel(): string | null | undefined {
    return this.$programLabel.value;
  }

  /** Given on at once: the page asks `canAddRows` before this component is drawn. */
  @Input({ transform: booleanAttribute })
  set canAddSpecies(canAdd: boolean) {
    this.batchGroupsTable.canAddSpecies = canAdd;
  }
  get canAddSpecies(): boolean {
    return this.batchGroupsTable.canAddSpecies;
  }

  /** A missing gear keeps the former one. */
  @Input()
  set gearId(gearId: number | null | undefined) {
    this.catchBatchForm.gearId = gearId;
    this.markForCheck();
  }

  @Input()
  set defaultTaxonGroups(labels: string[] | null | undefined) {
    this.batchGroupsTable.defaultTaxonGroups = labels;
  }
  get defaultTaxonGroups(): string[] | null | undefined {
    return this.batchGroupsTable.defaultTaxonGroups;
  }

  get form(): FormGroup {
    return this.catchBatchForm.form;
  }
  get isNewData(): boolean {
    return false;
  }
  /** Not before the species are shown, nor where the program doesn't let them be. */
  get canAddRows(): boolean {
    const { batchGroupsTable } = this;
    return batchGroupsTable.enabled && batchGroupsTable.canAddRows;
  }
  get size(): CatchSize {
    // While loading, the tables are already empty and would report a size of nothing, so the size
    // is taken from the catch itself.
    return this.loading && this.data ? sizeOf(this.data) : this.catchTables.size;
  }
  get subBatchesService() {
    // Where there is no table of individuals, the service holds them, and their unsaved changes
    // have to be looked up there.
    return this.subBatchesTable ? undefined : this.catchTables.subBatchesService;
  }

  override get dirty(): boolean {
    return super.dirty || this.subBatchesService?.dirty === true;
  }
  override get valid(): boolean {
    // A disabled child is passed over, because Angular reports a disabled control as neither valid
    // nor invalid. Without this check a read-only catch would not count as valid.
    return this.shownForms.every((child) => !child.enabled || child.valid);
  }
  override get invalid(): boolean {
    return this.shownForms.some((child) => child.enabled && child.invalid);
  }
  override get pending(): boolean {
    return this.shownForms.some((child) => child.pending);
  }

  override ngOnInit(): void {
    // Waits for the inputs, as the default depends on one of them. An explicit false is kept,
    // since only a missing value is replaced.
    this.showSubBatchesTable ??= !this.mobile;
    super.ngOnInit();
    this.addChildForm(this.catchBatchForm);
    this.addChildForm(this.batchGroupsTable);
    // Given as a function because this table is found only once the view is drawn.
    this.addChildForm(() => this.subBatchesTable);
  }

  ngAfterViewInit(): void {
    // A new label drops the subscription to the former program, so late options of that one can't
    // overwrite those of the new one.
    this.follow(
      this.$programLabel.pipe(
        filter(isNotNilOrBlank),
        switchMap((label) =>
          this.programs.watchByLabel(label).pipe(
            this.connection.retryWhenReadable((error) => {
              console.warn('[batch-tree] Cannot load the program', error);
              // Releases the label in spite of the failure. Otherwise a catch would wait for the
              // options without end, and every later save would wait behind it.
              this.knownProgram.next(label);
            }),
            map((program) => ({ label, program })),
          ),
        ),
      ),
      ({ label, program }) => {
        // The options have to be applied before the label is released, because a waiting catch is
        // shown as soon as that happens.
        this.applyOptions(program);
        this.knownProgram.next(label);
      },
    );
    this.follow(this.catchBatchForm.$pmfms, () => this.markForCheck());
    this.connectTables();
  }

  /** The tables are emptied at once. Ends when they show the new catch, or can't. */
  async setValue(value?: Batch | null): Promise<void> {
    // Set before any waiting, so the value can be read back at once and a load still in the queue
    // sees that it is outdated. A missing catch is replaced by an empty one.
    const data = value ?? newCatch();
    this.data = data;
    this.catchTables.clear();
    // A blank label is accepted; any other than that of a catch is refused. The data stay in place
    // in that case, while the form gets an empty catch.
    this.refused = !isNilOrBlank(data.label) && data.label !== CATCH_BATCH;
    if (this.refused) {
      this.catchBatchForm.value = newCatch();
      this.markAsLoaded();
      throw new Error(`Catch batch should have label=${CATCH_BATCH}`);
    }
    this.markAsLoading();
    // The form gets a copy of the catch without its children, which belong to the tables.
    this.catchBatchForm.value = Batch.fromObject(data, { withChildren: false });
    await this.turns.take(async () => {
      // Another one follows.
      if (data !== this.data) return;
      // The wait takes place within the turn, so a save that is asked for meanwhile comes after
      // the catch is shown. Without a program label there is nothing to wait for.
      if (this.programLabel) await this.tablesReady();
      // Asked again, since another catch may have been set during the wait. The outdated load
      // leaves the loading state alone, as its successor ends it.
      if (data !== this.data) return;
      // Loading ends even if the tables can't show the catch; the error still goes to the caller,
      // and the steps below are then skipped.
      await this.catchTables.show(data).finally(() => this.markAsLoaded());
      this.enableTables();
      this.leaveDisabledTab();
    });
  }

  getValue(): Batch | null {
    return this.data;
  }

  getJsonValueToSave(): unknown {
    // Covers the form of the catch only, not the rows of the tables.
    return this.form.value;
  }

  /** Fails when something is invalid; then nothing has changed. */
  save(): Promise<boolean> {
    return this.turns.take(async () => {
      // Reports success without reading anything: the tables are empty, and reading them would
      // replace the refused catch by an empty one.
      if (this.refused) return true;
      const data = await this.catchTables.read(this.catchBatchForm.value);
      if (this.debug) BatchUtils.logTree(data);
      this.data = data;
      return true;
    });
  }

  /**
   * Loading and reloading do nothing here, because the catch comes from the owner through the
   * value.
   */
  async load(): Promise<void> {}

  async reload(): Promise<void> {}

  async ready(): Promise<void> {
    await this.catchBatchForm.ready();
    if (this.showBatchTables) await this.tablesReady();
  }

  async getSubBatches(): Promise<SubBatch[] | undefined> {
    // Undefined means that individuals are not edited here, which differs from an empty list.
    return this.showBatchTables ? this.catchTables.getSubBatches() : undefined;
  }

  /** At the user's wish. What was measured on the catch as a whole stays. */
  removeSpecies(): Promise<void> {
    return this.turns.take(() => this.catchTables.removeSpecies());
  }

  autoFill(options?: AutoFillOptions): Promise<void> {
    return this.turns.take(() => this.batchGroupsTable.autoFillTable(options));
  }

  addRow(event?: Event): void {
    // The first tab holds the species, the other one the individuals. Where the latter has no
    // table, the call does nothing.
    const table = this.selectedTabIndex === 0 ? this.batchGroupsTable : this.subBatchesTable;
    table?.addRow(event);
  }

  /**
   * The form of the catch and the species share tab 0, individuals are on tab 1, and -1 means that
   * nothing invalid is shown. With hidden tables only the form counts: invalid individuals then
   * give -1, not 1.
   */
  getFirstInvalidTabIndex(): number {
    const { catchBatchForm, batchGroupsTable, subBatchesTable } = this;
    if (catchBatchForm.enabled && catchBatchForm.invalid) return 0;
    if (!this.showBatchTables) return -1;
    if (batchGroupsTable.invalid) return 0;
    return subBatchesTable?.invalid ? 1 : -1;
  }

  override setSelectedTabIndex(index: number, options?: SelectTabOptions): void {
    // The options of the caller are spread last and so prevail over the default for the ink bar.
    super.setSelectedTabIndex(index, { realignInkBar: this.showSubBatchesTable, ...options });
  }

  realignInkBar(): void {
    this.tabGroup?.realignInkBar();
  }

  override onTabChange(event: MatTabChangeEvent, paramName?: string): boolean {
    // In its place stand the samples, whose tab the address names.
    if (!this.showBatchTables) return false;
    const isChanged = super.onTabChange(event, paramName);
    // A tab may also change while a catch is loading, when there is no row of the user to confirm.
    // On the way back to the species, their counts are brought in line with the individuals.
    if (!this.loading) {
      this.batchGroupsTable.confirmEditCreate();
      this.subBatchesTable?.confirmEditCreate();
      if (event.index === 0) void this.updateIndividualCounts();
    }
    return isChanged;
  }

  override enable(options?: FormUpdateOptions): void {
    super.enable(options);
    // Has the last word after the general enabling, which takes no account of whether the tables
    // hold a catch yet.
    this.enableTables(options);
  }

  /** After a refused save, the tabs show where something is wrong. */
  override markAsTouched(options?: FormUpdateOptions): void {
    this.submitted = true;
    super.markAsTouched(options);
  }

  override markAsPristine(options?: FormUpdateOptions): void {
    super.markAsPristine(options);
    // The service counts towards the dirty state where no table stands in for it, so it has to be
    // reset along with the forms.
    this.catchTables.subBatchesService.markAsPristine();
  }

  /** What nobody sees can't be corrected. */
  private get shownForms(): readonly ChildForm[] {
    // Hidden tables are left out of the validity checks, so they can't block a save with something
    // the user has no way to reach.
    return this.showBatchTables ? this.children : [this.catchBatchForm];
  }

  private connectTables(): void {
    const { batchGroupsTable: species, subBatchesTable: individuals } = this;
    // Deferred, so the individuals are read anew for each subscriber and not once while the tables
    // are being connected.
    species.availableSubBatches = defer(() => this.catchTables.getSubBatches());
    const subscriptions = [
      species.onSubBatchesChanges.subscribe((list) => this.onSubBatchesChanges(list)),
      species.onDeletedGroups.subscribe((groups) =>
        this.turns.take(() => this.catchTables.removeIndividualsOf(groups)),
      ),
      filterNotNil(species.$pmfms).subscribe(() => this.followProgram()),
    ];
    if (individuals) {
      subscriptions.push(
        filterNotNil(individuals.$pmfms).subscribe((pmfms) => {
          // Once a program has brought something to measure on individuals, the tab stays enabled,
          // even if a later list is empty.
          this.enableSubBatchesTab ||= pmfms.length > 0;
          this.markForCheck();
        }),
        species.parents$
          .pipe(
            debounceTime(PARENTS_DELAY),
            filter(() => !this.loading),
          )
          .subscribe((parents) => individuals.setAvailableParents(parents)),
      );
    }
    subscriptions.forEach((subscription) => this.registerSubscription(subscription));
  }

  private async onSubBatchesChanges(subBatches?: SubBatch[] | null): Promise<void> {
    // Without a list nothing is replaced, and the view is merely refreshed.
    if (subBatches) await this.turns.take(() => this.catchTables.replaceSubBatches(subBatches));
    this.markForCheck();
  }

  private applyOptions(program: Program | null | undefined): void {
    const { batchGroupsTable: species, subBatchesTable: individuals } = this;
    if (!program) return;
    const isEnabled = (name: keyof typeof ProgramProperties) =>
      program.getPropertyAsBoolean(ProgramProperties[name]) === true;
    const labels = program.getPropertyAsStrings(
      ProgramProperties.TRIP_BATCH_TAXON_GROUPS_NO_WEIGHT,
    );
    // A species column appears only if its option is exactly true; an option without a value hides
    // it.
    species.showTaxonGroupColumn = isEnabled('TRIP_BATCH_TAXON_GROUP_ENABLE');
    species.showTaxonNameColumn = isEnabled('TRIP_BATCH_TAXON_NAME_ENABLE');
    // Labels are trimmed and put in capitals, and blanks are dropped: ' cod ' and '' leave only
    // 'COD'.
    species.taxonGroupsNoWeight = labels
      ?.map((label) => label.trim().toUpperCase())
      .filter(isNotNilOrBlank);
    if (individuals) {
      // The taxon name is asked for in one of the two tables: with the individuals exactly when
      // the species don't show it.
      individuals.showTaxonNameColumn = !species.showTaxonNameColumn;
      individuals.showIndividualCount = isEnabled('TRIP_BATCH_MEASURE_INDIVIDUAL_COUNT_ENABLE');
    }
    this.markForCheck();
  }

  /** A species that is opened before the options are known would ask for what its program hides. */
  private async tablesReady(): Promise<void> {
    // Compares with the current label at each emission, not with the one at the start. If the
    // label changes during the wait, the former program no longer ends it.
    const isKnown = (label?: string) => label === this.programLabel;
    if (this.programLabel) await firstValueFrom(this.knownProgram.pipe(filter(isKnown)));
    await Promise.all([this.batchGroupsTable.ready(), this.subBatchesTable?.ready()]);
  }

  private followProgram(): Promise<void> {
    return this.turns.take(async () => {
      // Definitions can arrive before any catch was set or after one was refused; in both cases
      // there is nothing to show anew.
      if (this.refused || isNil(this.data)) return;
      await this.catchTables.followProgram();
      this.enableTables();
    });
  }

  /** What is typed in a table without its catch would get lost. */
  private enableTables(options?: FormUpdateOptions): void {
    for (const table of [this.batchGroupsTable, this.subBatchesTable]) {
      // Both conditions matter: the editor has to be enabled and the tables have to hold the
      // catch. This is therefore called again after each step that may change either of them.
      if (this.enabled && this.catchTables.filled) table?.enable(options);
      else table?.disable(options);
    }
  }

  private async updateIndividualCounts(): Promise<void> {
    // Unchanged individuals can't have altered the counts, so those typed for the species are left
    // as they are.
    if (!this.subBatchesTable?.dirty) return;
    this.batchGroupsTable.updateIndividualCounts(await this.catchTables.getSubBatches());
  }
}

/**
 * Carries the label that a catch needs to be accepted. Each call makes a new object, so two empty
 * catches set one after the other can still be told apart while loading.
 */
function newCatch(): Batch {
  const batch = new Batch();
  batch.label = CATCH_BATCH;
  batch.rankOrder = 1;
  return batch;
}
