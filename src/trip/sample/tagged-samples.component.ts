import { booleanAttribute, Component, Input, ViewChild } from '@angular/core';
import { MatTabChangeEvent, MatTabsModule } from '@angular/material/tabs';
import { addIcons } from 'ionicons';
import { exit, eye, timer } from 'ionicons/icons';
import { debounceTime, filter, switchMap } from 'rxjs';
import { firstFalsePromise, isNotNilOrBlank, toBoolean } from '@core/functions';
import { Alerts } from '@core/messages/alerts';
import { AcquisitionLevelCodes, PmfmIds } from '@core/model/model-constants';
import { UsageMode } from '@core/settings/local-settings';
import { AppTabEditor } from '@shared/editor/tab-editor';
import { TabLabelComponent } from '@shared/editor/tab-label.component';
import { NEW_ROW_ID, TableElement } from '@shared/table/table-element';
import { Sample } from '@trip/model/sample';
import { IndividualMonitoringTable } from './individual-monitoring.table';
import { SamplesTable } from './samples.table';
import { SubSamplesTable } from './sub-samples.table';
import { joinTaggedSamples, splitTaggedSamples } from './tagged-samples';

const PARENTS_DELAY_MS = 500;

/**
 * The survival tests of a fishing operation, with what became of the tagged individuals. Its owner sets `value`, and
 * after `save()` reads it back.
 */
@Component({
  selector: 'app-tagged-samples',
  templateUrl: './tagged-samples.component.html',
  // The tabs' own layout would show them all the same, and what is typed there is not saved.
  styles: `
    mat-tab-group[hidden] {
      display: none;
    }
  `,
  imports: [
    IndividualMonitoringTable,
    MatTabsModule,
    SamplesTable,
    SubSamplesTable,
    TabLabelComponent,
  ],
})
export class TaggedSamplesComponent extends AppTabEditor {
  @Input() programLabel?: string | null;
  @Input() usageMode?: UsageMode;
  /** A missing gear keeps the former one. */
  @Input() gearId?: number | null;

  @ViewChild('samplesTable', { static: true }) samplesTable!: SamplesTable;
  @ViewChild('individualMonitoringTable', { static: true })
  individualMonitoringTable!: IndividualMonitoringTable;
  @ViewChild('individualReleaseTable', { static: true }) individualReleaseTable!: SubSamplesTable;

  protected readonly levels = AcquisitionLevelCodes;
  private data: Sample[] | null | undefined;
  private isShown = false;

  constructor() {
    super({ tabCount: 3 });
    this.queryTabIndexParamName = 'subtab';
    addIcons({ exit, eye, timer });
  }

  /** What nobody sees can't be corrected, and keeps nobody from saving. */
  @Input({ transform: booleanAttribute })
  set shown(shown: boolean) {
    if (shown && !this.isShown) this.setSelectedTabIndex(this.selectedTabIndex);
    this.isShown = shown;
  }
  get shown(): boolean {
    return this.isShown;
  }

  set value(samples: Sample[] | null | undefined) {
    this.data = samples;
    const { tests, monitoring, releases } = splitTaggedSamples(samples);
    this.samplesTable.value = tests;
    this.offerParents(tests, [...monitoring, ...releases]);
    this.individualMonitoringTable.value = monitoring;
    this.individualReleaseTable.value = releases;
    this.markAsLoaded();
  }
  get value(): Sample[] {
    const tables = {
      tests: this.samplesTable.value ?? [],
      monitoring: this.individualMonitoringTable.value ?? [],
      releases: this.individualReleaseTable.value ?? [],
    };
    return joinTaggedSamples(tables, this.data);
  }

  /** Of tests, or of what has lost its test. With the rows that are being typed. */
  get recordCount(): number {
    return Math.max(...this.sampleTables.map(({ recordCount }) => recordCount));
  }

  get isNewData(): boolean {
    return false;
  }
  override get valid(): boolean {
    return !this.shown || super.valid;
  }
  override get invalid(): boolean {
    return this.shown && super.invalid;
  }
  override get pending(): boolean {
    return this.shown && super.pending;
  }

  override ngOnInit(): void {
    super.ngOnInit();
    this.addChildForms(this.sampleTables);
    this.follow(
      this.samplesTable.dataSource!.datasourceSubject.pipe(
        debounceTime(PARENTS_DELAY_MS),
        // A deletion takes longer.
        switchMap(() => firstFalsePromise(this.samplesTable.loadingSubject)),
        filter(() => !this.loading),
      ),
      () => this.updateParents(),
    );
    this.follow(this.samplesTable.onBeforeDeleteRows, ({ detail }) =>
      this.confirmDeletion(detail.rows).then(detail.success, detail.error),
    );
  }

  async load(): Promise<void> {}

  async reload(): Promise<void> {}

  /** Fails when a row is invalid. */
  async save(): Promise<boolean> {
    await this.samplesTable.save();
    // Tags that were corrected just now, too.
    this.updateParents();
    await this.individualMonitoringTable.save();
    await this.individualReleaseTable.save();
    return true;
  }

  addRow(event?: Event): void {
    this.sampleTables[this.selectedTabIndex].addRow(event);
  }

  override onTabChange(event: MatTabChangeEvent, paramName?: string): boolean {
    const isChanged = super.onTabChange(event, paramName);
    if (this.loading) return isChanged;
    this.sampleTables.forEach((table) => table.confirmEditCreate());
    // A list of samples that is opened at once has the last one too.
    if (!this.samplesTable.loading) this.updateParents();
    return isChanged;
  }

  /** Leads to what is wrong, unless the user is already there. */
  selectInvalidTab(): void {
    const isInvalid = this.sampleTables.map((table) => table.invalid);
    if (!isInvalid[this.selectedTabIndex]) this.setSelectedTabIndex(isInvalid.indexOf(true));
  }

  override markAsTouched(): void {
    this.submitted = true;
    super.markAsTouched();
  }

  private get sampleTables(): (SamplesTable | SubSamplesTable)[] {
    return [this.samplesTable, this.individualMonitoringTable, this.individualReleaseTable];
  }

  /** Before the tests are shown, all that became of them would seem to have lost its test, and be deleted. */
  private updateParents(): void {
    if (!this.samplesTable.dataSource!.loaded) return;
    const [tests, ...records] = this.sampleTables.map(readRows);
    this.offerParents(tests, records.flat());
  }

  /** What became of a fish goes with it. */
  private async confirmDeletion(rows: TableElement<Sample>[]): Promise<boolean> {
    const tests = rows.map((row) => this.samplesTable.toEntity(row));
    const [, ...records] = this.sampleTables.map(readRows);
    const count = records.flat().filter((record) => tests.some(isTestOf(record))).length;
    const question = 'TRIP.SAMPLE.CONFIRM.DELETE_WITH_RECORDS';
    const { alertCtrl, translate } = this;
    return (
      !count ||
      !!(await Alerts.askConfirmation(question, alertCtrl, translate, undefined, { count }))
    );
  }

  /** Tests with a tag. Those that have lost it keep their records. */
  private offerParents(tests: Sample[], records: Sample[]): void {
    const parents = tests.filter(
      (test) =>
        isNotNilOrBlank(test.measurementValues[PmfmIds.TAG_ID]) ||
        records.some((record) => isTestOf(record)(test)),
    );
    // Only those that live can be released.
    this.individualReleaseTable.endedParents = parents.filter(
      (test) => isDead(test) || records.some((record) => isDead(record) && isTestOf(record)(test)),
    );
    this.individualMonitoringTable.availableParents = parents;
    this.individualReleaseTable.availableParents = parents;
  }
}

function readRows(table: SamplesTable | SubSamplesTable): Sample[] {
  return table
    .dataSource!.rows.filter(({ id }) => id !== NEW_ROW_ID)
    .map((row) => table.toEntity(row));
}

function isTestOf({ parent }: Sample): (test: Sample) => boolean {
  return (test) => Sample.equals(parent, test);
}

function isDead({ measurementValues }: Sample): boolean {
  return toBoolean(measurementValues[PmfmIds.IS_DEAD], false);
}
