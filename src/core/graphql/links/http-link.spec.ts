import {
  HttpClient,
  HttpErrorResponse,
  HttpEvent,
  HttpEventType,
  HttpResponse,
} from '@angular/common/http';
import { ApolloClient, gql, InMemoryCache } from '@apollo/client/core';
import { Observable, of, Subject, throwError } from 'rxjs';
import { isNetworkFailure } from '../error-mapping';
import { httpLink } from './http-link';

/** What the application gets when something answers with this body; "no answer" when it takes it for none. */
async function ask(body: unknown, status = 200): Promise<unknown> {
  return send(
    status === 200 ? of(new HttpResponse({ body })) : throwError(() => failure(body, status)),
  );
}

function clientOf(events: Observable<HttpEvent<unknown>>): ApolloClient {
  const http = { post: () => events } as unknown as HttpClient;
  return new ApolloClient({
    cache: new InMemoryCache(),
    link: httpLink(http, () => 'http://node/graphql'),
  });
}

async function send(events: Observable<HttpEvent<unknown>>, context = {}): Promise<unknown> {
  const query = gql`
    query Auth {
      authenticate
    }
  `;
  return clientOf(events)
    .query({ query, fetchPolicy: 'no-cache', context })
    .then(({ data }) => data)
    .catch((error) => (isNetworkFailure(error) ? 'no answer' : error.message));
}

const failure = (error: unknown, status: number) => new HttpErrorResponse({ error, status });

it.each<[string, unknown, number, unknown]>([
  ['an answer', { data: { authenticate: false } }, 200, { authenticate: false }],
  ['a refused document', { errors: [{ message: 'Unknown field' }] }, 400, 'Unknown field'],
  ['an empty record', {}, 200, 'no answer'],
  ['an empty list', [], 200, 'no answer'],
  ['nothing', null, 200, 'no answer'],
  ['no data', { data: null }, 200, 'no answer'],
  ['the page of a portal', { code: 401, message: 'Log in to the network' }, 200, 'no answer'],
  ['a failing proxy', '<html>', 502, 'no answer'],
])('takes %s for what it is', async (_case, body, status, expected) => {
  expect(await ask(body, status)).toEqual(expected);
});

it.each([
  [
    'was saved',
    { id: 7, vessel: null },
    ['saveTrip', 'vessel'],
    { saveTrip: { id: 7, vessel: null } },
  ],
  ['was refused', null, ['saveTrip'], 'No vessel'],
])('says that a record %s by whether the server has it', async (_case, saved, path, expected) => {
  vi.spyOn(console, 'warn').mockImplementation(() => undefined);
  const body = { data: { saveTrip: saved }, errors: [{ message: 'No vessel', path }] };
  const mutation = gql`
    mutation SaveTrip {
      saveTrip {
        id
        vessel
      }
    }
  `;
  const answer = clientOf(of(new HttpResponse({ body })))
    .mutate({ mutation })
    .then(({ data }) => data)
    .catch((error) => error.message);
  expect(await answer).toEqual(expected);
});

it('gives up what somebody has recorded only when nothing of it moves for two minutes', async () => {
  vi.useFakeTimers();
  const events = new Subject<HttpEvent<unknown>>();
  const answer = send(events, { owner: 'jane@http://node' });
  for (let loaded = 1; loaded <= 5; loaded++) {
    await vi.advanceTimersByTimeAsync(110_000);
    events.next({ type: HttpEventType.UploadProgress, loaded });
  }
  events.next(new HttpResponse({ body: { data: { authenticate: true } } }));
  events.complete();
  expect(await answer).toEqual({ authenticate: true });

  const silent = send(new Subject(), { owner: 'jane@http://node' });
  await vi.advanceTimersByTimeAsync(120_000);
  expect(await silent).toBe('no answer');
  vi.useRealTimers();
});
