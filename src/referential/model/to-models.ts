import { isNotNil } from '@core/functions';
import { EntitySource } from '@core/model';

type Source<T> = EntitySource<T> | null | undefined;

/** New models even of records that are models already: what is copied shares no children with its original. */
export function toModels<T extends { fromObject(source: never): unknown }>(
  type: new () => T,
  sources: readonly Source<T>[] | null | undefined,
): T[] {
  return (sources ?? []).filter(isNotNil).map((source) => {
    const model = new type();
    model.fromObject(source as never);
    return model;
  });
}
