import { toBase64, utf8 } from '../bytes.ts';
import type { HttpRequestOptions } from './contract.ts';
import { asBytes, isBytes } from './text.ts';

/** What both transports of HTTP requests do before anything is sent. */
export interface RequestPlan {
  /** The method on the wire. */
  method: string;
  headers: Record<string, string>;
  /** The whole content, when the caller gave one. */
  body?: string | Uint8Array<ArrayBuffer>;
  /** Without a body: the params travel as a multipart form. */
  isForm: boolean;
}

/** Works out a request; one whose body cannot be sent fails here. */
export function planRequest(method: string, options: HttpRequestOptions): RequestPlan {
  const headers: Record<string, string> = {};
  for (const [name, value] of Object.entries(options.headers ?? {})) headers[name] = String(value);
  const { authentication: login } = options;
  if (login)
    setHeader(headers, 'Authorization', `Basic ${toBase64(utf8(`${login.username}:${login.password}`))}`);

  if (method === 'UPLOAD') {
    setHeader(headers, 'Content-Type');
    return { method: 'POST', headers, isForm: true };
  }
  const plan: RequestPlan = {
    method: method === 'DOWNLOAD' ? options.method || 'GET' : method,
    headers,
    isForm: method === 'POST' && !headerOf(headers, 'Content-Type'),
  };
  if (options.body != null) addBody(plan, options);
  return plan;
}

function addBody(plan: RequestPlan, { body, bodyType }: HttpRequestOptions): void {
  let type = typeof bodyType === 'string' ? bodyType : headerOf(plan.headers, 'Content-Type');
  if (typeof body === 'string') plan.body = body;
  else if (isBytes(body)) plan.body = asBytes(body);
  else {
    plan.body = jsonOf(body);
    type = 'application/json';
  }
  plan.isForm = false;
  setHeader(plan.headers, 'Content-Type', type ?? 'application/octet-stream');
}

function jsonOf(body: unknown): string {
  let text: string | undefined;
  try {
    text = JSON.stringify(body);
  } catch (cause) {
    throw new Error('Cannot stringify custom body', { cause });
  }
  if (text === undefined) throw new Error('Custom body must be string or ArrayBuffer');
  return text;
}

/** A header's value, whatever the case of its name. */
export function headerOf<V>(headers: Record<string, V>, name: string): V | undefined {
  const wanted = name.toLowerCase();
  return Object.entries(headers).find(([known]) => known.toLowerCase() === wanted)?.[1];
}

/** Puts a header in the place of all of that name; without a value it only takes them away. */
function setHeader(headers: Record<string, string>, name: string, value?: string): void {
  for (const known of Object.keys(headers)) {
    if (known.toLowerCase() === name.toLowerCase()) delete headers[known];
  }
  if (value !== undefined) headers[name] = value;
}

export type Field = [name: string, value: string];

/** The parameters as texts; a list gives its name once for each value. */
export const fieldsOf = (params: HttpRequestOptions['params']): Field[] =>
  Object.entries(params ?? {}).flatMap(([name, value]) =>
    (Array.isArray(value) ? value : [value]).map((one): Field => [name, one == null ? '' : String(one)]),
  );

export const encodeFields = (fields: Field[]): string =>
  fields.map((field) => field.map(encodeURIComponent).join('=')).join('&');

/** Puts parameters behind an address's own query. */
export function appendQuery(address: string, fields: Field[]): string {
  if (!fields.length) return address;
  const [place = '', fragment] = address.split(/(?=#)/, 2);
  return `${place}${place.includes('?') ? '&' : '?'}${encodeFields(fields)}${fragment ?? ''}`;
}

/** Lays parameters over an address's own query: what has one of their names gives way. */
export function overlayQuery(address: string, fields: Field[]): string {
  if (!fields.length) return address;
  const [, place, query = '', fragment = ''] = /^([^?#]*)(?:\?([^#]*))?(#.*)?$/s.exec(address)!;
  const names = new Set(fields.map(([name]) => name));
  const kept = query.split('&').filter((pair) => pair && !names.has(decodeName(pair.split('=', 1)[0]!)));
  return `${place}?${[...kept, encodeFields(fields)].join('&')}${fragment}`;
}

function decodeName(name: string): string {
  try {
    return decodeURIComponent(name.replaceAll('+', ' '));
  } catch {
    return name;
  }
}
