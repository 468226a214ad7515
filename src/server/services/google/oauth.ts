import type { Resumer, Waiting } from '../../../shared/coroutine.ts';
import { state } from '../../core/process/state.ts';
import { hide } from '../hide.ts';
import { start } from '../operations.ts';
import { answerOf, ask, patience, reach } from '../rest.ts';
import { settings } from '../settings.ts';

/** What lets the app into somebody's account. The app keeps it and hands it back; only this file looks inside. */
export interface Token {
  access_token?: string;
  refresh_token?: string;
  /** Milliseconds since 1970. */
  expiry_date?: number;
  [field: string]: unknown;
}

const service = 'account service';
/** A token that ends so soon is renewed before it is used. */
const margin = 60_000;

/** Speaks for one app in one account. */
export class OAuthClient {
  declare credentials: Token;
  declare private readonly clientId: string;
  declare private readonly clientSecret: string;
  declare readonly redirectURL: string;
  declare private readonly onRenewal: (token: Token) => void;
  declare private renewal: Promise<Token> | undefined;

  constructor(
    clientId: string,
    clientSecret: string,
    redirectURL: string,
    onRenewal: (token: Token) => void,
  ) {
    hide(this, { clientId, clientSecret, redirectURL, onRenewal, credentials: {}, renewal: undefined });
  }

  consentAddress(parameters: Record<string, string | undefined>): string {
    const address = new URL(settings.google.consent);
    const own = { response_type: 'code', client_id: this.clientId, redirect_uri: this.redirectURL };
    for (const [name, value] of Object.entries({ ...own, ...parameters }))
      if (value !== undefined) address.searchParams.set(name, value);
    return address.href;
  }

  async exchange(code: string): Promise<Token> {
    this.credentials = await this.ask({
      grant_type: 'authorization_code',
      code,
      redirect_uri: this.redirectURL,
    });
    return this.credentials;
  }

  /** Whoever asks while a renewal is under way gets the same one. */
  renew(): Promise<Token> {
    this.renewal ??= this.renewed().finally(() => (this.renewal = undefined));
    return this.renewal;
  }
  private async renewed(): Promise<Token> {
    const { refresh_token } = this.credentials;
    if (!refresh_token)
      throw new Error('The token can no more be renewed: its owner has to let the app in again');
    // The new one comes without what renews it.
    this.credentials = { refresh_token, ...(await this.ask({ grant_type: 'refresh_token', refresh_token })) };
    this.onRenewal(this.credentials);
    return this.credentials;
  }

  private async ask(parameters: Record<string, string>): Promise<Token> {
    const { clientId: client_id, clientSecret: client_secret } = this;
    const body = new URLSearchParams({ client_id, client_secret, ...parameters });
    const answer = await ask(service, settings.google.token, { method: 'POST', body });
    const { expires_in, ...token } = answer.body as Token & { expires_in?: number };
    if (answer.statusCode >= 300 || !token.access_token) throw refusalOf(answer.statusCode, answer.body);
    return { ...token, ...(expires_in ? { expiry_date: Date.now() + expires_in * 1000 } : {}) };
  }

  /** The token for a request: a new one when the old has ended, or when it is the one that the service has just refused. */
  async accessToken(refused?: string): Promise<string | undefined> {
    const { access_token, expiry_date, refresh_token } = this.credentials;
    const isOld =
      !access_token || access_token === refused || (expiry_date && expiry_date < Date.now() + margin);
    return refresh_token && isOld ? (await this.renew()).access_token : access_token;
  }
}

export interface GoogleRequest {
  method?: 'GET' | 'POST' | 'PUT' | 'DELETE';
  query?: Record<string, unknown> | null | undefined;
  /** Sent as JSON. */
  body?: unknown;
  /** Milliseconds for the answer. */
  limit?: number;
}

/** Sends a request for an account. A token that was ended before its time is renewed, once. */
async function reachGoogle(
  auth: OAuthClient | undefined,
  address: string,
  request: RequestInit,
  limit: number,
): Promise<Response> {
  const send = (token: string | undefined): Promise<Response> => {
    const headers = new Headers(request.headers);
    if (token) headers.set('Authorization', `Bearer ${token}`);
    return reach('service', address, { ...request, headers, signal: AbortSignal.timeout(limit) });
  };
  const token = await auth?.accessToken();
  const response = await send(token);
  const another = response.status === 401 && token ? await auth!.accessToken(token) : token;
  if (another === token) return response;
  await response.body?.cancel();
  return send(another);
}

/** Sends a request for an account. Without one the service refuses it. */
export async function askGoogle(
  auth: OAuthClient | undefined,
  address: string,
  { method = 'GET', query, body, limit = patience }: GoogleRequest = {},
): Promise<any> {
  const url = new URL(address);
  for (const [name, value] of Object.entries(query ?? {}))
    for (const one of [value].flat())
      if (one !== undefined && one !== null) url.searchParams.append(name, String(one));
  const request = {
    method,
    headers: { 'Content-Type': 'application/json' },
    ...(body === undefined ? {} : { body: JSON.stringify(body) }),
  };
  const answer = await answerOf('service', await reachGoogle(auth, url.href, request, limit));
  if (answer.statusCode >= 300) throw refusalOf(answer.statusCode, answer.body);
  return answer.body;
}

/** The same for content that is no JSON. */
export async function fetchGoogle(auth: OAuthClient, address: string, limit: number): Promise<Response> {
  const response = await reachGoogle(auth, address, {}, limit);
  if (response.ok) return response;
  const text = await response.text();
  throw refusalOf(response.status, /^\s*\{/.test(text) ? JSON.parse(text) : text);
}

function refusalOf(status: number, body: unknown): Error {
  const { error, error_description } = (body ?? {}) as { error?: unknown; error_description?: string };
  const { message } = (error ?? {}) as { message?: string };
  return new Error(error_description ?? message ?? (typeof error === 'string' ? error : `status ${status}`));
}

export interface AccountOptions {
  clientId?: string;
  clientSecret?: string;
  token?: Token;
  redirectUrl?: string;
}

export interface ConsentOptions {
  scopes?: string[];
  redirectURL?: string;
  access_type?: string;
  /** Comes back with the answer. */
  state?: string;
}

const missing = 'Missing  parameters for generating the url';

/** The kind of an account's class: its command in the address to which the owner's browser comes back, and what it may do. */
interface AccountKind {
  cmd: string;
  scopes: string[];
}

/** The class below with operations that are made from a table. */
export type AccountWith<Operations> = new (
  ...args: ConstructorParameters<typeof Account>
) => Account & Operations;

/** What classes for services of one account have in common: how the account's owner lets the app in. */
export class Account {
  declare readonly app: { readonly id: string };
  declare _clientId: string | undefined;
  declare _clientSecret: string | undefined;
  declare _token: Token | undefined;
  declare _redirectURL: string;
  declare oauth2Client: OAuthClient | undefined;

  declare private readonly kind: AccountKind;

  constructor(app: { readonly id: string }, kind: AccountKind, options: AccountOptions | undefined) {
    const { clientId, clientSecret, token, redirectUrl } = options ?? {};
    hide(this, {
      app,
      _clientId: clientId,
      _clientSecret: clientSecret,
      _token: token,
      _redirectURL: redirectUrl || addressOf(app, kind.cmd),
      kind,
      oauth2Client: undefined,
    });
  }

  get clientId(): string | undefined {
    return this._clientId;
  }
  set clientId(clientId: string | undefined) {
    this._clientId = clientId;
    this.oauth2Client = undefined;
  }
  get clientSecret(): string | undefined {
    return this._clientSecret;
  }
  set clientSecret(clientSecret: string | undefined) {
    this._clientSecret = clientSecret;
    this.oauth2Client = undefined;
  }
  get redirectURL(): string {
    return this._redirectURL;
  }
  set redirectURL(redirectURL: string) {
    this._redirectURL = redirectURL;
    this.oauth2Client = undefined;
  }

  /**
   * The address where the account's owner lets the app in. His answer comes as a request to a new session: the app finds its
   * own again by a `state` that nobody can guess, and hands the code of that request to `generateToken`.
   */
  generateAuthURL(options?: ConsentOptions | null): string {
    const { scopes, redirectURL, access_type = 'offline', state: mark } = options ?? {};
    this.oauth2Client ??= this.newClient(redirectURL);
    return this.oauth2Client.consentAddress({
      access_type,
      scope: (scopes ?? this.kind.scopes).join(' '),
      state: mark,
      approval_prompt: 'force',
    });
  }

  /** Makes the code that came back into a token, which the app keeps for later sessions. */
  generateToken(code: string, done?: Resumer<Token>): Waiting<Token> {
    return start(
      this,
      async () => {
        const client = (this.oauth2Client ??= this.newClient());
        try {
          this._token = await client.exchange(code);
        } catch (error) {
          throw new Error(`Error while trying to retrieve access token: ${(error as Error).message}`, {
            cause: error,
          });
        }
        return this._token;
      },
      done,
    );
  }

  private newClient(redirectURL?: string): OAuthClient {
    if (!this._clientId || !this._clientSecret) throw new Error(missing);
    return this.makeClient(redirectURL || this._redirectURL);
  }
  /** The app finds a renewed token here, and keeps it for later sessions. */
  protected makeClient(redirectURL: string): OAuthClient {
    const client = new OAuthClient(this._clientId ?? '', this._clientSecret ?? '', redirectURL, (token) => {
      if (this.oauth2Client === client) this._token = token;
    });
    return client;
  }

  /** The client for a request. */
  client(): OAuthClient {
    if (this.oauth2Client) return this.oauth2Client;
    if (!this._token || !this._clientId || !this._clientSecret)
      throw new Error('Missing parameters for authentication');
    this.oauth2Client = this.newClient();
    this.oauth2Client.credentials = this._token;
    return this.oauth2Client;
  }
}

function addressOf(app: { readonly id: string }, cmd: string): string {
  const { parentType, serverUrl, id = '', name } = state;
  const query = `?mode=rest&cmd=${cmd}`;
  if (parentType !== 'ide') return `${serverUrl}/${name}${query}`;
  return `${serverUrl}/${app.id}/${encodeURIComponent(id.replaceAll('/', '-'))}/run${query}`;
}

export const refused = (error: unknown): Error =>
  new Error(`The API returned an error: ${(error as Error).message}`, { cause: error });
