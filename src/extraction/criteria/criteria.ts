import { isNil, isNotNil } from '@core/functions';
import {
  Criterion,
  CriterionOperator,
  ExtractionFilter,
  isNotEmptyCriterion,
} from '@extraction/model/extraction-filter';
import { splitValues } from './value-list';

type Field = 'name' | 'value' | 'endValue';

/** How a field for days writes one. */
const START_OF_DAY = 'T00:00:00.000Z';
const END_OF_DAY = 'T23:59:59.999Z';

/** What a criterion needs besides what the user has begun to fill. A row that nobody has touched needs nothing. */
export function findMissing(criterion: Criterion): Field[] {
  const { name, operator, value, endValue } = criterion;
  const takesValue = operator !== 'NULL' && operator !== 'NOT NULL';
  const takesEnd = operator === 'BETWEEN';
  if (takesValue && !name && !hasValue(value) && !(takesEnd && hasValue(endValue))) return [];
  const missing: [Field, boolean][] = [
    ['name', !name],
    ['value', takesValue && !hasValue(value)],
    ['endValue', takesEnd && !hasValue(endValue)],
  ];
  return missing.filter(([, isMissing]) => isMissing).map(([field]) => field);
}

function hasValue(value: unknown): boolean {
  return isNotNil(value) && splitValues(String(value)).length > 0;
}

/** The criteria as the server takes them: with texts for all values, lists for several, and days as periods. */
export function prepareFilter({ sheetName, criteria }: ExtractionFilter): ExtractionFilter {
  return {
    sheetName,
    criteria: (criteria ?? [])
      .filter((criterion) => isNotEmptyCriterion(criterion) && !findMissing(criterion).length)
      .map((criterion) => ({
        name: criterion.name,
        sheetName: criterion.sheetName,
        ...prepareValues(criterion),
      })),
  };
}

function prepareValues({ operator, value, endValue }: Criterion): Criterion {
  const text = String(value);
  switch (operator) {
    case 'NULL':
    case 'NOT NULL':
      return { operator };
    case 'BETWEEN':
      return { operator, values: [toStart(text), toEnd(String(endValue))] };
    case '>':
    case '<=':
      return { operator, value: toEnd(text) };
    case '<':
    case '>=':
      return { operator, value: toStart(text) };
    case '!=':
      return prepareList(text, '!=', 'NOT IN');
    default:
      return text.endsWith(START_OF_DAY)
        ? { operator: 'BETWEEN', values: [text, toEnd(text)] }
        : prepareList(text, '=', 'IN');
  }
}

function prepareList(text: string, one: CriterionOperator, several: CriterionOperator): Criterion {
  const values = splitValues(text);
  return values.length > 1 ? { operator: several, values } : { operator: one, value: values[0] };
}

/** Decimal commas are for people. A value that was clicked has quotation marks where it would look like a list. */
function toStart(text: string): string {
  const values = splitValues(text);
  const value = values.length === 1 ? values[0] : text.trim();
  return /^-?\d+,\d+$/.test(value) ? value.replace(',', '.') : value;
}

function toEnd(text: string): string {
  return toStart(text).replace(START_OF_DAY, END_OF_DAY);
}

const CRITERION =
  /^(?:([^.=<>!]+)\.)?([^.=<>!]+?)(!=|>=|<=|=|>|<|BETWEEN|NOT NULL|NULL)([^:]*)(?::(.*))?$/;

/** For an address: "year=2019;HL.weight>10" names the column of another sheet with that sheet. */
export function writeCriteria(criteria: Criterion[], sheetName: string): string {
  return criteria
    .filter((criterion) => criterion.name && isNotEmptyCriterion(criterion))
    .map(({ name, operator, value, endValue, sheetName: sheet }) => {
      const prefix = sheet && sheet !== sheetName ? `${sheet}.` : '';
      const end = operator === 'BETWEEN' ? `:${encode(endValue)}` : '';
      return `${prefix}${name}${operator}${encode(value)}${end}`;
    })
    .join(';');
}

/** What cannot be read is left out, and what lacks a value: it would keep a page from showing anything. */
export function readCriteria(text: string, sheetName: string): Criterion[] {
  return text
    .split(';')
    .map((criterion) => CRITERION.exec(criterion))
    .filter(isNotNil)
    .map(([, sheet, name, operator, value, endValue]) => ({
      name,
      operator: operator as CriterionOperator,
      value: decode(value),
      endValue: decode(endValue),
      sheetName: sheet ?? sheetName,
    }))
    .filter((criterion) => !findMissing(criterion).length);
}

function encode(value: unknown): string {
  return isNil(value) ? '' : String(value).replace(/[%;:=]/g, encodeURIComponent);
}

function decode(text: string | undefined): string | null {
  return text ? text.replace(/%(25|3A|3B|3D)/g, decodeURIComponent) : null;
}
