import { TestBed } from '@angular/core/testing';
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
import { TaggedSamplesComponent } from './tagged-samples.component';

const TAG = DenormalizedPmfmStrategy.fromObject({ id: PmfmIds.TAG_ID, type: 'string' });

it('takes the releases of a survival test off the screen when that is deleted', async () => {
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
          getPageSettings: () => undefined,
          getFieldDisplayAttributes: () => ['label', 'name'],
          isOnFieldMode: () => false,
        },
      },
      { provide: ProgramRefService, useValue: { loadProgramPmfms: async () => [TAG] } },
    ],
  });
  const [first, second] = [1, 2].map((rankOrder) => {
    const measurementValues = { [PmfmIds.TAG_ID]: `AB1${rankOrder}` };
    const release = { label: `INDIVIDUAL_RELEASE#${rankOrder}`, rankOrder, measurementValues };
    const test = { label: `SURVIVAL_TEST#${rankOrder}`, rankOrder, measurementValues };
    return Sample.fromObject({ ...test, children: [release] } as Sample);
  });
  const fixture = TestBed.createComponent(TaggedSamplesComponent);
  fixture.componentRef.setInput('shown', true);
  fixture.componentRef.setInput('programLabel', 'SEA');
  const { samplesTable, individualReleaseTable } = fixture.componentInstance;
  const releases = () => individualReleaseTable.dataSource!.rows;
  fixture.componentInstance.value = [first, second];
  await vi.waitFor(() => expect(releases()).toHaveLength(2));
  await vi.waitFor(() => expect(samplesTable.loading).toBe(false));

  await samplesTable.cancelOrDelete(undefined, samplesTable.dataSource!.rows[0], true);
  await vi.waitFor(() => expect(releases()).toHaveLength(1), { timeout: 5000 });
});
