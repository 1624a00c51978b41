import { ApolloLink } from '@apollo/client/link';
import { finalize } from 'rxjs';

/** Writes what was sent and how long it took; never the variables, which may hold secrets. */
export function loggingLink(): ApolloLink {
  return new ApolloLink((operation, forward) => {
    const start = Date.now();
    const { operationType, operationName } = operation;
    return forward(operation).pipe(
      finalize(() =>
        console.debug(`[graphql] ${operationType} ${operationName} in ${Date.now() - start}ms`),
      ),
    );
  });
}
