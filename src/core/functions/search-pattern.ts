/** The source of a regular expression in which each run of "*" stands for any text and the rest for itself. */
export function searchPattern(text: string): string {
  return text
    .split(/\*+/)
    .map((part) => part.replace(/[\\^$.*+?()[\]{}|/]/g, '\\$&'))
    .join('[^]*');
}

/** True for a search text that excludes nothing. */
export function matchesEverything(text: string): boolean {
  return /^\*+$/.test(text);
}
