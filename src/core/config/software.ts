/*
 * Holds one record of option values and fills it from a server's answer. Whether the options come
 * as a list or as a map, they end up as one map by key, so readers needn't tell the forms apart.
 */
import { Dayjs } from 'dayjs';
import { fromDateISOString } from '@core/functions';
import { Entity, EntitySource, EntityUtils, KeyValue, Reader, readerOf } from '@core/model';

/** The option values of one program that works with the server, by option key. */
export class Software extends Entity {
  static readonly TYPENAME: string = 'SoftwareVO';

  static readonly fromObject: Reader<Software, SoftwareSource> = readerOf(Software);

  override __typename?: string = Software.TYPENAME;
  label?: string;
  name?: string;
  creationDate?: Dayjs;
  statusId?: number;
  properties: Record<string, string> = {};

  override fromObject(source: SoftwareSource): void {
    super.fromObject(source);
    this.label = source.label;
    this.name = source.name;
    this.creationDate = fromDateISOString(source.creationDate);
    this.statusId = source.statusId;
    // A list is turned into a map; a map is copied, so edits here don't reach the source. Null or
    // undefined spreads to an empty map.
    this.properties = Array.isArray(source.properties)
      ? EntityUtils.getArrayAsMap(source.properties)
      : { ...source.properties };
  }
}

export type SoftwareSource = Omit<EntitySource<Software>, 'properties'> & {
  properties?: Record<string, string> | KeyValue<string>[] | null;
};
