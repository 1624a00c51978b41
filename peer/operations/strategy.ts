/*
 * Defines what a strategy holds and works out the full PMFMs that forms use. An entry of a
 * strategy names either one PMFM or some of its parts, and pmfmsOf turns it into the records it
 * covers. denormalizedPmfms then merges each record with the settings of the entry and adds type,
 * unit, name and possible values from the reference tables. Nothing is written to the store.
 */
import type { Context } from '../context';
import type { Doc, Reference } from '../store';
import { valuesOf, type Pmfm } from './pmfms';

export interface PmfmStrategy {
  id: number;
  strategyId?: number;
  pmfmId?: number;
  parameter?: Reference;
  matrix?: Reference;
  fraction?: Reference;
  method?: Reference;
  acquisitionLevel: string;
  rankOrder?: number;
  defaultValue?: number | null;
  /**
   * Fields that are not declared above, such as minValue and maxValue, are read through this
   * signature.
   */
  [field: string]: unknown;
}

export interface AppliedStrategy {
  id: number;
  location?: Reference;
  appliedPeriods?: { startDate: string; endDate: string; acquisitionNumber?: number }[];
}

export interface Strategy extends Doc {
  programId: number;
  pmfms?: PmfmStrategy[];
  appliedStrategies?: AppliedStrategy[];
}

/** The PMFMs that an entry of a strategy stands for: the one it names, or all that are made of the parts it names. */
function pmfmsOf({ store }: Context, entry: PmfmStrategy): Pmfm[] {
  // An id that leads to no record gives an empty list, so the entry disappears from the result.
  if (entry.pmfmId != null) return [store.get<Pmfm>('Pmfm', entry.pmfmId)].filter((pmfm) => !!pmfm);
  const { parameter, matrix, fraction, method } = entry;
  // The parameter must match, while a matrix, fraction or method that is not named accepts any. An
  // entry with just a parameter thus covers all PMFMs of that parameter.
  return store
    .all<Pmfm>('Pmfm')
    .filter(
      (pmfm) =>
        pmfm.parameterId === parameter?.id &&
        (!matrix || pmfm.matrixId === matrix.id) &&
        (!fraction || pmfm.fractionId === fraction.id) &&
        (!method || pmfm.methodId === method.id),
    );
}

/** The quantities of a strategy with everything that a form needs, in their order. */
export function denormalizedPmfms(strategy: Strategy, context: Context): Doc[] {
  const { store } = context;
  return (strategy.pmfms ?? []).flatMap((entry) =>
    pmfmsOf(context, entry).map((pmfm) => {
      const { minValue, maxValue, defaultValue, ...place } = entry;
      // The order of the spreads matters: settings of the entry override the PMFM, and then id is
      // set back, because the entry has an id of its own. Limits and default fall back to the PMFM
      // only when null or missing, so an entry with minValue 0 keeps 0 even if the PMFM says 5.
      return {
        ...pmfm,
        ...place,
        id: pmfm.id,
        strategyId: strategy.id,
        minValue: minValue ?? pmfm['minValue'],
        maxValue: maxValue ?? pmfm['maxValue'],
        defaultValue: defaultValue ?? pmfm['defaultValue'],
        type: typeOf(pmfm, context),
        unitLabel: store.get('Unit', pmfm.unitId)?.label,
        completeName: completeName(pmfm, context),
        qualitativeValues: valuesOf(context, pmfm.parameterId),
      };
    }),
  );
}

export function typeOf({ parameterId }: Pmfm, { store }: Context): unknown {
  return store.get('Parameter', parameterId)?.['type'];
}

/**
 * Parts that are missing or have no name are left out along with their separator: a parameter
 * "Weight" with only a method "Scale" gives "Weight - Scale".
 */
export function completeName(pmfm: Pmfm, { store }: Context): string {
  return [
    store.get('Parameter', pmfm.parameterId),
    store.get('Matrix', pmfm.matrixId),
    store.get('Fraction', pmfm.fractionId),
    store.get('Method', pmfm.methodId),
  ]
    .flatMap((part) => part?.name ?? [])
    .join(' - ');
}
