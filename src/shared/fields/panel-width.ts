const CLASS_WIDTHS: Record<string, string> = {
  'min-width-medium': '300px',
  'min-width-large': '400px',
  'min-width-xlarge': '450px',
  'mat-autocomplete-panel-full-size': '100vw',
};
const MARGIN = 8;

/**
 * The width of a panel under a field: what is asked or what its class stands for, but never less than the field's, nor
 * past the edge of the screen. Nothing when it is the field's own.
 */
export function panelWidthBeside(
  field: Element,
  asked: string | undefined,
  classes: string,
): string | number | undefined {
  const width =
    asked ??
    classes
      .split(' ')
      .map((name) => CLASS_WIDTHS[name])
      .find(Boolean);
  if (!width?.endsWith('px')) return width;
  const { left, width: fieldWidth } = field.getBoundingClientRect();
  return Math.max(fieldWidth, Math.min(parseFloat(width), window.innerWidth - left - MARGIN));
}
