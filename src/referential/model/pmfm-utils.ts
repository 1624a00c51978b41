import { isNil, isNotNilOrBlank } from '@core/functions';
import { MethodIds, PmfmIds, QualitativeLabels, UnitLabel } from '@core/model/model-constants';

export interface QualitativeValue {
  id?: number;
  label?: string;
  name?: string;
}

/** What forms and tables read of a quantity to measure, whichever model it comes from. */
export interface PmfmLike {
  id?: number;
  label?: string;
  type?: string;
  methodId?: number;
  unitLabel?: string;
  required?: boolean;
  minValue?: number;
  maxValue?: number;
  maximumNumberDecimals?: number;
  defaultValue?: unknown;
  qualitativeValues?: QualitativeValue[];
  parameter?: { label?: string; qualitativeValues?: QualitativeValue[] } | null;
  /** Set by forms that don't show it. */
  hidden?: boolean;
}

export class PmfmUtils {
  /** For the PMFM that tells landed from discarded catch, a copy whose first value is the landing. */
  static getFirstQualitativePmfm<P extends PmfmLike & { clone(): P }>(
    pmfms: readonly P[] | null | undefined,
  ): P | undefined {
    const pmfm = pmfms?.find(({ type, hidden }) => type === 'qualitative_value' && !hidden);
    if (pmfm?.id !== PmfmIds.DISCARD_OR_LANDING) return pmfm;
    const copy = pmfm.clone();
    const { LANDING } = QualitativeLabels.DISCARD_OR_LANDING;
    const isOther = ({ label }: QualitativeValue) => Number(label !== LANDING);
    copy.qualitativeValues = copy.qualitativeValues?.toSorted((a, b) => isOther(a) - isOther(b));
    return copy;
  }

  /** The values to choose from. A PMFM that narrows nothing has all those of its parameter. */
  static getQualitativeValues({ qualitativeValues, parameter }: PmfmLike): QualitativeValue[] {
    return qualitativeValues?.length ? qualitativeValues : (parameter?.qualitativeValues ?? []);
  }

  static isNumeric({ type }: PmfmLike): boolean {
    return type === 'integer' || type === 'double';
  }

  static hasUnit(pmfm: PmfmLike): boolean {
    const { unitLabel } = pmfm;
    return PmfmUtils.isNumeric(pmfm) && isNotNilOrBlank(unitLabel) && unitLabel !== UnitLabel.NONE;
  }

  static isAlphanumeric({ type }: PmfmLike): boolean {
    return type === 'string';
  }

  static isDate({ type }: PmfmLike): boolean {
    return type === 'date';
  }

  static isWeight({ label }: PmfmLike): boolean {
    return !!label?.endsWith('WEIGHT');
  }

  static hasParameterLabelIncludes(
    pmfm: PmfmLike | null | undefined,
    labels: readonly string[],
  ): boolean {
    const label = pmfm?.parameter?.label;
    return !isNil(label) && labels.includes(label);
  }

  static isComputed({ methodId }: PmfmLike): boolean {
    return methodId === MethodIds.CALCULATED;
  }
}
