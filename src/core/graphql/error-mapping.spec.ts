import { HttpErrorResponse } from '@angular/common/http';
import { CombinedGraphQLErrors } from '@apollo/client/errors';
import { isNetworkFailure, mapFailure, toAppError } from './error-mapping';

const graphqlError = (message: string) => new CombinedGraphQLErrors({ errors: [{ message }] });
const coded = (code: number) => JSON.stringify({ code, message: 'Server text' });
const DEFAULT = { code: 203, message: 'ERROR.SAVE' };

describe('Failures of GraphQL operations', () => {
  beforeEach(() => vi.spyOn(console, 'error').mockImplementation(() => undefined));

  it.each([
    ['a code with a message of its own', graphqlError(coded(521)), 'ERROR.BAD_UPDATE_DATE'],
    [
      'an HTTP error with a code',
      new HttpErrorResponse({ status: 401, error: { code: 401, message: 'Unauthorized' } }),
      'ERROR.UNAUTHORIZED',
    ],
    ['no answer', new HttpErrorResponse({ status: 0 }), 'ERROR.UNKNOWN_NETWORK_ERROR'],
    [
      'an answer without code',
      new HttpErrorResponse({ status: 502 }),
      'ERROR.UNKNOWN_NETWORK_ERROR',
    ],
  ])('%s: names the message', (_case, failure, message) => {
    expect(mapFailure(failure, DEFAULT)).toMatchObject({ code: expect.any(Number), message });
  });

  it.each([
    ['an unknown code', coded(404), 'Server text', 404],
    ['code 0', coded(0), { message: coded(0) }, undefined],
    ['a plain text', 'Syntax error', { message: 'Syntax error' }, undefined],
  ])('%s: the caller names the message', (_case, text, details, serverCode) => {
    expect(mapFailure(graphqlError(text), DEFAULT)).toMatchObject({
      ...DEFAULT,
      details,
      ...(serverCode ? { serverCode } : {}),
    });
  });

  it('stay as they are when nobody names them', () => {
    const failure = new Error('Unexpected');
    expect(mapFailure(failure)).toBe(failure);
  });

  it('can be read from a bare text', () => {
    expect(toAppError(coded(520))).toEqual({ code: 520, message: 'ERROR.DATA_LOCKED' });
    expect(toAppError('{"code": broken')).toBeUndefined();
  });

  it('come from the network unless the server says why', () => {
    const refusal = new HttpErrorResponse({ status: 403, error: { code: 403 } });
    expect(isNetworkFailure(refusal)).toBe(false);
    expect(isNetworkFailure(new HttpErrorResponse({ status: 403 }))).toBe(true);
    // The same message would be refused each time.
    const tooLarge = new HttpErrorResponse({ status: 413, error: '<h1>Too large</h1>' });
    expect(isNetworkFailure(tooLarge)).toBe(false);
    expect(mapFailure(tooLarge)).toMatchObject({ message: 'ERROR.TOO_LARGE' });
  });
});
