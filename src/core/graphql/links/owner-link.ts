import { HttpErrorResponse } from '@angular/common/http';
import { ApolloLink } from '@apollo/client/link';
import { throwError } from 'rxjs';

/** What was recorded by one user for one server never leaves in another's name: it counts as unanswered, and waits. */
export function ownerLink(currentOwner: () => string): ApolloLink {
  return new ApolloLink((operation, forward) => {
    const { owner } = operation.getContext();
    if (owner === undefined || owner === currentOwner()) return forward(operation);
    return throwError(() => new HttpErrorResponse({ status: 0, statusText: 'Another user' }));
  });
}
