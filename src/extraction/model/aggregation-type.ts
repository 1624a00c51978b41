import { Dayjs } from 'dayjs';
import { fromDateISOString, isNotNil, isString } from '@core/functions';
import { AsObjectOptions, copierOf, EntitySource, PlainObject, Reader } from '@core/model';
import { AggregationStrata } from './aggregation-strata';
import { ExtractionFilter } from './extraction-filter';
import { ExtractionType } from './extraction-type';

/** Chooses the types of a list. */
export interface AggregationTypeFilter {
  statusIds?: number[];
  isSpatial?: boolean;
}

/** The server keeps the filter as JSON text. */
export type AggregationTypeSource = Omit<EntitySource<AggregationType>, 'filter'> & {
  filter?: ExtractionFilter | string | null;
};

/** A saved product that the server can aggregate by its strata, for the map. */
export class AggregationType extends ExtractionType {
  static override readonly TYPENAME: string = 'AggregationTypeVO';

  /** Always a copy. */
  static override readonly fromObject: Reader<AggregationType, AggregationTypeSource> =
    copierOf(AggregationType);

  override __typename?: string = AggregationType.TYPENAME;
  processingFrequencyId?: number;
  /** Markdown, read with a single type only. */
  documentation?: string;
  creationDate?: Dayjs;
  stratum: AggregationStrata[] = [];
  /** Chose the product's rows. */
  filter?: ExtractionFilter | null;

  override asObject(options?: AsObjectOptions): PlainObject {
    return {
      ...super.asObject(options),
      stratum: this.stratum?.map((strata) => strata.asObject(options)),
      filter: isNotNil(this.filter) ? JSON.stringify(this.filter) : this.filter,
    };
  }

  override fromObject(source: AggregationTypeSource): void {
    super.fromObject(source as EntitySource<ExtractionType>);
    this.processingFrequencyId = source.processingFrequencyId;
    this.documentation = source.documentation;
    this.creationDate = fromDateISOString(source.creationDate);
    this.stratum = (source.stratum ?? [])
      .filter(isNotNil)
      .map((strata) => AggregationStrata.fromObject(strata));
    this.filter = isString(source.filter) ? JSON.parse(source.filter) : source.filter;
  }
}
