const CLASS_WIDTHS: Record<string, string> = {
  'min-width-medium': '300px',
  'min-width-large': '400px',
  'min-width-xlarge': '450px',
  'min-width-columns': '960px',
  'mat-autocomplete-panel-full-size': '100vw',
};
/** Below a narrow field, each name would break into syllables. */
const ROOM_FOR_NAMES = '300px';
const MARGIN = 8;

/**
 * The width of a panel under a field: what is asked or what its class stands for, but never less than the field's, nor
 * more than the screen's. Nothing when it is the field's own.
 */
export function panelWidthFor(
  field: Element,
  asked: string | undefined,
  classes: string,
): string | number | undefined {
  const width =
    asked ??
    classes
      .split(' ')
      .map((name) => CLASS_WIDTHS[name])
      .find(Boolean) ??
    ROOM_FOR_NAMES;
  if (!width?.endsWith('px')) return width;
  const fieldWidth = field.getBoundingClientRect().width;
  return Math.max(fieldWidth, Math.min(parseFloat(width), window.innerWidth - 2 * MARGIN));
}

/** The kit lets a panel that is wider than its field pass the right edge of the screen. */
export function keepOnScreen(panel: HTMLElement): void {
  const pane = panel.parentElement!;
  pane.style.marginLeft = '';
  const excess = pane.getBoundingClientRect().right - (window.innerWidth - MARGIN);
  if (excess > 0) pane.style.marginLeft = `-${excess}px`;
}
