import { isNilOrBlank } from './values';

/** The prefix is given in upper case. */
export function startsWithUpperCase(text: string | null | undefined, prefix: string): boolean {
  return !!text?.toUpperCase().startsWith(prefix);
}

export function noTrailingSlash(path: string | null | undefined): string | undefined {
  if (isNilOrBlank(path) || path.trim() === '/') return undefined;
  return path.endsWith('/') && path === path.trim() ? path.slice(0, -1) : path;
}

export function changeCaseToUnderscore<N extends null | undefined = never>(
  text: string | N,
): string | N {
  if (isNilOrBlank(text)) return text;
  return text.replace(/([a-z])(?=[A-Z])/g, '$1_').toLowerCase();
}

export function capitalizeFirstLetter<N extends null | undefined = never>(
  text: string | N,
): string | N {
  return text ? text.charAt(0).toUpperCase() + text.slice(1) : text;
}

export function uncapitalizeFirstLetter<N extends null | undefined = never>(
  text: string | N,
): string | N {
  return text ? text.charAt(0).toLowerCase() + text.slice(1) : text;
}

/** Unlike `crypto.randomUUID`, also for pages of a plain http address. */
export function uniqueText(): string {
  return crypto.getRandomValues(new Uint32Array(4)).join('-');
}
