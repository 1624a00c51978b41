type IsSame<T, C> = (part: T, choice: C) => boolean;

/**
 * Finds for each choice the part of the loaded record that it stands for. Each part serves once; the first test that
 * finds one decides, so the strictest comes first.
 */
export function matchParts<T, C>(
  parts: readonly T[],
  choices: readonly C[],
  tests: readonly IsSame<T, C>[],
): Map<C, T> {
  const free = new Set(parts);
  const matches = new Map<C, T>();
  for (const isSame of tests) {
    for (const choice of choices) {
      if (matches.has(choice)) continue;
      const part = [...free].find((candidate) => isSame(candidate, choice));
      if (!part) continue;
      free.delete(part);
      matches.set(choice, part);
    }
  }
  return matches;
}
