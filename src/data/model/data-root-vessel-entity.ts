import { AsObjectOptions, EntitySource, PlainObject } from '@core/model';
import { VesselSnapshot } from '@referential/model/vessel-snapshot';
import { RootDataEntity } from './root-data-entity';

/** A root record of one vessel, kept as it was at the time of the data. */
export abstract class DataRootVesselEntity extends RootDataEntity {
  vesselSnapshot?: VesselSnapshot | null = null;

  override asObject(options?: AsObjectOptions): PlainObject {
    return {
      ...super.asObject(options),
      vesselSnapshot: this.vesselSnapshot?.asObject(options),
    };
  }

  override fromObject(source: EntitySource<DataRootVesselEntity>, options?: unknown): void {
    super.fromObject(source, options);
    this.vesselSnapshot = VesselSnapshot.fromObject(source.vesselSnapshot);
  }
}
