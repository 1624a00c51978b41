import { HttpClient, HttpErrorResponse } from '@angular/common/http';
import { ApolloLink } from '@apollo/client/link';
import { print } from '@apollo/client/utilities';
import { catchError, defer, map, of, throwError } from 'rxjs';

/**
 * Posts operations through Angular's client, whose interceptors count them. The address is read at each request. An
 * operation whose context has a `timeout` fails when there is no answer after so many milliseconds.
 */
export function httpLink(http: HttpClient, uri: () => string): ApolloLink {
  return new ApolloLink((operation) => {
    const { operationName, variables, query } = operation;
    const { headers, timeout } = operation.getContext();
    const body = { operationName, variables, query: print(query) };
    return defer(() => http.post<unknown>(uri(), body, { headers, timeout })).pipe(
      map((answer) => {
        if (isAnswer(answer)) return answer;
        throw new HttpErrorResponse({ url: uri(), statusText: 'Not an answer of the server' });
      }),
      // Some servers answer a refused document with an HTTP error, and say why as usual.
      catchError((error) => (isAnswer(error.error) ? of(error.error) : throwError(() => error))),
    );
  });
}

/** Portals and proxies answer in the place of the server, with something of their own. */
function isAnswer(body: unknown): body is ApolloLink.Result {
  const { data, errors } = (body ?? {}) as ApolloLink.Result;
  const hasData = !!data && typeof data === 'object' && !Array.isArray(data);
  return hasData || (Array.isArray(errors) && errors.length > 0);
}
