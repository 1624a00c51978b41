import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';

type Pmfms = readonly DenormalizedPmfmStrategy[];

/** What a trip has cost. Programs tell by the labels of the quantities what each is for. */
export interface ExpensePmfms {
  /** The total as the user puts it. */
  estimatedTotal?: DenormalizedPmfmStrategy;
  fuelType?: DenormalizedPmfmStrategy;
  fuel: Pmfms;
  engineOil: Pmfms;
  hydraulicOil: Pmfms;
  others: Pmfms;
  /** All that make the total. */
  costs: Pmfms;
}

/** One expense that is bought by weight or by count, such as ice. */
export interface TypedExpensePmfms {
  type?: DenormalizedPmfmStrategy;
  total?: DenormalizedPmfmStrategy;
  /** Each stores the amount in its own unit. */
  packagings: Pmfms;
  others: Pmfms;
}

export function readExpensePmfms(pmfms: Pmfms): ExpensePmfms {
  const estimatedTotal = pmfms.find(({ label }) => label === 'TOTAL_COST');
  const fuelType = pmfms.find(({ label }) => label === 'FUEL_TYPE');
  const left = pmfms.filter((pmfm) => pmfm !== estimatedTotal && pmfm !== fuelType);
  const startingWith = (prefix: string) => left.filter(({ label }) => label?.startsWith(prefix));
  const fuel = startingWith('FUEL_');
  const engineOil = startingWith('ENGINE_OIL_');
  const hydraulicOil = startingWith('HYDRAULIC_OIL_');
  return {
    estimatedTotal,
    fuelType,
    fuel,
    engineOil,
    hydraulicOil,
    others: left.filter((pmfm) => ![...fuel, ...engineOil, ...hydraulicOil].includes(pmfm)),
    costs: endingWith(pmfms, 'COST').filter(({ label }) => label !== 'TOTAL_COST'),
  };
}

export function readTypedExpensePmfms(pmfms: Pmfms): TypedExpensePmfms {
  const [type] = endingWith(pmfms, 'TYPE');
  const [total] = endingWith(pmfms, 'COST');
  const packagings = endingWith(pmfms, 'WEIGHT', 'COUNT');
  const others = pmfms.filter((pmfm) => ![type, total, ...packagings].includes(pmfm));
  return { type, total, packagings, others };
}

export function endingWith(pmfms: Pmfms, ...ends: string[]): DenormalizedPmfmStrategy[] {
  return pmfms.filter(({ label }) => ends.some((end) => label?.endsWith(end)));
}
