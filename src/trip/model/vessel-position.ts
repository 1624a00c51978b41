import { Dayjs } from 'dayjs';
import { fromDateISOString, isNil } from '@core/functions';
import { DataEntity, EntitySource } from '@core/model';
import { equalDates, equalIdentifiers, equalOrMissing } from './record-equality';

/** Where a vessel was at some time, in decimal degrees. */
export class VesselPosition extends DataEntity {
  static readonly TYPENAME = 'VesselPositionVO';

  static fromObject(source: EntitySource<VesselPosition>): VesselPosition {
    return new VesselPosition().fromObject(source);
  }

  override __typename?: string = VesselPosition.TYPENAME;
  dateTime?: Dayjs;
  latitude?: number;
  longitude?: number;
  operationId?: number;

  override fromObject(source: EntitySource<VesselPosition>, options?: unknown): this {
    super.fromObject(source, options);
    this.dateTime = fromDateISOString(source.dateTime);
    this.latitude = source.latitude;
    this.longitude = source.longitude;
    this.operationId = source.operationId;
    return this;
  }

  override equals(other: VesselPosition | null | undefined): boolean {
    if (isNil(other)) return false;
    return (
      equalIdentifiers(this.id, other.id) ??
      (equalDates(this.dateTime, other.dateTime) &&
        equalOrMissing(this.operationId, other.operationId))
    );
  }
}
