import type { Context } from '../context';
import { Codes, codedError } from '../errors';
import { pageOf, type ListFilter, type Page } from '../lists';
import { byIdOrLabel, remove, requireFreeLabel, save, type Input } from '../records';
import type { Doc } from '../store';
import { select } from './referentials';
import type { Strategy } from './strategy';

export interface Pmfm extends Doc {
  parameterId: number;
  matrixId?: number;
  fractionId?: number;
  methodId?: number;
  unitId?: number;
}

export function valuesOf({ store }: Context, parameterId: number): Doc[] {
  const values = store.all('QualitativeValue').filter(({ levelId }) => levelId === parameterId);
  return pageOf(store, values, { size: 1000, sortBy: 'rankOrder' });
}

/** Whether a strategy has this value as the default of a PMFM: defaults are kept as plain numbers. */
function isDefault({ id, levelId }: Doc, { store }: Context): boolean {
  return store
    .all<Strategy>('Strategy')
    .flatMap(({ pmfms }) => pmfms ?? [])
    .some(
      ({ pmfmId, defaultValue }) =>
        defaultValue === id && store.get<Pmfm>('Pmfm', pmfmId)?.parameterId === levelId,
    );
}

export const pmfmOperations = {
  parameter: byIdOrLabel('Parameter'),
  pmfm: byIdOrLabel('Pmfm'),

  pmfms: (
    { filter, ...page }: Page & { filter?: ListFilter & { searchJoin?: string } },
    context: Context,
  ) => {
    // The joined record only helps to find PMFMs: they keep their own labels.
    const found = select(context, 'Pmfm', filter).map(({ id }) => context.store.get('Pmfm', id)!);
    return pageOf(context.store, found, page);
  },

  /** A PMFM belongs to its parameter: it is the level of the PMFM, and gives its type and values. */
  savePmfm({ pmfm }: { pmfm: Input }, context: Context) {
    requireFreeLabel(context, 'Pmfm', pmfm);
    const { type: _type, qualitativeValues: _values, ...input } = pmfm;
    const levelId = (input['parameterId'] as number | undefined) ?? input.levelId;
    if (input.id == null && levelId == null) {
      throw codedError(Codes.BAD_REQUEST, 'A PMFM needs a parameter');
    }
    if (levelId != null) Object.assign(input, { levelId, parameterId: levelId });
    return save(context, 'Pmfm', { ...input, entityName: 'Pmfm' });
  },

  /** Saves a parameter with the whole list of its values: those that are missing from the list are deleted. */
  saveParameter({ parameter }: { parameter: Input }, context: Context) {
    requireFreeLabel(context, 'Parameter', parameter);
    const { qualitativeValues, ...input } = parameter;
    const saved = save(context, 'Parameter', { ...input, entityName: 'Parameter' });
    if (!qualitativeValues) return saved;
    const values = qualitativeValues as Input[];
    const kept = values.map(({ id }) => id);
    for (const value of valuesOf(context, saved.id).filter(({ id }) => !kept.includes(id))) {
      if (isDefault(value, context)) {
        throw codedError(Codes.DENY_DELETION, `A strategy proposes "${value.name}" by default`);
      }
      remove(context, 'QualitativeValue', value.id);
    }
    const common = { levelId: saved.id, entityName: 'QualitativeValue' };
    values.forEach((value) => save(context, 'QualitativeValue', { ...value, ...common }));
    return saved;
  },
};
