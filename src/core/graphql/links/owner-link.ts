import { HttpErrorResponse } from '@angular/common/http';
import { ApolloLink } from '@apollo/client/link';
import { throwError, timeout } from 'rxjs';

const PATIENCE_MS = 120_000;

/**
 * What was recorded by one user for one server never leaves in another's name: it counts as unanswered, and waits. So
 * does what gets no answer for long, and it is aborted: arriving later, it would be there twice.
 */
export function ownerLink(currentOwner: () => string): ApolloLink {
  return new ApolloLink((operation, forward) => {
    const { owner } = operation.getContext();
    if (owner === undefined) return forward(operation);
    if (owner !== currentOwner()) return unanswered('Another user');
    const timeoutOptions = { first: PATIENCE_MS, with: () => unanswered('No answer') };
    return forward(operation).pipe(timeout(timeoutOptions));
  });
}

function unanswered(statusText: string) {
  return throwError(() => new HttpErrorResponse({ status: 0, statusText }));
}
