import { equalsOrNil, isNil } from '@core/functions';
import {
  AsObjectOptions,
  copierOf,
  DataEntity,
  EntitySource,
  NOT_MINIFY_OPTIONS,
  PlainObject,
  Reader,
  ReferentialRef,
} from '@core/model';
import { equalIdentifiers, sameReference } from './record-equality';

/** The numbers of the packets that can be weighed one by one. */
export const PACKET_INDEXES = [1, 2, 3, 4, 5, 6] as const;

/** The share of one species group in a packet, in percent of each weighed one. */
export class PacketComposition extends DataEntity {
  static readonly TYPENAME = 'PacketCompositionVO';
  static readonly indexes = PACKET_INDEXES;

  static readonly fromObject: Reader<PacketComposition> = copierOf(PacketComposition);

  rankOrder?: number | null = null;
  taxonGroup?: ReferentialRef | null = null;
  ratio1?: number | null;
  ratio2?: number | null;
  ratio3?: number | null;
  ratio4?: number | null;
  ratio5?: number | null;
  ratio6?: number | null;
  /** Computed by the form of the packet; never stored. */
  weight?: number | null = null;

  override asObject(options?: AsObjectOptions): PlainObject {
    const target: PlainObject = {
      ...super.asObject(options),
      taxonGroup: this.taxonGroup?.asObject({
        ...options,
        ...NOT_MINIFY_OPTIONS,
        keepEntityName: true,
      }),
      ratios: PACKET_INDEXES.map((index) => this[`ratio${index}`] ?? null),
    };
    PACKET_INDEXES.forEach((index) => delete target[`ratio${index}`]);
    delete target['weight'];
    return target;
  }

  override fromObject(
    source: EntitySource<PacketComposition> & { ratios?: (number | null)[] | null },
    options?: unknown,
  ): this {
    super.fromObject(source, options);
    this.rankOrder = source.rankOrder || undefined;
    this.taxonGroup = ReferentialRef.fromObject(source.taxonGroup);
    for (const index of PACKET_INDEXES) {
      // 0 % is a share, unlike no value.
      this[`ratio${index}`] = source.ratios?.[index - 1] ?? source[`ratio${index}`];
    }
    return this;
  }

  override equals(other: PacketComposition | null | undefined): boolean {
    if (isNil(other)) return false;
    return (
      equalIdentifiers(this.id, other.id) ??
      (sameReference(this.taxonGroup, other.taxonGroup) &&
        equalsOrNil(this.rankOrder, other.rankOrder))
    );
  }
}
