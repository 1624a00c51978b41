import {
  COPY_LOCALLY_AS_OBJECT_OPTIONS,
  EntitySource,
  PlainObject,
  SAVE_LOCALLY_AS_OBJECT_OPTIONS,
} from '@core/model';
import { Batch } from './batch';
import { Operation } from './operation';
import { takeIds } from './take-ids';
import { toServer } from '@data/model/to-server';
import { Trip } from './trip';

const AT_SEA = {
  id: -1,
  departureDateTime: '2026-05-01T05:00:00.000Z',
  returnDateTime: '2026-05-01T05:00:00.000Z',
  vesselSnapshot: { id: 9, name: 'Astrid' },
  gears: [
    { id: -2, rankOrder: 2, gear: { id: 8, label: 'GNS' } },
    { id: -1, rankOrder: 1, gear: { id: 7, label: 'OTB' }, measurementValues: { 50: '1.5' } },
  ],
  operations: [
    {
      id: -5,
      startDateTime: '2026-05-01T06:00:00.000Z',
      physicalGear: { id: -2, rankOrder: 2, gear: { id: 8 } },
      positions: [{ id: -1, dateTime: '2026-05-01T06:00:00.000Z', latitude: 0, longitude: -4 }],
      samples: [
        { id: -1, label: 'SURVIVAL_TEST#1', measurementValues: { 60: 'AB12' } },
        { id: -2, label: 'INDIVIDUAL_RELEASE#1', parentId: -1 },
      ],
      batches: [
        { id: -1, label: 'CATCH_BATCH' },
        { id: -2, label: 'SORTING_BATCH#1', parentId: -1, samplingRatio: 0.29 },
      ],
    },
  ],
} as unknown as EntitySource<Trip>;

describe('Trip', () => {
  it('hangs each operation on the very gear it was made with, and drops a return that is no later', () => {
    const trip = Trip.fromObject(AT_SEA);
    expect(trip.gears!.map(({ rankOrder }) => rankOrder)).toEqual([1, 2]);
    expect(trip.operations![0].physicalGear).toBe(trip.gears![1]);
    expect(trip.returnDateTime).toBeUndefined();
  });

  it('finds the gears again in a copy without numbers', () => {
    const source = JSON.parse(JSON.stringify(Trip.fromObject(AT_SEA).asObject())) as PlainObject;
    const withoutIds = JSON.parse(
      JSON.stringify(source, (name, value) => (name === 'id' && value < 0 ? undefined : value)),
    );
    const copy = Trip.fromObject(withoutIds);
    expect(copy.operations![0].physicalGear).toBe(copy.gears![1]);
  });

  it('is kept on the device and read again without a loss', () => {
    const options = { ...SAVE_LOCALLY_AS_OBJECT_OPTIONS, batchAsTree: false, sampleAsTree: false };
    const stored = Trip.fromObject(AT_SEA).asObject(options);
    const again = Trip.fromObject(JSON.parse(JSON.stringify(stored)));
    expect(JSON.parse(JSON.stringify(again.asObject(options)))).toEqual(
      JSON.parse(JSON.stringify(stored)),
    );
    const [operation] = again.operations!;
    expect(operation.samples.map(({ children }) => children.length)).toEqual([1]);
    expect(operation.catchBatch!.children[0].samplingRatio).toBe(0.29);
    expect(operation.startPosition!.latitude).toBe(0);
  });

  it('leaves the device without a number of it', () => {
    const sent = JSON.stringify(toServer(Trip.fromObject(AT_SEA)));
    expect(sent).not.toMatch(/"\w*[iI]d":-/);
    expect(sent).not.toMatch(/"parent"/);
    expect(sent).toContain('INDIVIDUAL_RELEASE#1');
  });

  it('gives each effort its gear, also when that is named by its number alone', () => {
    const { gears } = AT_SEA;
    const operationGroups = [{ physicalGearId: -2 }, { physicalGear: { gear: { id: 5 } } }];
    const trip = Trip.fromObject({ gears, operationGroups } as EntitySource<Trip>);
    const labels = trip.operationGroups.map(({ physicalGear }) => physicalGear!.gear!.id);
    expect(labels).toEqual([8, 5]);
  });

  it('shares nothing with its clone', () => {
    const trip = Trip.fromObject(AT_SEA);
    const clone = trip.clone();
    clone.operations![0].comments = 'changed';
    expect(trip.operations![0].comments).toBeUndefined();
    expect(trip.operations![0].physicalGear).toBe(trip.gears![1]);
    expect(clone.operations![0].physicalGear).toBe(clone.gears![1]);
  });
});

it('A copied operation names nothing of the one that it was copied from', () => {
  const operationId = 4;
  const original = Operation.fromObject({
    id: operationId,
    fishingAreas: [{ id: 1, operationId }],
    samples: [
      { id: 1, operationId },
      { id: 2, parentId: 1, operationId },
    ],
  });
  const copy = Operation.fromObject(original.asObject(COPY_LOCALLY_AS_OBJECT_OPTIONS));
  expect(JSON.stringify(copy.asObject())).not.toMatch(/[iI]d":/);
});

describe('An operation with more than two positions', () => {
  it('starts at the first, ends at the last, and keeps all of them', () => {
    const positions = [3, 1, 2].map((hour) => ({
      id: hour,
      dateTime: `2026-05-01T0${hour}:00:00.000Z`,
      latitude: 47,
      longitude: -4,
    }));
    const operation = Operation.fromObject({ id: 4, positions });
    expect([operation.startPosition!.id, operation.endPosition!.id]).toEqual([1, 3]);
    expect((operation.asObject()['positions'] as PlainObject[]).map(({ id }) => id)).toEqual([
      1, 2, 3,
    ]);
  });
});

describe('A batch list', () => {
  it('without a labelled root hangs on the only batch that has no parent', () => {
    const root = Batch.fromObjectArrayAsTree([
      { id: 1, label: 'X' },
      { id: 2, parentId: 1 },
    ]);
    expect(root!.children.map(({ id }) => id)).toEqual([2]);
  });

  it('takes the numbers of its saved copy level by level, each once', () => {
    const tree = (ids: (number | undefined)[]) =>
      Batch.fromObject({
        id: ids[0],
        label: 'CATCH_BATCH',
        children: [1, 2].map((rankOrder, i) => ({
          id: ids[1 + i],
          rankOrder,
          label: `SORTING_BATCH#${rankOrder}`,
          children: [{ id: ids[3 + i], rankOrder: 1, label: 'SORTING_BATCH_INDIVIDUAL#1' }],
        })),
      } as EntitySource<Batch>);
    const local = tree([-1, undefined, -7, undefined, -9]);
    takeIds([local], [tree([10, 11, 12, 13, 14])], Batch.equals);
    const [first, second] = local.children;
    expect(
      [local, first, second, first.children[0], second.children[0]].map(({ id }) => id),
    ).toEqual([10, 11, 12, 13, 14]);
  });
});
