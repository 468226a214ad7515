import { createWriteStream } from 'node:fs';
import { writeFile } from 'node:fs/promises';
import http, { type ClientRequest, type IncomingMessage } from 'node:http';
import https from 'node:https';
import { pipeline } from 'node:stream/promises';
import { createUnzip } from 'node:zlib';
import type { HttpRequestOptions, HttpResponse, UrlRef } from '../../../shared/files/contract.ts';
import {
  encodeFields,
  fieldsOf,
  headerOf,
  overlayQuery,
  planRequest,
  type RequestPlan,
} from '../../../shared/files/request-plan.ts';
import { decodeText, joinBytes } from '../../../shared/files/text.ts';
import { formContent, wholeContent, type HttpContent } from './http-content.ts';
import type { NodeDriver } from './node-driver.ts';
import { replaceFile } from './replace-file.ts';

/** Sends a request and answers when all of it has arrived and, for a download, stands in its file. */
export async function httpRequest(
  driver: NodeDriver,
  url: UrlRef,
  method: string,
  options: HttpRequestOptions = {},
): Promise<HttpResponse> {
  const plan = planRequest(method, options);
  const content = await contentOf(driver, plan, method, options);
  const address = content ? url.url : overlayQuery(url.url, fieldsOf(options.params));
  const target = method === 'DOWNLOAD' && options._file ? driver.checkPath(true, options._file) : undefined;
  if (method === 'DOWNLOAD' && !target) throw new Error('invalid download path');

  const stop = new AbortController();
  const limit = options.timeOut
    ? setTimeout(() => stop.abort(new Error('timeout request error')), options.timeOut)
    : undefined;
  const total = method === 'UPLOAD' ? options._fileSize : content?.length;
  let ticks: NodeJS.Timeout | undefined;
  try {
    const response = await answerTo(new URL(address), {
      method: plan.method,
      headers: {
        ...(options.gzip !== false && { 'accept-encoding': 'gzip' }),
        ...plan.headers,
        ...(content && { 'content-length': String(content.length) }),
        ...(content?.type && { 'content-type': content.type }),
      },
      content,
      signal: stop.signal,
      onStart(request) {
        if (total) ticks = tellUpload(request, url, total, stop);
      },
    });
    return await received(response, url, options, target);
  } catch (error) {
    throw stop.signal.aborted ? (stop.signal.reason as Error) : error;
  } finally {
    clearTimeout(limit);
    clearInterval(ticks);
  }
}

async function contentOf(
  driver: NodeDriver,
  plan: RequestPlan,
  method: string,
  options: HttpRequestOptions,
): Promise<HttpContent | undefined> {
  if (plan.body !== undefined) return wholeContent(plan.body);
  const fields = fieldsOf(options.params);
  if (method === 'UPLOAD') {
    const path = options._file && driver.checkPath(false, options._file);
    if (!path) throw new Error('Invalid path');
    return formContent(fields, {
      path,
      field: options._nameField ?? 'file',
      fileName: options._fileName ?? '',
      type: options._fileContentType ?? 'application/octet-stream',
    });
  }
  if (plan.isForm) return formContent(fields);
  const isUrlEncoded = /^application\/x-www-form-urlencoded\b/i.test(
    headerOf(plan.headers, 'Content-Type') ?? '',
  );
  return isUrlEncoded ? wholeContent(encodeFields(fields)) : undefined;
}

interface Outgoing {
  method: string;
  headers: Record<string, string>;
  content: HttpContent | undefined;
  signal: AbortSignal;
  onStart(request: ClientRequest): void;
}

const redirects = new Set([301, 302, 303, 307, 308]);

/** The answer's beginning. A request that changes nothing follows the address that it is sent on to. */
async function answerTo(address: URL, outgoing: Outgoing, steps = 10): Promise<IncomingMessage> {
  const { method, headers, content, signal } = outgoing;
  const response = await new Promise<IncomingMessage>((resolve, reject) => {
    const { request: start } = address.protocol === 'https:' ? https : http;
    // A kept connection may have been closed by the other side just when it is used again.
    const request = start(address, { method, headers, signal, agent: false });
    request.on('response', resolve).on('error', reject);
    outgoing.onStart(request);
    if (content) pipeline(content.pieces(), request).catch(reject);
    else request.end();
  });
  const { location } = response.headers;
  const isSentOn = redirects.has(response.statusCode!) && /^(GET|HEAD)$/i.test(method) && !content;
  if (!location || !isSentOn || !steps) return response;
  response.destroy();
  const next = new URL(location, address);
  // What one server may know of the caller is not for another.
  const kept = Object.entries(headers).filter(
    ([name]) => next.origin === address.origin || !/^(authorization|cookie)$/i.test(name),
  );
  return answerTo(next, { ...outgoing, headers: Object.fromEntries(kept) }, steps - 1);
}

/** Tells four times a second how much of the content has gone out. */
function tellUpload(
  request: ClientRequest,
  url: UrlRef,
  total: number,
  stop: AbortController,
): NodeJS.Timeout {
  let told = 0;
  const ticks = setInterval(() => {
    const sent = Math.min(request.socket?.bytesWritten ?? 0, total);
    if (sent !== told) {
      told = sent;
      try {
        if (url.onUploadProgress?.(sent, total) === false) throw new Error('request aborted');
      } catch (error) {
        stop.abort(error);
      }
    }
    if (request.writableFinished || stop.signal.aborted) clearInterval(ticks);
  }, 250);
  return ticks;
}

/** Bytes up to which a download's content is also in the answer; more is read from the file. */
const smallBody = 1_000_000;

/** An answer without content may call itself packed; one that is cut short fails. */
async function* unpacked(source: AsyncGenerator<Buffer, void>): AsyncGenerator<Buffer, void> {
  const first = await source.next();
  if (first.done) return;
  const unzip = createUnzip();
  const packed = async function* (): AsyncGenerator<Buffer, void> {
    yield first.value;
    yield* source;
  };
  pipeline(packed, unzip).catch(() => {}); // what reads from it gets the error
  yield* unzip as AsyncIterable<Buffer>;
}

async function received(
  response: IncomingMessage,
  url: UrlRef,
  options: HttpRequestOptions,
  target: string | undefined,
): Promise<HttpResponse> {
  const status = response.statusCode!;
  const { headers } = response;
  const total = headers['content-length'] === undefined ? undefined : Number(headers['content-length']);
  const told = async function* (source: AsyncIterable<Buffer>): AsyncGenerator<Buffer, void> {
    let arrived = 0;
    for await (const piece of source) {
      arrived += piece.length;
      if (url.onDownloadProgress?.(arrived, total) === false) throw new Error('request aborted');
      yield piece;
    }
  };
  const isPacked = options.gzip !== false && /^(x-)?gzip$|^deflate$/i.test(headers['content-encoding'] ?? '');
  const content = isPacked ? unpacked(told(response)) : told(response);

  const pieces: Buffer[] = [];
  if (target && status === 200) {
    let size = 0;
    const kept = async function* (source: AsyncIterable<Buffer>): AsyncGenerator<Buffer, void> {
      for await (const piece of source) {
        if ((size += piece.length) <= smallBody) pieces.push(piece);
        else pieces.length = 0;
        yield piece;
      }
    };
    await replaceFile(target, (beside) => pipeline(content, kept, createWriteStream(beside)));
    return { status, headers, ...(size <= smallBody && { body: joinBytes(pieces) }) };
  }

  for await (const piece of content) pieces.push(piece);
  // The status tells the caller that there is no content; an empty file stands for it.
  if (target) await replaceFile(target, (beside) => writeFile(beside, '')).catch(() => {});
  const body = joinBytes(pieces);
  return {
    status,
    headers,
    body: target || options.responseType === 'arraybuffer' ? body : decodeText(body),
  };
}
