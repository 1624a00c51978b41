/*
 * Fills the tables that describe what can be measured: units, methods, matrices, fractions,
 * parameters with their qualitative values, and last the pmfms that combine them. The text tables
 * refer to one another by label, and each label is turned into an id by looking in the store, so a
 * table has to be stored before the next one names it. Where the application knows an id as a
 * constant, the record takes that id; the remaining pmfms and qualitative values are numbered past
 * the constants.
 */
import {
  MethodIds,
  PmfmIds,
  QualitativeLabels,
  QualitativeValueIds,
  TaxonGroupLabels,
  UnitLabel,
} from '../../src/core/model/model-constants';
import type { Store } from '../store';
import { fill, idOf, lines } from './fill';

/**
 * The first column is what the unit column of PMFMS refers to. Labels that the application
 * compares with its constants are inserted from UnitLabel, here as well as there, so both tables
 * follow when a constant changes.
 */
const UNITS = `
  None  | No unit
  ${UnitLabel.KG} | Kilogram
  g     | Gram
  cm    | Centimetre
  mm    | Millimetre
  m     | Metre
  %     | Percentage
  nb    | Number
  €     | Euro
  €/kg  | Euro per kilogram
  year  | Year
  ${UnitLabel.DATE_TIME} | Date and time
  ${UnitLabel.DECIMAL_HOURS} | Decimal hours
  °C    | Degree Celsius
  kn    | Knot
  l     | Litre
  €/l   | Euro per litre
  crates | Crates
`;

/** Parts of an individual and of a batch that can be measured. */
const FRACTIONS = `
  INDIVIDUAL | WHOLE    | Whole individual
  INDIVIDUAL | OTOLITH  | Otolith
  INDIVIDUAL | VERTEBRA | Vertebral column
  INDIVIDUAL | GONAD    | Gonad
  BATCH      | ALL      | Whole batch
  BATCH      | GUTTED   | Gutted part
  BATCH      | SAMPLED  | Sampled part
`;

/** Parameters: code, name, type, and for a qualitative one its values. */
const PARAMETERS = `
  TOTAL_LENGTH       | Total length         | double
  FORK_LENGTH        | Fork length          | double
  CARAPACE_LENGTH    | Carapace length      | double
  MANTLE_LENGTH      | Mantle length        | double
  WEIGHT             | Weight               | double
  AGE                | Age                  | integer
  SEX                | Sex                  | qualitative_value | M Male, F Female, I Indeterminate, N Not observed
  MATURITY           | Maturity stage       | qualitative_value | 1 Immature, 2 Developing, 3 Spawning, 4 Spent, 5 Resting
  DISCARD_OR_LANDING | Landed or discarded  | qualitative_value
  DISCARD_REASON     | Reason for discard   | qualitative_value | SIZE Below minimum size, QUOTA Quota exhausted, DAMAGE Damaged, MARKET No market
  SAMPLING           | Sampling             | boolean
  PROGRESS           | Normal progress      | boolean
  SELF_SAMPLING      | Self-sampling        | qualitative_value | NONE No self-sampling, SIZE Sizes only, FULL Sizes and weights
  SURVIVAL_SAMPLING  | Survival sampling    | qualitative_value
  TAG                | Tag                  | string
  DEATH              | Dead                 | boolean
  DEATH_TIME         | Time of death        | date
  VERTEBRA_STATE     | Vertebral column     | qualitative_value | OK Intact, DAMAGED Damaged, BROKEN Broken
  STRATEGY           | Strategy             | string
  MORSE              | Morse code           | string
  SPECIES            | Controlled species   | qualitative_value | SOL Common sole, HKE European hake, MNZ Monkfishes nei, NEP Norway lobster, SCE Great Atlantic scallop
  INDIVIDUAL_COUNT   | Number of individuals| integer
  OUT_OF_SIZE        | Below minimum size   | double
  PARASITIZED        | Parasitized          | double
  DIRTY              | Dirty                | double
  RANK_ORDER         | Number in the list   | integer
  RATIO              | Ratio                | double
  PRICE              | Price                | double
  PACKAGING          | Packaging            | qualitative_value | CRATE Crate, BOX Box with ice, BAG Bag, BULK Bulk
  SIZE_CATEGORY      | Size category        | qualitative_value | 10 Very large, 20 Large, 30 Medium, 40 Small, 50 Very small
  ANALYTIC_REFERENCE | Analytic reference   | string
  BOTTOM_DEPTH       | Bottom depth         | double
  MESH_SIZE          | Mesh size            | integer
  HEADLINE           | Headline length      | double
  GEAR_LENGTH        | Length of gear       | double
  GEAR_COUNT         | Number of gears      | integer
  SEA_STATE          | Sea state            | qualitative_value | 0 Calm, 1 Rippled, 2 Smooth, 3 Slight, 4 Moderate, 5 Rough, 6 Very rough
  SPEED              | Speed                | double
  DURATION           | Duration             | double
  TEMPERATURE        | Temperature          | double
  FUEL               | Fuel                 | double
  CREW               | Crew                 | integer
  LATITUDE           | Latitude             | double
  LONGITUDE          | Longitude            | double
  DAY                | Day                  | date
  LEG                | Leg of the survey    | string
  TOTAL_COST         | All costs            | double
  FUEL_TYPE          | Type of fuel         | qualitative_value | GO Gas oil, SP Petrol
  VOLUME             | Volume               | double
  UNIT_PRICE         | Price of a litre     | double
  COST               | Cost                 | double
  FOOD               | Food                 | double
  BAIT_TYPE          | Bait                 | qualitative_value | PIL Sardine, MAC Mackerel, SQC Squid
  CRATES             | Number of crates     | integer
  GEAR_DEPTH         | Gear depth           | double
`;

/** PMFMs: code, parameter, fraction, method, unit, decimals, minimum, maximum. Codes of `PmfmIds` have its identifiers. */
const PMFMS = `
  LENGTH_TOTAL_CM           | TOTAL_LENGTH       | WHOLE    | MEASURED  | cm   | 1 | 0 | 300
  BATCH_MEASURED_WEIGHT     | WEIGHT             | ALL      | MEASURED  | ${UnitLabel.KG} | 3 | 0 | 50000
  DISCARD_OR_LANDING        | DISCARD_OR_LANDING | ALL      | MEASURED  | None
  DISCARD_REASON            | DISCARD_REASON     | ALL      | MEASURED  | None
  IS_SAMPLING               | SAMPLING           |          |           | None
  TRIP_PROGRESS             | PROGRESS           |          |           | None
  SELF_SAMPLING_PROGRAM     | SELF_SAMPLING      |          |           | None
  SURVIVAL_SAMPLING_TYPE    | SURVIVAL_SAMPLING  |          |           | None
  TAG_ID                    | TAG                | WHOLE    | MEASURED  | None
  IS_DEAD                   | DEATH              | WHOLE    | MEASURED  | None
  DEATH_TIME                | DEATH_TIME         | WHOLE    | MEASURED  | ${UnitLabel.DATE_TIME}
  VERTEBRAL_COLUMN_ANALYSIS | VERTEBRA_STATE     | VERTEBRA | MEASURED  | None
  STRATEGY_LABEL            | STRATEGY           |          |           | None
  MORSE_CODE                | MORSE              |          |           | None
  AGE                       | AGE                | OTOLITH  | MEASURED  | year | 0 | 0 | 60
  SEX                       | SEX                | WHOLE    | MEASURED  | None
  CONTROLLED_SPECIES        | SPECIES            |          |           | None
  SAMPLE_INDIV_COUNT        | INDIVIDUAL_COUNT   | SAMPLED  | MEASURED  | nb   | 0 | 0 | 10000
  OUT_OF_SIZE_WEIGHT        | OUT_OF_SIZE        | SAMPLED  | MEASURED  | ${UnitLabel.KG} | 3 | 0 | 1000
  OUT_OF_SIZE_INDIV_COUNT   | OUT_OF_SIZE        | SAMPLED  | MEASURED  | nb   | 0 | 0 | 10000
  OUT_OF_SIZE_PCT           | OUT_OF_SIZE        | SAMPLED  | CALCULATED| %    | 2 | 0 | 100
  PARASITIZED_INDIV_COUNT   | PARASITIZED        | SAMPLED  | MEASURED  | nb   | 0 | 0 | 10000
  PARASITIZED_INDIV_PCT     | PARASITIZED        | SAMPLED  | CALCULATED| %    | 2 | 0 | 100
  DIRTY_INDIV_COUNT         | DIRTY              | SAMPLED  | MEASURED  | nb   | 0 | 0 | 10000
  DIRTY_INDIV_PCT           | DIRTY              | SAMPLED  | CALCULATED| %    | 2 | 0 | 100
  SALE_RANK_ORDER           | RANK_ORDER         |          |           | None | 0 | 1 | 1000
  SALE_ESTIMATED_RATIO      | RATIO              | ALL      | ESTIMATED | %    | 2 | 0 | 100
  AVERAGE_PRICE_WEI         | PRICE              | ALL      | ESTIMATED | €/kg | 2 | 0 | 1000
  AVERAGE_PACKAGING_PRICE   | PRICE              | ALL      | ESTIMATED | €    | 2 | 0 | 10000
  TOTAL_PRICE               | PRICE              | ALL      | ESTIMATED | €    | 2 | 0 | 1000000
  PACKAGING                 | PACKAGING          | ALL      | MEASURED  | None
  SIZE_CATEGORY             | SIZE_CATEGORY      | ALL      | MEASURED  | None
  LENGTH_FORK_CM            | FORK_LENGTH        | WHOLE    | MEASURED  | cm   | 1 | 0 | 300
  LENGTH_CARAPACE_MM        | CARAPACE_LENGTH    | WHOLE    | MEASURED  | mm   | 0 | 0 | 300
  LENGTH_MANTLE_CM          | MANTLE_LENGTH      | WHOLE    | MEASURED  | cm   | 1 | 0 | 100
  INDIVIDUAL_WEIGHT         | WEIGHT             | WHOLE    | MEASURED  | g    | 0 | 0 | 100000
  BATCH_ESTIMATED_WEIGHT    | WEIGHT             | ALL      | ESTIMATED | ${UnitLabel.KG} | 1 | 0 | 50000
  BATCH_CALCULATED_WEIGHT   | WEIGHT             | ALL      | CALCULATED| ${UnitLabel.KG} | 3 | 0 | 50000
  MATURITY                  | MATURITY           | GONAD    | MEASURED  | None
  BOTTOM_DEPTH              | BOTTOM_DEPTH       |          | MEASURED  | m    | 0 | 0 | 2000
  GEAR_DEPTH                | GEAR_DEPTH         |          | ESTIMATED | m    | 0 | 0 | 2000
  MESH_SIZE                 | MESH_SIZE          |          | MEASURED  | mm   | 0 | 10 | 500
  HEADLINE_LENGTH           | HEADLINE           |          | MEASURED  | m    | 1 | 1 | 200
  NET_LENGTH                | GEAR_LENGTH        |          | MEASURED  | m    | 0 | 10 | 50000
  GEAR_COUNT                | GEAR_COUNT         |          | MEASURED  | nb   | 0 | 1 | 5000
  SEA_STATE                 | SEA_STATE          |          | ESTIMATED | None
  TOWING_SPEED              | SPEED              |          | MEASURED  | kn   | 1 | 0 | 15
  SOAKING_TIME              | DURATION           |          | CALCULATED| ${UnitLabel.DECIMAL_HOURS} | 2 | 0 | 240
  WATER_TEMPERATURE         | TEMPERATURE        |          | MEASURED  | °C   | 1 | -2 | 30
  FUEL_COST                 | FUEL               |          |           | €    | 2 | 0 | 100000
  CREW_COUNT                | CREW               |          |           | nb   | 0 | 1 | 50
  LATITUDE_OF_BUOY          | LATITUDE           |          | MEASURED  | None | 5 | -90 | 90
  LONGITUDE_OF_BUOY         | LONGITUDE          |          | MEASURED  | None | 5 | -180 | 180
  STEAMING_TIME             | DURATION           |          | ESTIMATED | ${UnitLabel.DECIMAL_HOURS} | 1 | 0 | 240
  CALIBRATION_DAY           | DAY                |          |           | None
  FIRST_CAST                | DAY                |          | MEASURED  | ${UnitLabel.DATE_TIME}
  LEG_NAME                  | LEG                |          |           | None
  TOTAL_COST                | TOTAL_COST         |          |           | €    | 2 | 0 | 1000000
  FUEL_TYPE                 | FUEL_TYPE          |          |           | None
  FUEL_VOLUME               | VOLUME             |          |           | l    | 0 | 0 | 100000
  FUEL_UNIT_PRICE           | UNIT_PRICE         |          |           | €/l  | 2 | 0 | 100
  ENGINE_OIL_VOLUME         | VOLUME             |          |           | l    | 1 | 0 | 1000
  ENGINE_OIL_UNIT_PRICE     | UNIT_PRICE         |          |           | €/l  | 2 | 0 | 100
  ENGINE_OIL_COST           | COST               |          |           | €    | 2 | 0 | 100000
  HYDRAULIC_OIL_VOLUME      | VOLUME             |          |           | l    | 1 | 0 | 1000
  HYDRAULIC_OIL_UNIT_PRICE  | UNIT_PRICE         |          |           | €/l  | 2 | 0 | 100
  HYDRAULIC_OIL_COST        | COST               |          |           | €    | 2 | 0 | 100000
  FOOD_COST                 | FOOD               |          |           | €    | 2 | 0 | 100000
  ICE_WEIGHT                | WEIGHT             |          |           | ${UnitLabel.KG} | 0 | 0 | 100000
  ICE_COUNT                 | CRATES             |          |           | crates | 0 | 0 | 1000
  ICE_COST                  | COST               |          |           | €    | 2 | 0 | 100000
  BAIT_TYPE                 | BAIT_TYPE          |          |           | None
  BAIT_WEIGHT               | WEIGHT             |          |           | ${UnitLabel.KG} | 1 | 0 | 10000
  BAIT_COUNT                | CRATES             |          |           | crates | 0 | 0 | 1000
  BAIT_COST                 | COST               |          |           | €    | 2 | 0 | 100000
`;

/**
 * The order of the steps matters: fractions look up their matrix, and pmfms look up units,
 * methods, fractions and parameters.
 */
export function fillPmfms(store: Store): void {
  fill(store, 'Unit', lines(UNITS, 'label', 'name'));
  // Methods have fixed ids from the constants, while the label is what the method column of PMFMS
  // holds. A fourth method would need an entry here before a row could name it.
  fill(store, 'Method', [
    { id: MethodIds.MEASURED_BY_OBSERVER, label: 'MEASURED', name: 'Measured by the observer' },
    { id: MethodIds.ESTIMATED_BY_OBSERVER, label: 'ESTIMATED', name: 'Estimated by the observer' },
    { id: MethodIds.CALCULATED, label: 'CALCULATED', name: 'Calculated' },
  ]);
  // No id is given here, because the fractions below find their matrix by its label.
  fill(store, 'Matrix', [
    { label: 'INDIVIDUAL', name: 'Individual' },
    { label: 'BATCH', name: 'Batch' },
  ]);
  const fractions = lines(FRACTIONS, 'matrix', 'label', 'name');
  // The matrix label is taken out of the record and stored as levelId instead: OTOLITH gets the id
  // of INDIVIDUAL. The pmfms later read their matrix from this field.
  fill(
    store,
    'Fraction',
    fractions.map(({ matrix, ...part }) => ({ ...part, levelId: idOf(store, 'Matrix', matrix) })),
  );
  // Has to run before the pmfms are built, as they take both the id and the name of their
  // parameter from the store.
  fillParameters(store);

  // Tests the text and not the number, so a minimum of '0' is kept as 0. An empty or absent column
  // becomes undefined, which leaves the pmfm without that limit. DISCARD_REASON, whose row ends
  // after the unit, has neither decimals nor limits.
  const optional = (text?: string) => (text ? Number(text) : undefined);
  // A blank column means that the pmfm has no such part, so nothing is looked up. IS_SAMPLING, for
  // instance, has neither fraction nor method.
  const find = (kind: string, label?: string) => (label ? idOf(store, kind, label) : undefined);
  // Seen as a plain record so that any label of the table can serve as a key. A label without a
  // constant gives undefined at run time, though the type says number, and the choice of an id
  // below relies on that.
  const ids: Record<string, number> = PmfmIds;
  // Starts at the highest of the constants, including those that have no row in the table, so a
  // generated id cannot meet one of them. If the highest were 500, the first pmfm without a
  // constant would get 501.
  let nextId = Math.max(...Object.values(ids));
  // The names follow the order of the columns in PMFMS, so a column added in the middle of the
  // table needs its name at the same place here.
  const pmfms = lines(
    PMFMS,
    'label',
    'parameter',
    'fraction',
    'method',
    'unit',
    'decimals',
    'min',
    'max',
  );
  // Generated ids depend on the order of the rows: a new row without a constant moves up the ids
  // of those after it that have none either. Other samples are better off finding such a pmfm by
  // its label, as the costs of the landed trip do.
  fill(
    store,
    'Pmfm',
    pmfms.map((pmfm) => {
      // Each row has a parameter, so this is looked up without the check for a blank that the
      // other columns get.
      const parameterId = idOf(store, 'Parameter', pmfm['parameter']);
      const fractionId = find('Fraction', pmfm['fraction']);
      const parameter = store.get('Parameter', parameterId)!.name!;
      // For a row without a fraction the id is undefined and no record is expected, hence the
      // optional access here and for the matrix. The parameter above is asserted to exist.
      const fraction = store.get('Fraction', fractionId)?.name;
      // The name joins parameter and fraction: LENGTH_TOTAL_CM becomes 'Total length / Whole
      // individual', while MESH_SIZE, without a fraction, is just 'Mesh size'. Names can repeat,
      // as with the weight, count and percentage of OUT_OF_SIZE, which share both parts, so the
      // label is what tells pmfms apart. The counter moves on only when a label has no constant.
      // The parameter is stored twice, as parameterId and as levelId, and the two have to stay
      // equal.
      return {
        id: ids[pmfm['label']] ?? ++nextId,
        label: pmfm['label'],
        name: fraction ? `${parameter} / ${fraction}` : parameter,
        parameterId,
        levelId: parameterId,
        fractionId,
        matrixId: store.get('Fraction', fractionId)?.levelId,
        methodId: find('Method', pmfm['method']),
        unitId: find('Unit', pmfm['unit']),
        maximumNumberDecimals: optional(pmfm['decimals']),
        minValue: optional(pmfm['min']),
        maxValue: optional(pmfm['max']),
      };
    }),
  );
}

/**
 * Stores the parameters first and their qualitative values after them, because a value finds its
 * parameter by label to fill its levelId.
 */
function fillParameters(store: Store): void {
  // The fourth column is present for most qualitative parameters. DISCARD_OR_LANDING and
  // SURVIVAL_SAMPLING leave it out, because their values need labels from the constants and are
  // written out below.
  const parameters = lines(PARAMETERS, 'label', 'name', 'type', 'values');
  // The list of values is dropped here, so that it does not end up as text in the parameter's own
  // record.
  fill(
    store,
    'Parameter',
    parameters.map(({ values: _values, ...parameter }) => ({
      ...parameter,
      description: `${parameter['name']}, as defined by the sampling manual`,
      comments: 'Reviewed at the yearly meeting of the observers',
    })),
  );

  // Ids and labels come from two constants that share the key DISCARD_OR_LANDING, hence the new
  // names: fate holds the ids, labels the labels.
  const { DISCARD_OR_LANDING: fate } = QualitativeValueIds;
  const { DISCARD_OR_LANDING: labels, SURVIVAL_SAMPLING_TYPE: survival } = QualitativeLabels;
  // Builds one value of a parameter. An id that was not given is left out altogether instead of
  // being set to undefined. Spreading false adds nothing, so a description appears for SPECIES
  // alone, with the name between double asterisks, which Markdown shows in bold: '**Common sole**:
  // control one crate out of ten.'
  const value = (
    parameter: string,
    label: string,
    name: string,
    rankOrder: number,
    id?: number,
  ) => ({
    ...(id === undefined ? {} : { id }),
    levelId: idOf(store, 'Parameter', parameter),
    label,
    name,
    rankOrder,
    ...(parameter === 'SPECIES' && { description: `**${name}**: control one crate out of ten.` }),
  });
  // These two have ids that the application knows, so they are kept apart from the values that are
  // numbered by their place in a list.
  const known = [
    value('DISCARD_OR_LANDING', labels.LANDING, 'Landing', 1, fate.LANDING),
    value('DISCARD_OR_LANDING', labels.DISCARD, 'Discard', 2, fate.DISCARD),
  ];
  // A text such as 'SIZE Below minimum size' is cut at its first space into the label SIZE and the
  // name after it. A label therefore cannot hold a space, nor a name a comma followed by a space,
  // at which the list is split. The rank order is set before the list is turned round and so still
  // follows the table. The last entry has rank order 6 because the table gives SPECIES five
  // values; a sixth one there would need a 7 here.
  const others = [
    value('SURVIVAL_SAMPLING', survival.SURVIVAL, 'Survival test', 1),
    value('SURVIVAL_SAMPLING', survival.CATCH_HAUL, 'Catch of the haul', 2),
    value('SURVIVAL_SAMPLING', survival.UNSAMPLED, 'Not sampled', 3),
    ...parameters.flatMap(({ label, values }) =>
      (values?.split(', ') ?? [])
        .map((text, index) =>
          value(label, text.split(' ')[0], text.replace(/^\S+ /, ''), index + 1),
        )
        // Identifiers run against the rank order, so that nobody takes one for the other.
        .reverse(),
    ),
    value('SPECIES', TaxonGroupLabels.FISH, 'Marine fishes nei', 6),
  ];
  // Stored with the ids from the constants, ahead of the values whose ids are counted from one of
  // them.
  fill(store, 'QualitativeValue', known);
  // Ids start ten above that of DISCARD and follow the place in the list. The survival values take
  // the first three places, then come those of SEX in reverse: N gets DISCARD + 13 with rank order
  // 4, and M gets DISCARD + 16 with rank order 1. A value added to the table moves the ids of
  // those behind it, so other code should find them by label. The id of LANDING has to stay
  // outside this range.
  fill(
    store,
    'QualitativeValue',
    others.map((item, index) => ({ ...item, id: fate.DISCARD + 10 + index })),
  );
}
