import http from 'node:http';
import type { AddressInfo } from 'node:net';

/** What an outside service was asked. */
export interface Asked {
  /** The verb and the address behind the server's. */
  line: string;
  headers: http.IncomingHttpHeaders;
  /** JSON and forms as records, the rest as text. */
  body: any;
}

type Answer = { status?: number; type?: string; body: unknown } | undefined;

/** Stands for an outside service: keeps every request and answers what the test wants. */
export class Recorder {
  readonly asked: Asked[] = [];
  declare url: string;
  /** Answers a request; without an answer it is an empty record. */
  answer: (asked: Asked) => Answer | Promise<Answer> = () => undefined;
  readonly #server = http.createServer((request, response) => {
    const pieces: Buffer[] = [];
    request.on('data', (piece: Buffer) => void pieces.push(piece));
    request.on('end', () => {
      const { method, url, headers } = request;
      const asked = { line: `${method} ${url}`, headers, body: read(String(Buffer.concat(pieces)), headers) };
      this.asked.push(asked);
      void Promise.resolve(this.answer(asked)).then(({ status = 200, type, body } = { body: {} }) => {
        // A test that waits for another program keeps a connection until it is too old, and then meets its end.
        response
          .writeHead(status, { connection: 'close', ...(type && { 'content-type': type }) })
          .end(Buffer.isBuffer(body) ? body : JSON.stringify(body));
      });
    });
  });

  async start(): Promise<void> {
    await new Promise<void>((done) => void this.#server.listen(0, '127.0.0.1', done));
    this.url = `http://127.0.0.1:${(this.#server.address() as AddressInfo).port}`;
  }
  stop(): void {
    this.#server.close();
  }
  /** What came since the last look. */
  take(): Asked[] {
    return this.asked.splice(0);
  }
  lines(): string[] {
    return this.take().map(({ line }) => line);
  }
}

function read(text: string, { 'content-type': type }: http.IncomingHttpHeaders): unknown {
  if (text && type?.includes('json')) return JSON.parse(text);
  return type?.includes('form') ? Object.fromEntries(new URLSearchParams(text)) : text;
}
