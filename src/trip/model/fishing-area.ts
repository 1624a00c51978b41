import { isNil } from '@core/functions';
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
import { equalIdentifiers } from './record-equality';

/** Where something was fished: a place, and how far from the coast, how deep and near what. */
export class FishingArea extends DataEntity {
  static readonly TYPENAME = 'FishingAreaVO';

  static readonly fromObject: Reader<FishingArea> = copierOf(FishingArea);

  override __typename?: string = FishingArea.TYPENAME;
  location?: ReferentialRef | null = null;
  distanceToCoastGradient?: ReferentialRef | null = null;
  depthGradient?: ReferentialRef | null = null;
  nearbySpecificArea?: ReferentialRef | null = null;
  operationId?: number;

  override asObject(options?: AsObjectOptions): PlainObject {
    const whole = { ...options, ...NOT_MINIFY_OPTIONS };
    return {
      ...super.asObject(options),
      location: this.location?.asObject(whole),
      distanceToCoastGradient: this.distanceToCoastGradient?.asObject(whole),
      depthGradient: this.depthGradient?.asObject(whole),
      nearbySpecificArea: this.nearbySpecificArea?.asObject(whole),
    };
  }

  override fromObject(source: EntitySource<FishingArea>, options?: unknown): this {
    super.fromObject(source, options);
    this.location = ReferentialRef.fromObject(source.location);
    this.distanceToCoastGradient = ReferentialRef.fromObject(source.distanceToCoastGradient);
    this.depthGradient = ReferentialRef.fromObject(source.depthGradient);
    this.nearbySpecificArea = ReferentialRef.fromObject(source.nearbySpecificArea);
    this.operationId = source.operationId;
    return this;
  }

  /** A record has one area for each place. */
  override equals(other: FishingArea | null | undefined): boolean {
    if (isNil(other)) return false;
    return (
      equalIdentifiers(this.id, other.id) ??
      (this.location?.id ?? undefined) === (other.location?.id ?? undefined)
    );
  }
}
