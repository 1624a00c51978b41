import { OfflineFeature } from './local-settings';

type StoredFeature = OfflineFeature | string;

/** Where the feature stands in the list; older records hold it as a "name#date" text. */
export function indexOfFeature(features: StoredFeature[], name: string): number {
  const prefix = `${name.toLowerCase()}#`;
  return features.findIndex((feature) =>
    typeof feature === 'string'
      ? feature.toLowerCase().startsWith(prefix)
      : `${feature.name}#` === prefix,
  );
}

export function readFeature(feature: StoredFeature): OfflineFeature {
  if (typeof feature !== 'string') return feature;
  const end = feature.indexOf('#');
  return { name: feature.slice(0, end).toLowerCase(), lastSyncDate: feature.slice(end + 1) };
}
