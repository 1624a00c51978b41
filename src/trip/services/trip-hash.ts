import { isNil } from '@core/functions';
import { PlainObject } from '@core/model';
import { contentHash } from '@data/services/content-hash';

/** Records inside a trip that the server numbers. */
const CHILDREN = new Set([
  'gears',
  'sale',
  'measurements',
  'gearMeasurements',
  'operationGroups',
  'products',
  'packets',
  'composition',
  'samples',
  'children',
  'fishingArea',
  'fishingAreas',
]);

interface Line {
  batchId?: number | null;
}
interface Gear {
  rankOrder?: number;
  gear?: { id?: number };
}

/** Equal for a trip as it was sent and as its server keeps it. */
export function hashOfTrip(trip: PlainObject): string {
  const sale = trip['sale'] as (PlainObject & { products?: Line[] }) | undefined;
  const groups = trip['operationGroups'] as (PlainObject & { physicalGear?: Gear })[] | undefined;
  const content = {
    ...trip,
    // What was sold from new packets follows in a second message, which can be lost by itself.
    sale: sale && { ...sale, products: sale.products?.filter(({ batchId }) => isNil(batchId)) },
    // A gear that was new gets its number with the trip.
    operationGroups: groups?.map(({ physicalGear, ...group }) => ({
      ...group,
      physicalGear: [physicalGear?.gear?.id, physicalGear?.rankOrder],
    })),
  };
  return contentHash(content, CHILDREN);
}
