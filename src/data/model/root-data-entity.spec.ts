import { RootDataEntity } from './root-data-entity';
import { DataRootEntityUtils } from './data-root-entity-utils';
import { fillRankOrder, isRankOrderValid } from './rank-order';

class Haul extends RootDataEntity {}

describe('Root records', () => {
  it.each([
    [{ synchronizationStatus: 'DIRTY' }, true],
    [{}, false],
    [{ id: 0, synchronizationStatus: 'DIRTY' }, false],
    [{ id: -1, synchronizationStatus: 'SYNC' }, true],
  ])('%j is on the device alone: %s', (record, expected) => {
    expect(DataRootEntityUtils.isLocal(record)).toBe(expected);
  });

  it('name their program whole, and tell their status to the device alone', () => {
    const haul = new Haul();
    haul.fromObject({
      id: -1,
      program: { id: 3, label: 'SEA', entityName: 'Program' },
      synchronizationStatus: 'DIRTY',
    });
    const sent = haul.asObject({ minify: true });
    expect(sent).toMatchObject({ program: { id: 3, label: 'SEA' } });
    expect(sent['program']).not.toHaveProperty('entityName');
    expect(sent).not.toHaveProperty('synchronizationStatus');
    expect(haul.asObject({ minify: true, keepSynchronizationStatus: true })).toHaveProperty(
      'synchronizationStatus',
      'DIRTY',
    );
  });

  it('are numbered behind the highest rank', () => {
    const items = [{ rankOrder: 3 }, {}, { rankOrder: 0 }, { rankOrder: 1 }];
    fillRankOrder(items);
    expect(items.map(({ rankOrder }) => rankOrder)).toEqual([3, 4, 5, 1]);
    expect(isRankOrderValid([{ rankOrder: 1 }, {}, {}])).toBe(false);
  });
});
