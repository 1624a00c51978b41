import { isNotNil } from '@core/functions';
import {
  AsObjectOptions,
  copierOf,
  Entity,
  EntitySource,
  PlainObject,
  Reader,
  readerOf,
  ReferentialUtils,
} from '@core/model';
import { toModels } from './to-models';

/** A scientific name. Synonyms share their reference taxon. */
export class TaxonName extends Entity {
  static readonly TYPENAME = 'TaxonNameVO';

  static readonly fromObject: Reader<TaxonName> = copierOf(TaxonName);

  static equalsOrSameReferenceTaxon(
    a: TaxonName | null | undefined,
    b: TaxonName | null | undefined,
  ): boolean {
    if (ReferentialUtils.equals(a, b)) return true;
    return isNotNil(a?.referenceTaxonId) && a.referenceTaxonId === b?.referenceTaxonId;
  }

  /** The name that needs no choice. Synonyms are one species: its valid name stands for it. */
  static onlyOneOf(names: readonly TaxonName[] | null | undefined): TaxonName | undefined {
    const [first] = names ?? [];
    if (!names?.every((name) => TaxonName.equalsOrSameReferenceTaxon(name, first)))
      return undefined;
    return names.find(({ id, referenceTaxonId }) => id === referenceTaxonId) ?? first;
  }

  label?: string;
  name?: string;
  statusId?: number;
  entityName?: string;
  /** Species, subspecies… */
  levelId?: number;
  referenceTaxonId?: number;
  /** The groups that hold this name; only read. */
  taxonGroupIds?: number[];

  copy(target: TaxonName): TaxonName {
    return target.fromObject(this);
  }

  override asObject(options?: AsObjectOptions): PlainObject {
    if (options?.minify) return minify(this, options);
    const target = withoutEntityName(super.asObject(options), options);
    delete target['taxonGroupIds'];
    return target;
  }

  override fromObject(source: EntitySource<TaxonName>): this {
    super.fromObject(source);
    this.label = source.label;
    this.name = source.name;
    this.statusId = source.statusId;
    this.entityName = source.entityName || TaxonName.TYPENAME;
    this.levelId = source.levelId;
    this.referenceTaxonId = source.referenceTaxonId;
    this.taxonGroupIds = source.taxonGroupIds ? [...source.taxonGroupIds] : undefined;
    return this;
  }
}

/** Taxa that fishermen and markets call by one name. */
export class TaxonGroup extends Entity {
  static readonly fromObject: Reader<TaxonGroup> = readerOf(TaxonGroup);

  label?: string;
  name?: string;
  statusId?: number;
  entityName?: string;
  taxonNames: TaxonName[] = [];

  constructor(source?: Pick<EntitySource<TaxonGroup>, 'id' | 'label' | 'name'> | null) {
    super();
    this.id = source?.id;
    this.label = source?.label;
    this.name = source?.name;
  }

  copy(target: TaxonGroup): TaxonGroup {
    return target.fromObject(this);
  }

  override asObject(options?: AsObjectOptions): PlainObject {
    if (options?.minify) return minify(this, options);
    const target = withoutEntityName(super.asObject(options), options);
    delete target['taxonNames'];
    return target;
  }

  override fromObject(source: EntitySource<TaxonGroup>): this {
    super.fromObject(source);
    this.label = source.label;
    this.name = source.name;
    this.statusId = source.statusId;
    this.entityName = source.entityName || 'TaxonGroupVO';
    this.taxonNames = toModels(TaxonName, source.taxonNames);
    return this;
  }
}

export class TaxonUtils {
  /** Seven letters for a name of two words, "SOLESOL" for "Solea solea"; nothing for any other name. */
  static rubinCode(name: string | null | undefined): string | undefined {
    const [, genus, species] = /^([a-z]{4})[a-z]* ([a-z]{3})[a-z]*$/i.exec(name ?? '') ?? [];
    return genus && (genus + species).toUpperCase();
  }
}

function minify({ id, __typename }: Entity, options: AsObjectOptions): PlainObject {
  return { id, ...(options.keepTypename === true ? { __typename } : {}) };
}

/** Unlike other references, taxa lose it with any options that don't ask for it. */
function withoutEntityName(target: PlainObject, options?: AsObjectOptions): PlainObject {
  if (options && options.keepEntityName !== true) delete target['entityName'];
  return target;
}
