import { TestBed } from '@angular/core/testing';
import { provideTranslateService, TranslateService } from '@ngx-translate/core';
import { AccountService } from '@core/account/account.service';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { ProgramRefService } from '@referential/services/program-ref.service';
import en from '../../assets/i18n/en.json';
import { RecordTexts } from './record-texts';

it('says what differs in the words of the forms, and nothing that only a server tells apart', async () => {
  const pmfms = [
    { id: 1, name: 'Depth', type: 'double', unitLabel: 'm' },
    {
      id: 2,
      name: 'Sorted',
      type: 'qualitative_value',
      qualitativeValues: [{ id: 5, name: 'Landed' }],
    },
  ].map((pmfm) => Object.assign(new DenormalizedPmfmStrategy(), pmfm));
  const loadByLabel = async () => ({ strategies: [{ denormalizedPmfms: pmfms }] });
  TestBed.configureTestingModule({
    providers: [
      provideTranslateService(),
      { provide: ProgramRefService, useValue: { loadByLabel } },
      { provide: AccountService, useValue: { latLongFormat: 'DD' } },
    ],
  });
  TestBed.inject(TranslateService).setTranslation('en', en);
  TestBed.inject(TranslateService).use('en');
  const operation = (comments: string | undefined, depth: number, count: number, id: number) => ({
    id,
    updateDate: `2027-01-0${id}`,
    comments,
    startDateTime: '2026-06-08T05:00:00.000Z',
    measurements: [{ id, pmfmId: 1, numericalValue: depth }],
    catchBatch: {
      id,
      children: [
        {
          taxonGroup: { id: 3, label: 'COD', name: 'Cod' },
          children: [{ id, measurementValues: { 2: '5' }, individualCount: count }],
        },
      ],
    },
  });
  const parent = { program: { id: 1, label: 'SEA' } };
  const differences = await TestBed.inject(RecordTexts).compare(
    operation(undefined, 90, 12, 1),
    operation('At the desk', 95, 14, 2),
    parent,
  );
  expect(differences).toEqual([
    { name: 'Depth (m)', mine: '90', theirs: '95' },
    { name: 'Catch › Cod › Nb indiv.', mine: '12', theirs: '14' },
    { name: 'Comments', mine: '', theirs: 'At the desk' },
  ]);
});
