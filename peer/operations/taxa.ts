/*
 * Lists taxon names and metiers from the store, adding criteria that the common filter does not
 * handle. These are taken out of the filter first, the rest goes to filterOf, and the page is cut
 * last, so that it counts only records that passed both.
 */
import type { Context } from '../context';
import { filterOf, pageOf, type ListFilter, type Page } from '../lists';
import type { Doc } from '../store';

export interface TaxonName extends Doc {
  referenceTaxonId: number;
  taxonGroupIds: number[];
}

interface MetierFilter extends ListFilter {
  programLabel?: string;
  date?: string;
  vesselId?: number;
}

export const taxonOperations = {
  taxonNames(
    { filter, ...page }: Page & { filter?: ListFilter & { taxonGroupIds?: number[] } },
    { store }: Context,
  ) {
    const { taxonGroupIds, ...others } = filter ?? {};
    // A name can belong to several groups, and sharing one with the request is enough. An empty
    // list of groups restricts nothing.
    const names = store
      .all<TaxonName>('TaxonName')
      .filter(filterOf(store, 'TaxonName', others))
      .filter(
        (name) =>
          !taxonGroupIds?.length || taxonGroupIds.some((id) => name.taxonGroupIds.includes(id)),
      );
    return pageOf(store, names, page);
  },

  /** With a program, a vessel and a date, only the metiers that the vessel is known to practise. */
  metiers({ filter, ...page }: Page & { filter?: MetierFilter }, { store }: Context) {
    const { programLabel, date, vesselId, ...others } = filter ?? {};
    // Without both a program label and a date the vessel is not looked up, and the list is not
    // narrowed.
    const vessel = programLabel && date ? store.get('Vessel', vesselId) : undefined;
    const practised = vessel?.['metierIds'] as number[] | undefined;
    // A vessel that is unknown or has no metiers listed leaves all of them available, so the
    // choice is not empty for it.
    const metiers = store
      .all('Metier')
      .filter(filterOf(store, 'Metier', others))
      .filter(({ id }) => !practised?.length || practised.includes(id));
    return pageOf(store, metiers, page);
  },

  metier: ({ id }: { id: number }, { store }: Context) => store.get('Metier', id),
};

/**
 * Returns the names in the order of the store, without paging; a group that no name belongs to
 * gives an empty list.
 */
export function namesOfGroup({ store }: Context, groupId: number): TaxonName[] {
  const names = store.all<TaxonName>('TaxonName');
  return names.filter(({ taxonGroupIds }) => taxonGroupIds.includes(groupId));
}
