import { equalsOrNil, isNil, isNotNil } from '@core/functions';
import {
  AsObjectOptions,
  DataEntity,
  Entity,
  EntitySource,
  isForServer,
  PlainObject,
} from '@core/model';
import { equalIdentifiers } from './record-equality';
import { PACKET_INDEXES, PacketComposition } from './packet-composition';
import { Product } from './product';

/** Packets of mixed species, of which up to six are weighed. */
export class Packet extends DataEntity {
  static readonly TYPENAME = 'PacketVO';

  static fromObject(source: EntitySource<Packet>): Packet {
    return new Packet().fromObject(source);
  }

  rankOrder?: number | null = null;
  number?: number | null = null;
  /** Of all the packets. */
  weight?: number | null = null;
  comments?: string | null;
  sampledWeight1?: number | null;
  sampledWeight2?: number | null;
  sampledWeight3?: number | null;
  sampledWeight4?: number | null;
  sampledWeight5?: number | null;
  sampledWeight6?: number | null;
  composition: PacketComposition[] = [];
  saleProducts: Product[] = [];
  /** The operation group that holds it. */
  parent?: Entity | null = null;
  operationId?: number | null = null;

  override asObject(options?: AsObjectOptions): PlainObject {
    const target = super.asObject(options);
    PACKET_INDEXES.forEach((index) => delete target[`sampledWeight${index}`]);
    delete target['parent'];
    delete target['saleProducts'];
    return {
      ...target,
      sampledWeights: PACKET_INDEXES.map((index) => this[`sampledWeight${index}`] ?? null),
      composition: this.composition?.map((item) => item.asObject(options)),
      // The server has them in the sale.
      ...(isForServer(options)
        ? {}
        : {
            saleProducts: this.saleProducts.map((line) => ({
              ...line.asObject(options),
              batchId: this.id,
            })),
          }),
    };
  }

  override fromObject(
    source: EntitySource<Packet> & { sampledWeights?: (number | null)[] | null },
    options?: unknown,
  ): this {
    super.fromObject(source, options);
    this.rankOrder = source.rankOrder;
    this.number = source.number;
    this.weight = source.weight;
    this.comments = source.comments;
    for (const index of PACKET_INDEXES) {
      // A packet that weighs nothing was not weighed.
      this[`sampledWeight${index}`] =
        source.sampledWeights?.[index - 1] || source[`sampledWeight${index}`];
    }
    this.composition = (source.composition ?? [])
      .filter(isNotNil)
      .map((item) => PacketComposition.fromObject(item as EntitySource<PacketComposition>));
    this.saleProducts = (source.saleProducts ?? []).map((line) =>
      Product.fromObject(line as EntitySource<Product>),
    );
    this.operationId = source.operationId;
    this.parent = source.parent as Entity | null | undefined;
    return this;
  }

  override equals(other: Packet | null | undefined): boolean {
    if (isNil(other)) return false;
    return (
      equalIdentifiers(this.id, other.id) ??
      (equalsOrNil(this.rankOrder, other.rankOrder) &&
        equalsOrNil(this.number, other.number) &&
        equalsOrNil(this.weight, other.weight))
    );
  }
}
