/*
 * Lets a test steer the peer over HTTP: the method and the path after '/test/' form one action,
 * which reads or changes the switches, restores the store or closes the sockets. A change is
 * answered with the switch values that hold after it, an unknown action with 404, and a failure
 * with 400.
 */
import type { IncomingMessage, ServerResponse } from 'node:http';
import type { Peer } from './context';
import { sendJson } from './json';

/** The switches for tests, and what the peer has received. */
export async function answerTest(
  { store, switches }: Peer,
  path: string,
  request: IncomingMessage,
  response: ServerResponse,
  closeSockets: () => void,
): Promise<void> {
  const action = `${request.method} ${path.slice('/test/'.length)}`;
  try {
    if (action === 'GET log') return sendJson(response, 200, switches.log);
    if (action === 'GET messages') return sendJson(response, 200, switches.messages);
    if (action === 'POST switches') switches.set(await readJson(request));
    else if (action === 'POST reset') {
      switches.reset();
      store.restoreOriginals();
    } else if (action === 'POST log/clear') switches.log = [];
    else if (action === 'POST close-sockets') closeSockets();
    else return sendJson(response, 404, { message: `No ${action}` });
    return sendJson(response, 200, switches.values);
  } catch (error) {
    return sendJson(response, 400, { message: (error as Error).message });
  }
}

async function readJson(request: IncomingMessage) {
  const chunks: Buffer[] = [];
  for await (const chunk of request) chunks.push(chunk as Buffer);
  // JSON.parse throws on an empty text, so a request without a body counts as an empty object.
  return JSON.parse(Buffer.concat(chunks).toString() || '{}');
}
