import { isNil, isNotNil } from '@core/functions';
import {
  AsObjectOptions,
  Department,
  Entity,
  EntitySource,
  Person,
  PlainObject,
  Reader,
  readerOf,
} from '@core/model';

/** LIVE is computed from today's data, PRODUCT was saved. */
export type ExtractionCategory = 'LIVE' | 'PRODUCT';

/** What can be extracted. Category and label name a type; the identifiers of live types can repeat. */
export class ExtractionType extends Entity {
  static readonly TYPENAME: string = 'ExtractionTypeVO';

  static equals(
    a: Pick<ExtractionType, 'category' | 'label'> | null | undefined,
    b: Pick<ExtractionType, 'category' | 'label'> | null | undefined,
  ): boolean {
    if (isNil(a) || isNil(b)) return isNil(a) && isNil(b);
    return a.label === b.label && a.category === b.category;
  }

  static readonly fromObject: Reader<ExtractionType> = readerOf(ExtractionType);

  override __typename?: string = ExtractionType.TYPENAME;
  category?: ExtractionCategory;
  label?: string;
  name?: string;
  description?: string;
  /** Address of a Markdown document, without its extension ".md". */
  docUrl?: string;
  comments?: string;
  version?: string;
  /** In the order in which they are shown. */
  sheetNames?: string[];
  isSpatial?: boolean;
  statusId?: number;
  recorderPerson?: Person | null;
  recorderDepartment?: Department | null = null;

  /** The label without its last part: a product of a format keeps that format's name at the head of its label. */
  get format(): string | undefined {
    const { label } = this;
    const end = label?.lastIndexOf('-') ?? -1;
    return end < 0 ? label : label!.slice(0, end);
  }

  /** Live types may have a negative identifier. */
  get isNew(): boolean {
    return isNil(this.id) || this.id < 0;
  }

  override asObject(options?: AsObjectOptions): PlainObject {
    const target = super.asObject(options);
    for (const name of ['recorderPerson', 'recorderDepartment'] as const) {
      if (isNotNil(this[name])) target[name] = this[name].asObject(options);
      else delete target[name];
    }
    return target;
  }

  override fromObject(source: EntitySource<ExtractionType>): void {
    super.fromObject(source);
    this.category = source.category;
    this.label = source.label;
    this.name = source.name;
    this.description = source.description;
    this.docUrl = source.docUrl;
    this.comments = source.comments;
    this.version = source.version;
    this.sheetNames = source.sheetNames ?? undefined;
    this.isSpatial = source.isSpatial;
    this.statusId = source.statusId;
    this.recorderPerson = Person.fromObject(source.recorderPerson) ?? null;
    this.recorderDepartment = Department.fromObject(source.recorderDepartment);
  }
}
