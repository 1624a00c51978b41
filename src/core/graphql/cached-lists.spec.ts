import { InMemoryCache, gql } from '@apollo/client/core';
import {
  addManyToQueryCache,
  insertIntoQueryCache,
  removeFromQueryCache,
  updateToQueryCache,
} from './cached-lists';

interface Row {
  id: number;
  name: string;
  __typename: string;
}

const QUERY = gql`
  query Trips($size: Int) {
    data: trips(size: $size) {
      id
      name
    }
    total: tripsCount
  }
`;
const OTHER_QUERY = gql`
  query {
    data: otherTrips {
      id
      name
    }
  }
`;
const row = (id: number, name = `trip ${id}`): Row => ({ id, name, __typename: 'TripVO' });
const byId = (a: Row, b: Row) => a.id - b.id;

describe('A cached list', () => {
  const variables = { size: 3 };
  const list = { query: QUERY, variables, totalFieldName: 'total' };
  let cache: InMemoryCache;

  function read(): { ids: number[]; total: number } | null {
    const result = cache.readQuery<{ data: Row[]; total: number }>({ query: QUERY, variables });
    return result && { ids: result.data.map(({ id }) => id), total: result.total };
  }

  beforeEach(() => {
    vi.spyOn(console, 'warn').mockImplementation(() => undefined);
    cache = new InMemoryCache();
    const data = { data: [row(1), row(3)], total: 7 };
    cache.writeQuery({ query: QUERY, variables, data });
    cache.writeQuery({ query: OTHER_QUERY, data: { data: [row(3)] } });
  });

  it('takes a new item in its order, and keeps to its page', () => {
    insertIntoQueryCache<Row>(cache, { ...list, data: row(2), sortFn: byId });
    expect(read()).toEqual({ ids: [1, 2, 3], total: 8 });
    insertIntoQueryCache<Row>(cache, { ...list, data: row(0), sortFn: byId });
    expect(read()).toEqual({ ids: [0, 1, 2], total: 9 });
  });

  it('takes its first item where the server had nothing for an empty list', () => {
    cache.writeQuery({ query: QUERY, variables, data: { data: null, total: 0 } });
    addManyToQueryCache<Row>(cache, { ...list, data: [row(1)] });
    expect(read()).toEqual({ ids: [1], total: 1 });
  });

  it('takes only those of several items that it lacks', () => {
    const write = vi.spyOn(cache, 'writeQuery');
    addManyToQueryCache<Row>(cache, { ...list, data: [row(1), row(3)] });
    expect(write).not.toHaveBeenCalled();
    addManyToQueryCache<Row>(cache, { ...list, data: [row(3), row(4)] });
    expect(read()).toEqual({ ids: [1, 3, 4], total: 8 });
  });

  it('loses removed items, as does every other list', () => {
    const remove = (ids: unknown[]) =>
      removeFromQueryCache<Row>(cache, [list], ({ id }) => ids.includes(id));
    expect(remove(['3', 9])).toBe(0);
    expect(remove([3, 9])).toBe(1);
    expect(read()).toEqual({ ids: [1], total: 6 });
    expect(cache.readQuery({ query: OTHER_QUERY })).toEqual({ data: [] });
  });

  it('replaces an equal item, and takes another one', () => {
    updateToQueryCache<Row>(cache, { ...list, data: row(3, 'renamed') });
    expect(read()).toEqual({ ids: [1, 3], total: 7 });
    expect(cache.extract()['TripVO:3']?.['name']).toBe('renamed');
    updateToQueryCache<Row>(cache, { ...list, data: row(5) });
    expect(read()).toEqual({ ids: [1, 3, 5], total: 8 });
  });

  it('is left alone when it is not in the cache', () => {
    insertIntoQueryCache<Row>(cache, { ...list, variables: { size: 99 }, data: row(2) });
    expect(console.warn).toHaveBeenCalledWith(expect.stringMatching(/Unknown result part: data$/));
    expect(read()?.ids).toEqual([1, 3]);
  });
});
