/*
 * Holds a table of HTTP requests with what the echo server or the response must show, and runs it
 * on a given FS. Most simple cases are built by `sent`, which calls '/echo' and gives back the
 * server's account of the request; the others are generators that look at responses, files and
 * errors. runRequests goes through them in order, and `page` replaces `gives` where a browser is
 * expected to differ.
 */
import type { Waiting } from '../../src/shared/coroutine.ts';
import type { HttpRequestOptions, HttpResponse } from '../../src/shared/files/contract.ts';
import type { File } from '../../src/server/fs/file.ts';
import type { FS } from '../../src/server/fs/fs.ts';
import type { Arrived } from './echo-server.ts';
import { outcome } from './outcome.ts';

/** Requests that app code makes, on a server and in a page, with what arrives at the other side. */
export interface RequestCase {
  name: string;
  /**
   * `origin` is the address of the echo server without a path.
   */
  run: (fs: FS, origin: string) => Waiting<unknown>;
  gives: unknown;
  /** Where a page does otherwise, on purpose. */
  page?: unknown;
}

/**
 * The empty value shows whether a parameter without content is still sent.
 */
const params = { a: 2, b: 'x y', c: '' };
const sent =
  (method: string, query: string, options: HttpRequestOptions) =>
  (fs: FS, origin: string): Waiting<unknown> =>
    echo(fs.url(`${origin}/echo${query}`).request(method, options));

/**
 * An object that contains itself makes JSON.stringify throw.
 */
const ring: Record<string, unknown> = {};
ring['self'] = ring;

/**
 * In the first case a server replaces the `a` of the address and puts the new one behind `d`,
 * while a page keeps a=1 and adds a=2. In the bytes case the array is a view that starts at its
 * second byte, so sending the whole buffer would give 'ABC' and not 'BC'. In the login case the
 * "€" has to be encoded as UTF-8 before base64.
 */
export const requests: RequestCase[] = [
  {
    name: 'parameters go into the query',
    run: sent('GET', '?a=1&d=4', { params }),
    gives: { method: 'GET', query: 'd=4&a=2&b=x%20y&c=' },
    page: { method: 'GET', query: 'a=1&d=4&a=2&b=x%20y&c=' },
  },
  {
    name: 'parameters of a POST are a multipart form',
    run: sent('POST', '?d=4', { params }),
    gives: {
      method: 'POST',
      query: 'd=4',
      type: 'multipart/form-data',
      fields: [
        ['a', '2'],
        ['b', 'x y'],
        ['c', ''],
      ],
    },
    page: {
      method: 'POST',
      query: 'd=4',
      type: 'multipart/form-data',
      fields: [
        ['a', '2'],
        ['b', 'x y'],
      ],
    },
  },
  {
    name: 'a server sends a form URL-encoded when it is asked to',
    run: sent('POST', '', { params, headers: { 'content-type': 'application/x-www-form-urlencoded' } }),
    gives: { method: 'POST', query: '', type: 'application/x-www-form-urlencoded', body: 'a=2&b=x%20y&c=' },
    page: { method: 'POST', query: '', type: 'application/x-www-form-urlencoded' },
  },
  {
    name: 'with another type and no body, a server puts parameters into the query',
    run: sent('POST', '', { params, headers: { 'Content-Type': 'text/csv' } }),
    gives: { method: 'POST', query: 'a=2&b=x%20y&c=', type: 'text/csv' },
    page: { method: 'POST', query: '', type: 'text/csv' },
  },
  {
    name: 'a record travels as JSON, whatever type was named, and the parameters stay at home',
    run: sent('POST', '?d=4', { params, body: { e: [1] }, bodyType: 'text/csv' }),
    gives: { method: 'POST', query: 'd=4', type: 'application/json', body: '{"e":[1]}' },
  },
  {
    name: 'bytes travel as they are',
    run: sent('PUT', '', { body: new Uint8Array([65, 66, 67]).subarray(1) }),
    gives: { method: 'PUT', query: '', type: 'application/octet-stream', body: 'BC' },
  },
  {
    name: 'a login may hold any character',
    run: sent('GET', '', { authentication: { username: 'anna', password: '€' } }),
    gives: { method: 'GET', query: '', authorization: 'Basic YW5uYTrigqw=' },
  },
  {
    name: 'get takes another method from its options, post does not',
    *run(fs, origin) {
      const url = fs.url(`${origin}/echo`);
      // echo gives a plain string on failure, so the cast holds only for a request that was
      // answered.
      const got = (yield* echo(url.get({ method: 'DELETE' }))) as Arrived;
      const posted = (yield* echo(url.post({ method: 'DELETE', body: '' }))) as Arrived;
      return [got.method, posted.method];
    },
    gives: ['DELETE', 'POST'],
  },
  {
    name: 'a body that cannot be sent is an error',
    *run(fs, origin) {
      const url = fs.url(`${origin}/echo`);
      // Bodies that cannot be sent do not throw; the error stands in the response like that of a
      // failed connection.
      return [
        (yield* url.post({ body: ring })).error?.message,
        (yield* url.post({ body: () => {} })).error?.message,
      ];
    },
    gives: ['Cannot stringify custom body', 'Custom body must be string or ArrayBuffer'],
  },
  {
    name: 'an answer of any status is a response, its text without a mark in front, its bytes as they are',
    *run(fs, origin) {
      const missing = yield* fs.url(`${origin}/missing`).get();
      // An answer to HEAD has no body, which must appear as an empty string.
      const head = yield* fs.url(`${origin}/missing`).head();
      // The redirect is followed to '/mark', so the text is that page's and not 'see there'.
      const moved = yield* fs.url(`${origin}/moved`).get();
      // The bytes keep the mark: 3 for it, 2 for "pi" and 2 for "ù" make 7.
      const bytes = yield* fs.url(`${origin}/mark`).get({ responseType: 'arraybuffer' });
      const packed = yield* fs.url(`${origin}/packed`).get();
      // Zero bytes are no gzip stream, yet the result must be an empty text and no error.
      const nothing = yield* fs.url(`${origin}/packed-nothing`).get();
      return [
        [missing.status, missing.body, missing.headers?.['content-type']],
        [head.status, head.body],
        moved.body,
        new Uint8Array(bytes.body as ArrayBuffer).length,
        (packed.body as string).length,
        nothing.body,
      ];
    },
    gives: [[404, 'no such page', 'text/plain'], [404, ''], 'più', 7, 1000, ''],
  },
  {
    name: 'a request that fails says so, once',
    *run(fs, origin) {
      const late = [];
      // One sends no head, the other stops inside the body; the time limit has to cover both.
      for (const path of ['never', 'stuck']) {
        late.push((yield* fs.url(`${origin}/${path}`).get({ timeOut: 100 })).error?.message);
      }
      const broken = yield* fs.url(`${origin}/broken`).get();
      const nobody = yield* fs.url('http://127.0.0.1:1/').get();
      // '/broken' had already sent status 200, but a response that failed on the way carries no
      // status.
      return [late, ...[broken, nobody].map(({ status, error }) => [status, error instanceof Error])];
    },
    gives: [Array(2).fill('timeout request error'), [undefined, true], [undefined, true]],
  },
  {
    name: 'a hook that answers false stops a request',
    *run(fs, origin) {
      const url = fs.url(`${origin}/large`);
      const told: unknown[] = [];
      url.onDownloadProgress = (received, total) => {
        told.push(total);
        // Answers true until 100,000 bytes have come, so the request is stopped inside the 300,000
        // bytes.
        return received < 100_000;
      };
      const { error } = yield* url.get();
      return [error?.message, told[0]];
    },
    gives: ['request aborted', 300_000],
    page: ['download stopped', 300_000],
  },
  {
    name: 'a file is uploaded as a part of a form',
    *run(fs, origin) {
      const file = yield* fileOf(fs, 'up.txt', 'hello');
      const url = fs.url(`${origin}/echo?d=4`);
      const plain = yield* echo(url.upload(file, { params: { a: 1 } }));
      // The server reports `file` only for a multipart request, so the Content-Type among the
      // headers must not replace the type of the form. The quotes in the file name have to travel
      // as %22.
      const named = yield* echo(
        url.upload(file, {
          fileName: 'a "b".png',
          nameField: 'photo',
          fileContentType: 'image/png',
          headers: { 'Content-Type': 'image/png' },
        }),
      );
      return [plain, (named as Arrived).file, (yield* url.upload(undefined)).error?.message];
    },
    gives: [
      {
        method: 'POST',
        query: 'd=4',
        type: 'multipart/form-data',
        fields: [['a', '1']],
        file: { field: 'file', name: 'up.txt', type: 'application/octet-stream', size: 5, text: 'hello' },
      },
      { field: 'photo', name: 'a %22b%22.png', type: 'image/png', size: 5, text: 'hello' },
      'file missing',
    ],
  },
  {
    name: 'a download stands in its file when it is answered, and a broken one leaves the old file',
    *run(fs, origin) {
      const file = yield* fileOf(fs, 'down.txt', 'old');
      // The break comes after a few bytes have arrived, so the old file may be replaced only once
      // the download is complete.
      const broken = yield* fs.url(`${origin}/broken`).download(file);
      const kept = yield* file.readAll();
      const good = yield* fs.url(`${origin}/latin`).download(file);
      // The length is taken only if the response holds the very File that was passed in; otherwise
      // the text appears and the comparison fails. A server stores the 3 bytes as they came, a
      // page 4, since "ù" takes two in UTF-8.
      const text = yield* good.file === file ? file.length() : file.readAll();
      // Without a target each download gets a temporary file, and two of them must not share a
      // path.
      const first = yield* fs.url(`${origin}/mark`).download();
      const second = yield* fs.url(`${origin}/mark`).download();
      return [
        [broken.status, kept],
        [text, good.status, bodyText(good)],
        (first.file as File).type,
        first.file!.path !== second.file!.path,
      ];
    },
    gives: [[undefined, 'old'], [3, 200, 'pi\u00f9'], 'temp', true],
    page: [[undefined, 'old'], [4, 200, 'pi\u00f9'], 'temp', true],
  },
  {
    name: 'a download of a missing page leaves nothing of the old file',
    *run(fs, origin) {
      const file = yield* fileOf(fs, 'down.txt', 'old');
      const { status } = yield* fs.url(`${origin}/missing`).download(file);
      // On a server the file is left empty, in a page it holds the text of the error page; the old
      // content is gone in both.
      return [status, yield* file.readAll()];
    },
    gives: [404, ''],
    page: [404, 'no such page'],
  },
];

export async function runRequests(fs: FS, origin: string): Promise<unknown[]> {
  const results: unknown[] = [];
  for (const one of requests) {
    // One at a time, since several cases use the same file name in the same folder.
    const result = await outcome(one.run(fs, origin));
    results.push(result instanceof Error ? result.message : result);
  }
  return results;
}

/**
 * An error becomes its message, so a failed request shows as a string where a record is expected.
 */
function* echo(work: Waiting<HttpResponse>): Waiting<unknown> {
  const { body, error } = yield* work;
  return error ? error.message : JSON.parse(body as string);
}

function* fileOf(fs: FS, path: string, text: string): Waiting<File> {
  const file = fs.file(path);
  // create empties a file of that name left by an earlier case.
  yield* file.create();
  yield* file.write(text);
  yield* file.close();
  return file;
}

/**
 * Bytes become one character each, which reads latin1 correctly: byte 0xF9 is "ù".
 */
const bodyText = ({ body }: HttpResponse): string =>
  typeof body === 'string' ? body : String.fromCharCode(...(body as Uint8Array));
