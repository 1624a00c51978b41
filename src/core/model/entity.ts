import { Dayjs } from 'dayjs';
import { DateValue, fromDateISOString, isDate, isNotNil, toDateISOString } from '@core/functions';

/** What goes into the JSON form of an entity. Models add their own options. */
export interface AsObjectOptions {
  /** References are reduced to their identifier. */
  minify?: boolean;
  keepTypename?: boolean;
  keepEntityName?: boolean;
  /** False drops a negative identifier. */
  keepLocalId?: boolean;
  /** False drops an identifier given by the server. */
  keepRemoteId?: boolean;
  keepUpdateDate?: boolean;
  keepSynchronizationStatus?: boolean;
}

/** A record ready for JSON. */
export type PlainObject = Record<string, unknown>;

/** What an entity can be filled from: another one or its JSON form, either with members missing. */
export type EntitySource<T> = {
  // eslint-disable-next-line @typescript-eslint/no-unsafe-function-type
  [K in keyof T as T[K] extends Function ? never : K]?: SourceValue<T[K]>;
};

type SourceValue<V> = V extends Dayjs
  ? DateValue | null
  : V extends (infer I)[]
    ? SourceValue<I>[] | null
    : V extends Model
      ? EntitySource<V> | null
      : V;

/** Filled from its JSON form: entities, and parts of them that have no identifier. */
interface Model {
  fromObject(source: never): unknown;
}

/** Base of everything that is read from the server, edited, kept on the device and sent back. */
export class Entity {
  /** Negative for a record that exists only on the device. */
  id?: number;
  /** Lets the server notice concurrent changes. */
  updateDate?: Dayjs;
  /** Type name of the server. */
  __typename?: string;

  clone(): this {
    const target = new (this.constructor as new () => this)();
    target.fromObject(this);
    return target;
  }

  asObject(options?: AsObjectOptions): PlainObject {
    const target: PlainObject = { ...(this as object) };
    // On the device, a date object would lose its methods.
    for (const [name, value] of Object.entries(target)) {
      if (isDate(value)) target[name] = toDateISOString(value);
    }
    if (options?.keepTypename !== true) delete target['__typename'];
    if (options?.keepLocalId === false && isNotNil(this.id) && this.id < 0) delete target['id'];
    target['updateDate'] = toDateISOString(this.updateDate);
    return target;
  }

  fromObject(source: EntitySource<Entity>): void {
    this.id = source.id ?? undefined;
    this.updateDate = fromDateISOString(source.updateDate);
    this.__typename = source.__typename || this.__typename;
  }

  /** Two entities without identifier are equal. */
  equals(other: Entity | null | undefined): boolean {
    return isNotNil(other) && (this.id ?? undefined) === (other.id ?? undefined);
  }
}
