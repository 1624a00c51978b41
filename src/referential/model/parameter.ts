/*
 * Models a measured parameter with its type and, for a qualitative one, its allowed values, which
 * are converted along with it in both directions.
 */
import {
  AsObjectOptions,
  EntitySource,
  PlainObject,
  Reader,
  readerOf,
  Referential,
} from '@core/model';
import { toModels } from './to-models';

/** What is measured, whatever on and however: a length, a sex, a temperature. */
export class Parameter extends Referential {
  static readonly TYPENAME = 'Parameter';

  static readonly fromObject: Reader<Parameter> = readerOf(Parameter);

  override entityName?: string = Parameter.TYPENAME;
  type?: string;
  /** What a qualitative parameter allows. */
  qualitativeValues?: Referential[];

  /**
   * Only "double" counts here: a parameter of type "integer" gives false, whereas
   * PmfmUtils.isNumeric accepts both.
   */
  get isNumeric(): boolean {
    return this.type === 'double';
  }

  get isQualitative(): boolean {
    return this.type === 'qualitative_value';
  }

  override asObject(options?: AsObjectOptions): PlainObject {
    return {
      ...super.asObject(options),
      qualitativeValues: this.qualitativeValues?.map((value) => value.asObject(options)),
    };
  }

  override fromObject(source: EntitySource<Parameter>): this {
    super.fromObject(source);
    // An empty table name is replaced too, since the test is for a falsy value and not only for a
    // missing one.
    this.entityName = source.entityName || Parameter.TYPENAME;
    this.type = source.type;
    this.qualitativeValues = toModels(Referential, source.qualitativeValues);
    return this;
  }
}
