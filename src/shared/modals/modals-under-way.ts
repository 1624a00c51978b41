/** What it gives back has to find its place in the page first. */
const HANDING_OVER_MS = 500;

let count = 0;

/** A modal is being opened, is open, or has just given back what was typed in it. */
export function isModalUnderWay(): boolean {
  return count > 0;
}

/** @param opening gives the modal once its code has come, and it is open */
export async function countModal<M extends { onDidDismiss(): Promise<unknown> }>(
  opening: Promise<M>,
): Promise<M> {
  const end = () => setTimeout(() => count--, HANDING_OVER_MS);
  count++;
  opening.then((modal) => modal.onDidDismiss()).then(end, end);
  return opening;
}
