import { Dayjs } from 'dayjs';
import { fromDateISOString } from '@core/functions';
import {
  AsObjectOptions,
  copierOf,
  EntitySource,
  NOT_MINIFY_OPTIONS,
  Person,
  PlainObject,
  Reader,
  ReferentialRef,
  ReferentialUtils,
} from '@core/model';
import { DataRootVesselEntity } from '@data/model/data-root-vessel-entity';
import { Measurement } from '@data/model/measurement';
import { MeasurementUtils } from '@data/model/measurement-utils';
import { Product } from './product';
import { Sample } from './sample';

/** Where, when and how the catch of a trip was sold, line by line. */
export class Sale extends DataRootVesselEntity {
  static readonly TYPENAME = 'SaleVO';

  static readonly fromObject: Reader<Sale> = copierOf(Sale);

  override __typename?: string = Sale.TYPENAME;
  saleLocation?: ReferentialRef | null = new ReferentialRef();
  saleType?: ReferentialRef | null = new ReferentialRef();
  startDateTime?: Dayjs;
  endDateTime?: Dayjs;
  rankOrder?: number;
  tripId?: number;
  observedLocationId?: number;
  samples: Sample[] = [];
  observers: Person[] = [];
  measurements: Measurement[] = [];
  products: Product[] = [];

  copy(target: Sale): Sale {
    return target.fromObject(this);
  }

  override asObject(options?: AsObjectOptions): PlainObject {
    const whole = { ...options, ...NOT_MINIFY_OPTIONS };
    const target = super.asObject(options);
    return {
      ...target,
      saleLocation: this.saleLocation?.asObject(whole),
      saleType: this.saleType?.asObject(whole),
      samples: this.samples.map((sample) => sample.asObject(options)),
      observers: this.observers.map((observer) => observer.asObject(options)),
      measurements: this.measurements
        .filter(MeasurementUtils.isNotEmpty)
        .map((measurement) => measurement.asObject(options)),
      products: this.products.map((product) => ({
        ...product.asObject(options),
        saleId: target['id'],
      })),
    };
  }

  override fromObject(source: EntitySource<Sale>, options?: unknown): this {
    super.fromObject(source, options);
    this.startDateTime = fromDateISOString(source.startDateTime);
    this.endDateTime = fromDateISOString(source.endDateTime);
    if (source.saleLocation) this.saleLocation = ReferentialRef.fromObject(source.saleLocation);
    if (source.saleType) this.saleType = ReferentialRef.fromObject(source.saleType);
    this.rankOrder = source.rankOrder;
    this.tripId = source.tripId;
    this.observedLocationId = source.observedLocationId;
    this.samples = (source.samples ?? []).map((sample) => Sample.fromObject(sample!));
    this.observers = (source.observers ?? []).map((observer) => Person.fromObject(observer!));
    this.measurements = (source.measurements ?? []).map((item) => Measurement.fromObject(item!));
    this.products = (source.products ?? []).map((item) => {
      const product = Product.fromObject(item as EntitySource<Product>);
      product.parent = this;
      return product;
    });
    return this;
  }
}

type SaleChoice = 'vesselSnapshot' | 'saleType' | 'saleLocation';

/** A sale has empty references where nothing was chosen. */
export function choicesOf(
  sale: Partial<Pick<EntitySource<Sale>, SaleChoice>> | null | undefined,
): Pick<EntitySource<Sale>, SaleChoice> {
  const { vesselSnapshot, saleType, saleLocation } = sale ?? {};
  return {
    vesselSnapshot: ReferentialUtils.isNotEmpty(vesselSnapshot) ? vesselSnapshot : null,
    saleType: ReferentialUtils.isNotEmpty(saleType) ? saleType : null,
    saleLocation: ReferentialUtils.isNotEmpty(saleLocation) ? saleLocation : null,
  };
}
