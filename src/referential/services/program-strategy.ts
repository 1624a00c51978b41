import {
  isNotNil,
  propertiesPathComparator,
  propertyComparator,
  removeDuplicatesFromArray,
} from '@core/functions';
import { EntitySource, isInUse, ReferentialRef } from '@core/model';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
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
  const pmfms = itemsOf(strategy?.denormalizedPmfms).filter(
    (pmfm) =>
      (!acquisitionLevel || pmfm.acquisitionLevel === acquisitionLevel) &&
      allows(pmfm.gearIds, gearId) &&
      allows(pmfm.taxonGroupIds, taxonGroupId) &&
      allows(pmfm.referenceTaxonIds, referenceTaxonId),
  );
  return removeDuplicatesFromArray<PmfmSource>(pmfms, 'id').sort(
    propertyComparator<PmfmSource>('rankOrder'),
  );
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

function allows(ids: (number | null)[] | null | undefined, id: number | null | undefined): boolean {
  return !id || !ids?.length || ids.includes(id);
}
