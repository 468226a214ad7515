/*
 * Answers requests on a local port with pages given by the caller, with fixed answers that are odd
 * or broken on purpose, or with a JSON account of the request itself. A path is looked up among
 * the pages first, then among the routes, and ends at '/missing' otherwise. For '/echo', `arrived`
 * reads the whole request, forms through busboy, before anything is answered.
 */
import http, { type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { gzipSync } from 'node:zlib';
import busboy from 'busboy';

/** What arrived at the server, as the tests compare it. */
export interface Arrived {
  method: string;
  query: string;
  type?: string;
  authorization?: string;
  body?: string;
  fields?: [string, string][];
  file?: { field: string; name: string; type: string; size: number; text: string };
}

type Route = (request: IncomingMessage, response: ServerResponse) => void;

/**
 * Keys are paths without a query. '/never' sends nothing and '/stuck' sends 4 of 100 announced
 * bytes and then falls silent, so the client has to give up by itself. '/packed-nothing' names
 * gzip for a body of zero bytes.
 */
const routes: Record<string, Route> = {
  '/echo': (request, response) => {
    void arrived(request).then((what) => response.end(JSON.stringify(what)));
  },
  '/missing': (_, response) => response.writeHead(404, { 'content-type': 'text/plain' }).end('no such page'),
  '/mark': (_, response) => response.end('\ufeffpiù'),
  '/latin': (_, response) =>
    response
      .writeHead(200, { 'content-type': 'text/plain; charset=iso-8859-1' })
      .end(Buffer.from('più', 'latin1')),
  '/moved': (_, response) => response.writeHead(302, { location: '/mark' }).end('see there'),
  '/packed': (_, response) =>
    response.writeHead(200, { 'content-encoding': 'gzip' }).end(gzipSync('a'.repeat(1000))),
  '/packed-nothing': (_, response) => response.writeHead(200, { 'content-encoding': 'gzip' }).end(),
  '/never': () => {},
  '/stuck': (_, response) => response.writeHead(200, { 'content-length': 100 }).write('half'),
  '/broken': (_, response) => {
    response.writeHead(200, { 'content-length': 100 });
    // The connection is cut 50 ms after the first bytes were handed over, so it breaks inside the
    // body and not before the head.
    response.write('half', () => setTimeout(() => response.destroy(), 50));
  },
  '/large': (_, response) => response.end(Buffer.alloc(300_000, 'x')),
};

/** A local server that says what it was sent; `pages` are further addresses with their content. */
export async function startEchoServer(
  pages: Record<string, string> = {},
): Promise<{ origin: string; stop(): Promise<void> }> {
  const server = http.createServer((request, response) => {
    const path = request.url!.split('?', 1)[0]!;
    const page = pages[path];
    // Compared with undefined, so that an empty page still counts as a page.
    if (page !== undefined) {
      response.writeHead(200, {
        'content-type': path.endsWith('.js') ? 'text/javascript' : 'text/html; charset=utf-8',
      });
      response.end(page);
    } else (routes[path] ?? routes['/missing']!)(request, response);
  });
  // Port 0 lets the system choose a free one, which is read from address() afterwards.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  const { port } = server.address() as AddressInfo;
  return {
    origin: `http://127.0.0.1:${port}`,
    stop: () =>
      new Promise((resolve) => {
        server.close(() => resolve());
        // close waits for open connections to end, and '/never' and '/stuck' would hold theirs, so
        // they are cut here.
        server.closeAllConnections();
      }),
  };
}

async function arrived(request: IncomingMessage): Promise<Arrived> {
  // Drops parameters such as the boundary, which differs from request to request; busboy still
  // gets the full header.
  const type = request.headers['content-type']?.replace(/;.*/, '');
  const { authorization } = request.headers;
  const what: Arrived = {
    method: request.method!,
    query: request.url!.split('?')[1] ?? '',
    ...(type && { type }),
    ...(authorization && { authorization }),
  };
  if (type !== 'multipart/form-data') {
    // latin1 makes one character of each byte, so a body of any bytes can be put into the JSON.
    const body = Buffer.concat(await request.toArray()).toString('latin1');
    return { ...what, ...(body && { body }) };
  }
  const fields: [string, string][] = [];
  const form = busboy({ headers: request.headers });
  form.on('field', (name, value) => fields.push([name, value]));
  form.on('file', (field, stream, { filename, mimeType }) => {
    const pieces: Buffer[] = [];
    // Reading the stream is needed even for the size alone: the form does not close while a file
    // in it is unread.
    stream.on('data', (piece: Buffer) => pieces.push(piece));
    stream.on('end', () => {
      const content = Buffer.concat(pieces);
      const text = content.subarray(0, 20).toString();
      what.file = { field, name: filename, type: mimeType, size: content.length, text };
    });
  });
  await new Promise((resolve, reject) => request.pipe(form).on('close', resolve).on('error', reject));
  // Copied after the form has closed, since the file handler adds `file` to `what` on the way.
  return { ...what, fields };
}
