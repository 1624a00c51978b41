import { PmfmLabelPatterns, UnitLabel, UnitLabelPatterns } from '@core/model/model-constants';
import { PmfmLike } from './pmfm-utils';
import { PmfmType } from './pmfm';

/** How a measured value is entered. */
export type PmfmKind = PmfmType | 'latitude' | 'longitude' | 'duration' | 'dateTime';

/** Coordinates are told by the label, durations and times of day by the unit. */
export function pmfmKind({ type, label, unitLabel }: PmfmLike): PmfmKind | undefined {
  const hasUnit = (unit: 'DATE_TIME' | 'DECIMAL_HOURS') =>
    unitLabel === UnitLabel[unit] || UnitLabelPatterns[unit].test(unitLabel ?? '');
  if (type === 'double') {
    if (PmfmLabelPatterns.LATITUDE.test(label ?? '')) return 'latitude';
    if (PmfmLabelPatterns.LONGITUDE.test(label ?? '')) return 'longitude';
    if (hasUnit('DECIMAL_HOURS')) return 'duration';
  }
  if (type === 'date' && hasUnit('DATE_TIME')) return 'dateTime';
  return type as PmfmKind | undefined;
}
