import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { getPmfmName, PmfmNameOptions } from '@referential/model/pmfm-name';

/**
 * The caption of a field beside others. An estimated and a measured depth are both a depth: what differs between them is
 * added to the name. Nothing when the name is enough. Where the unit stands apart, it tells none from the others.
 */
export function captionAmong(
  pmfm: DenormalizedPmfmStrategy,
  pmfms: readonly DenormalizedPmfmStrategy[],
  options?: Pick<PmfmNameOptions, 'withUnit'>,
): string | undefined {
  const name = getPmfmName(pmfm, options);
  const isNamesake = (other: DenormalizedPmfmStrategy) =>
    other !== pmfm && getPmfmName(other, options) === name;
  const namesakes = pmfms.filter(isNamesake);
  if (!namesakes.length) return undefined;
  const others = namesakes.map(detailsOf);
  const own = detailsOf(pmfm).filter((part) => !others.every((parts) => parts.includes(part)));
  const caption = [getPmfmName(pmfm, { withUnit: false }), ...own].join(' - ');
  return options?.withUnit !== false && pmfm.hasUnit ? `${caption} (${pmfm.unitLabel})` : caption;
}

/** Its quantity, matrix, fraction and method. */
function detailsOf(pmfm: DenormalizedPmfmStrategy): string[] {
  return getPmfmName(pmfm, { withDetails: true })?.split(' - ') ?? [];
}
