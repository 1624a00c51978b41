import { HttpClient, HttpErrorResponse } from '@angular/common/http';
import { ApolloLink } from '@apollo/client/link';
import { print } from '@apollo/client/utilities';
import { catchError, defer, of, throwError } from 'rxjs';

/** Posts operations through Angular's client, whose interceptors count them. The address is read at each request. */
export function httpLink(http: HttpClient, uri: () => string): ApolloLink {
  return new ApolloLink((operation) => {
    const { operationName, variables, query } = operation;
    const { headers } = operation.getContext();
    const body = { operationName, variables, query: print(query) };
    return defer(() => http.post<ApolloLink.Result>(uri(), body, { headers })).pipe(
      catchError((error) => (isAnswer(error) ? of(error.error) : throwError(() => error))),
    );
  });
}

/** Some servers answer a refused document with an HTTP error, and say why as usual. */
function isAnswer(error: unknown): error is HttpErrorResponse {
  return error instanceof HttpErrorResponse && Array.isArray(error.error?.errors);
}
