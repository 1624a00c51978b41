/*
 * Adds a single spatial product to the store, an extraction of catches, after numberChildren has
 * supplied the stratum that the row carries.
 */
import { numberChildren } from '../children';
import { FIRST_LAYER } from '../operations/extractions';
import { SHEETS } from '../extraction-rows';
import type { Store } from '../store';
import { fill, SAMPLE_DATE } from './fill';

/** A map for everybody. */
export function fillProducts(store: Store): void {
  // Read from the keys of SHEETS, so a sheet added there is listed by this product without a
  // change here.
  const sheetNames = Object.keys(SHEETS);
  const stratum = numberChildren(store, 'AggregationStrata', [FIRST_LAYER], SAMPLE_DATE);
  fill(store, 'Product extraction', [
    {
      category: 'PRODUCT',
      label: 'catches-1',
      name: 'Catches by square',
      description: 'What the observed vessels have caught, in squares of half a degree',
      version: '1.0',
      sheetNames,
      isSpatial: true,
      processingFrequencyId: 0,
      stratum,
      recorderDepartment: { id: 1 },
      recorderPerson: { id: 2 },
    },
  ]);
}
