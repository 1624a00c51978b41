import { Dayjs } from 'dayjs';
import { fromDateISOString, isNil, isNotNil, toDateISOString } from '@core/functions';
import {
  AsObjectOptions,
  DataEntity,
  EntitySource,
  EntityUtils,
  NOT_MINIFY_OPTIONS,
  PlainObject,
  Reader,
  readerOf,
} from '@core/model';
import { Measurement } from '@data/model/measurement';
import { MeasurementUtils } from '@data/model/measurement-utils';
import { Metier } from '@referential/model/metier';
import { Batch, BatchSource } from './batch';
import { equalDates, equalIdentifiers, equalOrMissing } from './record-equality';
import { FishingArea } from './fishing-area';
import { PhysicalGear } from './physical-gear';
import { Sample } from './sample';
import { VesselPosition } from './vessel-position';

export interface OperationReadOptions {
  withSamples?: boolean;
  withBatchTree?: boolean;
}

export interface OperationAsObjectOptions extends AsObjectOptions {
  /** False: one flat list, parents first. */
  sampleAsTree?: boolean;
  batchAsTree?: boolean;
}

export type OperationSource = EntitySource<Operation> & {
  physicalGearId?: number | null;
  gearMeasurements?: EntitySource<Measurement>[] | null;
  batches?: BatchSource[] | null;
};

/** One use of a gear: when and where it was set and hauled, and what it brought up. */
export class Operation extends DataEntity {
  static readonly TYPENAME = 'OperationVO';

  /** Gives back an operation that is one already. */
  static readonly fromObject: Reader<Operation, OperationSource, OperationReadOptions> =
    readerOf(Operation);

  override __typename?: string = Operation.TYPENAME;
  startDateTime?: Dayjs;
  endDateTime?: Dayjs;
  fishingStartDateTime?: Dayjs;
  fishingEndDateTime?: Dayjs;
  /** Its number on the trip. */
  rankOrderOnPeriod?: number;
  hasCatch?: boolean;
  comments?: string;
  tripId?: number;
  metier?: Metier | null = null;
  /** The trip's own gear object, once the operation belongs to a trip. */
  physicalGear?: PhysicalGear | null = null;
  startPosition?: VesselPosition = new VesselPosition();
  endPosition?: VesselPosition = new VesselPosition();
  /** Positions that are neither start nor end. */
  positions?: VesselPosition[];
  measurements: Measurement[] = [];
  /** Those taken from the catch itself; each holds what was taken from it. */
  samples: Sample[] = [];
  catchBatch?: Batch | null = null;
  fishingAreas: FishingArea[] = [];

  override asObject(options?: OperationAsObjectOptions): PlainObject {
    const whole = { ...options, ...NOT_MINIFY_OPTIONS };
    const target: PlainObject = {
      ...super.asObject(options),
      endDateTime: toDateISOString(this.endDateTime ?? this.startDateTime),
      positions: this.allPositions().map((position) => position.asObject(options)),
      physicalGear: this.physicalGear?.asObject(whole),
      physicalGearId: this.physicalGear?.id,
      metier: this.metier?.asObject(whole),
      measurements: this.measurements
        .filter(MeasurementUtils.isNotEmpty)
        .map((measurement) => measurement.asObject(options)),
      samples: this.samplesAsObject(options),
      fishingAreas: this.fishingAreas.map((area) => area.asObject(options)),
    };
    delete target['startPosition'];
    delete target['endPosition'];
    delete (target['physicalGear'] as PlainObject | undefined)?.['measurementValues'];
    if (options?.keepLocalId === false && (this.physicalGear?.id ?? 0) < 0) {
      delete target['physicalGearId'];
    }
    if (this.catchBatch && options?.batchAsTree === false) {
      target['batches'] = Batch.treeAsObjectArray(this.catchBatch, options);
      delete target['catchBatch'];
    } else {
      target['catchBatch'] = this.catchBatch?.asObject({ ...options, withChildren: true });
    }
    return target;
  }

  override fromObject(source: OperationSource, options?: OperationReadOptions): this {
    super.fromObject(source, options);
    this.hasCatch = source.hasCatch;
    this.comments = source.comments;
    this.tripId = source.tripId;
    this.rankOrderOnPeriod = source.rankOrderOnPeriod;
    this.physicalGear = gearOf(source);
    this.startDateTime = fromDateISOString(source.startDateTime);
    this.endDateTime = afterOrNone(fromDateISOString(source.endDateTime), this.startDateTime);
    this.fishingStartDateTime = fromDateISOString(source.fishingStartDateTime);
    this.fishingEndDateTime = afterOrNone(
      fromDateISOString(source.fishingEndDateTime),
      this.fishingStartDateTime,
    );
    this.metier = source.metier
      ? new Metier().fromObject(source.metier, { useChildAttributes: 'TaxonGroup' })
      : undefined;
    this.readPositions(source);
    this.measurements = [...(source.measurements ?? []), ...(source.gearMeasurements ?? [])].map(
      (item) => Measurement.fromObject(item!),
    );
    this.fishingAreas = (source.fishingAreas ?? []).map((area) => FishingArea.fromObject(area!));
    if (options?.withSamples !== false) {
      this.samples = Sample.fromObjectArrayAsTree((source.samples ?? []).filter(isNotNil));
    }
    // Those of a copy would name the operation that they were copied from.
    const samples = EntityUtils.listOfTreeToArray(this.samples) ?? [];
    [...samples, ...this.fishingAreas].forEach((part) => (part.operationId = this.id));
    if (options?.withBatchTree !== false) {
      this.catchBatch =
        source.catchBatch && !source.batches
          ? Batch.fromObject(source.catchBatch as BatchSource, { withChildren: true })
          : Batch.fromObjectArrayAsTree(source.batches);
    }
    return this;
  }

  override equals(other: Operation | null | undefined): boolean {
    if (isNil(other)) return false;
    const sameStart =
      this.startDateTime || other.startDateTime
        ? equalDates(this.startDateTime, other.startDateTime)
        : equalDates(this.fishingStartDateTime, other.fishingStartDateTime);
    return (
      equalIdentifiers(this.id, other.id) ??
      (sameStart &&
        equalOrMissing(this.rankOrderOnPeriod || undefined, other.rankOrderOnPeriod || undefined))
    );
  }

  /** The first and the last one are the start and the end; those in between are kept as they are. */
  private readPositions(source: OperationSource): void {
    const positions = (source.positions ?? []).map((position) =>
      VesselPosition.fromObject(position!),
    );
    if (source.startPosition || source.endPosition) {
      this.startPosition = positionOf(source.startPosition);
      this.endPosition = positionOf(source.endPosition);
      this.positions = positions.length ? positions : undefined;
    } else if (source.positions) {
      positions.sort(byTime);
      const [first, ...others] = positions;
      const last = others.pop();
      this.startPosition = first;
      this.endPosition = first && (last ?? new VesselPosition());
      this.positions = others.length ? others : undefined;
    }
    if (this.endPosition && this.startPosition) {
      const { dateTime } = this.endPosition;
      this.endPosition.dateTime = afterOrNone(dateTime, this.startPosition.dateTime);
    }
  }

  private allPositions(): VesselPosition[] {
    const positions = [this.startPosition, ...(this.positions ?? []), this.writtenEndPosition()];
    return positions.filter((position): position is VesselPosition => !!position?.dateTime);
  }

  /** An end without coordinates is none. One without time has that of the operation's end. */
  private writtenEndPosition(): VesselPosition | undefined {
    const { endPosition } = this;
    if (isNil(endPosition?.latitude) || isNil(endPosition?.longitude)) return undefined;
    if (endPosition.dateTime) return endPosition;
    const position = endPosition.clone();
    position.dateTime = this.fishingEndDateTime ?? this.endDateTime ?? this.startDateTime;
    return position;
  }

  private samplesAsObject(options?: OperationAsObjectOptions): PlainObject[] {
    const roots = this.samples.filter((sample) => !sample.parent?.children?.includes(sample));
    return options?.sampleAsTree === false
      ? Sample.treeAsObjectArray(roots, options)
      : roots.map((sample) => sample.asObject({ ...options, withChildren: true }));
  }
}

/** Of an operation or a group; some sources give its number alone. */
export function gearOf(source: {
  physicalGear?: EntitySource<PhysicalGear> | null;
  physicalGearId?: number | null;
}): PhysicalGear | undefined {
  const { physicalGear, physicalGearId } = source;
  if (physicalGear) return PhysicalGear.fromObject(physicalGear);
  return isNil(physicalGearId) ? undefined : PhysicalGear.fromObject({ id: physicalGearId });
}

function positionOf(
  source: EntitySource<VesselPosition> | null | undefined,
): VesselPosition | undefined {
  return source ? VesselPosition.fromObject(source) : undefined;
}

/** An end that is not after its start says nothing. */
export function afterOrNone(end: Dayjs | undefined, start: Dayjs | undefined): Dayjs | undefined {
  return end && start && !end.isAfter(start) ? undefined : end;
}

/** At the same time, the one that was recorded first: numbers of the device fall. */
function byTime(a: VesselPosition, b: VesselPosition): number {
  const time = (a.dateTime?.valueOf() ?? 0) - (b.dateTime?.valueOf() ?? 0);
  return time || Math.abs(a.id ?? 0) - Math.abs(b.id ?? 0);
}
