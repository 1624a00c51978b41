import dayjs from 'dayjs';
import { isNil } from '@core/functions';
import { CellValue, ExtractionColumn } from '@extraction/model/extraction-column';
import { ExtractionResult } from '@extraction/model/extraction-result';

interface Texts {
  yes: string;
  no: string;
  datePattern: string;
}

/**
 * What the cells show, made once for each answer: a page can have 20,000. Dates stay in UTC, as in the file; a criterion
 * on a day finds those that show this day.
 */
export function toCellTexts({ rows, columns }: ExtractionResult, texts: Texts): string[][] {
  return (rows ?? []).map((row) =>
    (columns ?? []).map((column, index) => toText(row[index], column, texts)),
  );
}

function toText(value: CellValue | undefined, { type }: ExtractionColumn, texts: Texts): string {
  if (isNil(value)) return '';
  if (typeof value === 'boolean') return value ? texts.yes : texts.no;
  const date = type === 'date' ? dayjs.utc(value) : undefined;
  return date?.isValid() ? date.format(texts.datePattern) : String(value);
}
