import { chainPromises, createPromiseEventEmitter, emitPromiseEvent, sleep } from '.';

it('runs promises in turn and stops at the first failure', async () => {
  const log: string[] = [];
  const step =
    (name: string, fails = false) =>
    async () => {
      log.push(`start ${name}`);
      await Promise.resolve();
      if (fails) throw name;
      log.push(`end ${name}`);
      return name;
    };
  await expect(chainPromises([step('a'), step('b')])).resolves.toEqual(['a', 'b']);
  await expect(chainPromises([step('c', true), step('d')])).rejects.toBe('c');
  expect(log).toEqual(['start a', 'end a', 'start b', 'end b', 'start c']);
});

it('gives no promise when there is nothing to wait for', () => {
  expect([chainPromises([]), chainPromises(null), sleep(0), sleep(-5)]).toEqual([
    null,
    null,
    undefined,
    undefined,
  ]);
});

it('asks a listener, who may refuse', async () => {
  const emitter = createPromiseEventEmitter<boolean, { rows: number[] }>();
  emitter.subscribe(({ type, detail }) =>
    detail.rows.length ? detail.success(type === 'canDelete') : detail.error('CANCELLED'),
  );
  await expect(emitPromiseEvent(emitter, 'canDelete', { detail: { rows: [1] } })).resolves.toBe(
    true,
  );
  await expect(emitPromiseEvent(emitter, 'canDelete', { detail: { rows: [] } })).rejects.toBe(
    'CANCELLED',
  );
});
