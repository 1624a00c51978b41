/*
 * Models an editable quantity of a strategy, given either as a whole PMFM or as separate parts. In
 * memory the acquisition level may be a record and the default value whatever a form holds;
 * asObject reduces them to a label and a number. Cloning relies on asObject and fromObject but has
 * to carry the default value around that reduction.
 */
import { isNil, isNotNil, toNumber } from '@core/functions';
import {
  AsObjectOptions,
  EntitySource,
  NOT_MINIFY_OPTIONS,
  PlainObject,
  Reader,
  readerOf,
  ReferentialRef,
  ReferentialUtils,
} from '@core/model';
import { MethodIds } from '@core/model/model-constants';
import { Pmfm, PmfmType } from './pmfm';
import { toStoredDefaultValue } from './pmfm-default-value';
import { StrategyQuantity } from './strategy-quantity';

/** A quantity that a strategy measures at one acquisition level, as the strategy editors change it. */
export class PmfmStrategy extends StrategyQuantity {
  static readonly TYPENAME = 'PmfmStrategyVO';

  static readonly fromObject: Reader<PmfmStrategy> = readerOf(PmfmStrategy);

  override __typename?: string = PmfmStrategy.TYPENAME;
  pmfm?: Pmfm;
  pmfmId?: number;
  /** With matrix, fraction and method: what to measure when no whole PMFM is named. */
  parameter?: ReferentialRef;
  matrix?: ReferentialRef;
  fraction?: ReferentialRef;
  method?: ReferentialRef;
  /** A code of `AcquisitionLevelCodes`; forms put the whole record here. */
  acquisitionLevel?: string | ReferentialRef;

  get type(): PmfmType | undefined {
    return this.pmfm?.type;
  }

  /**
   * Looks at the separate method only, not at the one inside the PMFM. toStoredDefaultValue reads
   * this flag and gives a computed quantity no default.
   */
  get isComputed(): boolean {
    return this.method?.id === MethodIds.CALCULATED;
  }

  get acquisitionLevelLabel(): string | undefined {
    const level = this.acquisitionLevel;
    // The type of null is "object" as well, which is why the label is read with optional chaining.
    return typeof level === 'object' ? level?.label : level;
  }

  override clone(): this {
    const target = new (this.constructor as new () => this)();
    // asObject would turn a chosen qualitative value into its bare identifier, so the current
    // default value is put back over it.
    target.fromObject({ ...this.asObject(), defaultValue: this.defaultValue });
    return target;
  }

  override asObject(options?: AsObjectOptions): PlainObject {
    // The caller's options are spread last and so win over these defaults.
    const whole = { ...NOT_MINIFY_OPTIONS, ...options };
    return {
      ...super.asObject(options),
      acquisitionLevel: this.acquisitionLevelLabel,
      pmfmId: toNumber(this.pmfmId) ?? this.pmfm?.id,
      pmfm: this.pmfm?.asObject(whole),
      parameter: this.parameter?.asObject(whole),
      matrix: this.matrix?.asObject(whole),
      fraction: this.fraction?.asObject(whole),
      method: this.method?.asObject(whole),
      defaultValue: toStoredDefaultValue(this.defaultValue, this),
    };
  }

  override fromObject(source: EntitySource<PmfmStrategy>, options?: unknown): this {
    super.fromObject(source, options);
    this.pmfm = Pmfm.fromObject(source.pmfm);
    // The identifier given on its own comes first, then that of the nested PMFM; asObject follows
    // the same order.
    this.pmfmId = toNumber(source.pmfmId) ?? source.pmfm?.id;
    this.parameter = ReferentialRef.fromObject(source.parameter);
    this.matrix = ReferentialRef.fromObject(source.matrix);
    this.fraction = ReferentialRef.fromObject(source.fraction);
    this.method = ReferentialRef.fromObject(source.method);
    this.acquisitionLevel = source.acquisitionLevel as PmfmStrategy['acquisitionLevel'];
    return this;
  }

  /**
   * Without a shared identifier, the content decides. Levels are compared by label, so the code
   * "A" and a record labelled "A" are the same level.
   */
  override equals(other: PmfmStrategy | null | undefined): boolean {
    if (isNil(other)) return false;
    if (isNotNil(this.id) && this.id === other.id) return true;
    return (
      this.strategyId === other.strategyId &&
      this.acquisitionLevelLabel === other.acquisitionLevelLabel &&
      ReferentialUtils.equals(this.pmfm, other.pmfm) &&
      ReferentialUtils.equals(this.parameter, other.parameter)
    );
  }
}
