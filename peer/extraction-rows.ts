/*
 * Turns stored trips and their operations into flat rows, and filters, sorts and describes these.
 * A sheet is computed once for each store and kept until the store reports a change; select then
 * applies the criteria to the kept rows. Catch rows are built from operation rows, so both sheets
 * share the columns of place and time, and the trip links one sheet to the other. Callers get the
 * kept row objects themselves and must not change them.
 */
import { PmfmLabelPatterns } from '../src/core/model/model-constants';
import type { Context } from './context';
import { Codes, codedError } from './errors';
import type { Operation } from './operations/fishing-operations';
import type { Trip } from './operations/trips';
import { vesselAtDate, type Vessel } from './operations/vessels';
import type { Doc, Store } from './store';

/**
 * Null stands for an unknown value. Filters and sorting look for exactly null, so a row must not
 * hold undefined.
 */
export type Cell = string | number | boolean | null;
export type Row = Record<string, Cell>;

export interface Column {
  columnName: string;
  name: string;
  label: string;
  type: string;
  rankOrder: number;
}

/**
 * Without a sheetName it belongs to the sheet that is asked for. If both value and values are
 * given, values counts.
 */
export interface Criterion {
  sheetName?: string | null;
  name?: string | null;
  operator?: string | null;
  value?: string | null;
  values?: string[] | null;
}

export interface Filter {
  sheetName?: string | null;
  criteria?: Criterion[] | null;
}

interface Batch extends Doc {
  parentId?: number | null;
  taxonGroup?: Doc | null;
  samplingRatio?: number | null;
  measurementValues: Record<number, string>;
}

const HOUR = 3_600_000;

/** Everything that can be extracted: the operations of the trips, and what each has caught. */
export const SHEETS: Record<string, (context: Context) => Row[]> = {
  OP: (context) => operationRows(context).map(({ row }) => row),
  CT: (context) =>
    operationRows(context).flatMap(({ row, operation }) => catchRows(context, row, operation)),
};

function operationRows({ store }: Context): { row: Row; operation: Operation }[] {
  // Falls back to null, as undefined would slip past the checks for empty cells.
  const label = (kind: string, id: unknown) => store.get(kind, id)?.label ?? null;
  return store.all<Operation>('Operation').flatMap((operation) => {
    const trip = store.get<Trip>('Trip', operation.tripId);
    // An operation whose trip isn't stored gives no row.
    if (!trip) return [];
    const { startDateTime, physicalGearId } = operation;
    const vessel = store.get<Vessel>('Vessel', trip.vesselSnapshot.id);
    const port = store.get('Location', trip.departureLocation?.id);
    // Cut from the text, so the machine's time zone can't shift it: "2026-09-01T…" gives month 9
    // and quarter 3.
    const month = Number(startDateTime.slice(5, 7));
    const row = {
      trip: trip.id,
      vessel: (vessel && vesselAtDate(vessel, startDateTime).features?.exteriorMarking) ?? null,
      port: port ? `${port.name}, ${port.label?.slice(0, 2)}` : null,
      date: startDateTime,
      year: Number(startDateTime.slice(0, 4)),
      quarter: Math.ceil(month / 3),
      month,
      gear: label('Gear', trip.gears.find(({ id }) => id === physicalGearId)?.gear.id),
      square: squareOf(operation),
      fishing_time: fishingTimeOf(operation),
      operation_count: 1,
      has_catch: batchesOf(operation).some(({ parentId }) => parentId),
    };
    return [{ row, operation }];
  });
}

/** Each species, landed and discarded. */
function catchRows({ store }: Context, row: Row, operation: Operation): Row[] {
  // These describe the operation as a whole. Repeated on each of its catch rows, they would be
  // counted several times in a sum.
  const { fishing_time, operation_count, has_catch, ...place } = row;
  const batches = batchesOf(operation);
  const isWeighing = ({ label }: Doc) => PmfmLabelPatterns.BATCH_WEIGHT.test(label ?? '');
  const weighings = store.all('Pmfm').filter(isWeighing);
  return batches.flatMap((batch) => {
    // Only labels that end in ".LAN" or ".DIS" make a row. The species comes from the parent
    // batch, and a sample is known by its label: "X.LAN.%" belongs to "X.LAN".
    const [, part] = /\.(LAN|DIS)$/.exec(batch.label ?? '') ?? [];
    if (!part) return [];
    const group = batches.find(({ id }) => id === batch.parentId)?.taxonGroup;
    const sample = batches.find(({ label }) => label === `${batch.label}.%`);
    return [
      {
        ...place,
        species: store.get('TaxonGroup', group?.id)?.label ?? null,
        discard_or_landing: part,
        weight: weightOf(batch, weighings) ?? raise(sample, weighings),
      },
    ];
  });
}

function batchesOf(operation: Operation): Batch[] {
  return (operation['batches'] ?? []) as Batch[];
}

/** Measured, estimated or calculated. Nothing where fish were only counted: 0 kg would be a weight. */
function weightOf({ measurementValues }: Batch, weighings: Doc[]): number | null {
  // The first weighing with a text wins, in the order of the store. The text "0" counts as
  // measured, an empty one doesn't.
  const weighing = weighings.find(({ id }) => measurementValues[id]);
  return weighing ? Number(measurementValues[weighing.id]) : null;
}

/** The total that follows from a sample isn't stored. */
function raise(sample: Batch | undefined, weighings: Doc[]): number | null {
  const weight = sample && weightOf(sample, weighings);
  // Also keeps a ratio of 0 from being divided by.
  if (!weight || !sample.samplingRatio) return null;
  // Rounded to two digits: 2.5 at a ratio of 0.3 gives 8.33.
  return Math.round((100 * weight) / sample.samplingRatio) / 100;
}

/** Half a degree wide, named by its corner in the south-west. */
function squareOf(operation: Operation): string | null {
  const [start] = (operation['positions'] ?? []) as { latitude: number; longitude: number }[];
  // Rounds down, not towards zero, so that negative degrees get their south-western corner, too:
  // 47.7 gives "47.5" and -4.2 gives "-4.5".
  const corner = (degrees: number) => (Math.floor(degrees * 2) / 2).toFixed(1);
  return start ? `${corner(start.latitude)} ${corner(start.longitude)}` : null;
}

/**
 * In hours with two digits: 04:00 to 06:20 gives 2.33. An operation without an end has no time
 * yet.
 */
function fishingTimeOf({ startDateTime, endDateTime }: Operation): number | null {
  if (!endDateTime) return null;
  const hours = (Date.parse(String(endDateTime)) - Date.parse(startDateTime)) / HOUR;
  return Math.round(hours * 100) / 100;
}

/** Read off all rows of a sheet, so that an empty answer has them, too. */
export function columnsOf(rows: Row[]): Column[] {
  // The first row stands for all, since the rows of a sheet have the same keys in the same order.
  // Without rows there are no columns.
  return Object.keys(rows[0] ?? {}).map((columnName, index) => ({
    columnName,
    name: columnName,
    label: columnName,
    type: typeOf(rows, columnName),
    rankOrder: index + 1,
  }));
}

function typeOf(rows: Row[], name: string): string {
  // The first cell that isn't null decides. A column of nothing but nulls becomes "string".
  const cell = rows.find((row) => row[name] !== null)?.[name];
  if (typeof cell === 'number') {
    // One fraction makes the whole column "double": 1, null and 2.5 do, 1, null and 2 don't.
    const isWhole = rows.every((row) => row[name] === null || Number.isInteger(row[name]));
    return isWhole ? 'integer' : 'double';
  }
  if (typeof cell === 'boolean') return 'boolean';
  return /^\d{4}-\d\d-\d\dT/.test(String(cell)) ? 'date' : 'string';
}

/**
 * Null cells never get here, as filter sorts them out first; that is why "NOT NULL" can simply say
 * yes.
 */
const TESTS: Record<string, (cell: Cell, values: string[]) => boolean> = {
  '=': (cell, [value]) => compare(cell, value) === 0,
  '!=': (cell, [value]) => compare(cell, value) !== 0,
  '>': (cell, [value]) => compare(cell, value) > 0,
  '>=': (cell, [value]) => compare(cell, value) >= 0,
  '<': (cell, [value]) => compare(cell, value) < 0,
  '<=': (cell, [value]) => compare(cell, value) <= 0,
  BETWEEN: (cell, [start, end]) => compare(cell, start) >= 0 && compare(cell, end) <= 0,
  IN: (cell, values) => values.some((value) => compare(cell, value) === 0),
  'NOT IN': (cell, values) => values.every((value) => compare(cell, value) !== 0),
  'NOT NULL': () => true,
};

/** Criteria are texts, whatever the column holds. */
function compare(cell: Cell, value: string): number {
  // By value, so that 10 is more than "9"; as text it would come before. Dates are compared as
  // text, which is their order in time as long as they are written alike.
  if (typeof cell === 'number') return cell - Number(value);
  const text = String(cell);
  return text < value ? -1 : text > value ? 1 : 0;
}

/** The rows of a sheet that pass. Criteria on another sheet keep the trips that have such a row there. */
export function select(context: Context, sheetName: string, criteria: Criterion[]): Row[] {
  const bySheet = groupBy(criteria, (criterion) => criterion.sheetName || sheetName);
  // Criteria on the same other sheet have to be met by one row together. With a species asked for
  // in CT, OP keeps all operations of a matching trip, even those that didn't catch it.
  const trips = [...bySheet]
    .filter(([sheet]) => sheet !== sheetName)
    .map(([sheet, own]) => new Set(filter(rowsOf(context, sheet), own).map(({ trip }) => trip)));
  return filter(rowsOf(context, sheetName), bySheet.get(sheetName) ?? []).filter(({ trip }) =>
    trips.every((found) => found.has(trip)),
  );
}

/** The rows of each store's sheets, until a record changes. */
const computed = new WeakMap<Store, Map<string, Row[]>>();

/**
 * A sheet may use nothing of the context but its store: rows are kept for each store and handed to
 * whoever asks next.
 */
export function rowsOf(context: Context, sheetName: string | null | undefined): Row[] {
  const sheet = SHEETS[sheetName ?? ''];
  if (!sheetName || !sheet) throw codedError(Codes.BAD_REQUEST, `No sheet "${sheetName}"`);
  const { store } = context;
  let sheets = computed.get(store);
  if (!sheets) {
    sheets = new Map();
    computed.set(store, sheets);
    // Registered once, along with the store's map. The map is emptied but never removed, so the
    // lookup always finds it.
    store.onChange(() => computed.get(store)!.clear());
  }
  if (!sheets.has(sheetName)) sheets.set(sheetName, sheet(context));
  return sheets.get(sheetName)!;
}

function filter(rows: Row[], criteria: Criterion[]): Row[] {
  // Built before any row is looked at, so a faulty criterion fails even if the sheet is empty.
  const tests = criteria.map(({ name, operator, value, values }) => {
    const column = requireColumn(rows, name);
    // Handled apart, because the other tests refuse null cells.
    if (operator === 'NULL') return (row: Row) => row[column] === null;
    const test = TESTS[operator ?? ''];
    // An empty text is a value to compare with; only null and undefined count as none.
    const given = values ?? (value == null ? [] : [value]);
    if (!test || (!given.length && operator !== 'NOT NULL')) {
      throw codedError(Codes.BAD_REQUEST, `Can't filter by "${name} ${operator} ${given}"`);
    }
    // A null cell fails "!=" and "NOT IN" as well, as in SQL.
    return (row: Row) => row[column] !== null && test(row[column], given);
  });
  return rows.filter((row) => tests.every((test) => test(row)));
}

export function requireColumn(rows: Row[], name: string | null | undefined): string {
  // Without rows nothing tells the columns, so any name passes.
  if (name && (!rows.length || name in rows[0])) return name;
  throw codedError(Codes.BAD_REQUEST, `No column "${name}"`);
}

/** In the order of the data, unless a column is named. Rows that are equal there keep that order. */
export function sort(rows: Row[], by?: string | null, direction?: string | null): Row[] {
  if (!by) return rows;
  const column = requireColumn(rows, by);
  const sign = direction === 'desc' ? -1 : 1;
  const order = (a: Cell, b: Cell) => {
    // Nulls come first, and last when the direction is "desc", since the sign turns them around,
    // too.
    if (a === null || b === null) return Number(a !== null) - Number(b !== null);
    return a < b ? -1 : a > b ? 1 : 0;
  };
  // Sorts a copy, as the given list may be the one that is kept for the store.
  return rows.toSorted((a, b) => sign * order(a[column], b[column]));
}

/**
 * Groups come in the order in which their keys first appear, and items keep their order within a
 * group.
 */
export function groupBy<T>(items: T[], keyOf: (item: T) => string): Map<string, T[]> {
  const groups = new Map<string, T[]>();
  for (const item of items) {
    const key = keyOf(item);
    const group = groups.get(key);
    if (group) group.push(item);
    else groups.set(key, [item]);
  }
  return groups;
}
