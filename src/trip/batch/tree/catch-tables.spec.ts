/*
 * Runs CatchTables against stubbed tables, once with a table of individuals (desk) and once
 * without (phone), where they wait in its in-memory service. Each test shows a catch, changes what
 * the tables hold or may do, and compares the lengths that read() gives back. The tree is really
 * split and joined, so a length has to survive the way into the rows and out again.
 */
import { EventEmitter } from '@angular/core';
import { Batch } from '@trip/model/batch';
import { BatchGroup } from '@trip/model/batch-group';
import { SubBatch } from '@trip/model/sub-batch';
import type { BatchGroupsTable } from '../groups/batch-groups.table';
import type { SubBatchesTable } from '../individuals/sub-batches.table';
import { CatchTables } from './catch-tables';

const SORTING = { id: 3, type: 'qualitative_value' };

/**
 * One sorting batch whose single individual carries the length under 81, by which the tests tell
 * one catch from another.
 */
const catchOf = (length: string, id: number) =>
  Batch.fromObject({
    id,
    label: 'CATCH_BATCH',
    children: [
      {
        label: 'SORTING_BATCH#1',
        rankOrder: 1,
        children: [
          {
            label: 'SORTING_BATCH#1.LAN',
            measurementValues: { 3: '190' },
            children: [
              {
                label: 'SORTING_BATCH_INDIVIDUAL#1',
                rankOrder: 1,
                measurementValues: { 81: length },
              },
            ],
          },
        ],
      },
    ] as unknown as Batch[],
  });

/**
 * Collects the lengths at any depth, a batch before its children; filter(Boolean) drops the
 * batches that have none.
 */
function lengthsOf(batch: Batch): unknown[] {
  return [batch.measurementValues[81], ...batch.children.flatMap(lengthsOf)].filter(Boolean);
}

describe.each(['desk', 'phone'])('The tables of a catch, on a %s', (device) => {
  const table = () => ({
    enabled: true,
    dirty: true,
    confirmEditCreate: vi.fn(() => true),
    cancelOrDelete: vi.fn(async () => undefined),
    save: vi.fn(async () => true),
    markAsDirty: vi.fn(),
  });
  const species = {
    ...table(),
    value: [] as BatchGroup[],
    qvPmfm: SORTING as typeof SORTING | undefined,
    updateIndividualCounts: vi.fn(),
    onDeletedGroups: new EventEmitter<BatchGroup[]>(),
  };
  const individuals = {
    ...table(),
    value: [] as SubBatch[],
    submitEntry: vi.fn(async () => true),
    deleteIndividualsOf: vi.fn(async () => void (individuals.value = [])),
    setAvailableParents: vi.fn(async () => undefined),
  };
  let tables: CatchTables;
  let hidden: boolean;

  beforeEach(() => {
    hidden = false;
    species.qvPmfm = SORTING;
    tables = new CatchTables(() => ({
      species: species as unknown as BatchGroupsTable,
      individuals: device === 'desk' ? (individuals as unknown as SubBatchesTable) : undefined,
      hidden,
    }));
  });

  it('give it back with the individuals of the species that the user has left', async () => {
    const data = catchOf('30', 1);
    await tables.show(data);
    expect(lengthsOf(await tables.read(data))).toEqual(['30']);
    const [cod] = species.value;
    species.value = [];
    // The individual has lost its species: read() fails and names '#1' rather than drop the length
    // in silence.
    await expect(tables.read(data)).rejects.toMatchObject({ messageParams: { labels: '#1' } });
    await tables.removeIndividualsOf([cod]);
    expect(lengthsOf(await tables.read(data))).toEqual([]);
    // Neither reading nor removing has touched the catch that was given.
    expect(lengthsOf(data)).toEqual(['30']);
  });

  it('keep what is stored while they can not be drawn, and never that of the former catch', async () => {
    await tables.show(catchOf('30', 1));
    species.qvPmfm = undefined;
    const next = catchOf('40', 2);
    await tables.show(next);
    expect([tables.filled, species.value]).toEqual([false, []]);
    // With nothing held, read() takes the children of the catch shown last, so 40 comes back
    // though no row exists.
    expect(lengthsOf(await tables.read(next))).toEqual(['40']);
    species.qvPmfm = SORTING;
    // Id 3 now differs from the undefined one held, so the catch is read and shown again, this
    // time with rows.
    await tables.followProgram();
    expect([tables.filled, species.value.length]).toEqual([true, 1]);
    expect((await tables.getSubBatches()).map((row) => row.measurementValues[81])).toEqual(['40']);
  });

  it('refuse what is half typed only where it can be seen, and save all else', async () => {
    const data = catchOf('30', 1);
    await tables.show(data);
    let isHalfTyped = true;
    species.confirmEditCreate.mockImplementation(() => !isHalfTyped);
    species.cancelOrDelete.mockImplementation(async () => void (isHalfTyped = false));
    species.save.mockImplementation(async () => {
      if (isHalfTyped) throw new Error('invalid');
      return true;
    });
    // While the tables are in sight the half typed row is not dropped, and the error of save()
    // comes through.
    await expect(tables.read(data)).rejects.toThrow('invalid');
    individuals.submitEntry.mockResolvedValue(false);
    // Once hidden, neither the refused entry nor the open row stops the reading: the row is
    // cancelled first, then the rest is saved.
    hidden = true;
    expect(lengthsOf(await tables.read(data))).toEqual(['30']);
    expect(isHalfTyped).toBe(false);
    await expect(species.save.mock.results.at(-1)!.value).resolves.toBe(true);
  });
});
