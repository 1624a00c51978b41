import { ApolloLink } from '@apollo/client/link';
import type { GraphQLWsLink } from '@apollo/client/link/subscriptions';
import type { ClientOptions } from 'graphql-ws';
import { Observable, defer, retry, shareReplay, switchMap } from 'rxjs';

type SocketOptions = ClientOptions & Required<Pick<ClientOptions, 'retryWait'>>;

/** Whoever only looks at the home page subscribes to nothing: the socket's code comes with the first subscription. */
export class SubscriptionLink extends ApolloLink {
  private socket?: GraphQLWsLink;
  private readonly opening = defer(() => this.createSocket()).pipe(
    retry({ delay: (_error, attempt) => this.options.retryWait(attempt) }),
    shareReplay(1),
  );

  constructor(private readonly options: SocketOptions) {
    super();
  }

  override request(operation: ApolloLink.Operation): Observable<ApolloLink.Result> {
    return this.opening.pipe(switchMap((socket) => socket.request(operation)));
  }

  /** The socket opens anew, with the options of the moment, as long as somebody subscribes. */
  terminate(): void {
    this.socket?.client.terminate();
  }

  private async createSocket(): Promise<GraphQLWsLink> {
    const { socketLink } = await import('./socket-link');
    return (this.socket = socketLink(this.options));
  }
}
