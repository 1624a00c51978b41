/**
 * Identifiers and labels that the application knows by name. A real server's reference data must hold records with these
 * identifiers; the development peer is filled with them.
 *
 * The server configuration overwrites several members while the application runs: read a member when it is needed and
 * never keep a copy. This file imports nothing, so that everything may import it.
 */

type Ids<K extends string> = Record<K, number>;

export const LocationLevelIds: Ids<
  'COUNTRY' | 'PORT' | 'AUCTION' | 'ICES_RECTANGLE' | 'ICES_DIVISION'
> = {
  COUNTRY: 1,
  PORT: 2,
  AUCTION: 3,
  ICES_RECTANGLE: 4,
  ICES_DIVISION: 5,
};

export const TaxonomicLevelIds: Ids<'FAMILY' | 'GENUS' | 'SPECIES' | 'SUBSPECIES'> = {
  FAMILY: 1,
  GENUS: 2,
  SPECIES: 3,
  SUBSPECIES: 4,
};

export const TaxonGroupTypeIds: Ids<'FAO' | 'METIER'> = {
  FAO: 2,
  METIER: 3,
};
/** The types of taxon groups, not groups: the name under which suggestions ask for them. */
export const TaxonGroupIds = TaxonGroupTypeIds;

export const TaxonGroupLabels = {
  /** Fish of any species. */
  FISH: 'MZZ',
};

export const PmfmIds = {
  LENGTH_TOTAL_CM: 1,
  BATCH_MEASURED_WEIGHT: 2,
  DISCARD_OR_LANDING: 3,
  DISCARD_REASON: 4,
  IS_SAMPLING: 5,
  TRIP_PROGRESS: 6,
  SELF_SAMPLING_PROGRAM: 7,
  SURVIVAL_SAMPLING_TYPE: 8,
  TAG_ID: 9,
  IS_DEAD: 10,
  DEATH_TIME: 11,
  VERTEBRAL_COLUMN_ANALYSIS: 12,
  STRATEGY_LABEL: 13,
  MORSE_CODE: 14,
  AGE: 15,
  SEX: 16,
  CONTROLLED_SPECIES: 17,
  SAMPLE_INDIV_COUNT: 18,
  OUT_OF_SIZE_WEIGHT: 19,
  OUT_OF_SIZE_INDIV_COUNT: 20,
  OUT_OF_SIZE_PCT: 21,
  PARASITIZED_INDIV_COUNT: 22,
  PARASITIZED_INDIV_PCT: 23,
  DIRTY_INDIV_COUNT: 24,
  DIRTY_INDIV_PCT: 25,
  SALE_RANK_ORDER: 26,
  SALE_ESTIMATED_RATIO: 27,
  AVERAGE_PRICE_WEI: 28,
  AVERAGE_PACKAGING_PRICE: 29,
  TOTAL_PRICE: 30,
  PACKAGING: 31,
  SIZE_CATEGORY: 32,
};

export const QualitativeValueIds = {
  DISCARD_OR_LANDING: { LANDING: 190, DISCARD: 191 },
};

export const QualitativeLabels = {
  DISCARD_OR_LANDING: { LANDING: 'LAN', DISCARD: 'DIS' },
  SURVIVAL_SAMPLING_TYPE: {
    SURVIVAL: 'SURVIVAL',
    CATCH_HAUL: 'CATCH_HAUL',
    UNSAMPLED: 'UNSAMPLED',
  },
};

export const MethodIds: Ids<'MEASURED_BY_OBSERVER' | 'ESTIMATED_BY_OBSERVER' | 'CALCULATED'> = {
  MEASURED_BY_OBSERVER: 1,
  ESTIMATED_BY_OBSERVER: 2,
  CALCULATED: 3,
};

export const QualityFlagIds = {
  NOT_QUALIFIED: 0,
  GOOD: 1,
  OUT_STATS: 2,
  DOUBTFUL: 3,
  BAD: 4,
  FIXED: 5,
  NOT_COMPLETED: 6,
  MISSING: 7,
};

export const SaleTypeIds: Ids<'AUCTION' | 'OTHER'> = {
  AUCTION: 1,
  OTHER: 2,
};

export const ProgramPrivilegeIds: Ids<'MANAGER' | 'OBSERVER' | 'VIEWER'> = {
  MANAGER: 1,
  OBSERVER: 2,
  VIEWER: 3,
};

export const AcquisitionLevelCodes = {
  TRIP: 'TRIP',
  OPERATION: 'OPERATION',
  PHYSICAL_GEAR: 'PHYSICAL_GEAR',
  CATCH_BATCH: 'CATCH_BATCH',
  SORTING_BATCH: 'SORTING_BATCH',
  SORTING_BATCH_INDIVIDUAL: 'SORTING_BATCH_INDIVIDUAL',
  SAMPLE: 'SAMPLE',
  SURVIVAL_TEST: 'SURVIVAL_TEST',
  INDIVIDUAL_MONITORING: 'INDIVIDUAL_MONITORING',
  INDIVIDUAL_RELEASE: 'INDIVIDUAL_RELEASE',
  LANDING: 'LANDING',
  OBSERVED_LOCATION: 'OBSERVED_LOCATION',
  PRODUCT: 'PRODUCT',
  PRODUCT_SALE: 'PRODUCT_SALE',
  PACKET_SALE: 'PACKET_SALE',
  EXPENSE: 'EXPENSE',
  ICE_EXPENSE: 'ICE_EXPENSE',
  BAIT_EXPENSE: 'BAIT_EXPENSE',
};

/**
 * Labels of the parameters that sampling strategies ask for, by subject. AGE and SEX hold one label each: their joined
 * default is read back as a single label.
 */
export const ParameterLabelGroups: Record<
  'AGE' | 'SEX' | 'WEIGHT' | 'LENGTH' | 'MATURITY' | 'ANALYTIC_REFERENCE',
  string[]
> = {
  AGE: ['AGE'],
  SEX: ['SEX'],
  WEIGHT: ['WEIGHT'],
  LENGTH: ['TOTAL_LENGTH', 'FORK_LENGTH', 'CARAPACE_LENGTH', 'MANTLE_LENGTH'],
  MATURITY: ['MATURITY'],
  ANALYTIC_REFERENCE: ['ANALYTIC_REFERENCE'],
};

export const PmfmLabelPatterns = {
  BATCH_WEIGHT: /^BATCH_.+_WEIGHT$/,
  LATITUDE: /^LATITUDE/i,
  LONGITUDE: /^LONGITUDE/i,
};

export const UnitLabel = {
  NONE: 'None',
  KG: 'kg',
  DATE_TIME: 'date and time',
  DECIMAL_HOURS: 'decimal hours',
};

export const UnitLabelPatterns = {
  DATE_TIME: /^date.*time$/i,
  DECIMAL_HOURS: /^(decimal )?hours$/i,
};
