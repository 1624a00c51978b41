import { HttpErrorResponse } from '@angular/common/http';
import { ApolloLink } from '@apollo/client/link';
import { CombinedGraphQLErrors } from '@apollo/client/errors';
import { OperationTypeNode } from 'graphql';
import { catchError, defer, Observable, retry, tap, throwError } from 'rxjs';
import { AppError, ErrorCodes, ServerErrorCodes } from '@core/functions';
import { toAppError } from '../error-mapping';

/**
 * An operation whose token the server no longer accepts is sent again with a new one, once; so is one that left before
 * there was any.
 */
export function renewalLink(renewToken: () => Promise<unknown>): ApolloLink {
  return new ApolloLink((operation, forward) => {
    if (operation.getContext()['withoutToken']) return forward(operation);
    const isSubscription = operation.operationType === OperationTypeNode.SUBSCRIPTION;
    const renewAfter = (failure: unknown): Observable<unknown> =>
      isExpired(failure)
        ? defer(renewToken).pipe(
            catchError((reason) => throwError(() => (isUnanswered(reason) ? noAnswer() : failure))),
          )
        : throwError(() => failure);
    return defer(() => forward(operation)).pipe(
      tap(({ errors }) => {
        const refusal = errors?.length ? new CombinedGraphQLErrors({ errors }) : undefined;
        // A socket stays open whatever its token: the subscription itself is refused.
        if (refusal && (isSubscription || isExpired(refusal))) throw refusal;
      }),
      retry({ count: 1, resetOnSuccess: true, delay: renewAfter }),
    );
  });
}

function isExpired(failure: unknown): boolean {
  if (failure instanceof HttpErrorResponse) return failure.status === ServerErrorCodes.UNAUTHORIZED;
  const [error] = CombinedGraphQLErrors.is(failure) ? failure.errors : [];
  return (toAppError(error) as Partial<AppError>)?.code === ServerErrorCodes.UNAUTHORIZED;
}

function isUnanswered(reason: unknown): boolean {
  return (reason as Partial<AppError> | null)?.code === ErrorCodes.UNKNOWN_NETWORK_ERROR;
}

/** The user may still be let in: the whole operation counts as unanswered. */
function noAnswer(): HttpErrorResponse {
  return new HttpErrorResponse({ status: 0, statusText: 'No answer to the renewal' });
}
