/*
 * Reads an activity from plain data and writes it back, with its measures as a map and its metiers
 * as references. Measures may come in two shapes, but are held in one. Copies are made on reading,
 * so that work on an activity leaves its source alone.
 */
import { Dayjs } from 'dayjs';
import { fromDateISOString, isNil, isNotNil } from '@core/functions';
import {
  AsObjectOptions,
  copierOf,
  Entity,
  EntitySource,
  NOT_MINIFY_OPTIONS,
  PlainObject,
  Reader,
  ReferentialRef,
} from '@core/model';
import { Measurement } from '@data/model/measurement';
import { MeasurementUtils } from '@data/model/measurement-utils';
import { MeasurementValues, MeasurementValuesUtils } from '@data/model/measurement-values-utils';

/**
 * The list of measurements is only a way in: it is converted on reading and the class has no field
 * for it.
 */
export type VesselActivitySource = EntitySource<VesselActivity> & { measurements?: Measurement[] };

/** One thing that a vessel did on one day. */
export class VesselActivity extends Entity {
  static readonly TYPENAME = 'VesselActivityVO';

  static readonly fromObject: Reader<VesselActivity, VesselActivitySource> =
    copierOf(VesselActivity);

  /** Day, number and comments alone make no activity. */
  static isEmpty(activity: VesselActivity | null | undefined): boolean {
    // One measure or one entry among the metiers is enough. An activity with only a comment counts
    // as empty.
    return (
      isNil(activity) ||
      (MeasurementValuesUtils.isEmpty(activity.measurementValues) && !activity.metiers?.length)
    );
  }

  override __typename?: string = VesselActivity.TYPENAME;
  /** Says the day alone: see `instantOf`. */
  date?: Dayjs;
  /** Among those of the vessel on that day, from 1. */
  rankOrder?: number;
  comments?: string;
  measurementValues: MeasurementValues = {};
  /** The first one is the main one. */
  metiers: ReferentialRef[] = [];
  observedLocationId?: number;
  landingId?: number;
  tripId?: number;

  override asObject(options?: AsObjectOptions): PlainObject {
    // Gaps among the metiers are left out, so the next one moves up and becomes the main one.
    return {
      ...super.asObject(options),
      measurementValues: MeasurementValuesUtils.asObject(this.measurementValues, options),
      metiers: this.metiers
        ?.filter(isNotNil)
        .map((metier) => metier.asObject({ ...options, ...NOT_MINIFY_OPTIONS })),
    };
  }

  override fromObject(source: VesselActivitySource): void {
    super.fromObject(source);
    this.date = fromDateISOString(source.date);
    this.rankOrder = source.rankOrder;
    this.comments = source.comments;
    // The map goes before the list, even when it is an empty object. With neither, the values are
    // an empty object, not undefined.
    this.measurementValues = source.measurementValues
      ? { ...source.measurementValues }
      : (MeasurementUtils.toMeasurementValues(source.measurements) ?? {});
    this.metiers = (source.metiers ?? [])
      .filter(isNotNil)
      .map((metier) => ReferentialRef.fromObject(metier));
    this.observedLocationId = source.observedLocationId;
    this.landingId = source.landingId;
    this.tripId = source.tripId;
  }
}
