import { TestBed } from '@angular/core/testing';
import { provideTranslateService, TranslateService } from '@ngx-translate/core';
import { AcquisitionLevelCodes } from '@core/model/model-constants';
import { DateFormatPipe } from '@core/pipes/date.pipes';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { Program } from '@referential/model/program';
import { ProgramRefService } from '@referential/services/program-ref.service';
import { Operation } from '@trip/model/operation';
import en from '../../assets/i18n/en.json';
import { CompleteOperations } from './complete-operations';

const [DEPTH, SPEED, TIME, WEIGHT] = [1, 2, 3, 4];
const TRAWL = 6;
const pmfm = (id: number, name: string, others: object = {}) =>
  DenormalizedPmfmStrategy.fromObject({
    id,
    name,
    label: name,
    type: 'double',
    isMandatory: true,
    ...others,
  } as never);
const MEASURED = [
  pmfm(DEPTH, 'Depth'),
  pmfm(SPEED, 'Speed'),
  pmfm(TIME, 'Time', { defaultValue: 2 }),
];
const WEIGHED = [pmfm(WEIGHT, 'BATCH_MEASURED_WEIGHT')];

const end = { endDateTime: '2026-05-04T10:00:00Z', endPosition: { latitude: 47, longitude: -5 } };
const depth = { measurements: [{ pmfmId: DEPTH, numericalValue: 120 }] };
const named = { taxonName: { id: 1 } };
const weighed = { measurementValues: { [WEIGHT]: '12' } };
const fish = (source: object = {}) => ({ label: 'SORTING_BATCH_INDIVIDUAL#1', ...source });
const species = (label: string, source: object = {}) => ({
  label: 'SORTING_BATCH#1',
  taxonGroup: { label },
  ...source,
});

async function findErrors(
  source: object,
  properties: Record<string, string> = {},
): Promise<object> {
  TestBed.configureTestingModule({
    providers: [
      provideTranslateService(),
      { provide: DateFormatPipe, useValue: { transform: () => '08:30' } },
      {
        provide: ProgramRefService,
        useValue: {
          loadProgramPmfms: async (
            _: string,
            { acquisitionLevel, gearId }: { acquisitionLevel: string; gearId?: number },
          ) => {
            if (acquisitionLevel === AcquisitionLevelCodes.SORTING_BATCH) return WEIGHED;
            return MEASURED.filter(({ id }) => id !== SPEED || gearId === TRAWL);
          },
        },
      },
    ],
  });
  const translate = TestBed.inject(TranslateService);
  translate.setTranslation('en', en);
  translate.use('en');
  const operation = Operation.fromObject({ rankOrderOnPeriod: 4, ...source } as never);
  const program = Program.fromObject({ label: 'SEA', properties });
  return TestBed.inject(CompleteOperations).findErrors([operation], program);
}

it('names all that an operation lacks, at once', async () => {
  const physicalGear = { id: 9, gear: { id: TRAWL } };
  const catchBatch = { label: 'CATCH_BATCH', children: [species('COD', { children: [fish()] })] };
  expect(await findErrors({ physicalGear, catchBatch })).toEqual({
    'Operation #4 - 08:30': {
      msg: 'add the time of its end, the position of its end, the scientific name (COD), Depth, Speed',
    },
  });
});

it('finds nothing missing in what other gears measure, nor in a default', async () => {
  expect(await findErrors({ ...end, ...depth })).toEqual({});
});

it.each([
  [
    'of species',
    'true',
    [
      species('HKE', { ...named, ...weighed, children: [fish()] }),
      species('COD', weighed),
      species('WHG', { individualCount: 3 }),
      species('POL', { children: [fish()] }),
      // Filled in by the program, and not caught.
      species('SKA', { children: [{ label: 'SORTING_BATCH#1.LAN' }] }),
    ],
    'COD, WHG, POL',
  ],
  [
    'of individuals',
    'false',
    [
      species('HKE', { children: [fish(named)] }),
      species('COD', weighed),
      species('SKA', { children: [fish(named), fish()] }),
      // Named as a whole, before the program asked for names of individuals.
      species('WHG', { ...named, children: [fish()] }),
    ],
    'SKA',
  ],
])('asks for the scientific names %s that were caught', async (_, isOfSpecies, children, codes) => {
  const catchBatch = { label: 'CATCH_BATCH', children };
  const properties = { 'brenthal.trip.operation.batch.taxonName.enable': isOfSpecies };
  expect(Object.values(await findErrors({ ...end, ...depth, catchBatch }, properties))).toEqual([
    { msg: `add the scientific name (${codes})` },
  ]);
});
