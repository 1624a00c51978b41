import { Color } from './color';
import { ColorScale, ScaleOptions } from './color-scale';

/** What the user can choose of a legend. */
export interface LegendOptions {
  min: number;
  /** Unless given, as the values on the map need it. */
  max?: number;
  /** Colours are texts of style sheets. The opacity of the last one holds for all. */
  startColor: string;
  endColor: string;
}

export const DEFAULT_LEGEND: LegendOptions = {
  min: 0,
  startColor: new Color([255, 255, 190], 1).rgba(),
  endColor: new Color([150, 30, 30], 1).rgba(),
};

const MAX_CLASSES = 10;

/** A round number above the largest value on the map. */
export function toLegendMax(largestValue: number): number {
  return Math.max(MAX_CLASSES, Math.round(largestValue + 0.5));
}

export function createLegendScale(
  options: LegendOptions,
  toText?: ScaleOptions['toText'],
): ColorScale {
  const { min, max = 1000 } = options;
  const endColor = Color.parseRgba(options.endColor);
  const count = Math.max(2, Math.min(Math.floor(max - min), MAX_CLASSES));
  return ColorScale.custom(count, {
    min,
    max,
    opacity: endColor?.opacity,
    startColor: Color.parseRgba(options.startColor)?.rgb,
    endColor: endColor?.rgb,
    toText,
  });
}
