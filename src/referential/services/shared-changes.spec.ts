/*
 * Drives `SharedChanges` with subjects of its own, one for each subscription made upstream, to
 * show sharing and recovery.
 */
import { Subject } from 'rxjs';
import { SharedChanges } from './shared-changes';

it('starts a new subscription after a failure, of which listeners hear nothing', () => {
  const upstreams: Subject<string>[] = [];
  const changes = new SharedChanges(() => {
    upstreams.push(new Subject());
    return upstreams.at(-1)!;
  });
  const heard: string[] = [];
  const listen = (name: string) =>
    changes.listen(1).subscribe({
      next: (change) => heard.push(`${name} ${change}`),
      error: () => heard.push(`${name} failed`),
    });
  listen('first');
  listen('second');
  upstreams[0].next('A');
  upstreams[0].error(new Error('closed'));
  // The failure has reset the shared stream, so this listener causes a second upstream, and 'B'
  // reaches it alone.
  listen('third');
  upstreams[1].next('B');
  expect(heard).toEqual(['first A', 'second A', 'third B']);
});
