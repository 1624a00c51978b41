/*
 * Adds two programs with their strategies to the store. Both programs are stored first; then one
 * gets a long list of nearly empty strategies and the other a single strategy with every part
 * filled in but its taxon groups. That strategy refers to a fraction and an acquisition level
 * created just before it, both with status 0. Locations, gears, parameters and the matrix are
 * looked up by label and must be there already.
 */
import {
  PmfmIds,
  ProgramPrivilegeIds,
  TaxonGroupTypeIds,
} from '../../src/core/model/model-constants';
import type { Store } from '../store';
import { fill, idOf } from './fill';

// Away from those of the other sample data, which are counted from 1.
const COAST = 101;
const BIO_AUCTION = 102;
/**
 * The long list takes 101 to 125 and the sampling strategy 151, so the list can grow to 50 before
 * the ids meet.
 */
const FIRST_STRATEGY = 101;
/**
 * Counted up by position in the list of pmfms: its seven entries get 1001 to 1007.
 */
const FIRST_PMFM = 1001;

/** Programs that show what editors easily lose: long lists, and values that no field holds. */
export function fillUnusualPrograms(store: Store): void {
  // Both programs share these references; spread first, they could still be overridden by a
  // program's own fields.
  const common = {
    gearClassification: { id: 1 },
    taxonGroupType: { id: TaxonGroupTypeIds.FAO },
    locationClassifications: [{ id: 1 }],
  };
  const location = (label: string) => ({ id: idOf(store, 'Location', label) });
  fill(store, 'Program', [
    {
      ...common,
      id: COAST,
      label: 'COAST',
      name: 'Nurseries of the coast',
      properties: { 'brenthal.coast.unknown': 'kept' },
      locations: [location('FRA'), location('BEL')],
    },
    {
      ...common,
      id: BIO_AUCTION,
      label: 'BIO-AUCTION',
      name: 'Biological sampling at auctions',
      properties: {
        'brenthal.program.strategy.editor': 'sampling',
        'brenthal.i18nSuffix': 'SAMPLING.',
      },
      locations: [],
    },
  ]);
  // Called after the programs are stored, since the strategies name their program by id.
  fillLongList(store, COAST);
  fillSamplingStrategy(store, BIO_AUCTION);
}

/** More than a page, of every status. */
function fillLongList(store: Store, programId: number): void {
  // Index 22, labelled COAST-23, has status 0, and COAST-24 has status 2; the rest have 1. The ??
  // matters, because || would turn the status 0 into 1. Padding the number to two digits makes the
  // labels sort as text in the order of their ids.
  const strategies = Array.from({ length: 25 }, (_, index) => ({
    id: FIRST_STRATEGY + index,
    label: `COAST-${String(index + 1).padStart(2, '0')}`,
    name: `Bay ${index + 1}`,
    statusId: { 22: 0, 23: 2 }[index] ?? 1,
    programId,
    levelId: programId,
    gears: [],
    taxonGroups: [],
    taxonNames: [],
    appliedStrategies: [],
    departments: [],
    pmfms: [],
  }));
  fill(store, 'Strategy', strategies);
}

function fillSamplingStrategy(store: Store, programId: number): void {
  const strategyId = FIRST_STRATEGY + 50;
  const location = (label: string) => ({ id: idOf(store, 'Location', label) });
  // This has no name or status yet; they are added when it is stored, and further down only its id
  // is used.
  const scale = { id: 90, label: 'SCALE', levelId: idOf(store, 'Matrix', 'INDIVIDUAL') };
  fill(store, 'Fraction', [{ ...scale, name: 'Scale', statusId: 0 }]);
  // The last pmfm below refers to this level by its label, not its id.
  const formerLevel = { id: 90, label: 'FORMER_LEVEL', name: 'Former level', statusId: 0 };
  fill(store, 'AcquisitionLevel', [formerLevel]);

  // Not every entry names a whole pmfm: one gives just a parameter and another just a fraction.
  // Fields left out here get their defaults when the strategy is built.
  const pmfms = [
    { pmfmId: PmfmIds.STRATEGY_LABEL, acquisitionLevel: 'LANDING', isMandatory: true },
    { pmfmId: PmfmIds.TAG_ID, acquisitionLevel: 'SAMPLE' },
    {
      pmfmId: idOf(store, 'Pmfm', 'LENGTH_TOTAL_CM'),
      acquisitionLevel: 'SAMPLE',
      isMandatory: true,
      minValue: 10,
      maxValue: 90,
      defaultValue: 25,
    },
    { pmfmId: idOf(store, 'Pmfm', 'INDIVIDUAL_WEIGHT'), acquisitionLevel: 'SAMPLE' },
    { parameter: { id: idOf(store, 'Parameter', 'MATURITY') }, acquisitionLevel: 'SAMPLE' },
    { fraction: { id: scale.id }, acquisitionLevel: 'SAMPLE' },
    { pmfmId: PmfmIds.SEX, acquisitionLevel: formerLevel.label },
  ];
  // The applied strategy is fixed to the second one, for BEL, so periods for another location
  // would need its id instead. Both dates are midnight UTC.
  const period = (startDate: string, endDate: string, acquisitionNumber: number) => ({
    appliedStrategyId: strategyId + 1,
    startDate: `${startDate}T00:00:00.000Z`,
    endDate: `${endDate}T00:00:00.000Z`,
    acquisitionNumber,
  });
  // The pmfm is spread after the defaults, so an entry's own isMandatory replaces false. FRA has
  // no periods, while BEL has two that follow each other, with 15 and 20 acquisitions. If "Solea
  // solea" is absent, the list of taxon names is simply empty.
  fill(store, 'Strategy', [
    {
      id: strategyId,
      label: 'AUCTION-2027',
      name: 'Soles of all auctions',
      programId,
      levelId: programId,
      gears: [{ id: idOf(store, 'Gear', 'OTB') }],
      taxonGroups: [],
      taxonNames: store
        .all('TaxonName')
        .filter(({ name }) => name === 'Solea solea')
        .map(({ id }) => ({ strategyId, priorityLevel: 1, taxonName: { id } })),
      appliedStrategies: [
        { id: strategyId, strategyId, location: location('FRA'), appliedPeriods: [] },
        {
          id: strategyId + 1,
          strategyId,
          location: location('BEL'),
          appliedPeriods: [
            period('2027-02-01', '2027-03-31', 15),
            period('2027-04-01', '2027-06-30', 20),
          ],
        },
      ],
      departments: [
        {
          id: strategyId,
          strategyId,
          department: { id: 1 },
          privilege: { id: ProgramPrivilegeIds.MANAGER },
        },
      ],
      pmfms: pmfms.map((pmfm, index) => ({
        id: FIRST_PMFM + index,
        strategyId,
        rankOrder: index + 1,
        acquisitionNumber: 1,
        gearIds: [],
        taxonGroupIds: [],
        isMandatory: false,
        ...pmfm,
      })),
    },
  ]);
}
