import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';

/** For each group of parameters, the identifiers of the PMFMs that measure one of them. */
export type PmfmIdsByGroup = Readonly<Record<string, number[] | undefined>>;

/** The cell of a group's title that stands above the column of a PMFM. */
export interface PmfmGroupColumn {
  /** The identifier of the PMFM, which is the name of its column. */
  key: string;
  label: PmfmGroupName;
  /** Translation key of the title. */
  name: string;
  cssClass: string;
  /** The first column of a group carries its title, over all of them; the others have 0. */
  colSpan: number;
}

type PmfmGroupName = (typeof GROUP_NAMES)[number];

/** In the order of their columns. */
const GROUP_NAMES = [
  'ANALYTIC_REFERENCE',
  'WEIGHT',
  'LENGTH',
  'SEX',
  'MATURITY',
  'AGE',
  'OTHER',
] as const;

/** Copies of the PMFMs, by groups whose number they take. One that two groups list stands in the first. */
export function sortByGroup(
  pmfms: DenormalizedPmfmStrategy[],
  idsByGroup: PmfmIdsByGroup,
): DenormalizedPmfmStrategy[] {
  return listGroups(pmfms, idsByGroup).flatMap((group, index) =>
    group.pmfms.map((pmfm) => Object.assign(pmfm.clone(), { rankOrder: index + 1 })),
  );
}

/** What stands above the columns of these PMFMs; hidden ones have none. */
export function listGroupColumns(
  pmfms: DenormalizedPmfmStrategy[],
  idsByGroup: PmfmIdsByGroup,
  i18nPrefix: string,
): PmfmGroupColumn[] {
  return listGroups(pmfms, idsByGroup).flatMap(({ label, pmfms: own }, index) => {
    const shown = own.filter(({ hidden }) => !hidden);
    const parity = index % 2 ? 'even' : 'odd';
    return shown.map(({ id }, position) => ({
      key: String(id),
      label,
      name: i18nPrefix + label,
      cssClass: label === 'ANALYTIC_REFERENCE' ? `${parity} hidden` : parity,
      colSpan: position ? 0 : shown.length,
    }));
  });
}

function listGroups(pmfms: DenormalizedPmfmStrategy[], idsByGroup: PmfmIdsByGroup) {
  const groupOf = ({ id }: DenormalizedPmfmStrategy) =>
    GROUP_NAMES.find((name) => idsByGroup[name]?.includes(id!)) ?? 'OTHER';
  return GROUP_NAMES.map((label) => ({
    label,
    pmfms: pmfms.filter((pmfm) => groupOf(pmfm) === label),
  })).filter((group) => group.pmfms.length > 0);
}
