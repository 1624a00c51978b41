import { ApolloLink } from '@apollo/client/link';
import { tap } from 'rxjs';
import type { ObservableCache } from '../observable-cache';

/** What arrives after the logout of who has asked for it stays out of the cache: the next user would find it there. */
export function lateAnswersLink(
  cache: ObservableCache,
  user: () => string | undefined,
): ApolloLink {
  return new ApolloLink((operation, forward) => {
    const asker = user();
    return forward(operation).pipe(
      tap(({ data }) => {
        if (data && asker && asker !== user()) cache.written.add(data);
      }),
    );
  });
}
