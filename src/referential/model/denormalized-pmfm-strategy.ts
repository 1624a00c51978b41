import { isNotNil, joinPropertiesPath } from '@core/functions';
import {
  AsObjectOptions,
  EntitySource,
  PlainObject,
  Reader,
  readerOf,
  ReferentialRef,
} from '@core/model';
import type { Pmfm, PmfmType } from './pmfm';
import { toStoredDefaultValue } from './pmfm-default-value';
import { pmfmKind } from './pmfm-kind';
import { PmfmUtils } from './pmfm-utils';
import { StrategyQuantity } from './strategy-quantity';
import { toModels } from './to-models';

const PART_NAMES = ['parameter.name', 'matrix.name', 'fraction.name', 'method.name'];

/**
 * A quantity that a strategy measures at one acquisition level, with all that a data form needs to show it. Its
 * identifier is that of the PMFM.
 */
export class DenormalizedPmfmStrategy extends StrategyQuantity {
  static readonly TYPENAME = 'DenormalizedPmfmStrategyVO';

  static readonly fromObject: Reader<DenormalizedPmfmStrategy> = readerOf(DenormalizedPmfmStrategy);

  /** For a quantity that was measured though no strategy asks for it. */
  static fromPmfm(pmfm: Pmfm): DenormalizedPmfmStrategy {
    const { parameter, matrixId, fractionId, methodId, unitLabel } = pmfm;
    return DenormalizedPmfmStrategy.fromObject({
      ...pmfm,
      __typename: undefined,
      parameterId: parameter?.id,
      matrixId,
      fractionId,
      methodId,
      unitLabel,
      // As the server names those of a strategy.
      completeName: joinPropertiesPath(pmfm, PART_NAMES),
      qualitativeValues: PmfmUtils.getQualitativeValues(pmfm),
    } as EntitySource<DenormalizedPmfmStrategy>);
  }

  override __typename?: string = DenormalizedPmfmStrategy.TYPENAME;
  parameterId?: number;
  matrixId?: number;
  fractionId?: number;
  methodId?: number;
  label?: string;
  name?: string;
  completeName?: string;
  unitLabel?: string;
  type?: PmfmType;
  maximumNumberDecimals?: number;
  signifFiguresNumber?: number;
  acquisitionLevel?: string;
  qualitativeValues?: ReferentialRef[];
  /** The taxa of its commercial species, for records that have a scientific name alone. */
  groupTaxonIds?: number[];
  /** Set by forms that don't show it. */
  hidden?: boolean;

  get pmfmId(): number | undefined {
    return this.id;
  }

  get isComputed(): boolean {
    return isNotNil(this.type) && PmfmUtils.isComputed(this);
  }

  get isWeight(): boolean {
    return PmfmUtils.isWeight(this);
  }

  /** Coordinates and durations are neither typed nor shown as figures in their unit. */
  get hasUnit(): boolean {
    return PmfmUtils.hasUnit(this) && this.type === pmfmKind(this);
  }

  override asObject(options?: AsObjectOptions): PlainObject {
    const target = super.asObject(options);
    delete target['groupTaxonIds'];
    delete target['hidden'];
    return {
      ...target,
      qualitativeValues: this.qualitativeValues?.map((value) => value.asObject(options)),
      defaultValue: toStoredDefaultValue(this.defaultValue, this),
    };
  }

  override fromObject(source: EntitySource<DenormalizedPmfmStrategy>, options?: unknown): this {
    super.fromObject(source, options);
    this.parameterId = source.parameterId;
    this.matrixId = source.matrixId;
    this.fractionId = source.fractionId;
    this.methodId = source.methodId;
    this.label = source.label;
    this.name = source.name;
    this.completeName = source.completeName;
    this.unitLabel = source.unitLabel;
    this.type = source.type;
    this.maximumNumberDecimals = source.maximumNumberDecimals;
    this.signifFiguresNumber = source.signifFiguresNumber;
    this.acquisitionLevel = source.acquisitionLevel;
    this.qualitativeValues = source.qualitativeValues
      ? toModels(ReferentialRef, source.qualitativeValues)
      : undefined;
    if (source.groupTaxonIds) this.groupTaxonIds = source.groupTaxonIds.filter(isNotNil);
    if (source.hidden) this.hidden = true;
    return this;
  }

  override equals(other: DenormalizedPmfmStrategy | null | undefined): boolean {
    return isNotNil(this.id) && this.id === other?.id;
  }
}
