import { AppError, isNotNil } from '@core/functions';
import { referentialToString } from '@core/model';
import { fillRankOrder, isRankOrderValid } from '@data/model/rank-order';
import { isSameParent, parentOf } from './group-parent';
import { OperationGroup } from './operation-group';
import { Packet } from './packet';
import { PhysicalGear } from './physical-gear';
import { Product } from './product';
import { Trip } from './trip';

/** What a trip has landed, in lists of their own: they are edited apart from the operation groups. */
export interface LandedCatch {
  products: Product[];
  packets: Packet[];
}

export function takeCatch(groups: readonly OperationGroup[]): LandedCatch {
  const take = <T extends Product | Packet>(holdersOf: (group: OperationGroup) => T[]) => {
    const holders = groups.flatMap((group) => {
      const parent = parentOf(group);
      return holdersOf(group).map((holder) => Object.assign(holder, { parent }));
    });
    if (!isRankOrderValid(holders)) fillRankOrder(holders);
    return holders;
  };
  return { products: take(({ products }) => products), packets: take(({ packets }) => packets) };
}

/** The groups with their catch. Fails when something belongs to none of them: it would be lost. */
export function giveCatch(
  groups: readonly OperationGroup[],
  { products, packets }: LandedCatch,
): OperationGroup[] {
  const isLost = ({ parent }: Product | Packet) =>
    !groups.some((group) => isSameParent(group, parent));
  const lost = products.find(isLost);
  const lostPacket = packets.find(isLost);
  if (lost || lostPacket) {
    const name = lost ? referentialToString(lost.taxonGroup) : `#${lostPacket!.rankOrder}`;
    throw {
      code: 0,
      message: 'TRIP.LANDED_CATCH.ERROR.NO_OPERATION_GROUP',
      messageParams: { name },
    } as AppError;
  }
  return groups.map((group) => {
    const isOwn = ({ parent }: Product | Packet) => isSameParent(group, parent);
    return Object.assign(new OperationGroup(), group, {
      products: products.filter(isOwn),
      packets: packets.filter(isOwn),
    });
  });
}

/** Each gear once: those of the groups, and those of the trip that no group has ever had. */
export function gearsOf(
  groups: readonly OperationGroup[],
  { gears = [], operationGroups }: Pick<Trip, 'gears' | 'operationGroups'>,
): PhysicalGear[] {
  const used = groups.map(({ physicalGear }) => physicalGear).filter(isNotNil);
  const others = gears.filter(
    (gear) => !operationGroups.some(({ physicalGear }) => physicalGear?.equals(gear)),
  );
  return [...used, ...others].reduce<PhysicalGear[]>((list, gear) => {
    if (list.some((other) => other.equals(gear))) return list;
    return [...list, gears.find((known) => known.equals(gear)) ?? gear];
  }, []);
}
