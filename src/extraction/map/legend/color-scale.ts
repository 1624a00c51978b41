import { isNilOrBlank } from '@core/functions';
import { RgbArray } from '@core/functions/colors';
import { ColorName, NAMED_COLORS } from './color';
import { createColorGradient, GradientOptions } from './color-gradient';

export interface ScaleOptions extends Omit<GradientOptions, 'format'> {
  /** A colour on the way from the first to the last. */
  mainColor?: RgbArray;
  mainColorIndex?: number;
  min?: number;
  max?: number;
  /** The last colour is for values from the maximum on. */
  upperMax?: boolean;
  /** How the labels write a number. */
  toText?: (bound: number) => string;
}

export interface LegendItem {
  color: string;
  label: string;
}

/** Divides a range of values into classes of equal width, each with its colour. */
export class ColorScale {
  static default(): ColorScale {
    return ColorScale.custom(25);
  }

  /** Always the same colour. */
  static fix(count = 25, name: ColorName = 'primary'): string[] {
    return new Array<string>(count || 25).fill(NAMED_COLORS[name].rgba(0.5));
  }

  /** From the start colour, by the main colour if there is one, to the end colour. */
  static custom(count: number, options: ScaleOptions = {}): ColorScale {
    const { opacity, startColor = [255, 255, 190], endColor = [255, 0, 0], mainColor } = options;
    const last = count - 1;
    const { mainColorIndex } = options;
    const mainIndex = mainColorIndex && mainColorIndex < last ? mainColorIndex : last;
    const gradient = (size: number, from: RgbArray, to: RgbArray) =>
      createColorGradient(size, { opacity, startColor: from, endColor: to });
    if (!mainColor) return new ColorScale(gradient(count, startColor, endColor), options);
    const colors = gradient(mainIndex + 1, startColor, mainColor);
    if (mainIndex < last) colors.push(...gradient(count - mainIndex, mainColor, endColor));
    return new ColorScale(colors, options);
  }

  readonly min: number;
  readonly max: number;
  readonly legend: { items: LegendItem[] };
  /** Where each class begins. */
  private readonly bounds: number[];
  private readonly toText: (bound: number) => string;

  constructor(
    readonly colorArray: string[],
    { min, max, upperMax, toText = String }: ScaleOptions = {},
  ) {
    this.toText = toText;
    const classCount = upperMax ? colorArray.length - 1 : colorArray.length;
    this.min = min || 0;
    this.max = max || classCount;
    const width = (this.max - this.min) / classCount;
    const precision = width < 1 ? 100 : 1;
    this.bounds = colorArray.map(
      (_, index) => Math.round((this.min + index * width) * precision) / precision,
    );
    this.legend = {
      items: colorArray.map((color, index) => ({ color, label: this.getLabel(index) })),
    };
  }

  /** That of the last class whose beginning the value reaches. Nothing for a missing value. */
  getValueColor(value: unknown): string | undefined {
    if (isNilOrBlank(value) || Number.isNaN(Number(value))) return undefined;
    const index = this.bounds.findLastIndex((bound) => Number(value) >= bound);
    return this.colorArray[Math.max(index, 0)];
  }

  private getLabel(index: number): string {
    const [start, end] = this.bounds.slice(index, index + 2).map((bound) => this.toText(bound));
    if (end === undefined) return ` >= ${start}`;
    // The first class also has what lies below the scale.
    if (index === 0 && this.min > 0) return ` < ${end}`;
    return `${start} - ${end}`;
  }
}
