/*
 * Checks how entities pass to their JSON form and back: which members stay, how dates are written,
 * and what a subclass adds.
 */
import dayjs from 'dayjs';
import { Department, Entity } from '.';

it('goes to JSON and back', () => {
  const entity = new Entity();
  entity.fromObject({ id: -3, updateDate: '2021-03-04T08:05:00.000+00:00', __typename: 'TripVO' });
  expect(dayjs.isDayjs(entity.updateDate)).toBe(true);
  const updateDate = '2021-03-04T08:05:00.000Z';
  expect(entity.asObject()).toEqual({ id: -3, updateDate });
  // The identifier goes because it is negative; the date stays, as no option here drops it.
  expect(entity.asObject({ keepLocalId: false, keepTypename: true })).toEqual({
    updateDate,
    __typename: 'TripVO',
  });
});

it('writes every date as text, also those of which its model says nothing', () => {
  class Trip extends Entity {
    departureDateTime = dayjs('2021-03-04T08:05:00Z');
    returnDateTime = new Date('2021-03-05T08:05:00Z');
  }
  // `toEqual` passes over undefined members, here the `updateDate` that `asObject` sets in any
  // case.
  expect(new Trip().asObject()).toEqual({
    departureDateTime: '2021-03-04T08:05:00.000Z',
    returnDateTime: '2021-03-05T08:05:00.000Z',
  });
});

it('keeps the identifier 0 and the type name of its class', () => {
  const department = Department.fromObject({ id: 0, entityName: 'Department' });
  expect(department).toMatchObject({ id: 0, __typename: 'DepartmentVO' });
  expect('entityName' in department).toBe(false);
  expect(department.clone()).toBeInstanceOf(Department);
});
