/**
 * Ctrl+S saves records: where none can be saved at the moment, as behind a modal, the browser would offer to save its page
 * as a file. Call once at start.
 */
export function keepBrowserFromSavingItsPage(document: Document): void {
  document.addEventListener('keydown', (event) => {
    if (event.ctrlKey && event.key?.toLowerCase() === 's') event.preventDefault();
  });
}
