/**
 * A browser whose disk is nearly full deletes what it was not asked to keep. Some ask their user, and know the answer; others
 * refuse a page that is new to them, and grant it later.
 */
export async function askToKeepStorage(): Promise<void> {
  await navigator.storage?.persist?.();
}
