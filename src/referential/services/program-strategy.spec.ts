import { StatusIds } from '@core/model';
import { strategyOf } from './program-strategy';

describe('strategyOf', () => {
  const lastYear = { label: 'LAST-YEAR', statusId: StatusIds.DISABLE };
  const thisYear = { label: 'THIS-YEAR', statusId: StatusIds.ENABLE };

  it.each([
    ['the first one in use', [lastYear, thisYear], undefined, thisYear],
    ['the first of all when none is in use', [lastYear], undefined, lastYear],
    [
      'the one that a record names, whatever became of it',
      [thisYear, lastYear],
      'LAST-YEAR',
      lastYear,
    ],
  ])('gives %s', (_, strategies, label, expected) => {
    expect(strategyOf({ strategies }, label)).toBe(expected);
  });
});
