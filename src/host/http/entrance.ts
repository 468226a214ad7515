import type { IncomingHttpHeaders, ServerResponse } from 'node:http';
import type { App } from '../app.ts';
import type { HostSession } from '../sessions/sessions.ts';
import type { Found } from './files.ts';
import { describe, HttpRefusal, redirect, type Visit } from './visit.ts';

/** The page that a browser gets. */
const clientPage = 'client.html';

interface Ids {
  sid: string;
  cid: string;
}

/** The app's address, where visits become sessions. */
export class Entrance {
  readonly #app: App;
  readonly #folder: string;
  readonly #secure: boolean;

  constructor(app: App, publicUrl: URL) {
    this.#app = app;
    this.#folder = `/${app.name}/client`;
    this.#secure = publicUrl.protocol === 'https:';
  }

  /**
   * Opens a session, or lets a further client into one, and sends the browser to the client page. False when there is no room for
   * another session.
   */
  enter(visit: Visit): boolean {
    const { request, response } = visit;
    if (request.method === 'HEAD') {
      redirect(response, this.#page({}));
      return true;
    }
    if (request.method !== 'GET') throw new HttpRefusal(405, 'This address is for visitors.');
    const { sid, ctoken, ...query } = visit.query;
    const ids = sid && ctoken ? this.#redeem(sid, ctoken) : this.#open({ ...visit, query });
    if (!ids) return false;

    if (readsAddress(request.headers, query)) redirect(response, this.#page({ ...query, ...ids }));
    else if (ctoken) this.#handOver(response, this.#page(query), ids);
    else this.#setCookies(response, this.#page(query), ids);
    return true;
  }

  /**
   * Where a link leads that names a session in the address of a client's file: the same page without it. Otherwise a
   * stranger could send somebody into a session of his own, and watch the login there. Where browsers don't say what they ask
   * for, which is without https, the page itself leaves such ids alone.
   */
  withoutIds({ request, query }: Visit, { folder }: Found): string | undefined {
    const { sid, cid, ...others } = query;
    const isLink = request.headers['sec-fetch-dest'] === 'document' && folder === clientPage;
    return isLink && (sid || cid) ? this.#page(others) : undefined;
  }

  #open(visit: Visit): Ids | undefined {
    const session = this.#app.sessions.open('browser', visit.address, describe(visit));
    return session && idsOf(session);
  }

  #redeem(sid: string, token: string): Ids {
    const cid = this.#app.sessions.redeem(sid, token);
    if (cid) return { sid, cid };
    throw new HttpRefusal(410, 'This invitation has been used or is too old. Ask for a new one.');
  }

  #page(query: Record<string, string>): string {
    const search = new URLSearchParams(query).toString();
    return `${this.#folder}/${clientPage}${search && `?${search}`}`;
  }

  /** The page moves both ids to its own storage and deletes the cookies, which works only with this very path. */
  #setCookies(response: ServerResponse, page: string, ids: Ids): void {
    const attributes = `Path=${this.#folder}; SameSite=Lax${this.#secure ? '; Secure' : ''}`;
    response.setHeader(
      'Set-Cookie',
      Object.entries(ids).map(([name, id]) => `${name}=${id}; ${attributes}`),
    );
    redirect(response, page);
  }

  /** Puts the ids where the page would move them: a tab that was in another session would go on with that one. */
  #handOver(response: ServerResponse, page: string, ids: Ids): void {
    const write = Object.entries(ids).map(([name, id]) => `sessionStorage.setItem('${name}', '${id}');`);
    const target = JSON.stringify(page).replaceAll('<', '\\u003c');
    response.writeHead(200, { 'Content-Type': 'text/html; charset=utf-8', 'Cache-Control': 'no-store' });
    response.end(`<!doctype html><script>${write.join('')} location.replace(${target});</script>`);
  }
}

/**
 * Frames of other sites may have no cookies. A launcher that runs the app in its own page asks with "addsid", and reads
 * the ids from the address that it was sent to.
 */
function readsAddress(headers: IncomingHttpHeaders, query: Record<string, string>): boolean {
  const target = headers['sec-fetch-dest'] as string | undefined;
  if (target === 'iframe' || target === 'frame') return true;
  return target !== 'document' && Object.keys(query).some((name) => name.toLowerCase() === 'addsid');
}

const idsOf = ({ sid, owner }: HostSession): Ids => ({ sid, cid: owner });
