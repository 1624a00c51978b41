import { UNANSWERED } from './refusal';

/** How long the next record waits while something is read for this one. The message itself may take longer. */
const READING_PATIENCE_MS = 120_000;

/** Fails as what stays without an answer. */
export async function inTime<T>(answer: Promise<T>): Promise<T> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const silence = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(UNANSWERED), READING_PATIENCE_MS);
  });
  return Promise.race([answer, silence]).finally(() => clearTimeout(timer));
}
