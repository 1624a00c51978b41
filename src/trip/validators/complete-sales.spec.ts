import { TestBed } from '@angular/core/testing';
import { provideTranslateService, TranslateService } from '@ngx-translate/core';
import { PmfmIds } from '@core/model/model-constants';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { Trip } from '@trip/model/trip';
import en from '../../assets/i18n/en.json';
import { CompleteSales } from './complete-sales';

const HAKE = { id: 3, label: 'HKE', name: 'Hake' };
const MORE = { sumMaxValue: true };
const sold = (source: object) => ({ saleType: { id: 1 }, taxonGroup: HAKE, ...source });
const rated = (ratio: number) =>
  sold({ measurementValues: { [PmfmIds.SALE_ESTIMATED_RATIO]: ratio } });
const hake = (source: object) => ({ products: [{ taxonGroup: HAKE, ...source }] });
const packets = (...saleProducts: object[]) => ({
  packets: [{ rankOrder: 2, number: 10, composition: [{ taxonGroup: HAKE }], saleProducts }],
});

it.each<[string, object, object]>([
  [
    'a weight that was corrected below what is sold',
    hake({ weight: 75, saleProducts: [sold({ weight: 80 })] }),
    { 'Sale of HKE - Hake': MORE },
  ],
  ['all of the catch', hake({ weight: 75, saleProducts: [sold({ weight: 75 })] }), {}],
  [
    'halves that were rounded up',
    hake({ weight: 10.01, saleProducts: [rated(50), rated(50)] }),
    {},
  ],
  [
    'more fish than were counted',
    hake({ individualCount: 5, saleProducts: [sold({ individualCount: 6 })] }),
    { 'Sale of HKE - Hake': MORE },
  ],
  [
    'more packets than there are',
    packets(sold({ subgroupCount: 11 })),
    { 'Sales of Batch #2': MORE },
  ],
  [
    'stored lines that are no sales',
    packets(sold({ subgroupCount: 11 }), sold({ subgroupCount: 3 })),
    {},
  ],
  ['nothing', { ...hake({ weight: 75 }), ...packets() }, {}],
])('judges a trip that has sold %s', (_case, group, errors) => {
  TestBed.configureTestingModule({
    providers: [provideTranslateService(), { provide: LocalSettingsService, useValue: null }],
  });
  const translate = TestBed.inject(TranslateService);
  translate.setTranslation('en', en);
  translate.use('en');
  const trip = Trip.fromObject({ operationGroups: [group] } as never);
  expect(TestBed.inject(CompleteSales).findErrors(trip)).toEqual(errors);
});
