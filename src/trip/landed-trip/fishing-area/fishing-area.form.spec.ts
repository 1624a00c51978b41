import { TestBed } from '@angular/core/testing';
import { provideTranslateService } from '@ngx-translate/core';
import { PlatformService } from '@core/platform/platform.service';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { ReferentialRefService } from '@referential/services/referential-ref.service';
import { FishingAreaForm } from './fishing-area.form';

const RECTANGLE = { id: 7, label: '25E5' };
const COAST = { id: 8, label: '0-3' };

it.each([
  ['is asked for', true, {}, [false, true]],
  ['may be left out', false, {}, [true, true]],
  ['has a location', true, { location: RECTANGLE }, [true, false]],
  ['can not do without its location', false, { distanceToCoastGradient: COAST }, [false, false]],
  ['is more than some text', false, { location: 'somewhere' }, [false, true]],
])('A fishing area %s', async (_name, required, values, expected) => {
  TestBed.configureTestingModule({
    providers: [
      provideTranslateService(),
      { provide: PlatformService, useValue: {} },
      { provide: ReferentialRefService, useValue: { suggest: async () => [] } },
      {
        provide: LocalSettingsService,
        useValue: { getFieldDisplayAttributes: () => ['label'], isOnFieldMode: () => false },
      },
    ],
  });
  const fixture = TestBed.createComponent(FishingAreaForm);
  fixture.componentRef.setInput('required', required);
  const form = fixture.componentInstance;
  form.enable();
  await fixture.whenStable();
  form.form.patchValue(values);
  expect([form.valid, form.empty]).toEqual(expected);
  expect(form.form.controls['location'].valid).toBe(form.valid);
});
