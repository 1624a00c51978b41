/*
 * Runs a small table of fish in Angular's TestBed to check how a measurements table loads, shows,
 * edits, saves and reloads its records. Services are replaced by plain objects, and the list of
 * measured quantities comes from one mocked loader, which a test primes before the table asks for
 * it. `open` creates the table and gives it its inputs, `settle` waits until it is at rest, and
 * `type` edits a cell through the row's form. The mocks, the settings, the fixture and the table
 * are shared variables that are set again for each test, so helpers that read the table work only
 * after `open`.
 */
import { Component } from '@angular/core';
import { ComponentFixture, TestBed } from '@angular/core/testing';
import { FormControl, FormGroup, Validators } from '@angular/forms';
import { provideRouter } from '@angular/router';
import { AlertController, ModalController } from '@ionic/angular';
import { provideTranslateService } from '@ngx-translate/core';
import { AccountService } from '@core/account/account.service';
import { Entity, EntitySource } from '@core/model';
import { PlatformService } from '@core/platform/platform.service';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { MeasurementValues } from '@data/model/measurement-values-utils';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { PmfmType } from '@referential/model/pmfm';
import { ProgramRefService } from '@referential/services/program-ref.service';
import { InMemoryEntitiesService } from '@shared/table/in-memory-entities.service';
import { TABLE_IMPORTS } from '@shared/table/table.imports';
import { ValidatorService } from '@shared/table/validator.service';
import { InMemoryMeasurementsTable } from './in-memory-measurements.table';
import { PmfmColumnComponent } from './pmfm-column.component';

class Fish extends Entity {
  static fromObject(source: EntitySource<Fish>): Fish {
    const target = new Fish();
    target.fromObject(source);
    return target;
  }

  /**
   * The initial null matters: the table looks for an own `rankOrder` property on a new record to
   * decide whether it numbers its rows.
   */
  rankOrder?: number | null = null;
  comments?: string | null = null;
  measurementValues?: MeasurementValues = {};

  override fromObject(source: EntitySource<Fish>): void {
    super.fromObject(source);
    this.rankOrder = source.rankOrder;
    this.comments = source.comments;
    // Each record gets a map of its own, so changing one never reaches the source; a missing map
    // becomes an empty one.
    this.measurementValues = { ...source.measurementValues } as MeasurementValues;
  }
}

class FishValidator extends ValidatorService {
  /**
   * There is no control for the measured values, because the table adds that group itself, and
   * none for `comments`, which must still survive a save.
   */
  getRowValidator(): FormGroup {
    return new FormGroup({
      id: new FormControl(null),
      rankOrder: new FormControl(null, Validators.min(1)),
    });
  }
}

@Component({
  selector: 'app-fish-table',
  template: `
    <app-table-view [table]="this"
      ><app-select-column />
      <ng-template appColumn="id" sortable let-row>{{ row.currentData.rankOrder }}</ng-template>
      @for (pmfm of shownPmfms; track pmfm.id) {
        <app-pmfm-column [pmfm]="pmfm" />
      }
      <ng-template appColumn="comments" />
      <app-actions-column />
    </app-table-view>
  `,
  imports: [PmfmColumnComponent, TABLE_IMPORTS],
})
class FishTable extends InMemoryMeasurementsTable<Fish> {
  constructor() {
    super(Fish, new InMemoryEntitiesService<Fish>(Fish), new FishValidator(), {
      reservedEndColumns: ['comments'],
    });
    // Rows are edited in place, so `addRow` refuses them until it is known what is measured.
    this.inlineEdition = true;
  }
}

const pmfmOf = (id: number, type: PmfmType, more?: object) =>
  DenormalizedPmfmStrategy.fromObject({ id, type, name: `Measure ${id}`, ...more });

/**
 * Being mandatory, this is the value whose absence makes a row invalid in the tests below.
 */
const LENGTH = pmfmOf(12, 'double', { unitLabel: 'cm', isMandatory: true });
const SEX = pmfmOf(4, 'qualitative_value', {
  qualitativeValues: [
    { id: 190, label: 'M', name: 'Male' },
    { id: 191, label: 'F', name: 'Female' },
  ],
});
/**
 * Belongs to the list that the table receives, but `shownPmfms` leaves it out, so it must never
 * appear as a column.
 */
const HIDDEN = pmfmOf(7, 'integer', { hidden: true });

const fish = (id: number, rankOrder: number, measurementValues: MeasurementValues) =>
  Fish.fromObject({ id, rankOrder, measurementValues, comments: `Fish ${id}` });

describe('A table of measured records', () => {
  const loadProgramPmfms = vi.fn();
  const alertCtrl = { create: vi.fn() };
  let pageSettings: Record<string, unknown>;
  let fixture: ComponentFixture<FishTable>;
  let table: FishTable;

  // The list is queued before the component exists, so that the first load finds it. It serves one
  // load only: a test that causes another must prime the loader again.
  async function open(value: Fish[], pmfms = [LENGTH, HIDDEN, SEX]): Promise<void> {
    loadProgramPmfms.mockResolvedValueOnce(pmfms);
    fixture = TestBed.createComponent(FishTable);
    table = fixture.componentInstance;
    table.acquisitionLevel = 'FISH';
    table.programLabel = 'SEA';
    table.value = value;
    await settle();
  }

  // The second wait is needed because marking the table as loaded can itself start work that has
  // to end before a test looks at the rows.
  async function settle(): Promise<void> {
    await fixture.whenStable();
    table.markAsLoaded();
    await fixture.whenStable();
  }

  const texts = (selector: string) =>
    [...fixture.nativeElement.querySelectorAll(selector)].map((cell: HTMLElement) =>
      cell.textContent!.replace(/\s+/g, ' ').trim(),
    );
  // Read afresh at each call, since a save or a reload builds the rows again and a kept array
  // would be out of date.
  const rows = () => table.dataSource!.rows;
  const ranks = () => rows().map((row) => row.currentData.rankOrder);

  function type(index: number, pmfm: DenormalizedPmfmStrategy, value: unknown): void {
    table.onEditRow(undefined, rows()[index]);
    const control = rows()[index].validator!.get(['measurementValues', `${pmfm.id}`])!;
    control.setValue(value);
    // Setting a value from code does not make a control dirty, as a user's typing would, so this
    // is done by hand.
    control.markAsDirty();
  }

  beforeEach(() => {
    pageSettings = {};
    // Also drops answers that an earlier test queued and did not use up.
    loadProgramPmfms.mockReset();
    // The alert counts as dismissed at once; otherwise a refused number would wait for a user
    // forever.
    alertCtrl.create.mockReset().mockResolvedValue({
      present: () => undefined,
      onDidDismiss: () => Promise.resolve({}),
    });
    TestBed.configureTestingModule({
      providers: [
        provideRouter([]),
        provideTranslateService(),
        { provide: AlertController, useValue: alertCtrl },
        { provide: ModalController, useValue: {} },
        { provide: PlatformService, useValue: {} },
        { provide: AccountService, useValue: { latLongFormat: 'DD' } },
        { provide: ProgramRefService, useValue: { loadProgramPmfms } },
        {
          provide: LocalSettingsService,
          useValue: {
            // Looks into the variable at the time of the call, so a test may replace the whole
            // object before `open`.
            getPageSettings: (page: string, key: string) => pageSettings[`${page} ${key}`],
            getFieldDisplayAttributes: (_name: string, attributes: string[]) => attributes,
          },
        },
      ],
    });
  });

  it('shows a column for each measured value, in the sort and with the columns chosen for the program', async () => {
    // The program label is part of the key, because the table adds it to its identifier: choices
    // made for one program do not apply to another.
    pageSettings = {
      '_app-fish-table-SEA sortedColumn': '4:asc',
      '_app-fish-table-SEA displayColumns': ['id'],
    };
    await open([fish(1, 1, { 12: '20.50', 4: '190' }), fish(2, 2, { 12: '9', 4: '191' })]);
    // `comments` is gone as the settings name only `id`, while measured columns are required and
    // stay without being named.
    expect(texts('th')).toEqual(['', 'COMMON.ID', 'Measure 12 cm', 'Measure 4', 'COMMON.ACTIONS']);
    // Female comes first although its identifier, 191, is the higher one, so the sort does not go
    // by identifiers.
    expect(texts('td')).toEqual(['', '2', '9', 'Female', '', '', '1', '20.5', 'Male', '']);
  });

  it('keeps the stored text of what was not changed, and what it does not show', async () => {
    // 999 is none of the known choices for quantity 4, and 99 is no quantity of the program: both
    // must come back from a save untouched.
    const stored = [fish(1, 1, { 12: '20.50', 4: '999', 99: 'x' }), fish(2, 2, { 12: '9.0' })];
    await open(stored);
    type(1, LENGTH, 10.5);
    await table.save();
    expect(table.value!.map(({ measurementValues }) => measurementValues)).toEqual([
      { 12: '20.50', 4: '999', 99: 'x' },
      { 12: '10.5' },
    ]);
    expect(table.value![1].comments).toBe('Fish 2');
    expect(stored[1].measurementValues).toEqual({ 12: '9.0' });
  });

  it('deletes the record that was chosen, also after a save of records without identifier', async () => {
    await open([]);
    await table.addEntityToTable(Fish.fromObject({ measurementValues: { 12: '1' } }));
    await table.addEntityToTable(Fish.fromObject({ measurementValues: { 12: '2' } }));
    await table.save();
    await settle();
    // Without identifiers, the two records differ only in their content and number, so this shows
    // that the right one is found.
    table.selection.select(rows()[1]);
    expect(await table.deleteSelection()).toBe(1);
    expect(table.value!.map(({ measurementValues }) => measurementValues)).toEqual([{ 12: '1' }]);
  });

  describe('to which records are added', () => {
    it('takes two at once, each with its own number', async () => {
      await open([fish(1, 5, { 12: '3' })]);
      const confirmed = vi.fn();
      table.onConfirmEditCreateRow.subscribe(confirmed);
      // Both calls start before either has ended. They take turns, so the second sees number 6 in
      // use and gets 7; side by side, both could compute 5 + 1.
      await Promise.all(
        ['1', '2'].map((length) =>
          table.addEntityToTable(Fish.fromObject({ measurementValues: { 12: length } })),
        ),
      );
      expect([ranks(), confirmed.mock.calls.length, table.dirty]).toEqual([[5, 6, 7], 2, true]);
      await table.save();
      expect(table.value!.map(({ measurementValues }) => measurementValues![12])).toEqual([
        '3',
        '1',
        '2',
      ]);
    });

    it('refuses one without a mandatory value, and goes on as if nothing had happened', async () => {
      await open([fish(1, 1, { 12: '3' })]);
      await expect(table.addEntityToTable(new Fish())).rejects.toMatchObject({
        message: 'ERROR.TABLE_INVALID_ROW_ERROR',
      });
      // The refused row is removed, and the table is pristine again because it was so before the
      // attempt.
      expect([ranks(), table.dirty]).toEqual([[1], false]);
      await expect(table.updateEntityToTable(fish(1, 1, {}), rows()[0])).rejects.toBeDefined();
      // The update emptied the mandatory value, so the copy taken beforehand was put back. It is
      // the number 3, not the text, because an open form supplies it.
      expect(table.toEntity(rows()[0]).measurementValues).toMatchObject({ 12: 3 });
      await table.addEntityToTable(Fish.fromObject({ measurementValues: { 12: '4' } }));
      expect(ranks()).toEqual([1, 2]);
    });

    it('keeps one open that its user must complete, and takes no other before', async () => {
      await open([]);
      const row = await table.addEntityToTable(new Fish(), { confirmCreate: false });
      // With no row given, this tries the edited one, which the option above left open; its length
      // is still empty.
      expect(table.confirmEditCreate()).toBe(false);
      const next = Fish.fromObject({ measurementValues: { 12: '4' } });
      // An addition first has to close the edited row, and fails here before it makes a row of its
      // own.
      await expect(table.addEntityToTable(next)).rejects.toBeDefined();
      expect(rows()).toEqual([row]);
      expect(row.editing).toBe(true);
    });

    it('gives no number twice where users choose them', async () => {
      await open([fish(1, 1, { 12: '3' }), fish(2, 2, { 12: '3' })]);
      table.canEditRankOrder = true;
      const second = Fish.fromObject({ rankOrder: 2, measurementValues: { 12: '4' } });
      await expect(table.addEntityToTable(second)).rejects.toThrow('DUPLICATE_RANK_ORDER');
      await expect(table.updateEntityToTable(second, rows()[0])).rejects.toThrow();
      // Number 2 is already this row's own, which does not count as a duplicate. Hence two alerts
      // for three attempts.
      await table.updateEntityToTable(second, rows()[1]);
      expect([ranks(), alertCtrl.create.mock.calls.length]).toEqual([[1, 2], 2]);
    });
  });

  it('finds the row of a record that was edited while the list was loaded again', async () => {
    const records = [fish(1, 1, { 12: '3' }), fish(2, 2, { 12: '4' })];
    await open(records);
    const row = rows()[1];
    table.value = [...records];
    await settle();
    // `row` dates from before the reload, so its successor is found by comparing records. Were it
    // not found, the record would be added as a third row.
    await table.updateEntityToTable(fish(2, 2, { 12: '5' }), row);
    expect(rows().map((shown) => table.toEntity(shown).measurementValues![12])).toEqual([3, 5]);
  });

  describe('that is to measure something else', () => {
    it('keeps rows that are edited when the new list is equal', async () => {
      await open([fish(1, 1, { 12: '3' })]);
      type(0, LENGTH, 8);
      const row = rows()[0];
      // Clones are equal but not identical: a comparison by reference alone would take them for a
      // new list and save the open row first.
      loadProgramPmfms.mockResolvedValue([LENGTH, HIDDEN, SEX].map((pmfm) => pmfm.clone()));
      table.strategyLabel = 'S1';
      await settle();
      expect([rows()[0] === row, row.editing, table.dirty]).toEqual([true, true, true]);
    });

    it('saves them first, and keeps its columns as long as one is refused', async () => {
      await open([fish(1, 1, { 12: '3' })], [LENGTH]);
      // An empty mandatory value makes the save fail that must precede new columns, so column 12
      // stays.
      type(0, LENGTH, null);
      loadProgramPmfms.mockResolvedValue([SEX]);
      table.strategyLabel = 'S1';
      await settle();
      expect(table.shownPmfms.map(({ id }) => id)).toEqual([12]);
      type(0, LENGTH, 8);
      // Closing the row makes the table try the waiting list again; now the save succeeds and
      // column 4 replaces 12.
      table.confirmEditCreate();
      await settle();
      expect(table.shownPmfms.map(({ id }) => id)).toEqual([4]);
      expect(table.value![0].measurementValues).toEqual({ 12: '8' });
    });

    it('tells when that is unknown, shows the rest, and keeps the values', async () => {
      vi.spyOn(console, 'error').mockReturnValue();
      // Queued ahead of the list that `open` adds, so the first load is the one that fails.
      loadProgramPmfms.mockRejectedValueOnce({ code: 1, message: 'ERROR.NO_PROGRAM' });
      await open([fish(1, 1, { 12: '3.0' })], []);
      expect([table.error, table.displayedColumns, ranks()]).toEqual([
        'ERROR.NO_PROGRAM',
        ['select', 'id', 'comments', 'actions'],
        [1],
      ]);
      await table.save();
      expect(table.value![0].measurementValues).toEqual({ 12: '3.0' });
      // The reset matters: the empty list queued by `open` may still be waiting, and would be
      // served before the new answer.
      loadProgramPmfms.mockReset().mockResolvedValue([LENGTH]);
      // A refresh by the user also retries the failed list, which clears the error and brings the
      // column back.
      await table.refresh();
      await settle();
      expect([table.error, texts('td')[2]]).toEqual([null, '3']);
    });
  });
});
