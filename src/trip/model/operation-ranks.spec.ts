import { Operation } from './operation';
import { rankOperations } from './operation-ranks';

it('numbers hauls that ended in one minute by their starts, in whatever order they are listed', () => {
  const haul = (id: number, startDateTime: string, endDateTime = '2026-07-08T12:00:00Z') =>
    Operation.fromObject({ id, startDateTime, endDateTime });
  const hauls = [
    haul(3, '2026-07-08T11:00:00Z'),
    haul(2, '2026-07-08T08:00:00Z'),
    haul(1, '2026-07-08T09:00:00Z', '2026-07-08T10:00:00Z'),
  ];
  rankOperations(hauls, 'startDateTime', 'desc');
  expect(hauls.map(({ id, rankOrderOnPeriod }) => [id, rankOrderOnPeriod])).toEqual([
    [3, 3],
    [2, 2],
    [1, 1],
  ]);
});
