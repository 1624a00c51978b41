import { HttpClient, HttpErrorResponse, HttpEvent, HttpEventType } from '@angular/common/http';
import { ApolloLink } from '@apollo/client/link';
import { print } from '@apollo/client/utilities';
import { OperationTypeNode } from 'graphql';
import {
  catchError,
  defer,
  first,
  identity,
  map,
  MonoTypeOperatorFunction,
  Observable,
  of,
  throwError,
  timeout as silence,
} from 'rxjs';

const PATIENCE_MS = 120_000;

/**
 * Posts operations through Angular's client, whose interceptors count them. The address is read at each request. An
 * operation whose context has a `timeout` fails when there is no answer after so many milliseconds. One that brings what an
 * `owner` has recorded is aborted when nothing of it moves for long, but takes its time on a slow line. Other
 * questions end with the connection; what is being saved may have arrived.
 */
export function httpLink(
  http: HttpClient,
  uri: () => string,
  whileConnected: MonoTypeOperatorFunction<HttpEvent<unknown>> = identity,
): ApolloLink {
  return new ApolloLink((operation) => {
    const { operationName, variables, query } = operation;
    const { headers, timeout, owner } = operation.getContext();
    const body = { operationName, variables, query: print(query) };
    const options = {
      ...{ headers, timeout, observe: 'events' as const },
      ...{ reportUploadProgress: true, reportDownloadProgress: true },
    };
    const events$ = defer(() => http.post<unknown>(uri(), body, options));
    const isQuestion = operation.operationType === OperationTypeNode.QUERY;
    const patience = owner !== undefined ? abortWhenSilent : isQuestion ? whileConnected : identity;
    return events$.pipe(
      patience,
      first((event) => event.type === HttpEventType.Response),
      map(({ body: answer }) => {
        if (isAnswer(answer)) return answer;
        throw new HttpErrorResponse({ url: uri(), statusText: 'Not an answer of the server' });
      }),
      // Some servers answer a refused document with an HTTP error, and say why as usual.
      catchError((error) => (isAnswer(error.error) ? of(error.error) : throwError(() => error))),
      map((answer) => (isQuestion ? answer : withoutGaps(answer))),
    );
  });
}

/** Arriving after its sender has given it up, a record would be there twice. */
function abortWhenSilent<T>(events$: Observable<T>): Observable<T> {
  const unanswered = () =>
    throwError(() => new HttpErrorResponse({ status: 0, statusText: 'No answer' }));
  return events$.pipe(silence({ each: PATIENCE_MS, with: unanswered }));
}

/** What the server has saved but can't show whole is saved: taken for a failure, it would be saved once more. */
function withoutGaps(answer: ApolloLink.Result): ApolloLink.Result {
  const { data, errors = [] } = answer;
  const isSaved = !!data && !Object.values(data).includes(null);
  const areGaps = errors.length > 0 && errors.every(({ path = [] }) => path.length > 1);
  if (!isSaved || !areGaps) return answer;
  console.warn('[graphql] Saved, but the answer lacks something', errors);
  return { data };
}

/** Portals and proxies answer in the place of the server, with something of their own. */
function isAnswer(body: unknown): body is ApolloLink.Result {
  const { data, errors } = (body ?? {}) as ApolloLink.Result;
  const hasData = !!data && typeof data === 'object' && !Array.isArray(data);
  return hasData || (Array.isArray(errors) && errors.length > 0);
}
