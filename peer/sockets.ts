/*
 * Runs GraphQL operations over WebSocket for the same schema and peer as the HTTP side. The
 * upgrade step chooses one of two socket servers by the sub-protocols offered: a library handles
 * the newer one, while the older is spoken by hand further down. Both take their context from the
 * connection parameters and have each operation received and prepared before it is executed.
 */
import type { IncomingMessage } from 'node:http';
import type { Duplex } from 'node:stream';
import {
  execute,
  getOperationAST,
  parse,
  subscribe,
  validate,
  type ExecutionArgs,
  type GraphQLSchema,
} from 'graphql';
import { useServer } from 'graphql-ws/use/ws';
import { WebSocketServer, type WebSocket } from 'ws';
import { authenticate, Context, type Peer } from './context';
import { pathOf } from './json';
import { prepareAnswer, receive } from './requests';

const PROTOCOL = 'graphql-transport-ws';
/**
 * Easily confused: the library named graphql-ws speaks the other protocol, not this one.
 */
const OLDER_PROTOCOL = 'graphql-ws';

interface ConnectionParameters {
  authToken?: string;
  authBasic?: string;
}

/** Refused credentials leave the connection open: each operation then answers with its own coded error. */
function contextOf(peer: Peer, parameters?: ConnectionParameters | null): Context {
  const { authToken: token, authBasic: basic } = parameters ?? {};
  return authenticate(peer, { token, basic }) ?? new Context(peer);
}

/** Subscriptions over WebSocket, in either of the two common sub-protocols. */
export function acceptSockets(schema: GraphQLSchema, peer: Peer) {
  // Neither server listens by itself. The protocol can be fixed because the upgrade step has
  // already picked the server that fits the offer.
  const current = new WebSocketServer({ noServer: true, handleProtocols: () => PROTOCOL });
  const older = new WebSocketServer({ noServer: true, handleProtocols: () => OLDER_PROTOCOL });
  useServer(
    {
      schema,
      context: ({ connectionParams }) => contextOf(peer, connectionParams),
      async onSubscribe(_context, _id, { query, operationName, variables }) {
        const failure = await prepareAnswer(peer, receive(peer, query, operationName, variables));
        return failure?.errors;
      },
    },
    current,
  );
  older.on('connection', (socket) => speakOlderProtocol(socket, schema, peer));

  return {
    upgrade(request: IncomingMessage, socket: Duplex, head: Buffer): void {
      const path = pathOf(request);
      const isOpen = path === '/graphql/websocket' && !peer.switches.values.silent;
      if (!isOpen) return void socket.destroy();
      // "graphql-transport-ws, graphql-ws" gives two names and leads to the newer server, unless
      // the switch prefers the older. A missing header becomes the text "undefined", matches
      // neither name and leads to the older server.
      const offered = String(request.headers['sec-websocket-protocol']).split(/\s*,\s*/);
      const prefersOlder = peer.switches.values.olderSockets && offered.includes(OLDER_PROTOCOL);
      const server = offered.includes(PROTOCOL) && !prefersOlder ? current : older;
      // Without a listening server of its own, a socket server doesn't announce the client; this
      // event is what starts either protocol.
      server.handleUpgrade(request, socket, head, (client) => server.emit('connection', client));
    },
    closeAll(): void {
      [current, older].forEach(({ clients }) => clients.forEach((client) => client.terminate()));
    },
  };
}

interface OlderMessage {
  id?: string;
  type: string;
  payload?: {
    query: string;
    operationName?: string;
    variables?: Record<string, unknown>;
  } & ConnectionParameters;
}

/** The sub-protocol of older clients: connection_init, start and stop, answered by data, error and complete. */
function speakOlderProtocol(socket: WebSocket, schema: GraphQLSchema, peer: Peer): void {
  // Open subscriptions by the client's operation id, so that a stop message or a closed socket can
  // end them.
  const running = new Map<string, AsyncIterator<unknown>>();
  // Holds until connection_init brings parameters; operations started earlier run without
  // credentials.
  let contextValue = new Context(peer);
  const send = (type: string, id?: string, payload?: unknown) =>
    socket.send(JSON.stringify({ type, id, payload }));

  const start = async (
    id: string,
    { query, operationName, variables }: NonNullable<OlderMessage['payload']>,
  ) => {
    // Throws on a syntax error, which the caller of this function turns into an error message for
    // the same id.
    const document = parse(query);
    const errors = validate(schema, document);
    if (errors.length) return send('error', id, errors[0]);
    const failure = await prepareAnswer(peer, receive(peer, query, operationName, variables));
    if (failure) return send('error', id, failure.errors![0]);
    const args: ExecutionArgs = {
      schema,
      document,
      operationName,
      variableValues: variables,
      contextValue,
    };
    const isSubscription = getOperationAST(document, operationName)?.operation === 'subscription';
    const result = await (isSubscription ? subscribe(args) : execute(args));
    // A subscription that can't be set up gives a plain result instead of an iterator, and is then
    // answered once like a query.
    if (Symbol.asyncIterator in result) {
      running.set(id, result);
      // Waits here until the source ends or a stop message returns the iterator; either way
      // complete follows.
      for await (const event of result) send('data', id, event);
      running.delete(id);
    } else send('data', id, result);
    return send('complete', id);
  };

  const answer = ({ id = '', type, payload }: OlderMessage) => {
    if (type === 'connection_init') {
      contextValue = contextOf(peer, payload);
      send('connection_ack');
    } else if (type === 'start' && payload) {
      // Not awaited, so that further messages, such as a stop for this id, are handled meanwhile.
      // Its failures therefore need their own catch and don't close the socket.
      start(id, payload).catch((error: Error) => send('error', id, { message: error.message }));
    } else if (type === 'stop') running.get(id)?.return?.();
    else if (type === 'connection_terminate') socket.close();
  };
  socket.on('message', (data) => {
    try {
      answer(JSON.parse(String(data)));
    } catch {
      socket.close(1002, 'Not a message of this protocol');
    }
  });
  // Ends the subscriptions that the client left open, which would otherwise go on waiting for
  // events.
  socket.on('close', () => running.forEach((iterator) => iterator.return?.()));
}
