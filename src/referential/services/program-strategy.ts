import { isNotNil, propertiesPathComparator, propertyComparator } from '@core/functions';
import { EntitySource, isInUse, ReferentialRef } from '@core/model';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { isMeasuredOn, joinTaxa } from '@referential/model/quantity-limits';
import { Strategy } from '@referential/model/strategy';
import { TaxonGroup } from '@referential/model/taxon';
import { TaxonGroupStrategy } from '@referential/model/taxon-strategy';

export type StrategySource = EntitySource<Strategy>;
export type PmfmSource = EntitySource<DenormalizedPmfmStrategy>;

/** Which quantities a form asks for. What is not set restricts nothing. */
export interface PmfmSelection {
  acquisitionLevel?: string | null;
  gearId?: number | null;
  taxonGroupId?: number | null;
  referenceTaxonId?: number | null;
}

/** The strategy of that label; without a label, the program's first one that is in use, if there is any. */
export function strategyOf<S extends { label?: string | null; statusId?: number | null }>(
  program: { strategies?: readonly (S | null)[] | null } | null | undefined,
  label?: string | null,
): S | undefined {
  const strategies = itemsOf(program?.strategies);
  return label
    ? strategies.find((strategy) => strategy.label === label)
    : (strategies.find(isInUse) ?? strategies[0]);
}

/** This decides the fields of every data form. Each quantity comes once, at its first place that fits. */
export function selectPmfms(
  strategy: StrategySource | undefined,
  { acquisitionLevel, gearId, taxonGroupId, referenceTaxonId }: PmfmSelection,
): PmfmSource[] {
  const subject = { gearId, taxonGroup: { id: taxonGroupId }, taxonName: { referenceTaxonId } };
  const selected = new Map<number, PmfmSource>();
  for (const pmfm of itemsOf(strategy?.denormalizedPmfms)) {
    if (acquisitionLevel && pmfm.acquisitionLevel !== acquisitionLevel) continue;
    if (!isMeasuredOn(pmfm, subject)) continue;
    const first = selected.get(pmfm.id!);
    selected.set(pmfm.id!, first ? withOtherTaxa(first, pmfm) : pmfm);
  }
  return [...selected.values()]
    .map((pmfm) => nameTaxaOfGroups(pmfm, strategy))
    .sort(propertyComparator<PmfmSource>('rankOrder'));
}

/** One field serves all taxa: it must be filled in only where that holds for each of them. */
function withOtherTaxa(first: PmfmSource, other: PmfmSource): PmfmSource {
  const isForAll = !first.taxonGroupIds?.length && !first.referenceTaxonIds?.length;
  if (isForAll) return first;
  const isMandatory = first.isMandatory && other.isMandatory;
  return { ...first, ...joinTaxa(first, other), isMandatory };
}

/** Nothing where the program doesn't name the taxa of each group. */
function nameTaxaOfGroups(pmfm: PmfmSource, strategy: StrategySource | undefined): PmfmSource {
  const { taxonGroupIds } = pmfm;
  if (!taxonGroupIds?.length) return pmfm;
  const groups = taxonGroupsOf(strategy);
  const taxa = taxonGroupIds.map((id) => groups.find((group) => group.id === id)?.taxonNames ?? []);
  if (!taxa.every(({ length }) => length)) return pmfm;
  return {
    ...pmfm,
    groupTaxonIds: taxa
      .flat()
      .map((taxon) => taxon?.referenceTaxonId)
      .filter(isNotNil),
  };
}

export function gearsOf(strategy: StrategySource | undefined): EntitySource<ReferentialRef>[] {
  return itemsOf(strategy?.gears);
}

export function taxonGroupsOf(strategy: StrategySource | undefined): EntitySource<TaxonGroup>[] {
  const paths = ['priorityLevel', 'taxonGroup.label', 'taxonGroup.name'];
  return itemsOf(strategy?.taxonGroups)
    .sort(propertiesPathComparator<EntitySource<TaxonGroupStrategy>>(paths, [1, 'ZZZ', 'ZZZ']))
    .map(({ taxonGroup }) => taxonGroup)
    .filter(isNotNil);
}

export function itemsOf<T>(items: readonly T[] | null | undefined): NonNullable<T>[] {
  return (items ?? []).filter(isNotNil);
}
