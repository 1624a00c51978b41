/*
 * Holds a colour as three numbers with an optional opacity and converts it from and to the text of
 * style sheets. Parsed, named and transparent colours all come from the one constructor, so rgba()
 * writes them all by the same rule.
 */
import { RgbArray } from '@core/functions/colors';

export class Color {
  static get(name: string): Color | undefined {
    return NAMED_COLORS[name as ColorName];
  }

  /** Reads "rgb(0,0,0)" and "rgba(0,0,0,0.5)". */
  static parseRgba(text: string | null | undefined): Color | null {
    const parts =
      /^rgba?\(([^)]*)\)/
        .exec(text ?? '')?.[1]
        .split(',')
        .map(Number) ?? [];
    // Text that doesn't match has left an empty list, so "#ffffff" ends here as well as
    // "rgb(1,2)".
    if (parts.length !== 3 && parts.length !== 4) return null;
    const [red, green, blue, opacity] = parts;
    return new Color([red, green, blue], opacity || 1);
  }

  static transparent(): Color {
    return new Color([0, 0, 0], 0, 'translucent');
  }

  constructor(
    readonly rgb: RgbArray,
    private readonly ownOpacity?: number,
    readonly name = 'custom',
  ) {}

  get r(): number {
    return this.rgb[0];
  }
  get g(): number {
    return this.rgb[1];
  }
  get b(): number {
    return this.rgb[2];
  }
  /**
   * Gives 1 where no opacity was set, while rgba() then writes none.
   */
  get opacity(): number {
    return this.ownOpacity ?? 1;
  }

  /** As style sheets write it. */
  rgba(opacity = this.ownOpacity): string {
    // An opacity outside 0 to 1 is left out, not clamped: 1.5 gives the "rgb" form.
    const isOpacity = opacity !== undefined && opacity >= 0 && opacity <= 1;
    return isOpacity ? `rgba(${this.rgb},${opacity})` : `rgb(${this.rgb})`;
  }
}

/**
 * Must stay below the class, whose constructor runs while the table is being filled.
 */
const named = (name: string, ...rgb: RgbArray) => new Color(rgb, 1, name);

export const NAMED_COLORS = {
  white: named('white', 255, 255, 255),
  primary: named('primary', 20, 67, 145),
  secondary: named('secondary', 117, 196, 253),
  tertiary: named('tertiary', 91, 94, 244),
  danger: named('danger', 245, 61, 61),
  light: named('light', 244, 245, 248),
  medium: named('medium', 152, 154, 162),
  dark: named('dark', 34, 36, 40),
  red: named('red', 255, 0, 0),
  green: named('green', 0, 255, 0),
  blue: named('blue', 0, 0, 255),
};

export type ColorName = keyof typeof NAMED_COLORS;
