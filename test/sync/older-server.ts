import http from 'node:http';
import type { AddressInfo } from 'node:net';
import busboy from 'busboy';
import { afterAll, beforeAll, beforeEach } from 'vitest';

export interface OlderServer {
  url: string;
  /** The XML texts that came. */
  requests: string[];
  /** What it answers, in order: a record as JSON, a text as it is. A function is called when the request is there. */
  answers: (object | string | (() => Promise<object>))[];
}

/** Stands in for the server of the older synchronization. */
export function useOlderServer(): OlderServer {
  const older: OlderServer = { url: '', requests: [], answers: [] };
  const server = http.createServer((request, response) => {
    if (request.method === 'GET') return response.writeHead(older.answers.length ? 200 : 404).end();
    const form = busboy({ headers: request.headers });
    const fields: Record<string, string> = {};
    form.on('field', (name, value) => (fields[name] = value));
    form.on('close', () => {
      const isKnown = fields['WCI'] === 'SYNC' && fields['FTR'] === '1';
      older.requests.push(isKnown ? fields['SYNCDATA']! : JSON.stringify(fields));
      const next = older.answers.shift() ?? {};
      void Promise.resolve(typeof next === 'function' ? next() : next).then((answer) =>
        response.end(typeof answer === 'string' ? answer : JSON.stringify(answer)),
      );
    });
    request.pipe(form);
  });
  beforeAll(async () => {
    await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
    older.url = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`;
  });
  beforeEach(() => {
    older.requests.length = older.answers.length = 0;
  });
  afterAll(() => void server.close());
  return older;
}
