import { compareValues } from './comparators';

const VALID_PART = /^\d|(alpha|beta|rc)\d|\d-SNAPSHOT$/;

export class VersionUtils {
  /** -1, 0 or 1; NaN when a version is invalid. */
  static compare(a: string | null | undefined, b: string | null | undefined): number {
    const [partsA, partsB] = [parse(a), parse(b)];
    if (!partsA || !partsB) return NaN;
    for (const [index, part] of partsA.entries()) {
      if (index >= partsB.length) return 1;
      const order = compareParts(part, partsB[index]);
      if (order !== 0) return order;
    }
    return partsA.length < partsB.length ? -1 : 0;
  }

  static isCompatible(
    minVersion: string | null | undefined,
    version: string | null | undefined,
  ): boolean {
    return VersionUtils.compare(minVersion, version) <= 0;
  }
}

function parse(version: string | null | undefined): (number | string)[] | undefined {
  const [major, ...others] = version?.split('.') ?? [];
  if (!/^\d+$/.test(major ?? '') || !others.every((part) => VALID_PART.test(part))) {
    return undefined;
  }
  return [major, ...others]
    .map((part) => part.replace('-SNAPSHOT', ''))
    .map((part) => (/^\d+$/.test(part) ? Number(part) : part));
}

function compareParts(a: number | string, b: number | string): number {
  if (typeof a === typeof b) return compareValues(a, b);
  // A release and its candidates (0 and 0-rc1) are compatible both ways.
  const [numberA, numberB] = [parseInt(String(a)), parseInt(String(b))];
  return numberA > numberB ? 1 : -1;
}
