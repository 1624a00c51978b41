/*
 * Runs a real table of records in Angular's TestBed, with the surrounding services replaced by
 * small stubs, and checks how the records follow the samples they belong to. A test calls `open`
 * with the measured columns, the samples and the records, then changes the offered samples or
 * edits rows as a page and a user would. `settle` lets the pending work finish in between. Tags
 * are mostly checked after `save`, because only saving copies them from the samples into the
 * records.
 */
import { Type } from '@angular/core';
import { ComponentFixture, TestBed } from '@angular/core/testing';
import { provideRouter } from '@angular/router';
import { ModalController } from '@ionic/angular';
import { provideTranslateService } from '@ngx-translate/core';
import { AccountService } from '@core/account/account.service';
import { PmfmIds } from '@core/model/model-constants';
import { PlatformService } from '@core/platform/platform.service';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { ProgramRefService } from '@referential/services/program-ref.service';
import { Sample } from '@trip/model/sample';
import { IndividualMonitoringTable } from './individual-monitoring.table';
import { SubSamplesTable } from './sub-samples.table';

const { TAG_ID, IS_DEAD, DEATH_TIME, LENGTH_TOTAL_CM } = PmfmIds;
const pmfmOf = (id: number, type: string, isMandatory = false) =>
  DenormalizedPmfmStrategy.fromObject({ id, type, isMandatory } as object);
/**
 * Mandatory here, yet the records below carry no tag: the table hides this column and lifts the
 * requirement, so a row can still be confirmed.
 */
const TAG = pmfmOf(TAG_ID, 'string', true);
const LENGTH = pmfmOf(LENGTH_TOTAL_CM, 'double', true);
/**
 * The time is mandatory by itself, so a dead individual without one makes its row refuse.
 */
const DEATH = [pmfmOf(IS_DEAD, 'boolean'), pmfmOf(DEATH_TIME, 'date', true)];

/** Not saved yet: no identifier. */
const testOf = (rankOrder: number, tag: string) =>
  Sample.fromObject({
    rankOrder,
    label: `SURVIVAL_TEST#${rankOrder}`,
    measurementValues: { [TAG_ID]: tag },
  });
/**
 * Has no measured values unless they are given, so a tag found after saving can only have come
 * from the parent.
 */
const recordOf = (rankOrder: number, parent: Sample, measurementValues = {}) =>
  Sample.fromObject({ rankOrder, label: `RELEASE#${rankOrder}`, parent, measurementValues });

describe('The records that follow samples', () => {
  const loadProgramPmfms = vi.fn();
  let fixture: ComponentFixture<SubSamplesTable>;
  let table: SubSamplesTable;

  // Builds a new component at each call, so a test may open a second table with other columns.
  async function open(
    pmfms: DenormalizedPmfmStrategy[],
    parents: Sample[],
    records: Sample[],
    type: Type<SubSamplesTable> = SubSamplesTable,
  ): Promise<void> {
    loadProgramPmfms.mockResolvedValue(pmfms);
    fixture = TestBed.createComponent(type);
    table = fixture.componentInstance;
    // Only a type that has set no level of its own becomes RELEASE, the level that the expected
    // labels start with.
    table.acquisitionLevel ??= 'RELEASE';
    table.programLabel = 'SEA';
    // The samples come before the records, so that loading can link each record to an offered
    // sample.
    table.availableParents = parents;
    table.value = records;
    await settle();
  }

  // The second wait is for whatever the end of loading sets off, such as redrawing the rows.
  async function settle(): Promise<void> {
    await fixture.whenStable();
    table.markAsLoaded();
    await fixture.whenStable();
  }

  const rows = () => table.dataSource!.rows;
  const valuesOf = (row = rows()[0]) => row.validator!.get('measurementValues')!;
  // Gives pairs such as [1, 'AB99']: the record's number, then the tag stored in the record
  // itself, not the one of its parent.
  const savedTags = () =>
    table.value!.map(({ rankOrder, measurementValues }) => [rankOrder, measurementValues[TAG_ID]]);

  beforeEach(() => {
    TestBed.configureTestingModule({
      providers: [
        provideRouter([]),
        provideTranslateService(),
        { provide: ModalController, useValue: {} },
        { provide: AccountService, useValue: {} },
        { provide: PlatformService, useValue: {} },
        {
          provide: LocalSettingsService,
          useValue: {
            // No stored page settings, and the default attributes for any field: a sample is
            // therefore described by the label and name of its taxon, besides its tag.
            getPageSettings: () => undefined,
            getFieldDisplayAttributes: (_: string, missing = ['label', 'name']) => missing,
          },
        },
        { provide: ProgramRefService, useValue: { loadProgramPmfms } },
      ],
    });
  });

  it('follow a test whose tag is corrected, in the row that is typed too, and go with one that is deleted', async () => {
    const tests = [testOf(1, 'AB11'), testOf(2, 'AB12')];
    await open([TAG], tests, [recordOf(1, tests[0]), recordOf(2, tests[1]), recordOf(3, tests[0])]);
    // These are new objects with the same number and label as before. They must count as the same
    // samples although the first one has another tag.
    table.availableParents = [testOf(1, 'AB98'), testOf(2, 'AB12')];
    await fixture.whenStable();
    expect(fixture.nativeElement.textContent).toContain('AB98');
    table.clickRow(undefined, rows()[2]);
    // A comment that is still being typed: linking the row to the corrected sample may change its
    // parent field only.
    rows()[2].validator!.patchValue({ comments: 'swam aw' });
    table.availableParents = [testOf(1, 'AB99'), testOf(2, 'AB12')];
    await settle();
    expect(rows()[2].editing).toBe(true);
    expect(rows()[2].validator!.value).toMatchObject({ comments: 'swam aw' });
    await table.save();
    expect(savedTags()).toEqual([
      [1, 'AB99'],
      [2, 'AB12'],
      [3, 'AB99'],
    ]);
    // Dirty is reset here, so that it can only come from the deletion that follows.
    table.markAsPristine();
    // Test 1 is no longer offered, so records 1 and 3 go and record 2 stays.
    table.availableParents = [testOf(2, 'AB12')];
    await settle();
    expect(table.dirty).toBe(true);
    await table.save();
    expect(savedTags()).toEqual([[2, 'AB12']]);
  });

  it('go with a deleted test also when the page is saved in that moment', async () => {
    const tests = [testOf(1, 'AB11'), testOf(2, 'AB12')];
    await open([TAG], tests, [recordOf(1, tests[0]), recordOf(2, tests[1])]);
    table.clickRow(undefined, rows()[1]);
    rows()[1].validator!.patchValue({ comments: 'swam away' });
    table.availableParents = [tests[1]];
    // There is no `settle` before this: `save` itself has to wait until the record of test 1 is
    // deleted.
    await table.save();
    expect(savedTags()).toEqual([[2, 'AB12']]);
  });

  it('are those of the last list, when the page is loaded twice', async () => {
    const tests = [testOf(1, 'AB11'), testOf(2, 'AB12')];
    await open([TAG], tests, [recordOf(1, tests[0]), recordOf(2, tests[1])]);
    // Both rounds run without a pause. Each new list of samples orphans records of the former one,
    // while the next list of records is already on its way.
    for (const [test, rankOrder] of [[tests[1], 5] as const, [tests[0], 6] as const]) {
      table.availableParents = [test];
      table.value = [recordOf(rankOrder, test)];
    }
    await settle();
    expect(rows().map((row) => table.toEntity(row).rankOrder)).toEqual([6]);
    // Deleting orphans marks the table dirty at once, and the list that is given next clears that
    // again. Marking it after the deletion had ended would leave a freshly loaded table dirty.
    expect(table.dirty).toBe(false);
  });

  it('are added for each sample without one, as far as nothing else has to be measured', async () => {
    const tests = [1, 2, 3, 4].map((rankOrder) => testOf(rankOrder, `AB1${rankOrder}`));
    await open([TAG], tests, [recordOf(1, tests[1])]);
    await table.autoFillTable();
    await table.save();
    // The existing record of sample 2 stays first; samples 1, 3 and 4 follow in the order in which
    // they are offered.
    expect(table.value!.map(({ parent }) => parent!.rankOrder)).toEqual([2, 1, 3, 4]);
    expect(table.value!.at(-1)!.label).toBe('RELEASE#4');

    await open([TAG, LENGTH], tests, [recordOf(1, tests[1], { [LENGTH_TOTAL_CM]: '30' })]);
    // With a mandatory length, each call adds one row and stops there, still editing. Filling in
    // 31 lets the next call confirm that row and go on: sample 1 makes two rows, sample 3 three,
    // sample 4 four.
    for (const count of [2, 3, 4]) {
      await table.autoFillTable();
      await settle();
      expect([rows().length, rows().at(-1)!.editing]).toEqual([count, true]);
      valuesOf(rows().at(-1)).patchValue({ [LENGTH_TOTAL_CM]: 31 });
    }
    await table.save();
    expect(savedTags()).toEqual([
      [1, 'AB12'],
      [2, 'AB11'],
      [3, 'AB13'],
      [4, 'AB14'],
    ]);
  });

  it('can be deleted in their row, where a phone has no column to select them', async () => {
    const test = testOf(1, 'AB11');
    await open([TAG], [test], [recordOf(1, test), recordOf(2, test)]);
    table.clickRow(undefined, rows()[0]);
    await settle();
    // Also one that is wrong.
    rows()[0].validator!.patchValue({ parent: null });
    // Clicks the button as it is drawn in the edited row, so the template is tested along with the
    // method.
    fixture.nativeElement
      .querySelector('tr.editing button[aria-label="COMMON.BTN_DELETE"]')
      .click();
    await settle();
    expect([rows().length, table.dirty]).toEqual([1, true]);
    await table.save();
    // The other record of the same sample stays and keeps its number 2.
    expect(savedTags()).toEqual([[2, 'AB11']]);
  });

  it('ask how an individual died once it is dead, and forget it only when the user says that it lives', async () => {
    const test = testOf(1, 'AB11');
    const time = '2026-03-01T12:00:00.000Z';
    // Contradictory on purpose: alive, but with a time of death. Opening and confirming the row
    // must not drop loaded data that the user has not touched.
    const alive = { [IS_DEAD]: 'false', [DEATH_TIME]: time };
    await open([TAG, ...DEATH], [test], [recordOf(1, test, alive)], IndividualMonitoringTable);
    table.clickRow(undefined, rows()[0]);
    await settle();
    const [isDead, deathTime] = [IS_DEAD, DEATH_TIME].map((id) => valuesOf().get(String(id))!);
    expect(deathTime.disabled).toBe(true);
    expect(table.confirmEditCreate()).toBe(true);
    expect([table.dirty, !!deathTime.value]).toEqual([false, true]);

    table.clickRow(undefined, rows()[0]);
    await settle();
    isDead.setValue(true);
    deathTime.setValue(null);
    // Once dead, the time can be typed and is required, so the emptied field keeps the row from
    // being confirmed.
    expect([deathTime.enabled, table.confirmEditCreate()]).toEqual([true, false]);
    deathTime.setValue(time);
    isDead.setValue(false);
    // Now it is the user who sets the individual back to alive, which clears the time and lets the
    // row be confirmed.
    expect([deathTime.value, table.confirmEditCreate()]).toEqual([null, true]);
  });
});
