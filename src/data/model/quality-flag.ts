import { StatusIds } from '@core/model';
import { QualityFlagIds } from '@core/model/model-constants';

type QualityFlagLabel = keyof typeof QualityFlagIds;
export type ThemeColor = 'secondary' | 'tertiary' | 'success' | 'warning' | 'danger';

/** The flags that every server knows, with the labels by which their texts are found. */
export const QualityFlags: readonly { id: number; label: QualityFlagLabel }[] = (
  Object.keys(QualityFlagIds) as QualityFlagLabel[]
).map((label) => ({ id: QualityFlagIds[label], label }));

export function qualityFlagToColor(qualityFlagId: number | null | undefined): ThemeColor {
  switch (qualityFlagId) {
    case QualityFlagIds.GOOD:
    case QualityFlagIds.FIXED:
      return 'success';
    case QualityFlagIds.OUT_STATS:
    case QualityFlagIds.DOUBTFUL:
      return 'warning';
    case QualityFlagIds.BAD:
    case QualityFlagIds.MISSING:
    case QualityFlagIds.NOT_COMPLETED:
      return 'danger';
    default:
      return 'secondary';
  }
}

export function statusToColor(statusId: number | null | undefined): ThemeColor {
  switch (statusId) {
    case StatusIds.ENABLE:
      return 'tertiary';
    case StatusIds.DISABLE:
      return 'danger';
    default:
      return 'secondary';
  }
}
