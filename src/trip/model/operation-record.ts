import { isForServer, MINIFY_OPTIONS, PlainObject } from '@core/model';
import { withoutLocalNumbers } from '@data/model/to-server';
import { Operation, OperationAsObjectOptions } from './operation';

/** The record for the device, or for the server, alone or inside its trip. */
export function operationAsObject(
  operation: Operation,
  options?: OperationAsObjectOptions,
): PlainObject {
  const all = { ...MINIFY_OPTIONS, ...options };
  const record = operation.asObject(all);
  if (!isForServer(all)) return record;
  const metier = operation.metier ? { id: operation.metier.id } : undefined;
  return withoutLocalNumbers({ ...record, metier }) as PlainObject;
}
