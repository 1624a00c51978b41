import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { getPmfmName } from '@referential/model/pmfm-name';

/**
 * The caption of a field beside others. An estimated and a measured depth are both a depth: what differs between them is
 * added to the name. Nothing when the name is enough.
 */
export function captionAmong(
  pmfm: DenormalizedPmfmStrategy,
  pmfms: readonly DenormalizedPmfmStrategy[],
): string | undefined {
  const name = getPmfmName(pmfm);
  const namesakes = pmfms.filter((other) => other !== pmfm && getPmfmName(other) === name);
  if (!namesakes.length) return undefined;
  const others = namesakes.map(detailsOf);
  const own = detailsOf(pmfm).filter((part) => !others.every((parts) => parts.includes(part)));
  const caption = [getPmfmName(pmfm, { withUnit: false }), ...own].join(' - ');
  return pmfm.isNumeric && pmfm.unitLabel ? `${caption} (${pmfm.unitLabel})` : caption;
}

/** Its quantity, matrix, fraction and method. */
function detailsOf(pmfm: DenormalizedPmfmStrategy): string[] {
  return getPmfmName(pmfm, { withDetails: true })?.split(' - ') ?? [];
}
