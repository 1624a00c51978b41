/** Tells screen readers the title of the modal that the element stands in. */
export function nameDialog(element: HTMLElement, title: string): void {
  const dialog = element.closest('ion-modal')?.shadowRoot?.querySelector('[role=dialog]');
  dialog?.setAttribute('aria-label', title);
}
