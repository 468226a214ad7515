import type { IncomingMessage, ServerResponse } from 'node:http';
import path from 'node:path';
import type { RequestInfo } from '../../shared/wire/request-info.ts';
import type { App } from '../app.ts';
import { codeOf, textOf } from '../failure.ts';
import { log } from '../log.ts';
import type { Answer } from '../sessions/answers.ts';
import type { HostSession } from '../sessions/sessions.ts';
import type { Settings } from '../settings.ts';
import { readCookies } from '../sockets/browser-events.ts';
import { callerAddress } from './addresses.ts';
import { dropFiles, readBody, Refusal, type UploadPlace } from './body.ts';
import { Files } from './files.ts';
import { runsScripts } from './media-types.ts';
import { callerOf, isListed, type Caller } from './origins.ts';

/** The page that a browser gets, and the one that says that the app is being updated and asks again. */
const clientPage = 'client.html';
const updatingPage = 'updating.html';

/** How long a visitor waits for an app that is just starting. */
const startPatience = 10_000;

interface Visit {
  request: IncomingMessage;
  response: ServerResponse;
  url: URL;
  query: Record<string, string>;
  address: string;
}

/** The HTTP side: the client's files, the app's public files, new sessions, and requests to the app. */
export class Site {
  readonly #app: App;
  readonly #settings: Settings;
  readonly #client: Files;
  /** Beside the client's folder: the classes that a page with both sides loads. */
  readonly #shipped: Files;
  readonly #public: Files;
  readonly #uploads: UploadPlace;
  readonly #home: string;
  readonly #url: URL;

  constructor(app: App, settings: Settings, publicUrl: string, www: string) {
    this.#app = app;
    this.#settings = settings;
    this.#client = new Files(www, true);
    this.#shipped = new Files(path.dirname(www), true);
    this.#public = new Files(`${app.folder}/files`, false);
    this.#uploads = { folder: `${app.folder}/files`, url: `${publicUrl}/${app.name}/files` };
    this.#home = `/${app.name}/`;
    this.#url = new URL(publicUrl);
  }

  async serve(request: IncomingMessage, response: ServerResponse): Promise<void> {
    try {
      const url = new URL(request.url ?? '/', 'http://host');
      const query = Object.fromEntries(url.searchParams);
      const address = callerAddress(request, this.#settings.behindProxy);
      this.#setCommonHeaders(request, response);
      await this.#route({ request, response, url, query, address });
    } catch (error) {
      answerFailure(request, response, error);
    }
  }

  async #route(visit: Visit): Promise<void> {
    const { request, response, url, query } = visit;
    const { pathname } = url;
    if (request.method === 'OPTIONS') {
      response.writeHead(204).end();
    } else if (pathname === '/' || `${pathname}/` === this.#home) {
      redirect(response, this.#home + url.search);
    } else if (pathname === '/favicon.ico') {
      response.writeHead(204).end();
    } else if (pathname === this.#home && query['mode'] === 'rest') {
      await this.#askApp(visit);
    } else if (pathname === this.#home) {
      await this.#enter(visit);
    } else if (!pathname.startsWith(this.#home)) {
      say(response, 404, 'There is nothing here.');
    } else {
      const name = pathname.slice(this.#home.length);
      const documents = this.#documentClass(name);
      if (documents) await this.#askApp(visit, documents);
      else await this.#sendFile(visit, name);
    }
  }

  /** Opens a session, or lets a further client into one, and sends the browser to the client page. */
  async #enter({ request, response, url, query, address }: Visit): Promise<void> {
    if (request.method === 'HEAD') return redirect(response, this.#clientPage({}));
    if (request.method !== 'GET') throw new Refusal(405, 'This address is for visitors.');
    if (!(await this.#app.ready(startPatience))) {
      response.setHeader('Retry-After', '10').statusCode = 503;
      const page = await this.#client.find(updatingPage);
      if (!page) throw new Refusal(503, 'The app is starting. Please try again in a moment.');
      return this.#client.send(request, response, page);
    }
    const { sid, ctoken, ...others } = query;
    let session: HostSession | undefined;
    let cid: string | undefined;
    if (sid && ctoken) {
      session = this.#app.sessions.get(sid);
      cid = this.#app.sessions.redeem(sid, ctoken);
      if (!session || !cid)
        throw new Refusal(410, 'This invitation has been used or is too old. Ask for a new one.');
    } else {
      session = this.#app.sessions.open('browser', address, describe(request, url, others));
      if (!session)
        throw new Refusal(429, 'Too many sessions are open from your address. Try again in a minute.');
      cid = session.owner;
    }
    const ids = { sid: session.sid, cid };
    const inFrame = ['iframe', 'frame'].includes(request.headers['sec-fetch-dest'] as string);
    if (ctoken || inFrame) this.#handOver(response, this.#clientPage(others), ids);
    else this.#setCookies(response, this.#clientPage(others), ids);
  }

  #clientPage(query: Record<string, string>): string {
    const search = new URLSearchParams(query).toString();
    return `${this.#home}client/${clientPage}${search && `?${search}`}`;
  }

  /** The page moves both ids to its own storage and deletes the cookies, which works only with this very path. */
  #setCookies(response: ServerResponse, page: string, ids: Record<string, string>): void {
    const attributes = `Path=${this.#home}client; SameSite=Lax${this.#url.protocol === 'https:' ? '; Secure' : ''}`;
    response.setHeader(
      'Set-Cookie',
      Object.entries(ids).map(([name, id]) => `${name}=${id}; ${attributes}`),
    );
    redirect(response, page);
  }

  /**
   * Puts the ids where the page would move them: frames of other sites get no cookies, and a tab that was in another
   * session before would go on with that one.
   */
  #handOver(response: ServerResponse, page: string, ids: Record<string, string>): void {
    const write = Object.entries(ids).map(([name, id]) => `sessionStorage.setItem('${name}', '${id}');`);
    const target = JSON.stringify(page).replaceAll('<', '\\u003c');
    response.writeHead(200, { 'Content-Type': 'text/html; charset=utf-8', 'Cache-Control': 'no-store' });
    response.end(`<!doctype html><script>${write.join('')} location.replace(${target});</script>`);
  }

  /** Lets a session answer: the one that the address names, or a new one for this request alone. */
  async #askApp(visit: Visit, documentClass?: string): Promise<void> {
    const { request, response, url, query, address } = visit;
    const caller = this.#callerOf(request);
    if (!(await this.#app.ready(startPatience))) throw new Refusal(503, 'The app is starting.');
    const sid = documentClass ? undefined : query['sid'];
    let session = sid ? this.#app.sessions.get(sid) : undefined;
    if (sid && !session) throw new Refusal(410, 'This session has ended.');
    const { body, files } = await readBody(request, this.#uploads, this.#settings);
    session ??= this.#app.sessions.open('request', address);
    let answer: Answer = { code: 429, text: 'Too many requests from your address. Try again in a minute.' };
    if (session) {
      const info = {
        ...describe(request, url, query),
        remoteAddress: address,
        body,
        files,
        ...this.#place(),
      };
      if (documentClass) info.class = documentClass;
      const cookies = caller === 'trusted' ? readCookies(request.headers.cookie) : {};
      answer = await this.#app.request(session, info, cookies);
    }
    // What the app did not accept would stay for good, and for everybody.
    if (answer.code >= 400) await dropFiles(this.#uploads, files);
    sendAnswer(response, answer);
  }

  /** Answers of the web API name their own addresses. */
  #place(): { protocol: string; host: string } {
    return { protocol: this.#url.protocol.slice(0, -1), host: this.#url.host };
  }

  #callerOf(request: IncomingMessage): Caller {
    const caller = callerOf(request.headers, this.#settings);
    if (caller !== 'foreign') return caller;
    throw new Refusal(403, 'This page may not speak to the app.');
  }

  /** The class of a web API address: its last name, as in "Event(id=1)/rides" or "Event__close". */
  #documentClass(name: string): string | undefined {
    const resource = /^(\w+?)(?=__|\W|$)/.exec(name)?.[1];
    return this.#settings.webApi.find((known) => known.split('.').at(-1) === resource);
  }

  async #sendFile({ request, response }: Visit, name: string): Promise<void> {
    if (request.method !== 'GET' && request.method !== 'HEAD') {
      throw new Refusal(405, 'Files can only be read.');
    }
    const ofApp = name.startsWith('files/');
    const files = ofApp ? this.#public : name.startsWith('server/') ? this.#shipped : this.#client;
    const found = await files.find(name.replace(/^(files|client)\//, ''));
    if (!found || (ofApp && found.folder === 'private')) throw new Refusal(404, 'There is nothing here.');
    // Names with a hash of their content never change it.
    const lasting = !ofApp && /[.-][0-9A-Z]{8}\.\w+$/.test(found.file);
    response.setHeader('Cache-Control', lasting ? 'max-age=31536000, immutable' : 'no-cache');
    if (ofApp && runsScripts(found.file)) {
      response.appendHeader('Content-Security-Policy', 'sandbox');
      if (found.folder === 'uploaded') response.setHeader('Content-Disposition', 'attachment');
    }
    await files.send(request, response, found);
  }

  #setCommonHeaders({ headers }: IncomingMessage, response: ServerResponse): void {
    const frames = ["'self'", ...this.#settings.launchers.filter((origin) => URL.canParse(origin))];
    response.setHeader('X-Content-Type-Options', 'nosniff');
    response.setHeader('Referrer-Policy', 'same-origin');
    response.setHeader('Content-Security-Policy', `frame-ancestors ${frames.join(' ')}`);
    if (!headers.origin || !isListed(headers.origin, this.#settings)) return;
    response.setHeader('Access-Control-Allow-Origin', headers.origin);
    response.setHeader('Access-Control-Allow-Credentials', 'true');
    response.setHeader('Access-Control-Allow-Headers', headers['access-control-request-headers'] ?? '');
    response.setHeader('Access-Control-Allow-Methods', 'GET, POST, PUT, PATCH, DELETE');
    response.setHeader('Vary', 'Origin');
  }
}

/** The request as the app sees it; cookies travel apart from it. */
function describe(request: IncomingMessage, url: URL, query: Record<string, string>): RequestInfo {
  const { cookie: _, ...headers } = request.headers;
  return { url: url.pathname + url.search, method: request.method ?? 'GET', headers, query };
}

function redirect(response: ServerResponse, address: string): void {
  response.writeHead(302, { Location: address, 'Cache-Control': 'no-store' }).end();
}

function answerFailure(request: IncomingMessage, response: ServerResponse, error: unknown): void {
  let refusal = error;
  if (codeOf(error) === 'ERR_INVALID_URL') refusal = new Refusal(400, 'This is no address.');
  if (refusal instanceof Refusal) {
    // Addresses that lead nowhere are everyday; the rest is worth a line. The query may hold ids.
    const path = request.url?.split('?', 1)[0];
    if (refusal.status !== 404) log('WARN', 'A request was refused', { path, reason: refusal.message });
    say(response, refusal.status, refusal.message);
    return;
  }
  // With its headers gone, this is most often a visitor who left in the middle of a file.
  if (!response.headersSent) log('ERROR', 'A request failed', { error: textOf(error) });
  say(response, 500, 'This did not work.');
}

function say(response: ServerResponse, status: number, text: string): void {
  if (response.headersSent) {
    response.destroy();
    return;
  }
  response
    .writeHead(status, { 'Content-Type': 'text/plain; charset=utf-8', 'Cache-Control': 'no-store' })
    .end(text);
}

function sendAnswer(response: ServerResponse, { code, text, options }: Answer): void {
  const isText = typeof text === 'string' || text === undefined || text === null;
  response.statusCode = code;
  response.setHeader('Content-Type', isText ? 'text/plain; charset=utf-8' : 'application/json');
  response.setHeader('Cache-Control', 'no-store');
  for (const [name, value] of Object.entries(options?.headers ?? {})) response.setHeader(name, value);
  response.end(isText ? (text ?? '') : JSON.stringify(text));
}
