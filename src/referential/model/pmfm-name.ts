/*
 * Builds the display name of a quantity from whichever model holds it. Each model has its own
 * source for the name, and a shared helper then adds the unit when the options and the quantity
 * allow it.
 */
import { escapeHtml, isNotNilOrBlank } from '@core/functions';
import { DenormalizedPmfmStrategy } from './denormalized-pmfm-strategy';
import { Pmfm, PMFM_NAME_REGEXP } from './pmfm';
import { PmfmStrategy } from './pmfm-strategy';
import { PmfmUtils } from './pmfm-utils';

export interface PmfmNameOptions {
  /** Names the matrix, fraction and method too. */
  withDetails?: boolean;
  /** True by default. */
  withUnit?: boolean;
  /** Gives markup, with the unit on a line of its own. */
  html?: boolean;
}

/** The name of a quantity for labels, column headers and placeholders. */
export function getPmfmName(
  pmfm: DenormalizedPmfmStrategy | PmfmStrategy | Pmfm | object | null | undefined,
  options: PmfmNameOptions = {},
): string | undefined {
  const toText = (text: string) => (options.html ? escapeHtml(text) : text);
  // The wrapped PMFM is named instead; a strategy without one ends in undefined.
  if (pmfm instanceof PmfmStrategy) return getPmfmName(pmfm.pmfm, options);
  if (pmfm instanceof DenormalizedPmfmStrategy) {
    // A complete name is returned as it is, without passing through withUnit. Without one, the
    // short name serves even when details are asked for.
    if (options.withDetails && pmfm.completeName) return toText(pmfm.completeName);
    const [, shortName] = PMFM_NAME_REGEXP.exec(pmfm.name ?? '') ?? [];
    return withUnit(toText(shortName ?? pmfm.name ?? ''), pmfm, options);
  }
  if (pmfm instanceof Pmfm) {
    const { parameter, matrix, fraction, method } = pmfm;
    const parts = options.withDetails ? [parameter, matrix, fraction, method] : [parameter];
    const names = parts.map((part) => part?.name).filter(isNotNilOrBlank);
    return withUnit(toText(names.join(' - ')), pmfm, options);
  }
  return undefined;
}

function withUnit(
  name: string,
  pmfm: DenormalizedPmfmStrategy | Pmfm,
  options: PmfmNameOptions,
): string {
  const { unitLabel } = pmfm;
  // The flat model's own getter also rules out coordinates and durations, which the plain test on
  // a PMFM doesn't.
  const hasUnit = pmfm instanceof Pmfm ? PmfmUtils.hasUnit(pmfm) : pmfm.hasUnit;
  if (options.withUnit === false || !hasUnit) return name;
  // The name arrives already escaped, so only the unit is escaped here; doing both would escape
  // the name twice.
  return options.html
    ? `${name}<small><br/>(${escapeHtml(unitLabel!)})</small>`
    : `${name} (${unitLabel})`;
}
