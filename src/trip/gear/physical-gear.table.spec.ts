import { TestBed } from '@angular/core/testing';
import { provideRouter } from '@angular/router';
import { ModalController } from '@ionic/angular';
import { provideTranslateService } from '@ngx-translate/core';
import { AccountService } from '@core/account/account.service';
import { PlatformService } from '@core/platform/platform.service';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { ProgramRefService } from '@referential/services/program-ref.service';
import { PhysicalGear } from '@trip/model/physical-gear';
import type { PhysicalGearModal } from './physical-gear.modal';
import { PhysicalGearTable } from './physical-gear.table';

const PMFMS = [
  { id: 1, type: 'integer', isMandatory: true },
  { id: 2, type: 'double' },
  { id: 3, type: 'integer', isMandatory: true, defaultValue: 4 },
] as const;

it('edits gears in a modal, and keeps of each what the table does not show', async () => {
  const props: Partial<PhysicalGearModal>[] = [];
  const edit = (gear: PhysicalGear) => {
    gear.comments = 'edited';
    gear.measurementValues[1] = '90';
    return gear;
  };
  const create = async ({ componentProps }: { componentProps: PhysicalGearModal }) => {
    props.push(componentProps);
    const data = edit(componentProps.value!);
    return { present: () => undefined, onDidDismiss: () => Promise.resolve({ data }) };
  };
  const pmfms = PMFMS.map((pmfm) => DenormalizedPmfmStrategy.fromObject({ ...pmfm }));
  TestBed.configureTestingModule({
    providers: [
      provideRouter([]),
      provideTranslateService(),
      { provide: ModalController, useValue: { create } },
      { provide: AccountService, useValue: {} },
      { provide: PlatformService, useValue: {} },
      { provide: LocalSettingsService, useValue: { getPageSettings: () => undefined } },
      {
        provide: ProgramRefService,
        useValue: { loadProgramPmfms: () => Promise.resolve(pmfms) },
      },
    ],
  });
  const fixture = TestBed.createComponent(PhysicalGearTable);
  const table = fixture.componentInstance;
  fixture.componentRef.setInput('programLabel', 'SEA');
  table.value = [
    PhysicalGear.fromObject({ id: 5, rankOrder: 2, measurementValues: { 1: '80', 2: '30.50' } }),
  ];
  await fixture.whenStable();
  expect(table.displayedColumns).toEqual(['select', 'id', 'gear', '1', '3', 'comments']);

  const [row] = table.dataSource!.rows;
  await table.openRow(5, row);
  await table.openNewRowDetail();
  await table.save();
  expect(props.map(({ isNew, isRankOrderUsed }) => [isNew, isRankOrderUsed!(2)])).toEqual([
    [false, false],
    [true, true],
  ]);
  expect(table.value).toMatchObject([
    { id: 5, rankOrder: 2, comments: 'edited' },
    { rankOrder: 3, comments: 'edited' },
  ]);
  // The default belongs to gears of another type.
  expect(table.value!.map(({ measurementValues }) => measurementValues)).toEqual([
    { 1: '90', 2: '30.50' },
    { 1: '90' },
  ]);
});
