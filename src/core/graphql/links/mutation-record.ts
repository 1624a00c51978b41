import { print } from '@apollo/client/utilities';
import type { DocumentNode } from 'graphql';
import { MutationContext } from '../graphql-options';

/*
 * A mutation is about one record, which its serialisation key names ("TripVO:12"). Among the variables and in the
 * answer, that record is the value, or the only element of a list, with this identifier.
 */

type Values = Record<string, unknown>;
type MutationRecord = Values & { updateDate?: unknown };

/** An operation on its way, or one that the device kept. */
export interface Mutation {
  query: DocumentNode;
  variables: Values;
  getContext: () => MutationContext;
}

export function serializationKey(mutation: Mutation): string | undefined {
  return mutation.getContext().serializationKey || undefined;
}

/** The record's date in an answer, when there is one. */
export function findUpdateDate(data: Values | null | undefined, key: string): unknown {
  const field = fieldOfRecord(data, key);
  return field && data && recordIn(data[field], key)?.updateDate;
}

/** The same variables, their record dated as the server last saw it. */
export function withUpdateDate<V extends Values>(
  variables: V,
  key: string,
  updateDate: unknown,
): V {
  const field = fieldOfRecord(variables, key);
  if (!field) return variables;
  const record = { ...recordIn(variables[field], key), updateDate };
  return { ...variables, [field]: Array.isArray(variables[field]) ? [record] : record };
}

/** Whether the newer mutation carries all that the older one does, so that the older one need not be sent. */
export function replaces(newer: Mutation, older: Mutation): boolean {
  const key = serializationKey(newer);
  if (!key || key !== serializationKey(older)) return false;
  const field = fieldOfRecord(newer.variables, key);
  return (
    field !== undefined &&
    field === fieldOfRecord(older.variables, key) &&
    print(newer.query) === print(older.query) &&
    JSON.stringify({ ...newer.variables, [field]: null }) ===
      JSON.stringify({ ...older.variables, [field]: null })
  );
}

function fieldOfRecord(values: Values | null | undefined, key: string): string | undefined {
  return Object.keys(values ?? {}).find((field) => recordIn(values?.[field], key));
}

function recordIn(value: unknown, key: string): MutationRecord | undefined {
  const record = Array.isArray(value) && value.length === 1 ? value[0] : value;
  const id = key.substring(key.lastIndexOf(':') + 1);
  return record && typeof record === 'object' && String(record.id) === id ? record : undefined;
}
