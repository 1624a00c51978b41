/** The modal, question or menu that lies over everything else. */
export function topOverlay(document: Document): Element | undefined {
  const overlays = document.querySelectorAll(
    ':is(ion-modal, ion-alert, ion-popover, ion-action-sheet):not(.overlay-hidden)',
  );
  return overlays[overlays.length - 1];
}
