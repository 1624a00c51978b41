import { ComponentFixture, TestBed } from '@angular/core/testing';
import { provideRouter } from '@angular/router';
import { ModalController } from '@ionic/angular';
import { provideTranslateService } from '@ngx-translate/core';
import dayjs from 'dayjs';
import { AccountService } from '@core/account/account.service';
import { ReferentialRef } from '@core/model';
import { PlatformService } from '@core/platform/platform.service';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { Pmfm } from '@referential/model/pmfm';
import { TaxonName } from '@referential/model/taxon';
// Fetched ahead, and not in the time of a test.
import '@referential/select/select-pmfm.modal';
import { PmfmService } from '@referential/services/pmfm.service';
import { ProgramRefService } from '@referential/services/program-ref.service';
import { Sample } from '@trip/model/sample';
import { SamplingSampleValidators } from './sampling-sample-validators';
import { SamplingSamplesTable } from './sampling-samples.table';

const WEIGHT = 1;
const LENGTH = 2;
const SEX = 3;
const AGE = 4;
const GROUPS = { WEIGHT: [WEIGHT], LENGTH: [LENGTH], SEX: [SEX], AGE: [AGE] };
const SAVED = {
  id: 9,
  rankOrder: 6,
  label: 'BAG 6',
  sampleDate: '2021-03-05T08:00:00.000Z',
  measurementValues: { [LENGTH]: '30' },
};

describe('The table of sampled individuals', () => {
  const create = vi.fn();
  let fixture: ComponentFixture<SamplingSamplesTable>;
  let table: SamplingSamplesTable;

  beforeEach(async () => {
    const pmfms = [SEX, AGE, LENGTH].map((id) =>
      DenormalizedPmfmStrategy.fromObject({ id, type: 'double' }),
    );
    TestBed.configureTestingModule({
      providers: [
        provideRouter([]),
        provideTranslateService(),
        { provide: ModalController, useValue: { create } },
        { provide: AccountService, useValue: {} },
        { provide: PlatformService, useValue: {} },
        {
          provide: LocalSettingsService,
          useValue: {
            getPageSettings: () => undefined,
            getFieldDisplayAttributes: () => ['label', 'name'],
            isOnFieldMode: () => false,
          },
        },
        { provide: ProgramRefService, useValue: { loadProgramPmfms: async () => pmfms } },
        {
          provide: PmfmService,
          useValue: {
            load: async (id: number) => Pmfm.fromObject({ id, type: 'double' } as never),
          },
        },
      ],
    });
    fixture = TestBed.createComponent(SamplingSamplesTable);
    table = fixture.componentInstance;
    const inputs = {
      showLabelColumn: true,
      programLabel: 'BIO',
      strategyLabel: 'BIO-1',
      pmfmGroups: GROUPS,
      defaultLocation: ReferentialRef.fromObject({ id: 1, label: 'ABC' }),
      defaultSampleDate: dayjs('2021-03-05T00:10:00'),
      defaultTaxonName: TaxonName.fromObject({ id: 7, name: 'Solea solea' }),
    };
    for (const [name, value] of Object.entries(inputs)) fixture.componentRef.setInput(name, value);
    table.onPrepareRowForm.subscribe(({ form, pmfms: measured }) =>
      SamplingSampleValidators.addSampleValidators(form, measured ?? [], GROUPS),
    );
    table.value = [Sample.fromObject(SAVED)];
    await fixture.whenStable();
    await table.ready();
    await fixture.whenStable();
    await vi.waitFor(() => expect(table.dataSource!.rows).toHaveLength(1));
    table.markAsLoaded();
  });

  it('labels new samples by place, day, species and number, but none that the user has labelled', async () => {
    const label = 'ABC050321SOLESOL0007';
    const sample = new Sample();
    await table.onNewEntity(sample);
    expect(sample.label).toBe(label);
    await table.onNewEntity(Object.assign(sample, { rankOrder: 8 }));
    expect(sample.label).toBe('ABC050321SOLESOL0008');
    await table.onNewEntity(Object.assign(sample, { label: 'BAG 8' }));
    expect(sample.label).toBe('BAG 8');
  });

  it('keeps the label that was typed, whichever was proposed before', async () => {
    // The first one replaces a proposal, which then stands on the bag of the second one.
    const typed = [9, 7, 8].map((number) => `ABC050321SOLESOL000${number}`);
    for (const label of typed) {
      const sample = Sample.fromObject({ measurementValues: { [LENGTH]: '30' } } as never);
      await table.onNewEntity(sample);
      await table.addEntityToTable(Object.assign(sample, { label }));
    }
    await table.save();
    expect(table.value!.slice(1).map(({ label }) => label)).toEqual(typed);
  });

  it('goes on with the numbers of another vessel that was sampled in this port on this day', async () => {
    const labels = ['ABC050321SOLESOL0011', 'ABC040321SOLESOL0020', 'BAG 30'];
    table.otherSamples = labels.map((label) => Sample.fromObject({ label } as never));
    for (const label of ['ABC050321SOLESOL0012', 'ABC050321SOLESOL0013']) {
      const row = await table.addEntityToTable(
        Sample.fromObject({ measurementValues: { [LENGTH]: '30' } } as never),
      );
      expect(table.toEntity(row).label).toBe(label);
    }
  });

  it('numbers a new sample anew when that of another vessel turns out to have its label', async () => {
    table.addRow();
    await fixture.whenStable();
    const label = table.editedRow!.validator!.controls['label'];
    expect(label.value).toBe('ABC050321SOLESOL0007');
    table.otherSamples = [Sample.fromObject({ label: label.value } as never)];
    expect(label.value).toBe('ABC050321SOLESOL0008');
  });

  it('asks for a weight or a length each time that a row is opened', async () => {
    for (const _ of [1, 2]) {
      const [row] = table.dataSource!.rows;
      table.clickRow(undefined, row);
      await fixture.whenStable();
      const length = row.validator!.get(`measurementValues.${LENGTH}`)!;
      length.setValue(null);
      expect([row.validator!.errors, table.confirmEditCreate()]).toEqual([
        { missingWeightOrSize: true },
        false,
      ]);
      length.setValue(31);
      expect(table.confirmEditCreate()).toBe(true);
    }
  });

  it('adds a column beside those of its group, and keeps what was typed before', async () => {
    create.mockResolvedValue({
      present: () => undefined,
      onDidDismiss: async () => ({ data: [ReferentialRef.fromObject({ id: WEIGHT })] }),
    });
    const [row] = table.dataSource!.rows;
    table.clickRow(undefined, row);
    await fixture.whenStable();
    row.validator!.get(`measurementValues.${LENGTH}`)!.setValue(31);
    row.validator!.markAsDirty();
    await table.openAddPmfmsModal();
    await vi.waitFor(() => expect(table.shownPmfms).toHaveLength(4));
    await fixture.whenStable();
    expect(create.mock.lastCall![0].componentProps.filter).toEqual({
      excludedIds: [LENGTH, SEX, AGE],
    });
    expect(table.shownPmfms.map(({ id }) => id)).toEqual([WEIGHT, LENGTH, SEX, AGE]);
    expect(table.dirty).toBe(true);
    await table.save();
    expect(table.value![0].measurementValues).toMatchObject({ [LENGTH]: '31' });
  });

  it('offers no further quantity before a wrong row is put right', async () => {
    const [row] = table.dataSource!.rows;
    table.clickRow(undefined, row);
    await fixture.whenStable();
    const length = row.validator!.get(`measurementValues.${LENGTH}`)!;
    length.setValue(null);
    length.markAsDirty();
    create.mockClear();
    await table.openAddPmfmsModal();
    expect(create).not.toHaveBeenCalled();
    expect(row.editing).toBe(true);
  });

  it('tells two weights apart by what was weighed, and leaves the other names short', async () => {
    const weigh = (id: number, name: string, matrix: string) => {
      const parts = { parameter: { name }, matrix: { name: matrix }, method: { name: 'measured' } };
      const pmfm = Pmfm.fromObject({ id, type: 'double', name, ...parts } as never);
      return DenormalizedPmfmStrategy.fromPmfm(pmfm);
    };
    table.pmfms = [
      weigh(1, 'Weight', 'fish'),
      weigh(10, 'Weight', 'lot'),
      weigh(2, 'Length', 'fish'),
    ];
    await vi.waitFor(() => expect(table.shownPmfms).toHaveLength(3));
    await fixture.whenStable();
    const headers = [...fixture.nativeElement.querySelectorAll('th')].map((header: HTMLElement) =>
      header.textContent!.trim(),
    );
    expect(headers).toEqual(expect.arrayContaining(['Weight - fish', 'Weight - lot', 'Length']));
  });
});
