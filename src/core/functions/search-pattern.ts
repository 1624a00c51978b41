/**
 * The source of a regular expression in which each run of "*" stands for any text and the rest for itself. Keyboards of
 * phones add a space to a word.
 */
export function searchPattern(text: string): string {
  return text
    .trim()
    .split(/\*+/)
    .map((part) => part.replace(/[\\^$.*+?()[\]{}|/]/g, '\\$&'))
    .join('[^]*');
}

/** True for a search text that excludes nothing. */
export function matchesEverything(text: string): boolean {
  return /^\*+$/.test(text);
}
