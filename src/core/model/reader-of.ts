import { isNil } from '@core/functions';
import { EntitySource } from './entity';

/** Makes a model of a record, and nothing of nothing. */
export interface Reader<T, S = EntitySource<T>, O = unknown> {
  (source: S, options?: O): T;
  (source: S | null | undefined, options?: O): T | undefined;
}

type Model<T, S, O> = new () => T & { fromObject(source: S, options?: O): unknown };

/** A record that is a model already is given back. */
export function readerOf<T, S, O>(type: Model<T, S, O>): Reader<T, S, O> {
  const copy = copierOf(type);
  const read = (source: S | null | undefined, options?: O) =>
    source instanceof type ? source : copy(source, options);
  return read as Reader<T, S, O>;
}

/** The model is always a new one. */
export function copierOf<T, S, O>(type: Model<T, S, O>): Reader<T, S, O> {
  const read = (source: S | null | undefined, options?: O) => {
    if (isNil(source)) return undefined;
    const model = new type();
    model.fromObject(source, options);
    return model;
  };
  return read as Reader<T, S, O>;
}
