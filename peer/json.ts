/*
 * Takes the path of a request without its query, and answers with a status and JSON body.
 */
import type { IncomingMessage, ServerResponse } from 'node:http';

export function pathOf({ url = '/' }: IncomingMessage): string {
  return url.split('?')[0];
}

export function sendJson(response: ServerResponse, status: number, body: unknown): void {
  response.writeHead(status, { 'Content-Type': 'application/json' }).end(JSON.stringify(body));
}
