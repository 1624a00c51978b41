/*
 * Runs the table in a TestBed with its services replaced by stubs, and checks what it shows,
 * suggests and stores. The tests share two mocks, for loading levels and for suggestions, which
 * are set up anew before each test. A test first builds entries, hands them over with `show`,
 * which waits until loading is over, and may then put a row into edition with `open`. Edits go
 * through the controls of the row, and what is stored is read from `table.value` after a save. The
 * cases at the end call the filter function directly, without a component.
 */
import { ComponentFixture, TestBed } from '@angular/core/testing';
import { provideRouter } from '@angular/router';
import { ModalController } from '@ionic/angular';
import { provideTranslateService } from '@ngx-translate/core';
import { ENVIRONMENT } from '@core/config/environment';
import { EntitySource, ReferentialRef, StatusIds } from '@core/model';
import { PlatformService } from '@core/platform/platform.service';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { Pmfm } from '@referential/model/pmfm';
import { PmfmStrategy } from '@referential/model/pmfm-strategy';
import { PmfmFilter, PmfmService } from '@referential/services/pmfm.service';
import { ReferentialRefService } from '@referential/services/referential-ref.service';
import { PmfmStrategiesTable } from './pmfm-strategies.table';
import { PmfmStrategyFilter } from './pmfm-strategy-filter';

/**
 * The index serves as identifier: TRIP gets 0 and SAMPLE gets 1.
 */
const LEVELS = ['TRIP', 'SAMPLE'].map((label, id) =>
  ReferentialRef.fromObject({ id, label, name: label, statusId: StatusIds.ENABLE }),
);
const DEPTH: EntitySource<Pmfm> = { id: 1, type: 'double', parameter: { id: 1, name: 'Depth' } };
const SEX: EntitySource<Pmfm> = {
  id: 2,
  type: 'qualitative_value',
  parameter: { id: 2, label: 'SEX', name: 'Sex' },
};
const male = { id: 12, label: 'M', name: 'Male' };

describe('The table of what a strategy measures', () => {
  const loadLevels = vi.fn();
  const suggest = vi.fn();
  let fixture: ComponentFixture<PmfmStrategiesTable>;
  let table: PmfmStrategiesTable;

  // The last spread wins, so a test can replace a preset or take it away: `pmfm: undefined` leaves
  // an entry without DEPTH.
  const entry = (id: number | undefined, rankOrder: number, others: EntitySource<PmfmStrategy>) =>
    PmfmStrategy.fromObject({
      id,
      rankOrder,
      acquisitionLevel: 'TRIP',
      acquisitionNumber: 1,
      isMandatory: false,
      pmfm: DEPTH,
      ...others,
    });

  // Inputs and value are put on the instance before the first change detection, because `ngOnInit`
  // reads them there. Without `allowNoRow`, a table that has no value would start with an empty
  // entry.
  async function show(
    value: PmfmStrategy[],
    inputs: Partial<PmfmStrategiesTable> = {},
  ): Promise<void> {
    fixture = TestBed.createComponent(PmfmStrategiesTable);
    table = Object.assign(fixture.componentInstance, { allowNoRow: true }, inputs);
    table.value = value;
    await fixture.whenStable();
    // Rows may have to wait for the levels, which arrive asynchronously, so a stable fixture isn't
    // relied on alone.
    await vi.waitFor(() => expect(table.loading).toBe(false));
  }

  // The index counts the rows as displayed, after filter and sort, not the entries as stored. The
  // controls that are returned are those of the row's own form, so setting them is an edit.
  async function open(index: number) {
    const row = table.dataSource!.rows[index];
    table.onEditRow(undefined, row);
    await fixture.whenStable();
    return row.validator!.controls;
  }

  beforeEach(() => {
    // The reset also drops answers that an earlier test queued or implemented, which would
    // otherwise leak into the next one.
    loadLevels.mockReset().mockResolvedValue({ data: LEVELS });
    suggest.mockReset().mockResolvedValue({ data: [] });
    TestBed.configureTestingModule({
      providers: [
        provideRouter([]),
        provideTranslateService(),
        { provide: ENVIRONMENT, useValue: { production: true } },
        { provide: ModalController, useValue: {} },
        { provide: PlatformService, useValue: {} },
        {
          provide: LocalSettingsService,
          useValue: {
            getPageSettings: () => undefined,
            savePageSetting: () => undefined,
            // Gives back the attributes that the caller proposes, so PMFMs are shown by label and
            // name.
            getFieldDisplayAttributes: (_: string, attributes: string[]) => attributes,
          },
        },
        {
          provide: PmfmService,
          useValue: {
            suggest,
            // Answers with SEX and its values whatever identifier is asked for; it is the one
            // qualitative PMFM here.
            load: async () => Pmfm.fromObject({ ...SEX, qualitativeValues: [male] }),
          },
        },
        { provide: ReferentialRefService, useValue: { loadAll: loadLevels, suggest } },
      ],
    });
  });

  it('changes the entry that was edited, and nothing else', async () => {
    // Stored in the order 3, 1, 2, which is neither that of the identifiers nor that of the ranks,
    // so a save that reorders entries would show.
    const stored = [
      entry(3, 2, { defaultValue: 0, minValue: 0, maxValue: 9, gearIds: [7, 9] }),
      entry(1, 1, { pmfm: SEX, defaultValue: 12, acquisitionLevel: 'SAMPLE' }),
      entry(2, 1, { pmfm: undefined, fraction: { id: 4, name: 'Otolith' }, gearIds: [9] }),
    ];
    // Copied before the table gets them, so that a change made to the stored objects can't alter
    // the expectation too.
    const before = stored.map((item) => item.clone());
    await show(stored);
    // Hides entry 1, which is on SAMPLE and has no gear; 3 and 2 both have gear 9 and stay.
    await table.setFilter({ acquisitionLevel: 'TRIP', gearIds: [9] });
    table.sort!.sort({ id: 'pmfm', start: 'asc', disableClear: true });
    await vi.waitFor(() => expect(table.dataSource!.rows).toHaveLength(2));

    // The sort decides where entry 3 is, so its row is looked up by identifier.
    const index = table.dataSource!.rows.findIndex(({ currentData }) => currentData.id === 3);
    const { maxValue } = await open(index);
    maxValue.setValue(8);
    // Setting a value from code doesn't mark a control as dirty, as typing would.
    maxValue.markAsDirty();
    await table.save();
    before[0].maxValue = 8;
    // Covers the hidden entry, the stored order and the default value 0 as well as the new
    // maximum.
    expect(table.value).toEqual(before);
  });

  it('keeps the levels together at first, with new entries at the end', async () => {
    await show([
      entry(3, 1, { acquisitionLevel: 'SAMPLE' }),
      entry(1, 1, {}),
      entry(2, 2, {}),
      entry(undefined, 1, {}),
    ]);
    // Ordered by identifier, where a missing one counts as infinite. By rank, the SAMPLE entry 3
    // would come before entry 2 of TRIP.
    expect(table.dataSource!.rows.map(({ currentData }) => currentData.id)).toEqual([
      1,
      2,
      3,
      undefined,
    ]);
  });

  it('gives a new entry what the table is filtered on', async () => {
    await show([
      entry(1, 3, { gearIds: [7] }),
      entry(2, 8, {}),
      entry(3, 9, { acquisitionLevel: 'SAMPLE', gearIds: [7] }),
    ]);
    await table.setFilter({ acquisitionLevel: 'TRIP', gearIds: [7] });
    const row = await table.addRowToTable();
    // Only entry 1 passes the filter, so the rank is 3 + 1 = 4; the ranks 8 and 9 of the hidden
    // entries don't count.
    expect(row.currentData).toMatchObject({
      acquisitionLevel: LEVELS[0],
      rankOrder: 4,
      acquisitionNumber: 1,
      isMandatory: false,
      gearIds: [7],
    });
  });

  it('puts a new entry after the others of the level that is chosen for it', async () => {
    await show([entry(1, 3, {}), entry(2, 8, { acquisitionLevel: 'SAMPLE' })]);
    const row = await table.addRowToTable();
    await fixture.whenStable();
    // Without a filter the new row has neither level nor rank. Choosing TRIP fills the rank with 3
    // + 1 = 4, as the 8 belongs to SAMPLE. A rank that is already there would be kept.
    row.validator!.controls['acquisitionLevel'].setValue(LEVELS[0]);
    expect(row.validator!.value.rankOrder).toBe(4);
  });

  it('says so when the filter hides every entry', async () => {
    await show([entry(1, 1, {})]);
    const text = () => fixture.nativeElement.textContent;
    expect(text()).not.toContain('COMMON.NO_RESULT');
    // An entry without gears doesn't match a filter that asks for gear 7.
    await table.setFilter({ gearIds: [7] });
    await vi.waitFor(() => expect(text()).toContain('COMMON.NO_RESULT'));
  });

  it('drops the default value of another quantity, and offers the values of the new one', async () => {
    await show([entry(1, 1, { defaultValue: 190 })]);
    const { pmfm, defaultValue } = await open(0);
    // A text is still a search and not a choice, so the default value has to survive it.
    pmfm.setValue('dep');
    expect(defaultValue.value).toBe(190);
    pmfm.setValue(Pmfm.fromObject(SEX));
    expect(defaultValue.value).toBeNull();
    // The chosen PMFM came without its values; they are loaded and the control is set again. That
    // second change has the same identifier, so it doesn't clear the default value once more.
    await vi.waitFor(() => expect(pmfm.value.qualitativeValues).toEqual([male]));
    defaultValue.setValue(male);
    await table.save();
    // The record chosen as default is stored as its identifier, 12.
    expect(table.value).toMatchObject([{ pmfm: { id: 2 }, pmfmId: 2, defaultValue: 12 }]);
  });

  it('keeps the levels that it could not load, and asks for them again', async () => {
    // Fails the first request only; the next one gets the levels from `beforeEach`.
    loadLevels.mockRejectedValueOnce({ message: 'ERROR.LOAD' });
    await show([entry(1, 1, {})]);
    const level = () => table.dataSource!.rows[0].validator!.controls['acquisitionLevel'].value;
    // Without loaded levels, the row gets a record made from the code, so the save below still
    // finds TRIP.
    expect(level()).toMatchObject({ label: 'TRIP' });
    expect(table.error).toBe('ERROR.LOAD');
    await table.save();
    expect(table.value).toMatchObject([{ acquisitionLevel: 'TRIP' }]);
    // A new array makes the table load its rows again, and with them the levels, since a failed
    // request isn't remembered.
    table.value = [...table.value!];
    await vi.waitFor(() => expect(level()).toBe(LEVELS[0]));
  });

  // The last column is the one error expected on the form of the row, or undefined when it must be
  // valid.
  it.each<[string, EntitySource<PmfmStrategy>, string | undefined]>([
    ['a PMFM', { pmfm: DEPTH }, undefined],
    ['a fraction alone', { fraction: { id: 4 } }, undefined],
    ['a PMFM and a parameter', { pmfm: DEPTH, parameter: { id: 1 } }, 'pmfmOrParameterId'],
    ['nothing', {}, 'required'],
  ])('a row that names %s', async (_, quantity, error) => {
    await show([entry(1, 1, { pmfm: undefined, ...quantity })], {
      withDetails: false,
      showDetailsColumns: false,
    });
    await open(0);
    expect(Object.keys(table.editedRow!.validator!.errors ?? {})).toEqual(error ? [error] : []);
  });

  it('refuses a level that is only a text, and a maximum below the minimum', async () => {
    await show([entry(1, 1, { minValue: 5 })]);
    const { acquisitionLevel, maxValue } = await open(0);
    acquisitionLevel.setValue('batch');
    maxValue.setValue(4);
    expect(acquisitionLevel.errors).toHaveProperty('entity');
    expect(maxValue.errors).toEqual({ numberRange: true });
    acquisitionLevel.setValue(LEVELS[1]);
    // The bounds may be equal: 4 is refused for a minimum of 5, but 5 is accepted.
    maxValue.setValue(5);
    expect(table.editedRow!.validator!.valid).toBe(true);
  });

  it('suggests PMFMs by their parameter and by their own code, each once', async () => {
    const [length, width, depth] = [{ id: 1 }, { id: 2 }, { id: 3 }];
    // The server looks either into the PMFM or into its parameter.
    suggest.mockImplementation(async (_, { searchJoin }: PmfmFilter) => ({
      data: searchJoin ? [width, depth] : [length, width],
    }));
    await show([]);
    expect((await table.suggestPmfms('L')).data).toEqual([length, width, depth]);
  });

  it('suggests each parameter of the PMFMs that it is for once, and the chosen one', async () => {
    const parameter = { id: 2, label: 'SEX' };
    // Two separate objects with the same label count as one parameter, and a PMFM without
    // parameter is passed over.
    suggest.mockResolvedValue({ data: [{ parameter }, {}, { parameter: { ...parameter } }] });
    await show([], { pmfmFilter: { levelLabels: ['SEX'] } });
    expect(await table.suggestParameters('s')).toEqual([parameter]);
    expect(suggest).toHaveBeenCalledWith('s', { searchJoin: 'parameter', levelLabels: ['SEX'] });
    // A value that is already a record is returned as it is, without a search.
    expect(await table.suggestParameters({ id: 5 })).toEqual([{ id: 5 }]);
  });
});

// An entry needs one gear in common with the filter, not all of them. An empty list restricts
// nothing, and `strategyId` is not compared, so the last case keeps all three entries.
it.each<[string, PmfmStrategyFilter, number[]]>([
  ['a level', { acquisitionLevel: 'TRIP' }, [1, 2]],
  ['one of its gears', { gearIds: [7, 8] }, [2, 3]],
  ['a level and a taxon', { acquisitionLevel: 'TRIP', referenceTaxonIds: [5] }, []],
  ['no gear', { gearIds: [], strategyId: 4 }, [1, 2, 3]],
])('a filter on %s', (_, filter, ids) => {
  const entries = [
    { id: 1, acquisitionLevel: 'TRIP', gearIds: [] },
    { id: 2, acquisitionLevel: 'TRIP', gearIds: [7, 9] },
    { id: 3, acquisitionLevel: 'SAMPLE', gearIds: [7] },
  ].map((source) => PmfmStrategy.fromObject(source));
  const accepts = PmfmStrategyFilter.searchFilter(filter);
  // An empty filter yields no function at all, which means that everything passes.
  expect(entries.filter((item) => !accepts || accepts(item)).map(({ id }) => id)).toEqual(ids);
});
