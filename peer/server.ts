/*
 * Starts a development peer: an HTTP server that answers GraphQL, a few plain routes, pictures,
 * CSV files and, on request, a built application. The store, the challenges and the switches are
 * gathered in one peer object, which the GraphQL handler, the socket acceptor and the routes
 * share, so a switch set by a test acts on all of them. A GraphQL request is authenticated first,
 * then received and prepared, then executed, and its result may at last be lost or shortened.
 * Closing runs from the sockets through the server to the store.
 */
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo, Socket } from 'node:net';
import { GraphQLError, type GraphQLSchema } from 'graphql';
import { createHandler } from 'graphql-http/lib/use/http';
import { authenticate, credentialsOf, type Context, type Peer } from './context';
import { Codes } from './errors';
import { pathOf, sendJson } from './json';
import { Challenges } from './keys';
import { CONFIGURATION_ID } from './operations/configuration';
import { prepareAnswer, receive } from './requests';
import { extractionFile } from './operations/extractions';
import { fillWithSamples } from './sample';
import { createSchema } from './schema';
import { settings } from './settings';
import { shortenAnswer } from './short-answers';
import { acceptSockets } from './sockets';
import { sendAppFile, sendImage } from './static-files';
import { Store } from './store';
import { Switches } from './switches';
import { answerTest } from './test-routes';

export interface PeerOptions {
  /** 0 takes any free one. */
  port?: number;
  /** File that keeps the data; without one, everything is forgotten at the end. */
  data?: string;
  /** Start with the sample data alone. */
  fresh?: boolean;
  /** Add the many records that measurements need. */
  large?: boolean;
  /** Folder of a built application to serve as well. */
  app?: string;
  /** Open the switches for tests under /test/. */
  test?: boolean;
}

export interface RunningPeer {
  url: string;
  close(): Promise<void>;
}

/** Pages of other addresses may ask too: the application is often served from elsewhere. */
const CROSS_ORIGIN = {
  'Access-Control-Allow-Origin': '*',
  'Access-Control-Allow-Headers': 'Authorization, Content-Type',
  'Access-Control-Allow-Methods': 'GET, POST, OPTIONS',
  'Access-Control-Max-Age': '600',
};

/** Starts a peer on this computer's own address: nobody else can reach it. */
export async function startPeer(options: PeerOptions = {}): Promise<RunningPeer> {
  // The wish for a fresh start matters only with a data file, which the store then deletes; in
  // memory there is nothing to delete.
  const store = new Store(options.data ?? ':memory:', options.fresh);
  // A data file that already has records keeps them, so the large set is added only to an empty
  // store.
  if (store.empty) fillWithSamples(store, options.large);
  // Comes after the samples, so that restoring the originals brings these back and not an empty
  // store.
  if (options.test) store.keepOriginals();
  // With port 0 the address is known only once the server listens. The peer therefore gets
  // functions that read this variable when called, not its present empty value.
  let url = '';
  const peer: Peer = {
    store,
    challenges: new Challenges(settings.secret),
    switches: new Switches(options.test),
    url: () => url,
    appUrl: () => (options.app ? url : settings.appUrl),
  };
  const schema = createSchema();
  const sockets = acceptSockets(schema, peer);
  const answerGraphql = graphqlHandler(schema, peer);
  // Open connections, kept so that closing can end them; the server by itself would wait for those
  // still in use.
  const connections = new Set<Socket>();

  const route = async (request: IncomingMessage, response: ServerResponse): Promise<void> => {
    const path = pathOf(request);
    Object.entries(CROSS_ORIGIN).forEach(([name, value]) => response.setHeader(name, value));
    if (request.method === 'OPTIONS') return void response.writeHead(204).end();
    // Stands before the silent and portal switches, so that a test can still reach the peer to
    // turn them off.
    if (options.test && path.startsWith('/test/')) {
      return answerTest(peer, path, request, response, sockets.closeAll);
    }
    const { portal, silent } = peer.switches.values;
    // The response is neither ended nor destroyed: the client waits until it gives up or the peer
    // closes.
    if (silent) return undefined;
    if (portal) {
      response.writeHead(portal, { 'Content-Type': 'text/html' });
      return void response.end('<h1>Welcome aboard: please log in</h1>');
    }
    if (path === '/graphql') return answerGraphql(request, response);
    if (path === '/api/node/info') return sendJson(response, 200, nodeInfo(peer));
    if (path === '/api/favicon') return sendImage(response, 'favicon.svg');
    // The number is the length of the prefix: "/api/images/a.png" leaves "a.png". The same holds
    // for the 10 of "/download/".
    if (path.startsWith('/api/images/')) return sendImage(response, path.slice(12));
    if (path.startsWith('/download/')) return sendExtraction(response, path.slice(10));
    // With an application, every path left over goes to it, so the coded 404 below is given only
    // without one.
    if (options.app) return sendAppFile(options.app, path, request, response);
    return sendJson(response, 404, { code: Codes.NOT_FOUND, message: 'Nothing here' });
  };
  const server = createServer((request, response) => {
    // A failure may come after the headers have gone out, when no error status can be sent any
    // more; breaking the connection works in both cases.
    route(request, response).catch((error) => {
      console.error('[peer]', error);
      response.destroy();
    });
  });
  // Upgrade requests don't pass through the route above, so the silent switch is checked again
  // there.
  server.on('upgrade', sockets.upgrade);
  server.on('connection', (socket) => {
    connections.add(socket);
    socket.on('close', () => connections.delete(socket));
  });
  await new Promise<void>((resolve, reject) => {
    // Without this, a port already in use would leave the promise pending instead of failing the
    // start.
    server.once('error', reject);
    server.listen(options.port ?? 0, '127.0.0.1', resolve);
  });
  url = `http://localhost:${(server.address() as AddressInfo).port}`;

  return {
    url,
    async close() {
      sockets.closeAll();
      // Stops taking connections before the open ones are destroyed, so none can slip in between.
      // The promise is awaited only afterwards, because it settles once the last connection has
      // ended.
      const closed = new Promise((resolve) => server.close(resolve));
      connections.forEach((socket) => socket.destroy());
      await closed;
      store.close();
    },
  };
}

function sendExtraction(response: ServerResponse, name: string): void {
  const content = extractionFile(name);
  // Empty content counts as missing, too.
  if (!content) return void response.writeHead(404).end();
  response.setHeader('Content-Type', 'text/csv; charset=utf-8');
  response.setHeader('Content-Disposition', 'attachment; filename="extraction.csv"');
  response.end(content);
}

function nodeInfo({ store, switches }: Peer) {
  const configuration = store.get('Software', CONFIGURATION_ID);
  return {
    softwareName: 'brenthal-peer',
    softwareVersion: switches.values.version ?? settings.version,
    nodeLabel: configuration?.label,
    nodeName: configuration?.name,
  };
}

/** What no operation meant to refuse is a fault of the peer itself: its trace helps to find it. */
function logFault<T extends Error | GraphQLError>(error: T): T {
  // GraphQL wraps what a resolver throws. A GraphQLError thrown on purpose, or a syntax error
  // without a cause, is not logged; a TypeError inside a resolver is.
  const cause = error instanceof GraphQLError ? error.originalError : error;
  if (cause && !(cause instanceof GraphQLError)) console.error('[peer]', cause);
  return error;
}

function graphqlHandler(schema: GraphQLSchema, peer: Peer) {
  // Both maps carry values from one step of a request to the next, keyed by the request itself, so
  // that concurrent requests don't mix and entries vanish with it.
  const contexts = new WeakMap<IncomingMessage, Context>();
  const names = new WeakMap<IncomingMessage, string[]>();
  const answer = createHandler({
    schema,
    formatError: logFault,
    context: ({ raw }) => contexts.get(raw) as never,
    // A result returned here is sent in place of executing the operation; undefined lets it go on.
    async onSubscribe({ raw }, { operationName, query, variables }) {
      const known = receive(peer, query, operationName, variables);
      names.set(raw, known);
      return prepareAnswer(peer, known);
    },
    onOperation({ raw, context: { res } }, { document, variableValues }, result) {
      // The operation has been carried out by now, so a mutation is saved although its answer is
      // lost. Asking also uses up the matching entry: one entry loses one answer.
      if (peer.switches.losesAnswer(names.get(raw) ?? [])) return loseAnswer(res);
      const { shortAnswers } = peer.switches.values;
      return shortAnswers
        ? shortenAnswer(shortAnswers, document, variableValues ?? {}, result)
        : undefined;
    },
  });
  return async (request: IncomingMessage, response: ServerResponse) => {
    const context = authenticate(peer, credentialsOf(request.headers.authorization));
    if (!context) {
      return sendJson(response, 401, { code: Codes.UNAUTHORIZED, message: 'Credentials refused' });
    }
    contexts.set(request, context);
    return answer(request, response);
  };
}

/** Breaks off after the headers: without any, a browser would send the same operation again by itself. */
function loseAnswer(response: ServerResponse): Promise<void> {
  // Promises one byte that never follows, so the client sees a broken answer and not an empty one.
  response.writeHead(200, { 'Content-Length': 1 }).flushHeaders();
  response.socket?.destroySoon();
  // Never settles, which keeps the handler from writing a second answer to the same response.
  return new Promise(() => undefined);
}
