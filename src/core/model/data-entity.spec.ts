import {
  COPY_LOCALLY_AS_OBJECT_OPTIONS,
  DataEntity,
  SAVE_AS_OBJECT_OPTIONS,
  SAVE_OPTIMISTIC_AS_OBJECT_OPTIONS,
} from '.';

const updateDate = '2021-03-04T08:05:00.000Z';

function json(id: number, options: object): unknown {
  const entity = new DataEntity();
  entity.fromObject({
    id,
    updateDate,
    __typename: 'TripVO',
    recorderDepartment: { id: 2, label: 'D' },
    qualificationComments: '',
    qualityFlagId: 0,
  });
  return JSON.parse(JSON.stringify(entity.asObject(options)));
}

it('is sent with what the server needs', () => {
  expect(json(120, SAVE_AS_OBJECT_OPTIONS)).toEqual({
    id: 120,
    updateDate,
    recorderDepartment: { id: 2 },
    qualityFlagId: 0,
  });
  expect(json(120, SAVE_OPTIMISTIC_AS_OBJECT_OPTIONS)).toMatchObject({
    recorderDepartment: { id: 2, label: 'D' },
  });
});

it('is copied to the device as a new record', () => {
  const copy = json(120, COPY_LOCALLY_AS_OBJECT_OPTIONS);
  expect(copy).toMatchObject({ __typename: 'TripVO' });
  expect(copy).not.toHaveProperty('id');
  expect(copy).not.toHaveProperty('updateDate');
  const withId = json(120, { ...COPY_LOCALLY_AS_OBJECT_OPTIONS, keepRemoteId: true });
  expect(withId).toHaveProperty('id', 120);
  expect(withId).not.toHaveProperty('updateDate');
  const localCopy = json(-4, COPY_LOCALLY_AS_OBJECT_OPTIONS);
  expect(localCopy).not.toHaveProperty('id');
  expect(localCopy).toHaveProperty('updateDate', updateDate);
});
