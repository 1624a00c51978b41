import { ComponentFixture, TestBed } from '@angular/core/testing';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { ProgramRefService } from '@referential/services/program-ref.service';
import { SubBatch } from '@trip/model/sub-batch';
import {
  CARAPACE,
  COD,
  DISCARDED,
  individual,
  LANDED,
  LENGTH,
  LOBSTER,
  PMFMS,
  provideIndividuals,
  QV_PMFM,
  REASON,
  taxonName,
} from './individuals.fixtures';
import { SubBatchesTable } from './sub-batches.table';

describe('The table of individuals', () => {
  let fixture: ComponentFixture<SubBatchesTable>;
  let table: SubBatchesTable;

  async function open(value: SubBatch[], inputs: Partial<SubBatchesTable> = {}): Promise<void> {
    fixture = TestBed.createComponent(SubBatchesTable);
    table = fixture.componentInstance;
    Object.assign(table, { programLabel: 'SEA', showTaxonNameColumn: false }, inputs);
    await settle();
    table.qvPmfm = QV_PMFM;
    await table.setAvailableParents([COD, LOBSTER]);
    table.value = value;
    await settle();
  }

  async function settle(): Promise<void> {
    await fixture.whenStable();
    table.markAsLoaded();
    await fixture.whenStable();
  }

  function typeLength(length: number | null): void {
    const control = table.form!.measurementValuesForm.get(String(LENGTH))!;
    control.markAsDirty();
    control.setValue(length);
  }

  /** Of all individuals, as they are given back. */
  async function read(attribute: 'rankOrder' | 'individualCount' | 'measurementValues') {
    expect(await table.submitEntry()).toBe(true);
    await table.save();
    return table.value!.map((subBatch) => subBatch[attribute]);
  }

  beforeEach(() => {
    vi.spyOn(console, 'error').mockImplementation(() => undefined);
    TestBed.configureTestingModule({ providers: provideIndividuals() });
  });

  it('takes entries as fast as they are typed, and the last one when it is saved', async () => {
    await open([individual(4, { id: 9, measurementValues: { ...LANDED, [LENGTH]: '30' } })]);
    table.toggleForm();
    const first = Object.assign(new SubBatch(), { parentGroup: COD, measurementValues: LANDED });
    table.resetForm(first);
    for (const length of [41, 42, 42]) {
      typeLength(length);
      void table.doSubmitForm();
      expect(table.form!.hasTypedMeasure).toBe(false);
    }
    typeLength(43);
    expect(await read('individualCount')).toEqual([1, 1, 2, 1]);
    expect(table.value!.map(({ label }) => label?.split('#')[1])).toEqual(['4', '5', '6', '7']);
    expect(table.value!.map(({ measurementValues }) => measurementValues[LENGTH])).toEqual([
      '30',
      '41',
      '42',
      '43',
    ]);
  });

  it('gives no fish the default of what is limited to another species', async () => {
    const eggs = { id: 84, type: 'integer', defaultValue: 1, taxonGroupIds: [2] };
    const pmfms = [...PMFMS, DenormalizedPmfmStrategy.fromObject(eggs as never)];
    vi.spyOn(TestBed.inject(ProgramRefService), 'loadProgramPmfms').mockResolvedValue(pmfms);
    await open([]);
    table.toggleForm();
    await settle();
    table.resetForm(Object.assign(new SubBatch(), { parentGroup: COD, measurementValues: LANDED }));
    typeLength(41);
    expect(await read('measurementValues')).toEqual([{ ...LANDED, [LENGTH]: '41' }]);
  });

  it.each(['stored', 'new'])(
    'takes an entry though a %s row lacks a value, and names that',
    async (kind) => {
      const toast = vi.spyOn(SubBatchesTable.prototype, 'showToast').mockResolvedValue();
      await open([individual(4, { id: 9, measurementValues: { ...LANDED, [LENGTH]: '30' } })]);
      table.toggleForm();
      table.resetForm(
        Object.assign(new SubBatch(), { parentGroup: COD, measurementValues: LANDED }),
      );
      if (kind === 'new') await table.addRowToTable();
      else table.clickRow(undefined, table.dataSource!.rows[0]);
      table.editedRow!.validator!.get(['measurementValues', String(LENGTH)])!.setValue(null);
      typeLength(41);
      expect(await table.submitEntry()).toBe(false);
      expect(await table.doSubmitForm()).toBe(true);
      const label = kind === 'new' ? '#5' : '#4';
      expect(toast).toHaveBeenCalledWith(expect.objectContaining({ messageParams: { label } }));
      await table.save();
      expect(table.value!.map(({ measurementValues }) => measurementValues[LENGTH])).toEqual([
        '30',
        '41',
      ]);
    },
  );

  it.each([
    ['of the same species', COD, [4, 6]],
    ['of another one', LOBSTER, [4, 5, 6]],
  ])(
    'loses the fish of a deleted species though a row %s is half typed',
    async (_, parentGroup, left) => {
      const ofLobster = {
        parentGroup: LOBSTER,
        measurementValues: { ...LANDED, [LENGTH]: '30', [CARAPACE]: '9' },
      };
      await open([
        individual(3, { measurementValues: { ...LANDED, [LENGTH]: '30' } }),
        individual(4, ofLobster),
        individual(5, { ...ofLobster, parentGroup }),
        individual(6, ofLobster),
      ]);
      table.clickRow(undefined, table.dataSource!.rows[2]);
      const length = table.editedRow!.validator!.get(['measurementValues', String(LENGTH)])!;
      length.setValue(null);
      await table.deleteIndividualsOf([COD]);
      expect(table.dataSource!.rows.map(({ currentData }) => currentData.rankOrder)).toEqual(left);
      expect(table.invalid).toBe(parentGroup === LOBSTER);
      length.setValue(31);
      await table.save();
      expect(table.value!.map(({ rankOrder }) => rankOrder)).toEqual(left);
    },
  );

  it('gives a fish that is moved to another species the only name of that, or none', async () => {
    const named = { taxonName: taxonName(12), measurementValues: { ...LANDED, [LENGTH]: '30' } };
    await open([individual(1, named)], { showTaxonNameColumn: true });
    table.clickRow(undefined, table.dataSource!.rows[0]);
    await settle();
    const { parentGroup, taxonName: name } = table.editedRow!.validator!.controls;
    parentGroup.setValue('co');
    parentGroup.setValue(COD);
    expect(name.value).toMatchObject({ id: 12 });
    parentGroup.setValue(LOBSTER);
    expect(name.value).toBeNull();
    await settle();
    expect(name.value).toBeNull();
    parentGroup.setValue(COD);
    await settle();
    expect(name.value).toMatchObject({ id: 11 });
  });

  it.each([
    ['the only one', LOBSTER, COD, 11],
    ['none where there is a choice', COD, LOBSTER, undefined],
  ])('gives fish %s of the names of their corrected species', async (_, before, after, id) => {
    const measurementValues = { ...LANDED, [LENGTH]: '30' };
    const named = { parentGroup: before, taxonName: taxonName(99), measurementValues };
    await open([individual(1, named)], { showTaxonNameColumn: true });
    const { taxonGroup } = after;
    const corrected = Object.assign(before.clone(), { taxonGroup });
    await table.setAvailableParents([corrected]);
    await table.save();
    expect(table.value![0].taxonName?.id).toBe(id);
    // As a phone loads them.
    table.value = [individual(1, named)];
    await settle();
    expect(table.dataSource!.rows[0].currentData.taxonName?.id).toBe(id);
  });

  it('does not save before a half typed entry is completed or erased', async () => {
    await open([]);
    table.toggleForm();
    typeLength(41);
    expect([table.dirty, table.invalid, await table.submitEntry()]).toEqual([true, true, false]);
    typeLength(null);
    expect([table.invalid, await table.submitEntry()]).toEqual([false, true]);
  });

  it('follows the species without loading or losing a row', async () => {
    await open([individual(1, { measurementValues: { ...DISCARDED, [REASON]: '7' } })]);
    expect(table.displayedColumns).toContain(String(CARAPACE));
    await table.addEntityToTable(individual(2, { measurementValues: { ...LANDED, [LENGTH]: 41 } }));
    const rows = [...table.dataSource!.rows];
    const renamed = Object.assign(COD.clone(), { taxonName: { id: 5, label: 'Gadus' } });
    await table.setAvailableParents([renamed]);
    expect(table.dataSource!.rows).toEqual(rows);
    expect(table.displayedColumns).not.toContain(String(CARAPACE));
    await table.setAvailableParents([LOBSTER]);
    expect([table.invalid, table.displayedColumns.includes(String(CARAPACE))]).toEqual([
      true,
      true,
    ]);
    expect(await read('rankOrder')).toEqual([1, 2]);
    expect(table.value!.map(({ parentGroup }) => parentGroup)).toEqual([renamed, renamed]);
  });
});
