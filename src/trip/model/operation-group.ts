import { isNil } from '@core/functions';
import {
  AsObjectOptions,
  DataEntity,
  EntitySource,
  NOT_MINIFY_OPTIONS,
  PlainObject,
} from '@core/model';
import { Measurement } from '@data/model/measurement';
import { MeasurementUtils } from '@data/model/measurement-utils';
import { MeasurementValues, MeasurementValuesUtils } from '@data/model/measurement-values-utils';
import { Metier } from '@referential/model/metier';
import { equalIdentifiers, equalOrMissing, sameReference } from './record-equality';
import { FishingArea } from './fishing-area';
import { gearOf } from './operation';
import { Packet } from './packet';
import { PhysicalGear } from './physical-gear';
import { Product } from './product';
import { Sample } from './sample';

export type OperationGroupSource = EntitySource<OperationGroup> & {
  physicalGearId?: number | null;
};

/** All that one metier has landed on a trip whose single operations are not known. */
export class OperationGroup extends DataEntity {
  static readonly TYPENAME = 'OperationGroupVO';

  static fromObject(source: OperationGroupSource): OperationGroup {
    return new OperationGroup().fromObject(source);
  }

  override __typename?: string = OperationGroup.TYPENAME;
  rankOrderOnPeriod?: number;
  hasCatch?: boolean;
  comments?: string;
  tripId?: number;
  metier?: Metier | null = null;
  physicalGear?: PhysicalGear | null = null;
  measurements: Measurement[] = [];
  gearMeasurements: Measurement[] = [];
  /** Those of the group and of its gear, in one map, which is what forms edit. */
  measurementValues: MeasurementValues = {};
  products: Product[] = [];
  samples: Sample[] = [];
  packets: Packet[] = [];
  fishingAreas: FishingArea[] = [];

  override asObject(options?: AsObjectOptions): PlainObject {
    const whole = { ...options, ...NOT_MINIFY_OPTIONS };
    const target = super.asObject(options);
    delete target['gearMeasurementValues'];
    const physicalGear = this.physicalGear?.asObject(whole);
    delete physicalGear?.['measurementValues'];
    const operationId = target['id'];
    return {
      ...target,
      metier: this.metier?.asObject(whole),
      physicalGear,
      measurementValues: MeasurementValuesUtils.asObject(this.measurementValues, options),
      ...this.listMeasurements(options),
      products: this.products.map((product) => ({ ...product.asObject(options), operationId })),
      samples: this.samples.map((sample) => ({
        ...sample.asObject({ ...options, withChildren: true }),
        operationId,
      })),
      packets: this.packets.map((packet) => ({ ...packet.asObject(options), operationId })),
      fishingAreas: this.fishingAreas.map((area) => area.asObject(options)),
    };
  }

  override fromObject(source: OperationGroupSource, options?: unknown): this {
    super.fromObject(source, options);
    this.hasCatch = source.hasCatch;
    this.comments = source.comments;
    this.tripId = source.tripId;
    this.rankOrderOnPeriod = source.rankOrderOnPeriod;
    this.metier = source.metier ? new Metier().fromObject(source.metier) : undefined;
    this.physicalGear = gearOf(source);
    this.measurements = (source.measurements ?? []).map((item) => Measurement.fromObject(item!));
    this.gearMeasurements = (source.gearMeasurements ?? []).map((item) =>
      Measurement.fromObject(item!),
    );
    // A value that was cleared in the map still stands in the lists.
    this.measurementValues = source.measurementValues
      ? { ...source.measurementValues }
      : {
          ...MeasurementUtils.toMeasurementValues(this.measurements),
          ...MeasurementUtils.toMeasurementValues(this.gearMeasurements),
          ...this.physicalGear?.measurementValues,
        };
    this.products = (source.products ?? []).map((item) => {
      const product = Product.fromObject(item as EntitySource<Product>);
      return Object.assign(product, { parent: this, operationId: this.id });
    });
    this.samples = Sample.fromObjectArrayAsTree(source.samples as EntitySource<Sample>[]);
    this.samples.forEach((sample) => (sample.operationId = this.id));
    this.packets = (source.packets ?? []).map((packet) =>
      Object.assign(Packet.fromObject(packet as EntitySource<Packet>), { parent: this }),
    );
    this.fishingAreas = (source.fishingAreas ?? []).map((area) => FishingArea.fromObject(area!));
    return this;
  }

  /** As the map was edited since: what was the gear's stays there, and all else is the group's. */
  private listMeasurements(options?: AsObjectOptions): PlainObject {
    const values = MeasurementValuesUtils.asObject(this.measurementValues);
    const isOfGear = ({ pmfmId }: Measurement) =>
      this.gearMeasurements.some((measurement) => measurement.pmfmId === pmfmId);
    const all = MeasurementUtils.fromMeasurementValues(values)!;
    const write = (measurements: Measurement[]) =>
      measurements.map((measurement) => measurement.asObject(options));
    return {
      measurements: write(all.filter((measurement) => !isOfGear(measurement))),
      gearMeasurements: write(all.filter(isOfGear)),
    };
  }

  override equals(other: OperationGroup | null | undefined): boolean {
    if (isNil(other)) return false;
    return (
      equalIdentifiers(this.id, other.id) ??
      (sameReference(this.metier, other.metier) &&
        this.metier!.entityName === other.metier!.entityName &&
        equalOrMissing(this.rankOrderOnPeriod, other.rankOrderOnPeriod))
    );
  }
}
