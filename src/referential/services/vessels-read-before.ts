import type { NormalizedCacheObject } from '@apollo/client/cache';
import { EntitySource } from '@core/model';
import { VesselSnapshot } from '@referential/model/vessel-snapshot';

type Source = EntitySource<VesselSnapshot>;
type Fields = Record<string, unknown>;

/** The vessels of all records in the client's cache, each once. */
export function findVesselsReadBefore(cache: NormalizedCacheObject): Source[] {
  const found = new Map<unknown, Source>();
  const visit = (value: unknown): void => {
    if (!value || typeof value !== 'object') return;
    const fields = value as Fields;
    if (fields['__typename'] === VesselSnapshot.TYPENAME)
      found.set(fields['id'], withReferences(fields, cache) as Source);
    else Object.values(fields).forEach(visit);
  };
  visit(cache);
  return [...found.values()];
}

/** The cache keeps ports and types apart, and names them only. */
function withReferences(fields: Fields, cache: NormalizedCacheObject): Fields {
  const entries = Object.entries(fields).map(([name, value]) => {
    const key = (value as { __ref?: string } | null)?.__ref;
    return [name, key ? cache[key] : value];
  });
  return Object.fromEntries(entries);
}
