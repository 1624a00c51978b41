import type { Context } from '../context';
import type { Doc } from '../store';
import { partnersOf } from './configuration';
import { valuesOf, type Pmfm } from './pmfms';
import { strategiesOf } from './programs';
import { completeName, denormalizedPmfms, typeOf, type Strategy } from './strategy';
import { namesOfGroup } from './taxa';

type Field = (doc: never, context: Context) => unknown;

/** Images of the peer itself are kept as paths. */
const image =
  (field: string): Field =>
  (doc: Doc, { peer }) => {
    const absolute = (path: string) => (path.startsWith('/') ? peer.url() + path : path);
    const held = doc[field] as string | string[] | undefined;
    return Array.isArray(held) ? held.map(absolute) : held && absolute(held);
  };

/** Fields that are computed from the record, or from others, when they are read. */
export const computedFields: Record<string, Record<string, Field>> = {
  ConfigurationVO: {
    smallLogo: image('smallLogo'),
    largeLogo: image('largeLogo'),
    backgroundImages: image('backgroundImages'),
    partners: (configuration: Doc, context) => partnersOf(context, configuration),
  },
  DepartmentVO: { logo: image('logo') },
  MetierVO: {
    gear: ({ levelId }: Doc, { store }) => store.get('Gear', levelId),
  },
  ParameterVO: {
    qualitativeValues: ({ id }: Doc, context) => valuesOf(context, id),
  },
  PmfmVO: {
    type: typeOf,
    completeName,
    unitLabel: ({ unitId }: Pmfm, { store }) => store.get('Unit', unitId)?.label,
  },
  ProgramVO: {
    strategies: ({ id }: Doc, context) => strategiesOf(context, id),
  },
  StrategyVO: {
    denormalizedPmfms: (strategy: Strategy, context) => denormalizedPmfms(strategy, context),
  },
  TaxonGroupVO: {
    taxonNames: ({ id }: Doc, context) => namesOfGroup(context, id),
  },
};
