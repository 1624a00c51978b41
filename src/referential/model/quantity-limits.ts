type Ids = number[] | null | undefined;
type Id = number | null | undefined;

/** To what a strategy limits a quantity. Without any limit, it is for all gears and taxa. */
export interface QuantityLimits {
  gearIds?: Ids;
  taxonGroupIds?: Ids;
  /** The taxa of these groups, as far as the program names them: some records have a scientific name alone. */
  groupTaxonIds?: Ids;
  referenceTaxonIds?: Ids;
}

/** What is measured, as far as it is known: the rest limits nothing. */
export interface MeasuredSubject {
  gearId?: Id;
  taxonGroup?: { id?: Id } | null;
  taxonName?: { referenceTaxonId?: Id } | null;
}

export function isMeasuredOn(
  { gearIds, taxonGroupIds, groupTaxonIds, referenceTaxonIds }: QuantityLimits,
  { gearId, taxonGroup, taxonName }: MeasuredSubject,
): boolean {
  const taxonId = taxonName?.referenceTaxonId;
  const isOfGroup = taxonGroup?.id
    ? allows(taxonGroupIds, taxonGroup.id)
    : allows(groupTaxonIds, taxonId);
  return isOfGroup && allows(gearIds, gearId) && allows(referenceTaxonIds, taxonId);
}

/** Of a quantity that a strategy names once more, for other taxa. */
export function joinTaxa(
  a: QuantityLimits,
  b: QuantityLimits,
): Pick<QuantityLimits, 'taxonGroupIds' | 'referenceTaxonIds'> {
  const join = (name: 'taxonGroupIds' | 'referenceTaxonIds') =>
    a[name]?.length && b[name]?.length ? [...a[name], ...b[name]] : undefined;
  return { taxonGroupIds: join('taxonGroupIds'), referenceTaxonIds: join('referenceTaxonIds') };
}

function allows(ids: Ids, id: Id): boolean {
  return !id || !ids?.length || ids.includes(id);
}
