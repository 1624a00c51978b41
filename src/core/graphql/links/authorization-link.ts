import { ApolloLink } from '@apollo/client/link';

/** Who asks. A type and not an interface, so that a subscription connection takes it as it is. */
export type Credentials = {
  authToken?: string;
  authBasic?: string;
};

/** Puts the credentials of the moment into the header of each request. */
export function authorizationLink(credentials: () => Credentials): ApolloLink {
  return new ApolloLink((operation, forward) => {
    const { authToken, authBasic } = credentials();
    const token = operation.getContext()['withoutToken'] ? undefined : authToken;
    const values = [token && `token ${token}`, authBasic && `Basic ${authBasic}`];
    const Authorization = values.filter((value) => !!value);
    operation.setContext({ headers: Authorization.length ? { Authorization } : {} });
    return forward(operation);
  });
}
