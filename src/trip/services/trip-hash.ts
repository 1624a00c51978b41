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
interface Group {
  physicalGear?: Gear;
  packets?: { id?: number }[];
}

/** Whether the server keeps a trip as it was sent. */
export function isSameTrip(sent: PlainObject, stored: PlainObject): boolean {
  const packetIds = groupsOf(sent).flatMap(({ packets = [] }) => packets.map(({ id }) => id));
  return hashOf(sent, packetIds) === hashOf(stored, packetIds);
}

/** @param packetIds of the packets that had a number when the trip was sent */
function hashOf(trip: PlainObject, packetIds: (number | undefined)[]): string {
  const sale = trip['sale'] as (PlainObject & { products?: Line[] }) | undefined;
  // What was sold from new packets follows in a second message, which can be lost by itself.
  const isOfMessage = ({ batchId }: Line) => isNil(batchId) || packetIds.includes(batchId);
  const content = {
    ...trip,
    sale: sale && { ...sale, products: sale.products?.filter(isOfMessage) },
    // A gear that was new gets its number with the trip.
    operationGroups: groupsOf(trip).map(({ physicalGear, ...group }) => ({
      ...group,
      physicalGear: [physicalGear?.gear?.id, physicalGear?.rankOrder],
    })),
  };
  return contentHash(content, CHILDREN);
}

function groupsOf(trip: PlainObject): Group[] {
  return (trip['operationGroups'] as Group[] | undefined) ?? [];
}
