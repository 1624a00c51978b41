/*
 * Describes sample catches as plain nested objects: one with a landed and a discarded part, and
 * one that is a bare root. Small builders produce the repeated levels, from the weighed part
 * through its sample down to the individuals. They run while the constant is being initialised,
 * which works because function declarations are hoisted.
 */
import { PmfmIds, QualitativeValueIds } from '@core/model/model-constants';
import { MeasurementValues } from '@data/model/measurement-values-utils';

/** A batch as it is written down here. The page numbers those without an identifier. */
export interface BatchExample {
  id?: number;
  parentId?: number | null;
  parent?: BatchExample | null;
  label: string;
  rankOrder: number;
  taxonGroup?: Reference;
  taxonName?: Reference;
  samplingRatio?: number;
  samplingRatioText?: string;
  individualCount?: number;
  measurementValues?: MeasurementValues;
  children?: BatchExample[];
}

interface Reference {
  id: number;
  label: string;
  name: string;
}

type Fate = 'LAN' | 'DIS';

const PISCATORIUS = { id: 1033, label: 'MON', name: 'Lophius piscatorius' };
/**
 * Must stand above the examples: individual() reads it as its default taxon while they are being
 * built.
 */
const BUDEGASSA = { id: 1034, label: 'ANK', name: 'Lophius budegassa' };

export const BATCH_TREE_EXAMPLES: Record<string, BatchExample> = {
  default: {
    label: 'CATCH_BATCH',
    rankOrder: 1,
    children: [
      {
        label: 'SORTING_BATCH#1',
        rankOrder: 1,
        taxonGroup: { id: 1122, label: 'MNZ', name: 'Baudroie nca' },
        children: [
          part('LAN', 1, 100, [individual('LAN', 1, 11, PISCATORIUS), individual('LAN', 3, 33)]),
          part('DIS', 2, 0, [individual('DIS', 2, 22)]),
        ],
      },
    ],
  },
  empty: { id: 100, label: 'CATCH_BATCH', rankOrder: 1 },
};

/** Half of it was sampled. */
function part(
  fate: Fate,
  rankOrder: number,
  weight: number,
  individuals: BatchExample[],
): BatchExample {
  // For 'LAN' this gives 'SORTING_BATCH#1.LAN', and its sample becomes 'SORTING_BATCH#1.LAN.%'.
  // The prefix is fixed, so the builder suits only the first sorting batch.
  const label = `SORTING_BATCH#1.${fate}`;
  return {
    label,
    rankOrder,
    measurementValues: { ...valueOf(fate), [PmfmIds.BATCH_MEASURED_WEIGHT]: weight },
    children: [
      {
        label: `${label}.%`,
        rankOrder: 1,
        samplingRatio: 0.5,
        samplingRatioText: '50%',
        children: individuals,
      },
    ],
  };
}

function individual(
  fate: Fate,
  rankOrder: number,
  length: number,
  taxonName = BUDEGASSA,
): BatchExample {
  // individual('LAN', 3, 33) yields the label 'SORTING_BATCH_INDIVIDUAL#3', a length of 33 and the
  // default taxon.
  return {
    label: `SORTING_BATCH_INDIVIDUAL#${rankOrder}`,
    rankOrder,
    taxonName,
    individualCount: 1,
    measurementValues: { ...valueOf(fate), [PmfmIds.LENGTH_TOTAL_CM]: length },
  };
}

/**
 * Returns an object with a single key, so that callers can spread it beside a weight or a length.
 */
function valueOf(fate: Fate): MeasurementValues {
  const { LANDING, DISCARD } = QualitativeValueIds.DISCARD_OR_LANDING;
  return { [PmfmIds.DISCARD_OR_LANDING]: fate === 'LAN' ? LANDING : DISCARD };
}
