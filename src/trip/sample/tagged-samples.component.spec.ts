import { ComponentFixture, TestBed } from '@angular/core/testing';
import { MatTabChangeEvent } from '@angular/material/tabs';
import { provideRouter } from '@angular/router';
import { AlertController, ModalController } from '@ionic/angular';
import { provideTranslateService } from '@ngx-translate/core';
import { AccountService } from '@core/account/account.service';
import { PmfmIds } from '@core/model/model-constants';
import { PlatformService } from '@core/platform/platform.service';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { ProgramRefService } from '@referential/services/program-ref.service';
import { Sample } from '@trip/model/sample';
import { TaggedSamplesComponent } from './tagged-samples.component';

const TAG = DenormalizedPmfmStrategy.fromObject({ id: PmfmIds.TAG_ID, type: 'string' });

const { IS_DEAD, TAG_ID } = PmfmIds;

let fixture: ComponentFixture<TaggedSamplesComponent>;
const loadProgramPmfms = vi.fn(async (_program: string, _options: { acquisitionLevel: string }) => [
  TAG,
]);
const answers: string[] = [];
const createAlert = vi.fn(async () => ({
  present: () => undefined,
  onDidDismiss: async () => ({ role: answers.shift() }),
}));

beforeEach(() => {
  TestBed.configureTestingModule({
    providers: [
      provideRouter([]),
      provideTranslateService(),
      { provide: ModalController, useValue: {} },
      { provide: AlertController, useValue: { create: createAlert } },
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
      { provide: ProgramRefService, useValue: { loadProgramPmfms } },
    ],
  });
  fixture = TestBed.createComponent(TaggedSamplesComponent);
  fixture.componentRef.setInput('shown', true);
  fixture.componentRef.setInput('programLabel', 'SEA');
});

it.each([
  ['closed', false],
  ['open', true],
])(
  'takes a release off the screen with its survival test, when its row is %s',
  async (_, isOpen) => {
    const [first, second] = [1, 2].map((rankOrder) => {
      const measurementValues = { [PmfmIds.TAG_ID]: `AB1${rankOrder}` };
      const release = { label: `INDIVIDUAL_RELEASE#${rankOrder}`, rankOrder, measurementValues };
      const test = { label: `SURVIVAL_TEST#${rankOrder}`, rankOrder, measurementValues };
      return Sample.fromObject({ ...test, children: [release] } as Sample);
    });
    const { samplesTable, individualReleaseTable } = fixture.componentInstance;
    const releases = () => individualReleaseTable.dataSource!.rows;
    fixture.componentInstance.value = [first, second];
    await vi.waitFor(() => expect(releases()).toHaveLength(2));
    await vi.waitFor(() => expect(samplesTable.loading).toBe(false));
    if (isOpen) {
      await vi.waitFor(() => expect(individualReleaseTable.loading).toBe(false));
      individualReleaseTable.clickRow(undefined, releases()[0]);
      expect(individualReleaseTable.editedRow).toBeDefined();
    }

    await samplesTable.cancelOrDelete(undefined, samplesTable.dataSource!.rows[0], true);
    await vi.waitFor(() => expect(releases()).toHaveLength(1), { timeout: 5000 });
  },
);

it('offers a test at once to the tab that is opened next', async () => {
  const { samplesTable, individualReleaseTable } = fixture.componentInstance;
  fixture.componentInstance.value = [];
  await vi.waitFor(() => expect(samplesTable.loading).toBe(false));
  const sample = {
    sampleDate: '2026-06-08T10:00:00.000Z',
    taxonName: { id: 1 },
    measurementValues: { [PmfmIds.TAG_ID]: 'AB11' },
  };
  await samplesTable.addEntityToTable(Sample.fromObject(sample as unknown as Sample));
  fixture.componentInstance.onTabChange({ index: 2 } as MatTabChangeEvent);
  expect(individualReleaseTable.availableParents).toMatchObject([
    { measurementValues: sample.measurementValues },
  ]);
});

it('releases no dead fish by itself, and asks before it deletes one with what became of it', async () => {
  const { samplesTable, individualReleaseTable } = fixture.componentInstance;
  const tests = [1, 2, 3].map((rankOrder) => {
    const test = { label: `SURVIVAL_TEST#${rankOrder}`, rankOrder };
    const tag = `AB1${rankOrder}`;
    const died = { label: 'INDIVIDUAL_MONITORING#1', measurementValues: { [IS_DEAD]: 'true' } };
    const isDead = String(rankOrder === 1);
    return Sample.fromObject({
      ...test,
      measurementValues: { [TAG_ID]: tag, [IS_DEAD]: isDead },
      children: rankOrder === 2 ? [died] : [],
    } as never);
  });
  fixture.componentInstance.value = tests;
  await vi.waitFor(() => expect(samplesTable.dataSource!.rows).toHaveLength(3));
  await individualReleaseTable.autoFillTable();
  const released = individualReleaseTable.dataSource!.rows.map(({ currentData }) => currentData);
  expect(released.map(({ parent }) => parent!.rankOrder)).toEqual([3]);

  const rows = [...samplesTable.dataSource!.rows];
  answers.push('cancel', 'confirm');
  const canDelete = [];
  for (const row of [rows[0], rows[2], rows[2]])
    canDelete.push(await samplesTable.canDeleteRows([row]));
  expect([canDelete, createAlert.mock.calls.length]).toEqual([[true, false, true], 2]);
});

it('keeps what became of the fish when it is saved before the tests are shown', async () => {
  loadProgramPmfms.mockImplementation(async (_, { acquisitionLevel }) =>
    acquisitionLevel === 'SURVIVAL_TEST' ? new Promise<never>(() => undefined) : [TAG],
  );
  const release = { label: 'INDIVIDUAL_RELEASE#1', measurementValues: { [TAG_ID]: 'AB11' } };
  const test = { id: 1, label: 'SURVIVAL_TEST#1', measurementValues: { [TAG_ID]: 'AB11' } };
  const { individualReleaseTable } = fixture.componentInstance;
  fixture.componentInstance.value = [Sample.fromObject({ ...test, children: [release] } as never)];
  await vi.waitFor(() => expect(individualReleaseTable.dataSource!.rows).toHaveLength(1));

  await fixture.componentInstance.save();
  expect(fixture.componentInstance.value).toMatchObject([{ ...test, children: [release] }]);
});
