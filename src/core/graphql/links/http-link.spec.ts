import { HttpClient, HttpErrorResponse } from '@angular/common/http';
import { ApolloClient, gql, InMemoryCache } from '@apollo/client/core';
import { of, throwError } from 'rxjs';
import { isNetworkFailure } from '../error-mapping';
import { httpLink } from './http-link';

/** What the application gets when something answers with this body; "no answer" when it takes it for none. */
async function ask(body: unknown, status = 200): Promise<unknown> {
  const answer = status === 200 ? of(body) : throwError(() => failure(body, status));
  const http = { post: () => answer } as unknown as HttpClient;
  const client = new ApolloClient({
    cache: new InMemoryCache(),
    link: httpLink(http, () => 'http://node/graphql'),
  });
  const query = gql`
    query Auth {
      authenticate
    }
  `;
  return client
    .query({ query, fetchPolicy: 'no-cache' })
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
