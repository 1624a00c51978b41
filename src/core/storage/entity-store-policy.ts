import { InjectionToken } from '@angular/core';

/** How one store of the offline data is kept in memory and on the device. */
export interface EntityStoreTypePolicy {
  /** "by-id": one key for each record. Otherwise lists of up to a thousand. */
  mode?: 'by-id';
  /** Records of the server are dropped whenever the whole content is set. */
  skipNonLocalEntities?: boolean;
  /** By-id stores only: fields that stay on the device once a record has been written. */
  lightFieldsExcludes?: readonly string[];
}

export type EntityStoreTypePolicies = Record<string, EntityStoreTypePolicy>;

/** Policies by store name; a store without one is kept as one array. */
export const LOCAL_STORAGE_TYPE_POLICIES = new InjectionToken<EntityStoreTypePolicies>(
  'localStorageTypePolicies',
);
