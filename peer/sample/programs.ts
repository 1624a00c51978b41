/*
 * Fills the store with programs, the strategies that belong to them and a few realized efforts,
 * out of tables kept mostly as text. Programs go in first, because each strategy row finds its
 * program there by label. The row also names a block of MEASURED, which is unfolded into one pmfm
 * row per quantity. Gears, taxon groups, taxon names, locations, pmfms and qualitative values are
 * looked up in the store as well, so they have to be there before fillPrograms runs. The realized
 * efforts come last, since they need the id of a stored strategy.
 */
import { ProgramPrivilegeIds, TaxonGroupTypeIds } from '../../src/core/model/model-constants';
import type { Store } from '../store';
import { fill, idOf, lines } from './fill';

/**
 * The label is the key that the first column of STRATEGIES refers to, so renaming a program means
 * changing both. Some rows fix their id and the others leave it out; strategies ask idOf for the
 * number and do not rely on it. Property values are strings throughout, even for switches and
 * numbers.
 */
const PROGRAMS = [
  {
    label: 'SEA-OBS',
    name: 'Observers at sea',
    description: 'Catches, discards and survival on board of volunteer vessels',
    properties: {
      'brenthal.trip.observers.enable': 'true',
      'brenthal.trip.metiers.enable': 'true',
      'brenthal.trip.gear.rankOrder.enable': 'true',
      'brenthal.trip.map.center': '47.5,-5',
      'brenthal.trip.operation.batch.individualCount.compute': 'true',
      'brenthal.trip.operation.batch.taxonGroups.noWeight': 'CRE,LBE',
      'brenthal.trip.operation.latitude.defaultSign': '+',
      'brenthal.trip.operation.longitude.defaultSign': '-',
    },
  },
  {
    label: 'BIO-PORT',
    name: 'Biological sampling of landings',
    description: 'Lengths, ages and maturity of landed fish, by quarter',
    properties: {
      'brenthal.program.strategy.editor': 'sampling',
      'brenthal.landing.editor': 'sampling',
      'brenthal.landing.strategy.enable': 'true',
      'brenthal.landing.observers.enable': 'true',
      'brenthal.landing.dateTime.enable': 'true',
      'brenthal.landing.vesselBasePortLocation.enable': 'true',
      'brenthal.observedLocation.createLanding.history.enable': 'false',
      'brenthal.i18nSuffix': 'SAMPLING.',
    },
  },
  {
    label: 'AUCTION',
    name: 'Control of sizes at auctions',
    description: 'Undersized and spoiled fish among the lots on sale',
    properties: {
      'brenthal.landing.editor': 'control',
      'brenthal.observedLocation.location.level.ids': '3',
      'brenthal.observedLocation.endDateTime.enable': 'true',
      'brenthal.vessel.type.enable': 'true',
    },
  },
  {
    // The page that tries out the catch opens with it.
    id: 10,
    label: 'VOSKEL-MER',
    name: 'Catches in all detail',
    description: 'Every kind of weight, reasons of discards, and lengths by species',
    properties: {
      'brenthal.trip.operation.batch.taxonGroups.noWeight': 'SKA',
      // Each individual has its own.
      'brenthal.trip.operation.batch.taxonName.enable': 'false',
    },
  },
  {
    label: 'VOSKEL-LENGTH',
    name: 'Catches with lengths alone',
    description: 'Individuals are not asked whether they were landed',
    properties: {},
  },
  {
    label: 'VOSKEL-WEIGHT',
    name: 'Catches with weights alone',
    description: 'Species are not sorted',
    properties: {},
  },
  {
    label: 'SURVEY',
    name: 'Scientific surveys',
    description: 'Measures of every kind for each trip',
    properties: {},
  },
  {
    label: 'LOGBOOK',
    name: 'Logbooks of the skippers',
    description: 'Depths alone: nothing is measured for the trip',
    properties: {},
  },
  {
    id: 11,
    label: 'PORT-VISITS',
    name: 'Landings seen in ports',
    description: 'Every vessel that comes in while the observer is there',
    properties: {},
  },
  {
    id: 12,
    label: 'CALENDAR',
    name: 'Activity of vessels by day',
    description: 'What each vessel of a port did on every day of a week',
    properties: { 'brenthal.observedLocation.aggregatedLandings.enable': 'true' },
  },
  {
    id: 13,
    label: 'LANDED',
    name: 'Trips told at the landing',
    description: 'Effort, catch and sales, as the skipper tells them on the quay',
    properties: {
      'brenthal.landing.editor': 'trip',
      'brenthal.trip.observers.enable': 'true',
      'brenthal.trip.metiers.enable': 'true',
    },
  },
  {
    id: 14,
    label: 'LANDED-COSTS',
    name: 'Costs of landed trips',
    description: 'Expenses and effort alone: nothing is measured for the trip',
    properties: {
      'brenthal.landing.editor': 'trip',
      'brenthal.trip.metiers.enable': 'true',
    },
  },
];

/**
 * Used twice in MEASURED: as a block of its own, and at the end of LANDED. It is trimmed there so
 * that its first row starts right at the placeholder and no blank lines come with it. A change
 * here therefore reaches the strategies of both LANDED and LANDED-COSTS.
 */
const COSTS = `
  EXPENSE      | TOTAL_COST, FUEL_TYPE, FUEL_VOLUME, FUEL_UNIT_PRICE, FUEL_COST, ENGINE_OIL_VOLUME, ENGINE_OIL_UNIT_PRICE, ENGINE_OIL_COST, HYDRAULIC_OIL_VOLUME, HYDRAULIC_OIL_UNIT_PRICE, HYDRAULIC_OIL_COST, FOOD_COST
  ICE_EXPENSE  | ICE_WEIGHT, ICE_COUNT, ICE_COST
  BAIT_EXPENSE | BAIT_TYPE, BAIT_WEIGHT, BAIT_COUNT, BAIT_COST
  OPERATION    | SOAKING_TIME, SEA_STATE
`;

/**
 * What is measured: level, quantities in their order. "!" makes one mandatory; "@OTB" restricts it to a gear, and "#NEP"
 * to a commercial species; "=0" is its default, for a qualitative one the code of a value.
 */
const MEASURED: Record<string, string> = {
  AT_SEA: `
  TRIP                     | SELF_SAMPLING_PROGRAM, CREW_COUNT, SEA_STATE
  PHYSICAL_GEAR            | MESH_SIZE!@OTB, MESH_SIZE!@GTR, HEADLINE_LENGTH@OTB, NET_LENGTH@GTR, GEAR_COUNT@FPO
  OPERATION                | IS_SAMPLING, TRIP_PROGRESS, BOTTOM_DEPTH!, GEAR_DEPTH@OTB, GEAR_DEPTH!@GTR, TOWING_SPEED@OTB, SOAKING_TIME@GTR, SURVIVAL_SAMPLING_TYPE
  CATCH_BATCH              | BATCH_ESTIMATED_WEIGHT, BATCH_CALCULATED_WEIGHT
  SORTING_BATCH            | DISCARD_OR_LANDING!, BATCH_MEASURED_WEIGHT, BATCH_ESTIMATED_WEIGHT, BATCH_CALCULATED_WEIGHT
  SORTING_BATCH_INDIVIDUAL | DISCARD_OR_LANDING!, LENGTH_TOTAL_CM!, DISCARD_REASON
  SAMPLE                   | TAG_ID, LENGTH_TOTAL_CM, SEX, IS_DEAD
  SURVIVAL_TEST            | TAG_ID!, LENGTH_TOTAL_CM!, IS_DEAD
  INDIVIDUAL_MONITORING    | TAG_ID!, IS_DEAD, DEATH_TIME, VERTEBRAL_COLUMN_ANALYSIS
  INDIVIDUAL_RELEASE       | TAG_ID!, IS_DEAD
  EXPENSE                  | FUEL_COST
`,
  POTS: `
  TRIP          | CREW_COUNT, SEA_STATE
  PHYSICAL_GEAR | GEAR_COUNT!
  OPERATION     | BOTTOM_DEPTH!, SOAKING_TIME
  CATCH_BATCH   | BATCH_ESTIMATED_WEIGHT
  SORTING_BATCH | DISCARD_OR_LANDING!, BATCH_MEASURED_WEIGHT
`,
  FISH: `
  LANDING | STRATEGY_LABEL!
  SAMPLE  | TAG_ID, LENGTH_TOTAL_CM!, INDIVIDUAL_WEIGHT, SEX!, MATURITY, AGE, MORSE_CODE
`,
  LOBSTERS: `
  LANDING | STRATEGY_LABEL!
  SAMPLE  | TAG_ID, LENGTH_CARAPACE_MM!, SEX!, MORSE_CODE
`,
  LOTS: `
  OBSERVED_LOCATION | SEA_STATE
  LANDING           | CONTROLLED_SPECIES!, SAMPLE_INDIV_COUNT
  SAMPLE            | SIZE_CATEGORY!, BATCH_MEASURED_WEIGHT, SAMPLE_INDIV_COUNT!, OUT_OF_SIZE_WEIGHT, OUT_OF_SIZE_INDIV_COUNT, OUT_OF_SIZE_PCT, PARASITIZED_INDIV_COUNT#HKE, PARASITIZED_INDIV_PCT#HKE, DIRTY_INDIV_COUNT#SCE, DIRTY_INDIV_PCT#SCE
  PRODUCT           | SIZE_CATEGORY, PACKAGING
  PRODUCT_SALE      | SALE_RANK_ORDER, SALE_ESTIMATED_RATIO, AVERAGE_PRICE_WEI, AVERAGE_PACKAGING_PRICE, TOTAL_PRICE, PACKAGING, SIZE_CATEGORY
  PACKET_SALE       | SALE_RANK_ORDER, SALE_ESTIMATED_RATIO, AVERAGE_PRICE_WEI, AVERAGE_PACKAGING_PRICE, TOTAL_PRICE
`,
  CATCHES: `
  CATCH_BATCH              | BATCH_ESTIMATED_WEIGHT, BATCH_CALCULATED_WEIGHT@OTB
  SORTING_BATCH            | DISCARD_OR_LANDING!, BATCH_MEASURED_WEIGHT, BATCH_ESTIMATED_WEIGHT, BATCH_CALCULATED_WEIGHT, DISCARD_REASON
  SORTING_BATCH_INDIVIDUAL | DISCARD_OR_LANDING!, LENGTH_TOTAL_CM!, LENGTH_CARAPACE_MM#NEP, DISCARD_REASON
`,
  LENGTHS: `
  SORTING_BATCH            | DISCARD_OR_LANDING!, BATCH_MEASURED_WEIGHT
  SORTING_BATCH_INDIVIDUAL | LENGTH_TOTAL_CM!
`,
  WEIGHTS: `
  SORTING_BATCH            | BATCH_MEASURED_WEIGHT
  SORTING_BATCH_INDIVIDUAL | DISCARD_OR_LANDING!, LENGTH_TOTAL_CM!
`,
  EVERY_KIND: `
  TRIP | LEG_NAME!, CALIBRATION_DAY, FIRST_CAST, STEAMING_TIME, LATITUDE_OF_BUOY, LONGITUDE_OF_BUOY, WATER_TEMPERATURE, CREW_COUNT, SEA_STATE=2, IS_SAMPLING=0, FUEL_COST=0
`,
  DEPTHS: `
  OPERATION | BOTTOM_DEPTH
`,
  VISITS: `
  OBSERVED_LOCATION | SEA_STATE
  LANDING           | BATCH_ESTIMATED_WEIGHT!, CREW_COUNT
  SAMPLE            | LENGTH_TOTAL_CM!, SEX
`,
  ACTIVITIES: `
  LANDING | BATCH_ESTIMATED_WEIGHT!, CREW_COUNT
`,
  COSTS,
  LANDED: `
  TRIP         | CREW_COUNT, SEA_STATE
  LANDING      | BATCH_ESTIMATED_WEIGHT!, CREW_COUNT
  SAMPLE       | LENGTH_TOTAL_CM!, SEX
  PRODUCT      | SIZE_CATEGORY, PACKAGING
  PRODUCT_SALE | SALE_RANK_ORDER, SALE_ESTIMATED_RATIO, AVERAGE_PRICE_WEI, AVERAGE_PACKAGING_PRICE, TOTAL_PRICE, PACKAGING, SIZE_CATEGORY
  PACKET_SALE  | SALE_RANK_ORDER, SALE_ESTIMATED_RATIO, AVERAGE_PRICE_WEI, AVERAGE_PACKAGING_PRICE, TOTAL_PRICE
  ${COSTS.trim()}
`,
};

/** Program, strategy, name, what is measured, gears, commercial species, scientific name, expected samples by quarter. */
const STRATEGIES = `
  SEA-OBS       | SEA-OBS-FISH    | Trawls and nets            | AT_SEA     | OTB,OTT,GTR,GNS     | MNZ,HKE,SOL,LEZ,NEP,COD,HAD,WHG,SKA |                     |
  SEA-OBS       | SEA-OBS-POTS    | Pots                       | POTS       | FPO                 | CRE,LBE,SCR,WHE                     |                     |
  BIO-PORT      | 2026-BIO-0001   | Common sole, Bay of Biscay | FISH       | OTB,GTR             |                                     | Solea solea         | 40,60
  BIO-PORT      | 2026-BIO-0002   | Monkfish, Celtic Sea       | FISH       | OTB,OTT             |                                     | Lophius piscatorius | 25,25
  BIO-PORT      | 2026-BIO-0003   | Norway lobster             | LOBSTERS   | OTT                 |                                     | Nephrops norvegicus | 0,30
  AUCTION       | AUCTION-2026    | All auctions               | LOTS       | OTB,OTT,GTR,GNS,FPO | SOL,HKE,MNZ,NEP,SCE,MZZ             |                     |
  VOSKEL-MER    | VOSKEL-MER-1    | All catches                | CATCHES    | OTB,GTR             | MNZ,HKE,COD,NEP,SKA                 |                     |
  VOSKEL-LENGTH | VOSKEL-LENGTH-1 | All catches                | LENGTHS    | OTB                 | MNZ,COD                             |                     |
  VOSKEL-WEIGHT | VOSKEL-WEIGHT-1 | All catches                | WEIGHTS    | OTB                 | MNZ,COD                             |                     |
  SURVEY        | SURVEY-2026     | All surveys                | EVERY_KIND | OTB                 | HKE,MNZ                             |                     |
  LOGBOOK       | LOGBOOK-2026    | All logbooks               | DEPTHS     | OTB,GTR             | SOL,HKE                             |                     |
  PORT-VISITS   | PORT-VISITS-1   | All vessels                | VISITS     | OTB,GTR             | SOL,HKE                             |                     |
  CALENDAR      | CALENDAR-1      | All vessels                | ACTIVITIES | OTB,GTR             | SOL,HKE                             |                     |
  LANDED        | LANDED-1        | All ports                  | LANDED     | OTB,OTT,GTR         | SOL,HKE,MNZ,NEP,COD                 |                     |
  LANDED-COSTS  | LANDED-COSTS-1  | All ports                  | COSTS      | OTB,GTR             | SOL,HKE                             |                     |
`;

/**
 * Indexed by the position of a number in the last column of STRATEGIES: the first number belongs
 * to January to March, the second to April to June. A third number in a row needs a third pair
 * here, or reading its dates throws.
 */
const QUARTERS = [
  ['2026-01-01T00:00:00.000Z', '2026-03-31T00:00:00.000Z'],
  ['2026-04-01T00:00:00.000Z', '2026-06-30T00:00:00.000Z'],
];

/**
 * Strategies and their pmfm rows get their ids here, since nested rows carry the id of the
 * strategy before the strategy itself is stored. Both counts start at 1 on each call, so a second
 * call on the same store would hand out the same ids again.
 */
export function fillPrograms(store: Store): void {
  // The fields of a program are spread after these and would win over one of the same name. The
  // spread is shallow: the nested objects and arrays are single instances, passed along with every
  // program.
  const common = {
    gearClassification: { id: 1 },
    taxonGroupType: { id: TaxonGroupTypeIds.FAO },
    locationClassifications: [{ id: 1 }],
    locations: [],
  };
  fill(
    store,
    'Program',
    PROGRAMS.map((program) => ({ ...common, ...program })),
  );
  // Runs on through all strategies, so that no two pmfm rows share an id. The AT_SEA block of the
  // first strategy takes 1 to 39, and the POTS block of the second goes on at 40.
  let nextPmfm = 1;

  // These become the keys of each parsed row, so their order has to be that of the columns in
  // STRATEGIES.
  const words = ['program', 'label', 'name', 'measured', 'gears', 'groups', 'taxa', 'efforts'];
  // The order of the rows decides the ids: SEA-OBS-FISH is 1 and 2026-BIO-0001 is 3. A row put in
  // between shifts the ids of all that follow.
  const strategies = lines(STRATEGIES, ...words).map((strategy, index) => {
    const { program, label, name, measured, gears, groups, taxa, efforts } = strategy;
    const strategyId = index + 1;
    const programId = idOf(store, 'Program', program);
    // Splitting an empty cell gives one empty word, which the filter drops, so the result is an
    // empty list and no lookup is made for it. A "0" is a word that is not empty and stays. Words
    // are not trimmed, so a cell takes no space after its commas.
    const list = (text = '') => text.split(',').filter((word) => word);
    // Each row of the block is a level with its quantities, cut exactly at comma and space. With
    // the space left out, two quantities stay in one piece, which the pattern below does not
    // match. The rank starts again on every row, so rankOrder counts from 1 within the row.
    const pmfms = lines(MEASURED[measured], 'level', 'pmfms').flatMap(({ level, pmfms }) =>
      pmfms.split(', ').map((text, rank) => {
        const [, pmfm, mandatory, gear, species, start] =
          /^(\w+)(!?)(?:@(\w+))?(?:#(\w+))?(?:=(\w+))?$/.exec(text)!;
        // The same quantity may stand twice in a level with other gears: MESH_SIZE gets rankOrder
        // 1 for OTB and 2 for GTR. Without a gear or species the list of ids is empty. The key
        // defaultValue is there only if a default was written; "=0" counts as one, because start
        // is then the string "0", which is truthy.
        return {
          id: nextPmfm++,
          strategyId,
          pmfmId: idOf(store, 'Pmfm', pmfm),
          acquisitionLevel: level,
          rankOrder: rank + 1,
          acquisitionNumber: 1,
          isMandatory: !!mandatory,
          gearIds: gear ? [idOf(store, 'Gear', gear)] : [],
          taxonGroupIds: species ? [idOf(store, 'TaxonGroup', species)] : [],
          ...(start && { defaultValue: defaultValueOf(store, pmfm, start) }),
        };
      }),
    );
    // Position stands for the quarter: "40,60" expects 40 in the first and 60 in the second.
    // Norway lobster needs its "0,30" written with the zero, since an empty first place would be
    // filtered out and move the 30 into the first quarter.
    const appliedPeriods = list(efforts).map((expected, quarter) => ({
      appliedStrategyId: strategyId,
      startDate: QUARTERS[quarter][0],
      endDate: QUARTERS[quarter][1],
      acquisitionNumber: Number(expected),
    }));
    // The single applied strategy and the single department row reuse the id of the strategy,
    // which is why the periods above can already point to it. Priorities follow the order in the
    // cell, so MNZ comes first and HKE second for SEA-OBS-FISH. Taxon names are compared in full,
    // and one that the store does not have leaves the list empty without an error. Only strategies
    // with expected samples get an analytic reference.
    return {
      id: strategyId,
      label,
      name,
      programId,
      levelId: programId,
      analyticReference: appliedPeriods.length ? 'P101-0001-01-DF' : undefined,
      gears: list(gears).map((gear) => ({ id: idOf(store, 'Gear', gear) })),
      taxonGroups: list(groups).map((group, rank) => ({
        strategyId,
        priorityLevel: rank + 1,
        taxonGroup: { id: idOf(store, 'TaxonGroup', group) },
      })),
      taxonNames: store
        .all('TaxonName')
        .filter((taxon) => taxon.name === taxa)
        .map(({ id }) => ({ strategyId, priorityLevel: 1, taxonName: { id } })),
      appliedStrategies: [
        {
          id: strategyId,
          strategyId,
          location: { id: idOf(store, 'Location', 'FRA') },
          appliedPeriods,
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
      pmfms,
    };
  });
  fill(store, 'Strategy', strategies);

  // Looked up by label, so the strategies must have been stored just before. Against the expected
  // 40 and 60, these efforts add up to 7 + 15 = 22 in the first quarter and 15 in the second.
  const sole = idOf(store, 'Strategy', '2026-BIO-0001');
  fill(store, 'RealizedEffort', [
    { strategyId: sole, date: '2026-02-10T00:00:00.000Z', number: 7 },
    { strategyId: sole, date: '2026-03-05T00:00:00.000Z', number: 15 },
    { strategyId: sole, date: '2026-04-20T00:00:00.000Z', number: 15 },
  ]);
}

/**
 * Turns the text after "=" into the number to store: the id of a qualitative value if the
 * parameter of the pmfm has one with that label, and otherwise the text read as a number.
 */
function defaultValueOf(store: Store, pmfm: string, start: string): number {
  const { parameterId } = store.get('Pmfm', idOf(store, 'Pmfm', pmfm))!;
  // Narrowed to the parameter first, since a label such as "2" may also occur among the values of
  // another one.
  const values = store.all('QualitativeValue').filter(({ levelId }) => levelId === parameterId);
  // For "SEA_STATE=2" a value labelled "2" wins over the plain number 2. A text that is neither a
  // label nor a number ends up as NaN.
  return values.find(({ label }) => label === start)?.id ?? Number(start);
}
