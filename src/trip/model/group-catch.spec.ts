import { EntitySource } from '@core/model';
import { gearsOf } from './group-catch';
import { OperationGroup } from './operation-group';
import { Trip } from './trip';

it('keeps each gear of a landed trip once, with those that no effort has ever had', () => {
  const gear = (id: number | undefined, rankOrder: number, gearId = rankOrder) => ({
    id,
    rankOrder,
    gear: { id: gearId },
  });
  const [shared, corrected, spare] = [gear(11, 1), gear(12, 2), gear(13, 3)];
  const trip = Trip.fromObject({
    gears: [shared, corrected, spare],
    operationGroups: [shared, shared, corrected].map((physicalGear) => ({ physicalGear })),
  } as EntitySource<Trip>);
  const groups = [shared, shared, gear(undefined, 2, 9)].map((physicalGear) =>
    OperationGroup.fromObject({ physicalGear }),
  );
  expect(gearsOf(groups, trip)).toMatchObject([shared, { gear: { id: 9 } }, spare]);
});
