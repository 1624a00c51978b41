/**
 * How Chromium and Firefox name a file that they could not fetch. They ask for that address once: only loading the page
 * anew would help.
 */
const GIVEN_UP = /^(?:Failed to fetch|error loading) dynamically imported module: (\S+)$/;

/**
 * `repeatable(() => import('…'))`, with nothing more in the function: gives a function that can be called again when it has
 * failed. The code can't be there twice: what names its first address fails for good. What it shares with others keeps
 * its own addresses, and is out of reach when it has failed itself: then pages fail, too, and offer a reload.
 */
export function repeatable<T>(code: () => Promise<T>): () => Promise<T> {
  let attempt = code;
  return () =>
    attempt().catch((error: Partial<Error>) => {
      const address = GIVEN_UP.exec(error.message ?? '')?.[1];
      if (address)
        attempt = () => import(/* @vite-ignore */ `${address.split('?')[0]}?again=${Date.now()}`);
      throw error;
    });
}
