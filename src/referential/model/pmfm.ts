import {
  AsObjectOptions,
  EntitySource,
  NOT_MINIFY_OPTIONS,
  PlainObject,
  Reader,
  readerOf,
  Referential,
  ReferentialRef,
} from '@core/model';
import { Parameter } from './parameter';
import { PmfmUtils } from './pmfm-utils';
import { toModels } from './to-models';

/** Column and sort keys with a digit name a PMFM by its identifier. */
export const PMFM_ID_REGEXP = /\d+/;
/** Parts a PMFM's name at its first "/". */
export const PMFM_NAME_REGEXP = /^\s*([^/]+)[/]\s*(.*)$/;

export type PmfmType = 'integer' | 'double' | 'string' | 'qualitative_value' | 'boolean' | 'date';

/** A quantity to measure: a parameter, on a fraction of a matrix, by a method, in a unit. */
export class Pmfm extends Referential {
  static readonly TYPENAME = 'Pmfm';

  static readonly fromObject: Reader<Pmfm> = readerOf(Pmfm);

  override entityName?: string = Pmfm.TYPENAME;
  type?: PmfmType;
  minValue?: number;
  maxValue?: number;
  defaultValue?: number | string;
  maximumNumberDecimals?: number;
  signifFiguresNumber?: number;
  parameter?: Parameter;
  matrix?: ReferentialRef;
  fraction?: ReferentialRef;
  method?: ReferentialRef;
  unit?: ReferentialRef;
  /** Narrows the values that the parameter allows. */
  qualitativeValues?: ReferentialRef[];
  completeName?: string;

  get isQualitative(): boolean {
    return this.type === 'qualitative_value';
  }

  get isComputed(): boolean {
    return PmfmUtils.isComputed(this);
  }

  get matrixId(): number | undefined {
    return this.matrix?.id;
  }

  get fractionId(): number | undefined {
    return this.fraction?.id;
  }

  get methodId(): number | undefined {
    return this.method?.id;
  }

  get unitLabel(): string | undefined {
    return this.unit?.label;
  }

  copy(target: Pmfm): Pmfm {
    return target.fromObject(this);
  }

  /** The PMFM's own fields are always written whole: `minify` is for its references. */
  override asObject(options?: AsObjectOptions): PlainObject {
    const target = super.asObject({ ...options, ...NOT_MINIFY_OPTIONS });
    target['qualitativeValues'] = this.qualitativeValues?.map((value) => value.asObject(options));
    for (const part of ['parameter', 'matrix', 'fraction', 'method', 'unit'] as const) {
      if (options?.minify) {
        delete target[part];
        // An absent field would keep the reference that the server has.
        target[`${part}Id`] = this[part]?.id ?? null;
      } else {
        target[part] = this[part]?.asObject(options);
      }
    }
    return target;
  }

  override fromObject(source: EntitySource<Pmfm>): this {
    super.fromObject(source);
    this.entityName = source.entityName || Pmfm.TYPENAME;
    this.type = source.type;
    this.minValue = source.minValue;
    this.maxValue = source.maxValue;
    this.defaultValue = source.defaultValue;
    this.maximumNumberDecimals = source.maximumNumberDecimals;
    this.signifFiguresNumber = source.signifFiguresNumber;
    this.parameter = Parameter.fromObject(source.parameter);
    this.matrix = ReferentialRef.fromObject(source.matrix);
    this.fraction = ReferentialRef.fromObject(source.fraction);
    this.method = ReferentialRef.fromObject(source.method);
    this.unit = ReferentialRef.fromObject(source.unit);
    this.qualitativeValues = source.qualitativeValues
      ? toModels(ReferentialRef, source.qualitativeValues)
      : undefined;
    this.completeName = source.completeName;
    return this;
  }
}
