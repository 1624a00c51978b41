/*
 * Holds a program's reference data, its strategies and its option values, and converts them from
 * and to plain objects. `fromObject` accepts several source shapes and settles them into one:
 * options as a map, the taxon group type as a reference. The typed getters all start from
 * `getProperty`, which picks the stored value or the default, and then convert or check it.
 */
import { optionAsNumbers, optionAsStrings } from '@core/config/option-values';
import { isNil, isNotNil, toBoolean, toInt } from '@core/functions';
import {
  AsObjectOptions,
  EntitySource,
  EntityUtils,
  KeyValue,
  PlainObject,
  PropertyMap,
  Reader,
  readerOf,
  Referential,
  ReferentialRef,
} from '@core/model';
import { FormFieldDefinition, FormFieldValue } from '@core/form/form-field-definition';
import { Strategy } from './strategy';
import { toModels } from './to-models';

export type ProgramSource = Omit<EntitySource<Program>, 'properties'> & {
  properties?: PropertyMap | KeyValue[] | null;
  taxonGroupTypeId?: number | null;
};

/** What all data is collected under. Its options and strategies decide what the data screens show and ask. */
export class Program extends Referential {
  static readonly TYPENAME = 'ProgramVO';

  static readonly fromObject: Reader<Program, ProgramSource> = readerOf(Program);

  override __typename?: string = Program.TYPENAME;
  /** Values of `ProgramProperties` by their key. */
  properties: PropertyMap = {};
  gearClassification?: ReferentialRef;
  taxonGroupType?: ReferentialRef;
  locationClassifications: ReferentialRef[] = [];
  locations: ReferentialRef[] = [];
  strategies?: Strategy[];

  override asObject(options?: AsObjectOptions): PlainObject {
    if (options?.minify) {
      // A reference to a program needs its identifier alone, so options, locations and strategies
      // are left out. The type name is added only on request.
      const { id, __typename } = this;
      return { id, ...(options.keepTypename ? { __typename } : {}) };
    }
    return {
      ...super.asObject(options),
      properties: { ...this.properties },
      gearClassification: this.gearClassification?.asObject(options),
      taxonGroupType: this.taxonGroupType?.asObject(options),
      locationClassifications: (this.locationClassifications ?? []).map((item) =>
        item.asObject(options),
      ),
      locations: (this.locations ?? []).map((item) => item.asObject(options)),
      strategies: this.strategies?.map((strategy) => strategy.asObject(options)),
    };
  }

  override fromObject(source: ProgramSource): this {
    const { properties, taxonGroupType, taxonGroupTypeId } = source;
    super.fromObject(source as EntitySource<Referential>);
    // Both branches end in a map by key: [{ key: 'a', value: '1' }] becomes { a: '1' }. Spreading
    // null or undefined gives an empty map, which `getProperty` relies on.
    this.properties = Array.isArray(properties)
      ? EntityUtils.getPropertyArrayAsObject(properties)
      : { ...properties };
    this.gearClassification = ReferentialRef.fromObject(source.gearClassification);
    // A nested reference wins over the bare identifier. The nil test lets an identifier of 0
    // through.
    this.taxonGroupType = ReferentialRef.fromObject(
      taxonGroupType ?? (isNotNil(taxonGroupTypeId) ? { id: taxonGroupTypeId } : undefined),
    );
    this.locationClassifications = toModels(ReferentialRef, source.locationClassifications);
    this.locations = toModels(ReferentialRef, source.locations);
    this.strategies = toModels(Strategy, source.strategies);
    return this;
  }

  override equals(other: Program | null | undefined): boolean {
    if (isNil(other)) return false;
    // Two programs without identifiers must not match on that account, hence the test first.
    // Differing identifiers do not settle it: an equal label still makes them equal.
    if (isNotNil(this.id) && super.equals(other)) return true;
    return isNotNil(this.label) && this.label === other.label;
  }

  /** A stored value stands, even an empty text; only without one, the option's default. */
  getProperty<T = unknown>(definition: FormFieldDefinition): T | undefined {
    if (!definition) throw new Error("Missing 'definition' argument");
    // `??` keeps a stored '' or 0, whereas `||` turns an empty or zero default into undefined.
    return (this.properties[definition.key] ?? (definition.defaultValue || undefined)) as T;
  }

  getPropertyAsBoolean(definition: FormFieldDefinition): boolean | undefined {
    return toBoolean(this.getProperty(definition));
  }

  getPropertyAsInt(definition: FormFieldDefinition): number | undefined {
    return toInt(this.getProperty(definition));
  }

  /** Of a fixed list: a value that is not among them counts as none. */
  getPropertyAsChoice<T extends string>(definition: FormFieldDefinition): T {
    // The definition must have `values`. For the landing editor, 'survey' matches no key and gives
    // 'landing'.
    const value = this.getProperty(definition);
    const choices = definition.values as FormFieldValue[];
    return (choices.some(({ key }) => key === value) ? value : definition.defaultValue) as T;
  }

  getPropertyAsNumbers(definition: FormFieldDefinition): number[] | undefined {
    return optionAsNumbers(this.getProperty(definition));
  }

  getPropertyAsStrings(definition: FormFieldDefinition): string[] | undefined {
    return optionAsStrings(this.getProperty(definition));
  }
}
