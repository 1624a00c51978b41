import { isNotNil } from '@core/functions';
import { EntityUtils } from '@core/model';
import { TaxonGroup } from '@referential/model/taxon';
import { BatchGroup } from '@trip/model/batch-group';

/** Those whose label begins with one of the prefixes, in the order in which users see them. */
export function selectTaxonGroups(
  taxonGroups: readonly TaxonGroup[],
  prefixes: readonly string[] | null | undefined,
  attributes: readonly string[],
): TaxonGroup[] {
  const selected = taxonGroups.filter(
    ({ label }) => !prefixes?.length || prefixes.some((prefix) => label?.startsWith(prefix)),
  );
  // The sort is stable: the first attribute decides.
  attributes.toReversed().forEach((attribute) => EntityUtils.sort(selected, attribute));
  return selected;
}

export function withoutPresent(
  taxonGroups: readonly TaxonGroup[],
  groups: readonly BatchGroup[],
): TaxonGroup[] {
  const present = new Set(groups.map(({ taxonGroup }) => taxonGroup?.id).filter(isNotNil));
  return taxonGroups.filter(({ id }) => !present.has(id!));
}
