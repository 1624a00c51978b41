import type { Context } from '../context';
import { byIdOrLabel, requireFreeLabel, save, type Input } from '../records';
import type { Doc } from '../store';

/** The record of Software that holds the configuration. */
export const CONFIGURATION_ID = 1;

/** The option that names the partners on the home page: a JSON list of "department:<id>" or whole records. */
export const PARTNERS_OPTION = 'brenthal.home.partners.departments';

export function partnersOf({ store }: Context, configuration: Doc): Doc[] {
  const option = (configuration['properties'] as Record<string, string>)?.[PARTNERS_OPTION];
  let items: unknown;
  try {
    items = JSON.parse(option || '[]');
  } catch {
    return [];
  }
  return (Array.isArray(items) ? items : [])
    .map((item: unknown) => {
      const text = typeof item === 'string' ? item : JSON.stringify(item);
      const id = /^department:(\d+)$/.exec(text)?.[1] ?? /"id"\s*:\s*(\d+)/.exec(text)?.[1];
      return store.get('Department', id);
    })
    .filter((department) => department !== undefined);
}

export const configurationOperations = {
  configuration: (_: unknown, { store }: Context) => store.get('Software', CONFIGURATION_ID),

  saveConfiguration({ config }: { config: Input }, context: Context) {
    const { partners: _partners, ...input } = config;
    return save(context, 'Software', { ...input, id: CONFIGURATION_ID });
  },

  software: byIdOrLabel('Software'),

  saveSoftware({ software }: { software: Input }, context: Context) {
    requireFreeLabel(context, 'Software', software);
    return save(context, 'Software', { ...software, entityName: 'Software' });
  },

  clearCache: () => true,

  /** The peer has no caches of its own: it shows what it holds of each kind. */
  cacheStatistics(_: unknown, { store }: Context) {
    const none = { heapSize: 0, offHeapSize: 0, diskSize: 0 };
    return Object.fromEntries(
      store.kinds.map((kind) => [kind, { size: store.all(kind).length, ...none }]),
    );
  },
};
