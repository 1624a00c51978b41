/*
 * Exercises the in-memory list service through its public members, with a service built anew in
 * each test. A test writes `value` as the owner would, subscribes like a table, then saves or
 * deletes and reads `value` and `dirty` back. Without a hook that returns a promise, results
 * arrive during the write or the subscription itself, so expectations can follow at once. A save
 * publishes nothing by itself, while a deletion does.
 */
import { LoadResult } from '@core/functions/load-result';
import { Referential } from '@core/model';
import { InMemoryEntitiesService } from './in-memory-entities.service';

const value = (id: number | undefined, label: string, rankOrder?: number): Referential =>
  Object.assign(new Referential(), { id, label, rankOrder });

/**
 * Null without a prefix makes the service accept every record and hide none.
 */
const startsWith = (prefix?: string | null) =>
  prefix ? (entity: Referential) => entity.label!.startsWith(prefix) : null;

/**
 * The subscription is never ended, so an earlier watcher goes on receiving, and filtering, what
 * later calls publish.
 */
function watch(
  service: InMemoryEntitiesService<Referential, string>,
  filter?: string,
  sortBy?: string,
) {
  const results: LoadResult<Referential>[] = [];
  service.watchAll(0, 20, sortBy, 'asc', filter).subscribe((result) => results.push(result));
  const last = () => results[results.length - 1];
  // Undefined until a first result has come, which lets a polling expectation fail and try again.
  return { results, last, labels: () => last()?.data.map(({ label }) => label) };
}

describe('InMemoryEntitiesService', () => {
  beforeEach(() => {
    vi.spyOn(console, 'warn').mockReturnValue();
  });

  it('orders by rank when the records have one, else by identifier', () => {
    const service = new InMemoryEntitiesService<Referential, string>(Referential);
    service.value = [value(1, 'b', 2), value(2, 'c', 1), value(3, 'a', 3)];
    expect(watch(service, undefined, 'id').labels()).toEqual(['c', 'b', 'a']);
    expect(watch(service, undefined, 'label').labels()).toEqual(['a', 'b', 'c']);
    service.hasRankOrder = false;
    expect(watch(service, undefined, 'id').labels()).toEqual(['b', 'c', 'a']);
  });

  it('waits for its list, and publishes every list that its owner writes', () => {
    const service = new InMemoryEntitiesService<Referential, string>(Referential);
    const { results } = watch(service);
    const list = [value(1, 'a')];
    expect(results).toEqual([]);
    service.value = list;
    // The same array counts as a new list: nothing compares it with the one before.
    service.value = list;
    service.value = null;
    expect(results.map(({ data, total, reset }) => [data.length, total, reset])).toEqual([
      [1, 1, true],
      [1, 1, true],
      [0, 0, true],
    ]);
    // Null was written, so a new watcher gets an empty list at once instead of waiting.
    expect(watch(service).labels()).toEqual([]);
  });

  it('keeps the records that the filter hides when the table saves its rows', async () => {
    const service = new InMemoryEntitiesService<Referential, string>(Referential, {
      filterFnFactory: startsWith,
    });
    service.value = [value(1, 'a1', 1), value(2, 'b1', 2), value(3, 'a2', 3)];
    const filtered = watch(service, 'a');
    // The total is counted before the filter: 3 records, of which 2 are shown.
    expect(filtered.last()).toMatchObject({ total: 3, data: [{ id: 1 }, { id: 3 }] });
    await service.saveAll(filtered.last().data);
    // The hidden record 2 is appended to the saved 1 and 3.
    expect(service.value!.map(({ id }) => id)).toEqual([1, 3, 2]);
    expect(service.dirty).toBe(true);
    service.markAsPristine();
    expect(service.dirty).toBe(false);

    // The watcher with filter 'a' is served first and hides record 2 again; the new one, without
    // filter, then empties the hidden records. In the other order, record 2 would be saved twice.
    await service.saveAll(watch(service).last().data);
    expect(service.value!.map(({ id }) => id)).toEqual([1, 2, 3]);
    service.value = [...service.value!];
    expect(service.dirty).toBe(false);
  });

  it('leaves the list in the order of its owner, whatever the table shows', async () => {
    const service = new InMemoryEntitiesService<Referential, string>(Referential, {
      filterFnFactory: startsWith,
      keepsOrder: true,
    });
    service.value = [value(2, 'a1'), value(3, 'b1'), value(1, 'a2')];
    const shown = watch(service, 'a', 'label');
    expect(shown.labels()).toEqual(['a1', 'a2']);
    // Sent are a3, a2, a1, then the hidden b1. Their places in the owner's list are 0 for a1, 1
    // for b1 and 2 for a2; a3 has no identifier and gets 3, the length of the list.
    await service.saveAll([value(undefined, 'a3'), ...shown.last().data.toReversed()]);
    expect(service.value.map(({ label }) => label)).toEqual(['a1', 'b1', 'a2', 'a3']);
  });

  it('deletes only the given records, also when others have no identifier either', async () => {
    const service = new InMemoryEntitiesService<Referential, string>(Referential);
    const [first, second, third] = ['a', 'b', 'c'].map((label) => value(undefined, label));
    service.value = [first, second, third, value(4, 'd')];
    const shown = watch(service);
    // Equal content is not enough without an identifier, so nothing matches and the list stays
    // unchanged.
    await service.deleteAll([value(undefined, 'a')]);
    expect(service.dirty).toBe(false);
    // The first is found as the very same object, the other by its identifier 4.
    await service.deleteAll([second, value(4, 'another copy')]);
    expect(service.value).toEqual([first, third]);
    expect(shown.last()).toEqual({ data: [first, third], total: 2 });
    expect(service.dirty).toBe(true);
  });

  it('lets its owner turn records into rows and back', async () => {
    const service = new InMemoryEntitiesService<Referential, string>(Referential, {
      onLoad: async (entities) => entities.map(({ id, label }) => value(id, label + '!')),
      onSave: async (entities) => entities.map(({ id, label }) => value(id, label!.slice(0, -1))),
    });
    service.value = [value(undefined, 'a'), value(undefined, 'b')];
    const shown = watch(service);
    await vi.waitFor(() => expect(shown.labels()).toEqual(['a!', 'b!']));
    // The shown 'a!' is neither in the list nor has an identifier; it is traced to 'a' by its
    // position when `onLoad` answered.
    await service.deleteAll([shown.last().data[0]]);
    expect(service.value!.map(({ label }) => label)).toEqual(['b']);
    await service.saveAll([value(undefined, 'c!')]);
    expect(service.value!.map(({ label }) => label)).toEqual(['c']);
  });

  it('fails without a list', async () => {
    const service = new InMemoryEntitiesService(Referential);
    // Even an empty save is refused, as the check comes before the records are looked at.
    await expect(service.saveAll([])).rejects.toThrow('Could not save, because value not set');
    await expect(service.deleteAll([])).rejects.toThrow('Could not delete, because value not set');
  });
});
