/*
 * Checks how lists of values are split and joined, what a filter looks like once prepared, which
 * fields a criterion lacks, and whether criteria survive the way into an address and back. Most
 * rows build their criterion with one helper, so the tables show little more than operator and
 * values.
 */
import { Criterion } from '@extraction/model/extraction-filter';
import { findMissing, prepareFilter, readCriteria, writeCriteria } from './criteria';
import { addValue, splitValues } from './value-list';

const criterion = (operator: string, value?: unknown, endValue?: unknown): Criterion => ({
  name: 'port',
  operator: operator as Criterion['operator'],
  value,
  endValue,
  sheetName: 'OP',
});

describe('a list of values', () => {
  // A comma separates unless it is within quotation marks, where a doubled mark stands for one. A
  // mark inside an unquoted value, as in 12" mesh, is kept literally, and blank entries vanish.
  it.each([
    ['FRLRT, FRGVC,', ['FRLRT', 'FRGVC']],
    ['"Lorient, FR", Brest', ['Lorient, FR', 'Brest']],
    ['"12"" mesh", 12" mesh', ['12" mesh', '12" mesh']],
    [' , ,', []],
  ])('%s', (text, values) => expect(splitValues(text)).toEqual(values));

  it('gives back the values that were added', () => {
    const values = ['Lorient, FR', 'say "hi"', 0, false, ' x', '1.5'];
    // Built up from an empty text, one value at a time. 0 and false count as values, and
    // everything comes back as text, including the leading space of ' x'.
    const text = values.reduce<string>(addValue, '');
    expect(splitValues(text)).toEqual(values.map(String));
  });
});

describe('prepareFilter', () => {
  const day = '2026-07-06T00:00:00.000Z';
  const end = '2026-07-06T23:59:59.999Z';

  // An undefined result means that the criterion is left out. Days show how bounds depend on the
  // operator: '<=' reaches to the last millisecond of the day, while '<' stops at its start. With
  // '>' the text '1,5' is a decimal number, not a list.
  it.each<[Criterion, Partial<Criterion> | undefined]>([
    [criterion('=', 'A, B,'), { operator: 'IN', values: ['A', 'B'] }],
    [criterion('!=', 'A, B'), { operator: 'NOT IN', values: ['A', 'B'] }],
    [criterion('=', '"Lorient, FR"'), { operator: '=', value: 'Lorient, FR' }],
    [criterion('=', 0), { operator: '=', value: '0' }],
    [criterion('=', ' , '), undefined],
    [criterion('>', '1,5'), { operator: '>', value: '1.5' }],
    [criterion('=', day), { operator: 'BETWEEN', values: [day, end] }],
    [criterion('<=', day), { operator: '<=', value: end }],
    [criterion('<', day), { operator: '<', value: day }],
    [criterion('BETWEEN', day, day), { operator: 'BETWEEN', values: [day, end] }],
    [criterion('BETWEEN', 1), undefined],
    [criterion('NOT NULL'), { operator: 'NOT NULL' }],
    [{ ...criterion('=', 'A'), name: null }, undefined],
  ])('sends %o as %o', (given, sent) => {
    // Copied before the call, so that the last expectation can prove the given criterion
    // unchanged.
    const before = { ...given };
    expect(prepareFilter({ sheetName: 'CT', criteria: [given] })).toEqual({
      sheetName: 'CT',
      criteria: sent ? [{ name: 'port', sheetName: 'OP', ...sent }] : [],
    });
    expect(given).toEqual(before);
  });
});

// An untouched row lacks nothing, not even a name. The value 0 counts as filled, so BETWEEN from 0
// lacks just its end.
it.each<[Criterion, string[]]>([
  [{ operator: '=', value: null }, []],
  [{ operator: '=', value: 'A' }, ['name']],
  [{ name: 'port', operator: '=' }, ['value']],
  [{ name: 'port', operator: 'BETWEEN', value: 0 }, ['endValue']],
  [{ name: 'port', operator: 'NULL' }, []],
])('%o lacks %o', (given, missing) => expect(findMissing(given)).toEqual(missing));

it('reads from an address what it has written there', () => {
  // The mapping at the end turns undefined into null, which is what reading yields for an absent
  // value; toEqual() tells the two apart. The first value contains the separators themselves, so
  // it survives only if they are encoded.
  const criteria = [
    criterion('=', '50%; "a:b=c"'),
    criterion('!=', 'A'),
    criterion('>=', '-1.5'),
    criterion('BETWEEN', '2026-07-06T00:00:00.000Z', '2026-07-08T00:00:00.000Z'),
    criterion('NOT NULL'),
    { ...criterion('NULL'), sheetName: 'CT' },
  ].map(({ value = null, endValue = null, ...rest }) => ({ ...rest, value, endValue }));
  const text = writeCriteria(criteria, 'OP');
  // Only a sheet other than the one passed in is written as a prefix.
  expect(text).toContain(';CT.portNULL');
  expect(readCriteria(text, 'OP')).toEqual(criteria);
  // None of the three is kept: the first has no operator, the second no end after its colon, and
  // the third no value.
  expect(readCriteria('nonsense;weightBETWEEN5:;gear=', 'OP')).toEqual([]);
});
