export type RgbArray = [red: number, green: number, blue: number];

/** The components of a colour such as "#144391". */
export function hexToRgbArray(color: string): RgbArray {
  const component = (index: number) => parseInt(color.slice(index, index + 2), 16);
  return [component(1), component(3), component(5)];
}

/** Blends two colours; the weight is the share of the first, in percent. */
export function mixHexColors(color1: string, color2: string, weight = 50): string {
  const other = hexToRgbArray(color2);
  const mixed = hexToRgbArray(color1).map((value, index) =>
    Math.round(other[index] + ((value - other[index]) * weight) / 100),
  );
  return rgbToHex(mixed);
}

/** A colour for text on the given one: its inverse, or the more readable of black and white. */
export function contrastColor(color: string, blackOrWhite = false): string {
  if (blackOrWhite) return luminance(color) > 0.179 ? '#000000' : '#ffffff';
  return rgbToHex(hexToRgbArray(color).map((value) => 255 - value));
}

export function shadeColor(color: string): string {
  return mixHexColors('#000000', color, 12);
}

export function tintColor(color: string): string {
  return mixHexColors('#ffffff', color, 10);
}

export function rgbToHex(components: number[]): string {
  return '#' + components.map((value) => value.toString(16).padStart(2, '0')).join('');
}

/** Relative luminance of the WCAG, from 0 to 1: above 0.179, black contrasts more than white. */
function luminance(color: string): number {
  const [red, green, blue] = hexToRgbArray(color).map((value) => {
    const share = value / 255;
    return share <= 0.03928 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4;
  });
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
}
