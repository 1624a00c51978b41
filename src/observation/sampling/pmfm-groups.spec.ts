/*
 * Checks, on one shared set of PMFMs and groups, how columns are ordered and numbered by group and
 * which titles stand over them.
 */
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { listGroupColumns, sortByGroup } from './pmfm-groups';

/**
 * 20 is listed twice and 99 nowhere: LENGTH comes before AGE and keeps 20, while 99 falls to
 * OTHER. The empty SEX takes no number.
 */
const GROUPS = { WEIGHT: [10], LENGTH: [20, 21], SEX: [], AGE: [30, 20] };
const pmfms = [30, 20, 21, 10, 99].map((id) => DenormalizedPmfmStrategy.fromObject({ id }));

it('puts quantities into the order of their groups, each once, and leaves the given ones alone', () => {
  const sorted = sortByGroup(pmfms, GROUPS).map(({ id, rankOrder }) => [id, rankOrder]);
  expect(sorted).toEqual([
    [10, 1],
    [20, 2],
    [21, 2],
    [30, 3],
    [99, 4],
  ]);
  expect(pmfms.some(({ rankOrder }) => rankOrder)).toBe(false);
});

it('puts the title of a group over its columns, without the hidden ones', () => {
  // With 20 hidden, LENGTH is left with 21 alone, so its title spans one column, not two.
  const shown = pmfms.map((pmfm) => Object.assign(pmfm.clone(), { hidden: pmfm.id === 20 }));
  const columns = listGroupColumns(sortByGroup(shown, GROUPS), GROUPS, 'TABLE.');
  expect(columns.map(({ key, name, colSpan }) => [key, name, colSpan])).toEqual([
    ['10', 'TABLE.WEIGHT', 1],
    ['21', 'TABLE.LENGTH', 1],
    ['30', 'TABLE.AGE', 1],
    ['99', 'TABLE.OTHER', 1],
  ]);
});
