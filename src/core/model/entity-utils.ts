/*
 * Works on plain objects as well as entities, since its methods only ask for the members they use.
 * Paths such as `department.name` are resolved by `getPropertyByPath`, on which both sorting and
 * text search rest: the comparator or filter is built once and then reads its path from the items.
 * No state is kept here, but the methods that copy, clean, number or walk trees, and `sort`,
 * change the objects given to them.
 */
import {
  compareValues,
  DateValue,
  firstSorted,
  fromDateISOString,
  isNil,
  isNilOrBlank,
  isNotNil,
  matchesEverything,
  searchPattern,
} from '@core/functions';

export interface KeyValue<V = unknown> {
  key: string;
  value?: V;
}
export type PropertyMap<V = unknown> = Record<string, V>;

export interface TreeNode<T> {
  children?: T[] | null;
  parent?: T | null;
}

type Identified = { id?: number | null };
type Saved = Identified & { updateDate?: DateValue | null; creationDate?: DateValue | null };
type Controlled = { controlDate?: DateValue | null };
type Qualified = {
  qualificationDate?: DateValue | null;
  qualificationComments?: string | null;
  qualityFlagId?: number | null;
};

/** What services, stores and tables do with entities of any kind. */
export class EntityUtils {
  /**
   * Looks at the given member, not at the object alone: `{}` is empty, while an identifier of 0 is
   * not.
   */
  static isNotEmpty<T extends object>(object: T | null | undefined, member: keyof T): object is T {
    return isNotNil(object?.[member]);
  }

  static isNotEmptyEntity<T extends object>(
    object: T | null | undefined,
    member: keyof T,
  ): object is T {
    return EntityUtils.isNotEmpty(object, member);
  }

  static isEmpty<T extends object>(object: T | null | undefined, member: keyof T): boolean {
    return !EntityUtils.isNotEmpty(object, member);
  }

  static equals<T extends object>(
    a: T | null | undefined,
    b: T | null | undefined,
    member: keyof T,
  ): boolean {
    if (a === b || (isNil(a) && isNil(b))) return true;
    // Strict comparison: two objects that both lack the member are equal as well.
    return isNotNil(a) && isNotNil(b) && a[member] === b[member];
  }

  /**
   * Takes the first name off the path and calls itself with the rest: `a.b.c` reads `a`, then
   * `b.c` in its value.
   */
  static getPropertyByPath<T = unknown>(object: unknown, path: string): T | undefined {
    if (isNil(object)) return undefined;
    const dot = path.indexOf('.');
    const name = dot < 0 ? path : path.slice(0, dot);
    const value = (object as Record<string, unknown>)[name];
    if (dot < 0) return value as T;
    // A missing link gives undefined, whereas text or a number with path left over means that the
    // path doesn't fit the object.
    if (isNil(value)) return undefined;
    if (typeof value !== 'object') {
      throw new Error(`Invalid form path: '${name}' is not an valid object.`);
    }
    return EntityUtils.getPropertyByPath(value, path.slice(dot + 1));
  }

  static getArrayAsMap<V>(entries: readonly KeyValue<V>[] | null | undefined): PropertyMap<V> {
    return Object.fromEntries((entries ?? []).map(({ key, value }) => [key, value as V]));
  }

  static getPropertyArrayAsObject<V>(
    entries: readonly KeyValue<V>[] | null | undefined,
  ): PropertyMap<V> {
    return EntityUtils.getArrayAsMap(entries);
  }

  static getMapAsArray<V>(map: PropertyMap<V> | KeyValue<V>[] | null | undefined): KeyValue<V>[] {
    // The same array is given back, so changes to the result reach the caller's list.
    if (Array.isArray(map)) return map;
    return Object.entries(map ?? {}).map(([key, value]) => ({ key, value }));
  }

  /** What a saved copy has and its source must take over. */
  static copyIdAndUpdateDate(source: Saved | null | undefined, target: Saved): void {
    if (!source) return;
    target.id = source.id ?? target.id;
    target.updateDate = fromDateISOString(source.updateDate) ?? target.updateDate;
    if (source.creationDate) target.creationDate = fromDateISOString(source.creationDate);
  }

  /**
   * Unlike the update date in `copyIdAndUpdateDate`, a missing control date is taken over too, and
   * so clears the target's.
   */
  static copyControlDate(source: Controlled | null | undefined, target: Controlled): void {
    if (source) target.controlDate = fromDateISOString(source.controlDate);
  }

  /**
   * All three are overwritten, even with undefined, so that the target doesn't keep parts of an
   * earlier qualification.
   */
  static copyQualificationDateAndFlag(
    source: Qualified | null | undefined,
    target: Qualified,
  ): void {
    if (!source) return;
    target.qualificationDate = fromDateISOString(source.qualificationDate);
    target.qualificationComments = source.qualificationComments;
    target.qualityFlagId = source.qualityFlagId;
  }

  /**
   * Gives the items without identifier local ones, which don't collide with those in the list. `reserve` takes that many
   * from the sequence of the item's type and gives the first, which is the highest.
   */
  static async fillLocalIds<T extends Identified>(
    items: T[],
    reserve: (firstItem: T, count: number) => Promise<number>,
  ): Promise<void> {
    const newItems = items.filter((item) => !item.id);
    if (newItems.length === 0) return;
    // Nothing is changed before the sequence answers, so a failure leaves the items as they were.
    const reserved = await reserve(newItems[0], newItems.length);
    // Starts one above the next number, because each step lowers it first. With -2 reserved and -7
    // in the list, the start is min(-1, -7) = -7 and the first new identifier -8; with nothing
    // lower it is -1 and the first is -2.
    let id = items.reduce((lowest, item) => Math.min(lowest, item.id ?? 0), reserved + 1);
    newItems.forEach((item) => (item.id = --id));
  }

  static cleanIdAndUpdateDate(entity: Saved | null | undefined): void {
    if (!entity) return;
    entity.id = null;
    entity.updateDate = null;
  }

  static cleanIdsAndUpdateDates(entities: readonly Saved[] | null | undefined): void {
    entities?.forEach((entity) => EntityUtils.cleanIdAndUpdateDate(entity));
  }

  /** Sorts the list itself. */
  static sort<T>(list: T[], member: string, direction?: string | null): T[] {
    return list.sort(EntityUtils.sortComparator(member, direction));
  }

  /** What the sorted list would begin with; the list itself stays as it is. */
  static sortFirst<T>(
    list: readonly T[],
    count: number,
    member: string,
    direction?: string | null,
  ): T[] {
    return firstSorted(list, count, EntityUtils.sortComparator(member, direction));
  }

  /** Descending for any direction but "asc" or none. */
  static sortComparator<T>(member: string, direction?: string | null): (a: T, b: T) => number {
    const sign = direction && direction !== 'asc' ? -1 : 1;
    return (a, b) =>
      EntityUtils.compare(
        EntityUtils.getPropertyByPath(a, member),
        EntityUtils.getPropertyByPath(b, member),
        sign,
      );
  }

  /** Orders references by their identifier, behind all other values. */
  static compare(a: unknown, b: unknown, sign: 1 | -1, idMember = 'id'): number {
    const idA = identifierOf(a, idMember);
    const idB = identifierOf(b, idMember);
    // One identifier is enough to compare by identifiers; the other side then counts as missing,
    // whatever its value.
    const order = isNotNil(idA) || isNotNil(idB) ? compareValues(idA, idB) : compareValues(a, b);
    // Avoids -0 for equal values in descending order.
    return order === 0 ? 0 : order * sign;
  }

  static filter<T>(
    list: readonly T[],
    attributes: string | readonly string[] | null | undefined,
    searchText: string | null | undefined,
  ): T[] {
    const accepts = EntityUtils.searchTextFilter<T>(attributes, searchText);
    // A copy even without a filter, so the caller may change the result without touching the list.
    return accepts ? list.filter(accepts) : list.slice();
  }

  /**
   * Accepts items with an attribute that holds the text, in which "*" stands for any text. Labels and codes must begin
   * with it. Gives nothing when the text excludes nothing.
   */
  static searchTextFilter<T>(
    attributes: string | readonly string[] | null | undefined,
    searchText: string | null | undefined,
  ): ((item: T) => boolean) | undefined {
    if (!attributes?.length || isNilOrBlank(searchText) || matchesEverything(searchText)) {
      return undefined;
    }
    const pattern = searchPattern(searchText);
    const tests = [attributes].flat().map((attribute) => {
      // Looks at the end of the whole path, so `gear.label` is anchored as well as
      // `registrationCode`.
      const start = /(label|code)$/i.test(attribute) ? '^' : '';
      // No `g` flag: with it, `test` would remember a position between items and miss matches.
      return { attribute, regexp: new RegExp(start + pattern, 'iu') };
    });
    return (item) =>
      tests.some(({ attribute, regexp }) => {
        const value = EntityUtils.getPropertyByPath(item, attribute);
        // Without the first test, a missing value would be searched as the text "null" or
        // "undefined".
        return isNotNil(value) && regexp.test(String(value));
      });
  }

  /** The node and all its descendants, each before its own children. Sets their `parent`. */
  static treeToArray<T extends TreeNode<T>>(node: T | null | undefined): T[] | null {
    if (!node) return null;
    const descendants = (node.children ?? []).flatMap((child) => {
      child.parent = node;
      return EntityUtils.treeToArray(child) ?? [];
    });
    return [node, ...descendants];
  }

  static listOfTreeToArray<T extends TreeNode<T>>(nodes: T[] | null | undefined): T[] | null {
    // An empty list gives null, not an empty array.
    if (!nodes?.length) return null;
    return nodes.flatMap((node) => EntityUtils.treeToArray(node) ?? []);
  }

  /**
   * Sets the same links as `treeToArray` without building a list. The links make the tree cyclic,
   * so `JSON.stringify` fails on it.
   */
  static treeFillParent<T extends TreeNode<T>>(node: T | null | undefined): null | undefined {
    if (!node) return null;
    node.children?.forEach((child) => {
      child.parent = node;
      EntityUtils.treeFillParent(child);
    });
    return undefined;
  }

  /** True for a record that exists only on the device. */
  static isLocal(entity: Identified | null | undefined): boolean {
    return isNotNil(entity?.id) && entity.id < 0;
  }

  /**
   * Anything present that isn't local, including an entity without identifier.
   */
  static isRemote(entity: Identified | null | undefined): boolean {
    return isNotNil(entity) && !EntityUtils.isLocal(entity);
  }
}

/**
 * Plain values, and objects without the member, give undefined; when both sides do, `compare`
 * falls back to the values themselves.
 */
function identifierOf(value: unknown, member: string): unknown {
  return isNotNil(value) && typeof value === 'object'
    ? (value as Record<string, unknown>)[member]
    : undefined;
}
