import { RgbArray } from '@core/functions/colors';
import { Color } from './color';

export interface GradientOptions {
  /** Between 0 and 1; anything else is opaque. */
  opacity?: number;
  startColor?: RgbArray;
  endColor?: RgbArray;
  /** Texts of style sheets, unless the components are wanted. */
  format?: 'rgb' | 'array';
}

/** Colours in equal steps, from the one after the start colour to the end colour. */
export function createColorGradient(
  count: number,
  options: GradientOptions & { format: 'array' },
): RgbArray[];
export function createColorGradient(
  count: number,
  options?: GradientOptions & { format?: 'rgb' },
): string[];
export function createColorGradient(
  count: number,
  options: GradientOptions = {},
): RgbArray[] | string[] {
  const { startColor = [255, 255, 255], endColor = [255, 0, 0], format = 'rgb' } = options;
  const { opacity = 1 } = options;
  const steps = startColor.map((start, index) => Math.round((endColor[index] - start) / count));
  const colors = Array.from(
    { length: Math.max(count - 1, 0) },
    (_, index) => startColor.map((start, i) => start + steps[i] * (index + 1)) as RgbArray,
  );
  colors.push(endColor);
  if (format === 'array') return colors;
  return colors.map((rgb) => new Color(rgb).rgba(opacity > 0 && opacity < 1 ? opacity : undefined));
}
