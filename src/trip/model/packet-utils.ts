import { isNil, isNotNilOrNaN } from '@core/functions';
import { Entity, referentialToString, ReferentialUtils } from '@core/model';
import { isSameParent } from './group-parent';
import { Packet } from './packet';
import { PACKET_INDEXES, PacketComposition } from './packet-composition';

/** Chooses the packets of one operation group. */
export class PacketFilter {
  constructor(public parent?: Entity | null) {}

  static searchFilter(
    filter: PacketFilter | null | undefined,
  ): ((packet: Packet) => boolean) | undefined {
    const parent = filter?.parent;
    return parent ? (packet) => isSameParent(parent, packet.parent) : undefined;
  }
}

export class PacketUtils {
  static isPacketEmpty(packet: Packet | null | undefined): boolean {
    return !packet?.number;
  }

  static isPacketCompositionEmpty(composition: PacketComposition | null | undefined): boolean {
    return isNil(composition?.taxonGroup);
  }

  static isPacketCompositionEquals(
    a: PacketComposition | null | undefined,
    b: PacketComposition | null | undefined,
  ): boolean {
    if (a === b || (isNil(a) && isNil(b))) return true;
    if (isNil(a) || isNil(b) || !ReferentialUtils.equals(a.taxonGroup, b.taxonGroup)) return false;
    return PACKET_INDEXES.every((index) => a[`ratio${index}`] === b[`ratio${index}`]);
  }

  /** A line for each species group. */
  static getComposition({ composition }: Pick<Packet, 'composition'>): string {
    return composition.map(({ taxonGroup }) => referentialToString(taxonGroup)).join('\n');
  }

  /** From 0 to 1. */
  static getCompositionAverageRatio(composition: PacketComposition): number {
    const ratios = PACKET_INDEXES.map((index) => composition[`ratio${index}`]).filter(
      isNotNilOrNaN,
    );
    return ratios.length ? ratios.reduce((sum, ratio) => sum + ratio, 0) / ratios.length / 100 : 0;
  }
}
