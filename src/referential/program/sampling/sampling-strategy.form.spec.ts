import { ComponentFixture, TestBed } from '@angular/core/testing';
import { FormGroup } from '@angular/forms';
import { By } from '@angular/platform-browser';
import { provideRouter } from '@angular/router';
import { ModalController } from '@ionic/angular';
import { provideTranslateService } from '@ngx-translate/core';
import { ENVIRONMENT } from '@core/config/environment';
import { LoadResult } from '@core/functions';
import { EntitySource, ReferentialRef, StatusIds } from '@core/model';
import { PmfmIds, ProgramPrivilegeIds } from '@core/model/model-constants';
import { PlatformService } from '@core/platform/platform.service';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { Pmfm } from '@referential/model/pmfm';
import { SamplingStrategy, StrategyEffort } from '@referential/model/sampling-strategy';
import { Strategy } from '@referential/model/strategy';
import { PmfmService } from '@referential/services/pmfm.service';
import { ReferentialRefService } from '@referential/services/referential-ref.service';
import { SamplingStrategyService } from '@referential/services/sampling-strategy.service';
import { StrategyService } from '@referential/services/strategy.service';
import { PmfmStrategiesTable } from '../pmfm-strategies.table';
import { SamplingStrategyForm } from './sampling-strategy.form';

const SAMPLE = { strategyId: 7, acquisitionLevel: 'SAMPLE', acquisitionNumber: 1 };
const length = { id: 1, parameter: { id: 2, label: 'TOTAL_LENGTH' } };
const department = { id: 1, label: 'FRS' };
const stored: EntitySource<Strategy> = {
  id: 7,
  programId: 2,
  label: 'AUCTION-2027',
  name: 'Soles',
  analyticReference: 'P101',
  departments: [
    { id: 1, department, privilege: { id: ProgramPrivilegeIds.MANAGER } },
    { id: 2, department, privilege: { id: ProgramPrivilegeIds.OBSERVER } },
  ],
  taxonNames: [{ strategyId: 7, priorityLevel: 1, taxonName: { id: 6, name: 'Solea solea' } }],
  appliedStrategies: [
    {
      id: 70,
      location: { id: 3, label: '27.8.a' },
      appliedPeriods: [
        { startDate: '2027-01-01', endDate: '2027-03-31', acquisitionNumber: 10 },
        { startDate: '2027-04-01', endDate: '2027-06-30', acquisitionNumber: 20 },
      ],
    },
  ],
  pmfms: [
    { id: 1, acquisitionLevel: 'LANDING', pmfm: { id: PmfmIds.STRATEGY_LABEL } },
    { ...SAMPLE, id: 2, rankOrder: 1, pmfm: length, minValue: 5 },
    { ...SAMPLE, id: 3, rankOrder: 2, pmfm: { id: PmfmIds.SEX } },
    { ...SAMPLE, id: 4, rankOrder: 3, pmfm: { id: PmfmIds.MORSE_CODE } },
  ],
};

describe('The form of a sampling strategy', () => {
  const hasEffort = vi.fn();
  const computeNextLabel = vi.fn();
  const existsByLabel = vi.fn();
  const loadAll = vi.fn();
  const loadAllAnalyticReferences = vi.fn();
  let fixture: ComponentFixture<SamplingStrategyForm>;
  let form: SamplingStrategyForm;

  async function show(source: EntitySource<Strategy>): Promise<Strategy> {
    const strategy = Strategy.fromObject(source);
    form.setValue(strategy);
    form.enable();
    await settle();
    return strategy;
  }

  async function settle(): Promise<void> {
    await fixture.whenStable();
    await vi.waitFor(() => expect(form.pending).toBe(false));
    await fixture.whenStable();
  }

  async function chooseYear(year: number): Promise<void> {
    form.controls.year.setValue(`${year}-01-01T00:00:00.000Z`);
    await settle();
  }

  /** The first row of the table of weights (0) or lengths (1). */
  async function openRow(index: number): Promise<FormGroup> {
    const tables = fixture.debugElement.queryAll(By.directive(PmfmStrategiesTable));
    const table: PmfmStrategiesTable = tables[index].componentInstance;
    await vi.waitFor(() => expect(table.dataSource!.rows).toHaveLength(1));
    if (!table.editedRow) table.onEditRow(undefined, table.dataSource!.rows[0]);
    await settle();
    return table.editedRow!.validator!;
  }

  beforeEach(async () => {
    hasEffort.mockReset().mockResolvedValue(false);
    existsByLabel.mockReset().mockResolvedValue(false);
    loadAll.mockReset().mockResolvedValue({ data: [Strategy.fromObject(stored)] });
    loadAllAnalyticReferences
      .mockReset()
      .mockResolvedValue({ data: [{ label: 'P101', name: 'Fish' }] });
    computeNextLabel
      .mockReset()
      .mockImplementation(async (_programId: number, prefix: string) => `${prefix}0004`);
    TestBed.configureTestingModule({
      providers: [
        provideRouter([]),
        provideTranslateService(),
        { provide: ENVIRONMENT, useValue: { production: true } },
        { provide: ModalController, useValue: {} },
        {
          provide: LocalSettingsService,
          useValue: {
            getPageSettings: () => undefined,
            getFieldDisplayAttributes: (_: string, attributes?: string[]) =>
              attributes ?? ['label', 'name'],
          },
        },
        { provide: PlatformService, useValue: {} },
        { provide: PmfmService, useValue: { suggest: async () => ({ data: [] }) } },
        {
          provide: ReferentialRefService,
          useValue: {
            suggest: async () => ({ data: [] }),
            suggestTaxonNames: async () => ({ data: [] }),
          },
        },
        { provide: SamplingStrategyService, useValue: { hasEffort, loadAll } },
        {
          provide: StrategyService,
          useValue: {
            computeNextLabel,
            existsByLabel,
            loadAllAnalyticReferences,
            suggestAnalyticReferences: async () => ({ data: [] }),
          },
        },
      ],
    });
    fixture = TestBed.createComponent(SamplingStrategyForm);
    form = fixture.componentInstance;
    await fixture.whenStable();
  });

  it('gives back what it was given, and the rights of the departments that stay', async () => {
    const strategy = await show(stored);
    expect(form.valid).toBe(true);
    expect(form.dirty).toBe(false);
    expect(form.getValue().asObject()).toEqual(strategy.asObject());

    form.departmentsHelper.removeAt(0);
    form.controls.analyticReference.setValue(null);
    expect(form.getValue()).toMatchObject({
      analyticReference: '',
      departments: [{ id: 2, privilege: { id: ProgramPrivilegeIds.OBSERVER } }],
    });
  });

  it.each<[string, () => Promise<boolean>, boolean]>([
    ['nobody knows yet', () => new Promise(() => undefined), false],
    ['nobody can tell', () => Promise.reject(new Error('No answer')), false],
    ['samples were taken', async () => true, false],
    ['no samples were taken', async () => false, true],
  ])('locks code, year and species: %s', async (_case, answer, isOpen) => {
    vi.spyOn(console, 'error').mockReturnValue();
    hasEffort.mockImplementation(answer);
    await show(stored);
    const { label, year, taxonNames, comments } = form.controls;
    expect([label, year, taxonNames].map(({ enabled }) => enabled)).toEqual(Array(3).fill(isOpen));
    expect(comments.enabled).toBe(true);
    expect(form.getValue().label).toBe('AUCTION-2027');
  });

  it('stays closed when the page saves while the samples are counted', async () => {
    let answer!: (isUsed: boolean) => void;
    hasEffort.mockReturnValue(new Promise<boolean>((resolve) => (answer = resolve)));
    await show(stored);
    // Of which other fields depend.
    form.controls.sex.setValue(true);
    form.controls.age.setValue(true);
    form.disable();
    expect(form.form.disabled).toBe(true);
    answer(false);
    await settle();
    expect(form.form.disabled).toBe(true);
  });

  it('asks for a planned number in each quarter with samples', async () => {
    hasEffort.mockImplementation(async (strategy: SamplingStrategy) => {
      const period = { startDate: '2027-04-01', endDate: '2027-06-30', realizedEffort: 3 };
      strategy.efforts = [StrategyEffort.fromObject(period)];
      return true;
    });
    await show(stored);
    const { efforts } = form.controls;
    efforts.at(1).setValue(null);
    expect(efforts.errors).toEqual({ hasRealizedEffort: { quarters: '2' } });
    efforts.patchValue([0, 1]);
    expect(efforts.errors).toBeNull();
  });

  it('has the code of its year, and its own in the year that was stored', async () => {
    const { label } = form.controls;
    await show(stored);
    expect(form.label.mask()).toBeUndefined();
    await chooseYear(2028);
    expect(label.value).toBe('2028-BIO-0004');
    expect(form.label.mask()).toHaveLength(13);
    await chooseYear(2027);
    expect(label.value).toBe('AUCTION-2027');
    expect(existsByLabel).not.toHaveBeenCalledWith('AUCTION-2027', expect.anything());

    computeNextLabel.mockRejectedValueOnce(new Error('No answer'));
    await chooseYear(2029);
    expect(label.value).toBeNull();
    expect(form.label.error()).toMatch(/LOAD_STRATEGY_LABEL_ERROR/);
  });

  it('takes the code of the last year that was chosen, whichever answer comes last', async () => {
    await show({ programId: 2 });
    const answers: ((label: string) => void)[] = [];
    computeNextLabel.mockImplementation(() => new Promise((resolve) => answers.push(resolve)));
    for (const year of [2030, 2031]) form.controls.year.setValue(`${year}-01-01T00:00:00.000Z`);
    answers[1]('2031-BIO-0001');
    answers[0]('2030-BIO-0001');
    await settle();
    expect(form.controls.label.value).toBe('2031-BIO-0001');
  });

  it.each([
    ['2027-BIO-0007', true, 'unique'],
    ['2027-BIO-0000', false, 'zero'],
    ['2027-BIO-00__', false, 'pattern'],
  ])('refuses the code %s', async (code, exists, error) => {
    await show({ programId: 2 });
    existsByLabel.mockResolvedValue(exists);
    form.controls.label.setValue(code);
    await vi.waitFor(() => expect(form.controls.label.pending).toBe(false));
    expect(Object.keys(form.controls.label.errors ?? {})).toEqual([error]);
  });

  it('offers what the program uses, as far as it is in use and can be loaded, and tries again', async () => {
    const closed = { department: { id: 9, label: 'OLD', statusId: StatusIds.DISABLE } };
    const departments = [...stored.departments!, closed];
    loadAll.mockResolvedValue({ data: [Strategy.fromObject({ ...stored, departments })] });
    await show(stored);
    form.autocompleteFilters.department = true;
    const suggest = () => form.autocompleteFields['department'].suggestFn!('*');
    loadAll.mockRejectedValueOnce(new Error('No answer'));
    await expect(suggest()).rejects.toThrow('No answer');
    loadAllAnalyticReferences.mockRejectedValue(new Error('No answer'));
    const { data } = (await suggest()) as LoadResult<ReferentialRef>;
    expect(data.map(({ label }) => label)).toEqual(['FRS']);
  });

  it('counts what is measured, in the open row too', async () => {
    await show({ ...stored, pmfms: [] });
    const { pmfms, sex, age } = form.controls;
    sex.setValue(true);
    age.setValue(true);
    expect([pmfms.errors, form.form.errors]).toEqual([{ weightOrSize: true }, null]);
    age.setValue(false);
    expect(form.form.errors).toEqual({ minLength: { minLength: 2 } });

    const { pmfm } = (await openRow(1)).controls;
    pmfm.markAsDirty();
    pmfm.setValue(Pmfm.fromObject(length));
    expect(form.valid).toBe(true);
    expect(form.getValue().pmfms?.[0]).toMatchObject({
      pmfm: { id: 1 },
      acquisitionLevel: 'SAMPLE',
    });
  });

  it('refuses a text without a choice among what is measured, and says so', async () => {
    await show(stored);
    const { pmfms } = form.controls;
    const weights = await openRow(0);
    for (const [index, row] of [weights, await openRow(1)].entries()) {
      const { pmfm } = row.controls;
      pmfm.markAsDirty();
      pmfm.setValue('tot');
      expect(pmfms.at(index).errors).toEqual({ pmfm: true });
      form.markAsTouched();
      expect(pmfm.touched).toBe(true);
      pmfm.setValue(Pmfm.fromObject(length));
      expect(pmfms.at(index).valid).toBe(true);
    }
  });
});
