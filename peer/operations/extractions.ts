/*
 * Answers questions about catches as rows, CSV files, map cells and totals by category, and saves
 * the products that narrow them. A question names a type by category and label; the criteria
 * stored with that type are joined with those of the question and applied to rows computed from
 * the current data. Aggregations group the rows so found by the columns of a strata. Finding the
 * type comes before selecting rows, so a product hidden from the caller fails there. Written files
 * wait in memory until they are fetched by name.
 */
import { randomUUID } from 'node:crypto';
import { numberChildren, type Child } from '../children';
import { Status, type Context } from '../context';
import { Codes, codedError } from '../errors';
import {
  columnsOf,
  groupBy,
  requireColumn,
  rowsOf,
  select,
  SHEETS,
  sort,
  type Cell,
  type Criterion,
  type Filter,
  type Row,
} from '../extraction-rows';
import type { Page } from '../lists';
import { save, type Input } from '../records';
import type { Doc } from '../store';

/**
 * One layer of a map: the sheet to read, the columns to group by in space, time and category, and
 * the column to add up or average.
 */
interface Strata {
  sheetName: string;
  spatialColumnName: string;
  timeColumnName: string;
  aggColumnName: string;
  aggFunction: string;
  techColumnName?: string | null;
}

interface Product extends Doc {
  category: string;
  label: string;
  sheetNames: string[];
  isSpatial?: boolean;
  /** JSON text. */
  filter?: string;
  stratum?: Strata[];
}

/**
 * Layers arrive as plain children, because they get their numbers when the product is saved.
 */
type TypeInput = Input &
  Partial<Pick<Product, 'category' | 'filter'>> & { stratum?: Child[] | null };

interface Question extends Page {
  type?: { category?: string; label?: string } | null;
  filter?: Filter | null;
  strata?: Strata | null;
}

/**
 * Built in rather than stored. Its id is negative, which a save takes for a new record, so sending
 * this type back makes a product instead of changing it.
 */
const CATCHES: Product = {
  id: -1,
  category: 'LIVE',
  label: 'catches',
  name: 'Catches at sea',
  description: 'The operations of **all trips**, and what each has caught.',
  version: '1.0',
  sheetNames: Object.keys(SHEETS),
  isSpatial: false,
  statusId: Status.ENABLE,
};

/** What a new product for the map shows until somebody chooses its layers. */
export const FIRST_LAYER = {
  sheetName: 'CT',
  isDefault: true,
  timeColumnName: 'year',
  spatialColumnName: 'square',
  aggColumnName: 'weight',
  aggFunction: 'SUM',
  techColumnName: 'species',
};

/** A product for supervisors alone is as good as absent for others. */
function productsFor(context: Context): Product[] {
  return context.store
    .all<Product>('Product extraction')
    .filter(({ statusId }) => statusId === Status.ENABLE || context.has('SUPERVISOR'));
}

/**
 * Category and label must both match. A product that the caller may not see gives the same error
 * as one that doesn't exist.
 */
function findType(context: Context, { type }: Question): Product {
  const found = [CATCHES, ...productsFor(context)].find(
    ({ category, label }) => category === type?.category && label === type.label,
  );
  if (!found) throw codedError(Codes.NOT_FOUND, `No extraction "${type?.category} ${type?.label}"`);
  return found;
}

/** Those of a product, and on top of them those of a filter. */
function criteriaOf(type: Product, filter?: Filter | null): Criterion[] {
  // A criterion without a sheet takes that of the filter it came in. This is settled before the
  // two lists are joined, so the sheet of the question never changes the meaning of a stored
  // criterion.
  const stored: Filter = JSON.parse(type.filter ?? '{}');
  return [stored, filter].flatMap((part) =>
    (part?.criteria ?? []).map((criterion) => ({
      ...criterion,
      sheetName: criterion.sheetName ?? part?.sheetName,
    })),
  );
}

/** A product has no rows of its own: it is a filter over today's. */
function find(context: Context, question: Question, sheetName: string): Row[] {
  return select(context, sheetName, criteriaOf(findType(context, question), question.filter));
}

/**
 * Offset 150 with size 150 gives the items 150 to 299. A negative size gives everything from the
 * offset on, and no size means 100.
 */
function pageOf<T>(items: T[], page: Page): T[] {
  const offset = page.offset ?? 0;
  const size = page.size ?? 100;
  return items.slice(offset, size < 0 ? undefined : offset + size);
}

/** The aggregated value for each different value of some columns, in the order in which these appear. */
function aggregate(
  context: Context,
  question: Question,
  by: (strata: Strata) => string[],
): Map<string, number> {
  const { strata } = question;
  if (!strata) throw codedError(Codes.BAD_REQUEST, 'No strata');
  // Names are checked against the unfiltered rows, so a known column is accepted even when the
  // filter leaves nothing to aggregate.
  const all = rowsOf(context, strata.sheetName);
  const columns = by(strata).map((name) => requireColumn(all, name));
  const value = requireColumn(all, strata.aggColumnName);
  if (!/^(SUM|AVG)$/.test(strata.aggFunction)) {
    throw codedError(Codes.BAD_REQUEST, `Can't compute "${strata.aggFunction}"`);
  }
  // A row without a value or a group is left out. A null weight would otherwise count as 0, which
  // does no harm to a sum but pulls an average down: 4 and null would give 2 instead of 4.
  const rows = find(context, question, strata.sheetName).filter((row) =>
    [...columns, value].every((name) => row[name] !== null),
  );
  // With two columns the key reads like "HKE|2026"; with one it is the plain value, which the map
  // cells rely on to get their square back.
  const groups = groupBy(rows, (row) => columns.map((name) => row[name]).join('|'));
  return new Map(
    [...groups].map(([key, group]) => {
      const sum = group.reduce((total, row) => total + Number(row[value]), 0);
      // Rounded to hundredths after the whole group is added up, so 1, 2 and 2 average to 1.67.
      const result = strata.aggFunction === 'AVG' ? sum / group.length : sum;
      return [key, Math.round(result * 100) / 100];
    }),
  );
}

/**
 * A square is named by its south-west corner, latitude first, and is half a degree wide and high:
 * "46.5 -2" reaches to 47 and -1.5. GeoJSON wants longitude first and a ring that ends on the
 * point where it began.
 */
function toFeature(square: string, name: string, value: number) {
  const [south, west] = square.split(' ').map(Number);
  const [north, east] = [south + 0.5, west + 0.5];
  const ring = [[west, south], [east, south], [east, north], [west, north], [west, south]]; // prettier-ignore
  return {
    type: 'Feature',
    geometry: { type: 'Polygon', coordinates: [ring] },
    properties: { square, [name]: value },
  };
}

/**
 * A cell with a comma, a quote or a line feed is put in quotes, and quotes inside it are doubled.
 * Null becomes an empty cell.
 */
function toCsv(rows: Cell[][]): string {
  const write = (cell: Cell) =>
    /[",\n]/.test(String(cell)) ? `"${String(cell).replaceAll('"', '""')}"` : String(cell ?? '');
  return rows.map((row) => row.map(write).join(',')).join('\r\n');
}

const files = new Map<string, string>();

/** What `extractionFile` has written. Browsers fetch it without a login: only its name protects it. */
export function extractionFile(name: string): string | undefined {
  return files.get(name);
}

function saveProduct(
  context: Context,
  { type, filter }: { type: TypeInput; filter?: Filter | null },
  stratum?: Child[],
): Product {
  const { store } = context;
  // Clients may send a negative id for a record that isn't stored yet.
  const isNew = type.id == null || type.id < 0;
  // Cuts the last dash and what follows: "catches-1" gives "catches", and "catches-7-1" gives
  // "catches-7", the label of the product it is made from. A label without a dash stays whole.
  const format = type.label?.replace(/-[^-]*$/, '') ?? CATCHES.label;
  // A product made of another one has no more rows than that.
  const origin = isNew && productsFor(context).find(({ label }) => label === format);
  // Joined criteria carry their own sheets, since the sheet names of the two filters are lost
  // here. Without an origin the filter is stored as sent, and if there is none the field is left
  // out below.
  const kept = origin ? { criteria: criteriaOf(origin, filter) } : filter;
  // The number at the end of a new label comes from the store, whatever number the client sent.
  // The label of a stored product is taken as sent.
  return save<Product>(context, 'Product extraction', {
    ...type,
    category: 'PRODUCT',
    label: isNew ? `${format}-${store.nextId('Product extraction')}` : type.label,
    sheetNames: CATCHES.sheetNames,
    ...(kept && { filter: JSON.stringify(kept) }),
    ...(stratum && { stratum: numberChildren(store, 'AggregationStrata', stratum, store.now()) }),
  });
}

export const extractionOperations = {
  extractionTypes: (_args: unknown, context: Context) => [CATCHES, ...productsFor(context)],

  extractionRows(question: Question, context: Context) {
    const sheetName = question.filter?.sheetName ?? CATCHES.sheetNames[0];
    // Taken from the unfiltered rows, so that an empty answer still has its columns.
    const columns = columnsOf(rowsOf(context, sheetName));
    const found = find(context, question, sheetName);
    const rows = pageOf(sort(found, question.sortBy, question.sortDirection), question);
    // The total counts what was found before paging. Cells go out without names, so the keys of a
    // row have to stand in the order of the columns.
    return { columns, rows: rows.map(Object.values), total: found.length };
  },

  extractionFile(question: Question, context: Context): string {
    const sheets = findType(context, question).sheetNames.map((sheetName) => {
      // Each sheet starts with a line for its name and one for its columns. The files have no
      // paging.
      const names = columnsOf(rowsOf(context, sheetName)).map(({ columnName }) => columnName);
      return toCsv([[sheetName], names, ...find(context, question, sheetName).map(Object.values)]);
    });
    const name = `${randomUUID()}.csv`;
    files.set(name, sheets.join('\r\n\r\n'));
    return `/download/${name}`;
  },

  aggregationType: ({ id }: { id: number }, context: Context) =>
    productsFor(context).find((product) => product.id === id),

  aggregationTypes(
    { filter }: { filter?: { statusIds?: number[]; isSpatial?: boolean } | null },
    context: Context,
  ) {
    // The visible products are narrowed further, so asking for a status doesn't reveal a hidden
    // one. A product that doesn't say whether it is spatial counts as not spatial.
    const { statusIds, isSpatial } = filter ?? {};
    return productsFor(context).filter(
      (product) =>
        (!statusIds || statusIds.includes(product.statusId!)) &&
        (isSpatial == null || !!product.isSpatial === isSpatial),
    );
  },

  aggregationColumns({ type, sheet }: Question & { sheet?: string }, context: Context) {
    // Values come from the rows that the type lets through, but columns from the unfiltered ones.
    // A column with nothing but nulls is listed with no values.
    const rows = find(context, { type }, sheet ?? CATCHES.sheetNames[0]);
    return columnsOf(rowsOf(context, sheet ?? CATCHES.sheetNames[0])).map((column) => ({
      ...column,
      values: [...new Set(rows.map((row) => row[column.columnName]))]
        .filter((cell) => cell !== null)
        .sort((a, b) => (a < b ? -1 : 1)),
    }));
  },

  aggregationGeoJson(question: Question, context: Context) {
    const cells = aggregate(context, question, ({ spatialColumnName }) => [spatialColumnName]);
    // Safe to assert only after the aggregation, which refuses a question without strata.
    const { spatialColumnName, aggColumnName } = question.strata!;
    if (spatialColumnName !== 'square') {
      throw codedError(Codes.BAD_REQUEST, `"${spatialColumnName}" has no shapes`);
    }
    // Cells have just these two fields, so an answer can be sorted by the square or by the
    // aggregated column.
    const rows = [...cells].map(([square, value]) => ({ square, [aggColumnName]: value }));
    const page = pageOf(sort(rows, question.sortBy, question.sortDirection), question);
    return {
      type: 'FeatureCollection',
      features: page.map((row) =>
        toFeature(String(row['square']), aggColumnName, Number(row[aggColumnName])),
      ),
    };
  },

  aggregationTech: (question: Question, context: Context) => ({
    data: Object.fromEntries(
      aggregate(context, question, ({ techColumnName }) => [techColumnName ?? '']),
    ),
  }),

  // Groups by category and time together, so that one scale fits each period: 10 in one year and
  // 30 in the next give 10 and 30, not a single 40.
  aggregationTechMinMax(question: Question, context: Context) {
    const values = aggregate(context, question, ({ techColumnName, timeColumnName }) => [
      techColumnName ?? '',
      timeColumnName,
    ]);
    // Without values the minimum would be Infinity and the maximum -Infinity, which JSON can't
    // express.
    if (!values.size) return null;
    return { min: Math.min(...values.values()), max: Math.max(...values.values()) };
  },

  saveExtraction: (args: { type: TypeInput; filter?: Filter | null }, context: Context) =>
    saveProduct(context, args),

  saveAggregation(args: { type: TypeInput; filter?: Filter | null }, context: Context) {
    const { id, stratum } = args.type;
    const isNew = id == null || id < 0;
    // A stored product, or a new one that brings layers, is saved with the layers sent. A new one
    // without layers goes on below and gets the default layer, marked as spatial so that it is
    // found among the products for the map.
    if (!isNew || stratum?.length) return saveProduct(context, args, stratum ?? []);
    return saveProduct(context, { ...args, type: { ...args.type, isSpatial: true } }, [
      FIRST_LAYER,
    ]);
  },

  deleteAggregations({ ids }: { ids: number[] }, { store }: Context): boolean {
    ids.forEach((id) => store.remove('Product extraction', id));
    return true;
  },
};
