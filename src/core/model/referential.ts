/*
 * Models records of reference tables in two weights: `Referential` with the fields that are
 * edited, and `ReferentialRef` with the few that a referring model holds. Both read plain objects
 * through `fromObject` and write them through `asObject`, which hands over to the shared `minify`
 * when a reduced form is asked for. The frozen option constants choose what such a form keeps. The
 * helpers at the end also take plain records, since they look at the identifier and at given
 * paths, not at the class.
 */
import { Dayjs } from 'dayjs';
import { fromDateISOString, isNil, isNotNil, joinPropertiesPath } from '@core/functions';
import { AsObjectOptions, Entity, EntitySource, PlainObject } from './entity';
import { Reader, readerOf } from './reader-of';

/**
 * `DISABLE` is 0, so a check for a missing status has to use `isNil`; a falsy check would take
 * disabled records for records without a status.
 */
export const StatusIds = {
  DISABLE: 0,
  ENABLE: 1,
  TEMPORARY: 2,
  DELETED: 3,
  ALL: 99,
} as const;

export interface StatusValue {
  id: number;
  icon: string;
  /** Translation key. */
  label: string;
}

/** The statuses that a user may choose. */
export const StatusList: readonly StatusValue[] = [
  { id: StatusIds.ENABLE, icon: 'checkmark', label: 'REFERENTIAL.STATUS_ENUM.ENABLE' },
  { id: StatusIds.DISABLE, icon: 'close', label: 'REFERENTIAL.STATUS_ENUM.DISABLE' },
  { id: StatusIds.TEMPORARY, icon: 'help', label: 'REFERENTIAL.STATUS_ENUM.TEMPORARY' },
];

/** What can be chosen anew. Records without a status are in use. */
export function isInUse({ statusId }: { statusId?: number | null }): boolean {
  // A missing status, 1 and 2 give true; 0 and 3 give false.
  return isNil(statusId) || statusId === StatusIds.ENABLE || statusId === StatusIds.TEMPORARY;
}

/** Keeps a nested reference whole. */
export const NOT_MINIFY_OPTIONS: Readonly<AsObjectOptions> = Object.freeze({ minify: false });
/**
 * Leaves the identifier alone, because `minify` adds a name only when its `keep` option is
 * explicitly true.
 */
export const MINIFY_OPTIONS: Readonly<AsObjectOptions> = Object.freeze({ minify: true });
/** For the device's store. */
export const MINIFY_LOCAL_OPTIONS: Readonly<AsObjectOptions> = Object.freeze({
  minify: true,
  keepTypename: true,
  keepEntityName: true,
  keepLocalId: true,
});
/** For the server. */
export const MINIFY_REMOTE_OPTIONS: Readonly<AsObjectOptions> = Object.freeze({
  minify: true,
  keepTypename: false,
  keepEntityName: false,
  keepLocalId: false,
});

/** A record of a reference table, as its administration edits it. */
export class Referential extends Entity {
  label?: string;
  name?: string;
  description?: string;
  comments?: string;
  statusId?: number;
  validityStatusId?: number;
  levelId?: number;
  rankOrder?: number;
  parentId?: number;
  creationDate?: Dayjs;
  /** Name of the reference table, such as "Location". */
  entityName?: string;

  /**
   * Copies a selection of the fields as they are. Status, description, comments and creation date
   * stay unset, so a whole record has to be read with `fromObject`.
   */
  constructor(source?: EntitySource<Referential> | null) {
    super();
    if (!source) return;
    this.id = source.id;
    this.label = source.label;
    this.name = source.name;
    this.parentId = source.parentId;
    this.levelId = source.levelId;
    this.rankOrder = source.rankOrder;
    this.entityName = source.entityName;
  }

  override asObject(options?: AsObjectOptions): PlainObject {
    // Returns before the base class is asked, so the other fields and the clearing of texts below
    // play no part in the reduced form.
    if (options?.minify) return minify(this, options);
    const target = super.asObject(options);
    // What the user has emptied is cleared on the server; what is absent is kept there.
    if (this.description === '') target['description'] = null;
    if (this.comments === '') target['comments'] = null;
    // Only an explicit false removes the table name; leaving the option out does not.
    if (options?.keepEntityName === false) delete target['entityName'];
    return target;
  }

  /**
   * Each field below is assigned even when the source lacks it, so reading into an object already
   * in use also wipes its old values.
   */
  override fromObject(source: EntitySource<Referential>): void {
    super.fromObject(source);
    this.label = source.label;
    this.name = source.name;
    this.description = source.description;
    this.comments = source.comments;
    this.statusId = source.statusId;
    this.validityStatusId = source.validityStatusId;
    // Turns 0 into undefined, so a level numbered 0 is read as no level.
    this.levelId = source.levelId || undefined;
    this.rankOrder = source.rankOrder;
    this.parentId = source.parentId;
    this.creationDate = fromDateISOString(source.creationDate);
    this.entityName = source.entityName;
  }

  /**
   * The same number can occur in two tables, so the table name has to match as well: gear 5 is not
   * location 5.
   */
  override equals(other: Referential | null | undefined): boolean {
    return super.equals(other) && this.entityName === other?.entityName;
  }
}

/** The light reference that other models hold in their reference fields. */
export class ReferentialRef extends Entity {
  static fromObject(source: EntitySource<ReferentialRef>): ReferentialRef;
  static fromObject(
    source: EntitySource<ReferentialRef> | null | undefined,
  ): ReferentialRef | undefined;
  static fromObject(
    source: EntitySource<ReferentialRef> | null | undefined,
  ): ReferentialRef | undefined {
    if (isNil(source)) return undefined;
    // The caller gets its own copy and can change it without touching the source. A `Referential`
    // is no instance of this class, so it is read into a new light reference below.
    if (source instanceof ReferentialRef) return source.clone();
    const target = new ReferentialRef();
    target.fromObject(source);
    return target;
  }

  label?: string;
  name?: string;
  statusId?: number;
  entityName?: string;

  /**
   * Sets neither `statusId` nor `entityName`; a reference that needs them has to come from
   * `fromObject`.
   */
  constructor(source?: EntitySource<ReferentialRef> | null) {
    super();
    if (!source) return;
    this.id = source.id;
    this.label = source.label;
    this.name = source.name;
  }

  override asObject(options?: AsObjectOptions): PlainObject {
    if (options?.minify) return minify(this, options);
    const target = super.asObject(options);
    if (options?.keepEntityName === false) delete target['entityName'];
    return target;
  }

  override fromObject(source: EntitySource<ReferentialRef>): void {
    super.fromObject(source);
    this.label = source.label;
    this.name = source.name;
    this.statusId = source.statusId;
    this.entityName = source.entityName;
  }
}

/**
 * Serves both classes. A name that is empty or not wanted adds no key at all, rather than a key
 * holding undefined, so gear 5 without options to keep names is exactly { id: 5 }.
 */
function minify(reference: Referential | ReferentialRef, options: AsObjectOptions): PlainObject {
  const { id, entityName, __typename } = reference;
  return {
    id,
    ...(options.keepEntityName === true && entityName ? { entityName } : {}),
    ...(options.keepTypename === true && __typename ? { __typename } : {}),
  };
}

export class ReferentialUtils {
  /** Gives back the same record when it is a `Referential` already. */
  static readonly fromObject: Reader<Referential> = readerOf(Referential);

  /**
   * Accepts an `id` of 0, as only null and undefined count as missing.
   */
  static isNotEmpty<T extends { id?: number | null }>(object: T | null | undefined): object is T {
    return isNotNil(object?.id);
  }

  static isNotEmptyReferential<T extends { id?: number | null }>(
    object: T | null | undefined,
  ): object is T {
    return ReferentialUtils.isNotEmpty(object);
  }

  static isEmpty(object: { id?: number | null } | null | undefined): boolean {
    return !ReferentialUtils.isNotEmpty(object);
  }

  /**
   * Compares identifiers alone, not table names, so a plain record can equal a reference. Null and
   * undefined equal each other, but not a record.
   */
  static equals(
    a: { id?: number | null } | null | undefined,
    b: { id?: number | null } | null | undefined,
  ): boolean {
    if (a === b || (isNil(a) && isNil(b))) return true;
    return isNotNil(a) && isNotNil(b) && a.id === b.id;
  }
}

/** An empty text for anything without identifier. */
export function referentialToString(
  reference: unknown,
  paths: readonly string[] = ['label', 'name'],
): string {
  return hasIdentifier(reference) ? joinPropertiesPath(reference, paths) : '';
}

export function referentialsToString(
  references: readonly unknown[] | null | undefined,
  paths?: readonly string[],
  separator = ', ',
): string {
  // An undefined `paths` lets the default of `referentialToString` apply. Entries without
  // identifier stay in the list as empty texts, so their separators remain.
  return (references ?? [])
    .map((reference) => referentialToString(reference, paths))
    .join(separator);
}

/**
 * Here 0 counts as no identifier, unlike in `ReferentialUtils.isNotEmpty`. Null, undefined and a
 * plain text such as 'abc' give false without an error.
 */
export function hasIdentifier(value: unknown): value is { id: number } {
  return !!(value as { id?: number } | null | undefined)?.id;
}
