import { readFile, stat } from 'node:fs/promises';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { extname, join, normalize, resolve, sep } from 'node:path';
import { fileURLToPath } from 'node:url';
import { brotliCompress, constants } from 'node:zlib';
import { promisify } from 'node:util';

const TYPES: Record<string, string> = {
  '.css': 'text/css',
  '.html': 'text/html; charset=utf-8',
  '.ico': 'image/x-icon',
  '.js': 'text/javascript',
  '.json': 'application/json',
  '.mp3': 'audio/mpeg',
  '.png': 'image/png',
  '.svg': 'image/svg+xml',
  '.wav': 'audio/wav',
  '.webmanifest': 'application/manifest+json',
  '.woff': 'font/woff',
  '.woff2': 'font/woff2',
};
const COMPRESSED = /\.(css|html|js|json|svg|webmanifest)$/;
const IMAGES = fileURLToPath(new URL('images', import.meta.url));
const compress = promisify(brotliCompress);
const compressed = new Map<string, Promise<Buffer>>();

/** One of the peer's own pictures. */
export async function sendImage(response: ServerResponse, name: string): Promise<void> {
  const content = await readInside(IMAGES, name);
  if (!content) return void response.writeHead(404).end();
  response.setHeader('Content-Type', TYPES[extname(name)]);
  response.setHeader('Cache-Control', 'max-age=3600');
  return void response.end(content);
}

/**
 * A file of the built application. Names with a hash never change and are kept for good, all others are asked for
 * again; an unknown path without an extension is a page's address and gives the start page.
 */
export async function sendAppFile(
  folder: string,
  path: string,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  const file = extname(path) ? path.slice(1) : 'index.html';
  const content = await readInside(folder, file);
  if (!content) return void response.writeHead(404).end();
  const isHashed = /-[\w-]{8}\.(css|js|woff2?)$/.test(file);
  response.setHeader('Content-Type', TYPES[extname(file)] ?? 'application/octet-stream');
  response.setHeader('Cache-Control', isHashed ? 'max-age=31536000, immutable' : 'no-cache');
  const accepts = String(request.headers['accept-encoding']).includes('br');
  if (!accepts || !COMPRESSED.test(file)) return void response.end(content);
  response.setHeader('Content-Encoding', 'br');
  return void response.end(await compressOnce(join(folder, file), content));
}

async function compressOnce(file: string, content: Buffer): Promise<Buffer> {
  const key = `${file} ${(await stat(file)).mtimeMs}`;
  let result = compressed.get(key);
  if (!result) {
    result = compress(content, { params: { [constants.BROTLI_PARAM_QUALITY]: 10 } });
    compressed.set(key, result);
  }
  return result;
}

/** Reads a file, unless its path leads out of the folder. */
async function readInside(folder: string, path: string): Promise<Buffer | undefined> {
  const root = resolve(folder);
  const file = join(root, normalize('/' + path));
  return file.startsWith(root + sep) ? readFile(file).catch(() => undefined) : undefined;
}
