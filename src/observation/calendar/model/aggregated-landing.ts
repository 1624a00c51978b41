/*
 * Builds a vessel and its activities from plain data and writes them back as plain data, passing
 * the same options down to each activity.
 */
import { isNotNil } from '@core/functions';
import {
  AsObjectOptions,
  copierOf,
  Entity,
  EntitySource,
  NOT_MINIFY_OPTIONS,
  PlainObject,
  Reader,
} from '@core/model';
import { VesselSnapshot } from '@referential/model/vessel-snapshot';
import { VesselActivity } from './vessel-activity';

/** A vessel of the calendar, with all that it did on its days. Its identifier is the vessel's. */
export class AggregatedLanding extends Entity {
  static readonly TYPENAME = 'AggregatedLandingVO';

  static readonly fromObject: Reader<AggregatedLanding> = copierOf(AggregatedLanding);

  override __typename?: string = AggregatedLanding.TYPENAME;
  vesselSnapshot?: VesselSnapshot;
  vesselActivities: VesselActivity[] = [];

  override asObject(options?: AsObjectOptions): PlainObject {
    // The snapshot's own options come last, so they win over those of the caller.
    return {
      ...super.asObject(options),
      vesselSnapshot: this.vesselSnapshot?.asObject({ ...options, ...NOT_MINIFY_OPTIONS }),
      vesselActivities: this.vesselActivities.map((activity) => activity.asObject(options)),
    };
  }

  override fromObject(source: EntitySource<AggregatedLanding>): void {
    super.fromObject(source);
    this.vesselSnapshot = VesselSnapshot.fromObject(source.vesselSnapshot);
    // Replaces what the parent class has read: a source with only `vesselSnapshot: { id: 3 }` gets
    // the identifier 3. Without a snapshot there is none.
    this.id = this.vesselSnapshot?.id;
    this.vesselActivities = (source.vesselActivities ?? [])
      .filter(isNotNil)
      .map((activity) => VesselActivity.fromObject(activity));
  }
}
