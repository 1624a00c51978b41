import { GraphQLWsLink } from '@apollo/client/link/subscriptions';
import { ClientOptions, createClient } from 'graphql-ws';
import { subscriptionSocket } from '../subscription-socket';

/** Subscribes on servers of either protocol, over one socket that is open while somebody subscribes. */
export function socketLink(options: ClientOptions): GraphQLWsLink {
  return new GraphQLWsLink(
    createClient({ webSocketImpl: subscriptionSocket(WebSocket), ...options }),
  );
}
