import { TestBed } from '@angular/core/testing';
import { provideTranslateService, TranslateService } from '@ngx-translate/core';
import { AccountService } from '@core/account/account.service';
import { PlainObject } from '@core/model';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { ProgramRefService } from '@referential/services/program-ref.service';
import en from '../../assets/i18n/en.json';
import { RecordTexts } from './record-texts';

const COD = { id: 3, label: 'COD', name: 'Cod' };
const TRAWL = { id: 7, label: 'OTB', name: 'Otter trawl' };
const PARENT = { program: { id: 1, label: 'SEA' } };

beforeEach(() => {
  const pmfms = [
    { id: 1, name: 'Depth', type: 'double', unitLabel: 'm' },
    { id: 3, name: 'Cost', type: 'double', acquisitionLevel: 'BAIT_EXPENSE' },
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
});

it('says what differs in the words of the forms, and nothing that only a server tells apart', async () => {
  const operation = (comments: string | undefined, depth: number, count: number, id: number) => ({
    id,
    updateDate: `2027-01-0${id}`,
    comments,
    startDateTime: '2026-06-08T05:00:00.000Z',
    measurements: [{ id, pmfmId: 1, numericalValue: depth }],
    catchBatch: {
      id,
      label: 'CATCH_BATCH',
      children: [
        {
          taxonGroup: COD,
          children: [{ id, measurementValues: { 2: '5' }, individualCount: count }],
        },
      ],
    },
  });
  const differences = await TestBed.inject(RecordTexts).compare(
    operation(undefined, 90, 12, 1),
    operation('At the desk', 95, 14, 2),
    PARENT,
  );
  expect(differences).toEqual([
    { name: 'Depth (m)', mine: '90', theirs: '95' },
    { name: 'Catch › Cod › Nb indiv.', mine: '12', theirs: '14' },
    { name: 'Comments', mine: '', theirs: 'At the desk' },
  ]);
});

const packetOf = (content: object) => ({
  operationGroups: [{ rankOrder: 1, metier: TRAWL, packets: [{ rankOrder: 1, ...content }] }],
});

it.each<[string, (id: number) => PlainObject, [name: string, mine: string, theirs: string]]>([
  [
    'the scientific name of a species',
    (id) => ({ samples: [{ taxonGroup: COD, taxonName: { id, name: `Gadus ${id}` } }] }),
    ['Samples › Cod › Scientific species', 'Gadus 1', 'Gadus 2'],
  ],
  [
    'the label of a sample',
    (id) => ({ samples: [{ taxonGroup: COD, label: `000${id}` }] }),
    ['Samples › Cod › Sample no.', '0001', '0002'],
  ],
  [
    'which of two equal gears was used',
    (id) => ({ physicalGear: { id, rankOrder: id, gear: TRAWL } }),
    ['Used gear', '1 - OTB - Otter trawl', '2 - OTB - Otter trawl'],
  ],
  [
    'a gear without measures',
    (id) => ({ gears: [{ rankOrder: 1, gear: { id, name: `Gear ${id}` } }] }),
    ['Gears', '1 - Gear 1', '1 - Gear 2'],
  ],
  [
    'the fishing area',
    (id) => ({ fishingAreas: [{ location: { id, name: `Square ${id}` }, depthGradient: COD }] }),
    ['Fishing area', 'Square 1, COD - Cod', 'Square 2, COD - Cod'],
  ],
  [
    'the packets',
    (id) => packetOf({ sampledWeights: [null, 10 * id, null] }),
    ['Effort › Otter trawl › Packets › Sampled weights (kg)', '– · 10', '– · 20'],
  ],
  [
    'what a packet holds',
    (id) => packetOf({ composition: [{ taxonGroup: COD, ratios: [10 * id, null] }] }),
    ['Effort › Otter trawl › Packets › Composition %', 'Cod: 10', 'Cod: 20'],
  ],
  [
    'a sampled part, in percent',
    (id) => ({ catchBatch: { children: [{ taxonGroup: COD, samplingRatio: 0.07 * id }] } }),
    ['Catch › Cod › Sampling fraction', '7%', '14%'],
  ],
  [
    'what was sorted out, whatever it weighs',
    (id) => {
      const sorted = [{ measurementValues: { 1: String(10 * id), 2: '5' } }, { comments: 'Rest' }];
      return { catchBatch: { children: [{ taxonGroup: COD, children: sorted }] } };
    },
    ['Catch › Cod › Landed › Depth (m)', '10', '20'],
  ],
  [
    'each of several baits',
    (id) => ({
      measurements: [
        { pmfmId: 3, rankOrder: 1, numericalValue: 10 * id },
        { pmfmId: 3, rankOrder: 2, numericalValue: 5 },
      ],
    }),
    ['Baits › Cost', '10', '20'],
  ],
  [
    'the operations of a trip',
    (id) => ({ operations: [{ rankOrder: 1, metier: COD, comments: `Haul ${id}` }] }),
    ['Operations › Cod › Comments', 'Haul 1', 'Haul 2'],
  ],
])('shows %s', async (_, record, [name, mine, theirs]) => {
  const texts = TestBed.inject(RecordTexts);
  const differences = await texts.compare(record(1), record(2), PARENT);
  expect(differences).toEqual([{ name, mine, theirs }]);
});

it('writes figures as one types them in the language of the interface', async () => {
  TestBed.inject(TranslateService).use('fr');
  const packet = { weight: 12.5, sampledWeights: [1.5, 2] };
  const texts = await TestBed.inject(RecordTexts).describe({ ...packet, samplingRatio: 0.125 });
  expect(texts.map(({ text }) => text)).toEqual(['12,5', '1,5 · 2', '12,5%']);
});
