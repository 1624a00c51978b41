import dayjs from 'dayjs';
import { LatLongFormat } from '@core/config/environment';
// Brings the languages.
import './dates';

export const LAT_LONG_FORMATS: readonly LatLongFormat[] = ['DDMMSS', 'DDMM', 'DD'];
export const DEFAULT_LAT_LONG_MAX_DECIMALS = 3;

export interface LatLongFormatOptions {
  pattern?: LatLongFormat;
  /** Decimals of the last component. */
  maxDecimals?: number;
  /** Pads the text to the layout of the masked input; none for plain display. */
  placeholderChar?: string;
  /** True when the sign, or the hemisphere, is shown elsewhere. */
  hideSign?: boolean;
}

/** As the language of the interface writes numbers. */
export function decimalMark(): string {
  return (0.5).toLocaleString(dayjs.locale()).charAt(1);
}

/** Gives an empty text without a value. */
export function formatLatitude(
  value: number | null | undefined,
  options?: LatLongFormatOptions,
): string {
  return format(value, false, options);
}

export function formatLongitude(
  value: number | null | undefined,
  options?: LatLongFormatOptions,
): string {
  return format(value, true, options);
}

/** Decimal degrees, or NaN when the text holds no degrees. */
export function parseLatitudeOrLongitude(
  text: string,
  pattern: LatLongFormat,
  maxDecimals?: number,
  placeholderChar = '_',
): number {
  const parts = text
    .replaceAll(placeholderChar, '')
    .replace(/[\s+]/g, '')
    .split(/[^\p{L}\d_.,-]+/u);
  const [degrees, minutes, seconds] = parts.map((part) => parseFloat(part.replaceAll(',', '.')));
  if (isNaN(degrees)) {
    console.debug(`parseLatitudeOrLongitude ${text} -> Invalid degrees (NaN). Parts found:`, parts);
    return NaN;
  }
  if (pattern === 'DD') return round(degrees, maxDecimals);

  const withSeconds = pattern === 'DDMMSS';
  if (minutes >= 60 || (withSeconds && seconds >= 60)) return NaN;
  const size = Math.abs(degrees) + (minutes || 0) / 60 + ((withSeconds && seconds) || 0) / 3600;
  const last = withSeconds ? 2 : 1;
  // The letter may follow its number directly: 47°30.5S.
  const letter = parts[last + 1] || parts[last]?.replace(/^[\d.,-]+/, '');
  const negative = parts[0].startsWith('-') || /^[sw]$/i.test(letter ?? '');
  return round(negative ? -size : size, maxDecimals);
}

function format(
  value: number | null | undefined,
  longitude: boolean,
  options: LatLongFormatOptions = {},
): string {
  if (value == null || isNaN(value)) return '';
  const { pattern = 'DDMM', placeholderChar = '', hideSign = false } = options;
  const maxDecimals = options.maxDecimals ?? DEFAULT_LAT_LONG_MAX_DECIMALS;
  const width = longitude ? 3 : 2;
  const size = Math.abs(value);
  if (pattern === 'DD') {
    const sign = (value < 0 ? '-' : '+') + (placeholderChar && !longitude ? ' ' : '');
    const degrees = toText(round(size, maxDecimals), width, maxDecimals, placeholderChar);
    return `${hideSign ? '' : sign}${degrees}°`;
  }

  const [degrees, minutes, seconds] = split(size, pattern, maxDecimals);
  const letter = (longitude ? 'EW' : 'NS')[value < 0 ? 1 : 0];
  return [
    `${toText(degrees, width, 0, placeholderChar)}°`,
    `${toText(minutes, 2, pattern === 'DDMM' ? maxDecimals : 0, placeholderChar)}'`,
    ...(pattern === 'DDMMSS' ? [`${toText(seconds, 2, maxDecimals, placeholderChar)}"`] : []),
    ...(hideSign ? [] : [letter]),
  ].join(' ');
}

/** Rounds the last component and carries 60 into the one before. */
function split(
  size: number,
  pattern: LatLongFormat,
  maxDecimals: number,
): [degrees: number, minutes: number, seconds: number] {
  let degrees = Math.floor(size);
  let minutes = (size - degrees) * 60;
  let seconds = 0;
  if (pattern === 'DDMMSS') {
    seconds = round((minutes % 1) * 60, maxDecimals);
    minutes = Math.floor(minutes);
  } else {
    minutes = round(minutes, maxDecimals);
  }
  if (seconds >= 60) {
    seconds -= 60;
    minutes++;
  }
  if (minutes >= 60) {
    minutes -= 60;
    degrees++;
  }
  return [degrees, minutes, seconds];
}

/** Without exponent and trailing zeros; padded to a fixed layout when there is a placeholder. */
function toText(value: number, width: number, decimals: number, placeholder: string): string {
  const [whole, digits = ''] = value.toFixed(decimals).split('.');
  const fraction = digits.replace(/0+$/, '');
  const mark = decimalMark();
  if (!placeholder) return fraction ? whole + mark + fraction : whole;
  const padded = whole.padStart(width, placeholder);
  return decimals > 0 ? padded + mark + fraction.padEnd(decimals, placeholder) : padded;
}

/** Rounds the magnitude, so that south and west mirror north and east. */
function round(value: number, decimals?: number): number {
  if (decimals == null || decimals < 0) return value;
  const factor = 10 ** decimals;
  return (Math.sign(value) * Math.trunc(Math.abs(value) * factor + 0.5)) / factor;
}
