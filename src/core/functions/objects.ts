import { isNil, isNilOrBlank, isNotNil, isNotNilOrBlank } from './values';

/** The value found by following a dotted path, or the default when there is none on the way. */
export function getPropertyByPath<T = unknown>(
  object: unknown,
  path: string | null | undefined,
  defaultValue?: T,
): T | undefined {
  if (isNil(object)) return undefined;
  if (isNilOrBlank(path)) return object as T;
  const dot = path.indexOf('.');
  const name = dot < 0 ? path : path.slice(0, dot);
  const value = (object as Record<string, unknown>)[name];
  if (isNil(value)) return defaultValue;
  if (dot < 0) return value as T;
  if (typeof value !== 'object') {
    throw new Error(`Invalid property path: '${name}' is not an valid object.`);
  }
  return getPropertyByPath(value, path.slice(dot + 1), defaultValue);
}

export function joinPropertiesPath(
  object: unknown,
  paths: readonly string[],
  separator = ' - ',
): string {
  if (isNil(object)) throw new Error('Could not display an undefined entity.');
  return paths
    .map((path) => getPropertyByPath(object, path))
    .filter(isNotNilOrBlank)
    .join(separator);
}

export class ObjectUtils {
  /** A new instance that takes the members named by `keys`, by default those that a new instance has. */
  static copy<T extends object>(source: object, type: new () => T, keys?: object): T;
  static copy<T extends object>(
    source: object | null | undefined,
    type: new () => T,
    keys?: object,
  ): T | null | undefined;
  static copy<T extends object>(
    source: object | null | undefined,
    type: new () => T,
    keys?: object,
  ): T | null | undefined {
    if (isNil(source)) return source;
    const target = new type();
    const names = Object.keys(keys ?? target) as (keyof T)[];
    names.forEach((name) => (target[name] = (source as T)[name]));
    return target;
  }

  /** True when no member, at any depth, holds a value. */
  static isEmpty(
    object: object | null | undefined,
    keys?: object | null,
    options?: { blankStringLikeEmpty?: boolean },
  ): boolean {
    if (isNil(object)) return true;
    return Object.keys(keys ?? object).every((name) => {
      const value = (object as Record<string, unknown>)[name];
      if (isRecord(value)) return ObjectUtils.isEmpty(value, null, options);
      return options?.blankStringLikeEmpty ? isNilOrBlank(value) : !isNotNil(value);
    });
  }
}

/** Dates are values, though they are objects. */
function isRecord(value: unknown): value is object {
  return isNotNil(value) && typeof value === 'object' && typeof value.valueOf() === 'object';
}
