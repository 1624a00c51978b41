import { NormalizedCacheObject } from '@apollo/client/cache';
import { EarlierReadings } from './earlier-readings';
import { ObservableCache } from './observable-cache';

it('forgets only the oldest of what was read, when that is too much for the device', () => {
  const cache = new ObservableCache({});
  const readings = new EarlierReadings(cache);
  const read = (from: number, to: number) => {
    const records: NormalizedCacheObject = {
      ROOT_QUERY: { [`batches(${from})`]: [from, to].map((id) => ({ __ref: `BatchVO:${id}` })) },
    };
    for (let id = from; id <= to; id++) records[`BatchVO:${id}`] = { __typename: 'BatchVO', id };
    cache.restore(records);
    readings.keep();
    void cache.reset();
  };
  read(1, 60_000);
  read(60_001, 99_999);
  read(100_000, 100_002);
  readings.recall();
  const { ROOT_QUERY: answers, ...kept } = cache.extract();
  expect(kept).toHaveProperty('BatchVO:100002');
  expect(kept).toHaveProperty('BatchVO:60000');
  expect(kept).not.toHaveProperty('BatchVO:1');
  // A list without its first record would pass for whole.
  expect(Object.keys(answers!)).toEqual(['batches(60001)', 'batches(100000)']);
});
