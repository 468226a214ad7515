import { htmlEncode } from '../core/text/html.ts';
import { valueToString } from './values.ts';

/** The texts that go to the server of the older synchronization: XML of one line, without a declaration. */

export interface Login {
  readonly username: string;
  readonly password: string;
}

/** How far the exchange has come, as the server has told it. */
export interface Bookmark {
  /** The server's last change. */
  readonly from: string;
  readonly dom: string;
  /** Where an exchange of several rounds goes on. */
  readonly lastdoc: string;
  /** When an exchange last ended without errors. */
  readonly ts: Date | null;
}

/** A change that the server does not have yet. */
export interface PendingChange {
  readonly id: number;
  readonly dna: string;
  readonly status: string;
  /** An empty element "do" with the new values; nothing for a deletion. */
  readonly content: string;
}

const attribute = (name: string, value: unknown): string => ` ${name}="${htmlEncode(value)}"`;

/** The row's own attributes come before those of its content. */
export const changeElement = ({ id, dna, status, content }: PendingChange): string =>
  `<do${attribute('ss_id', id)}${attribute('ss_dna', dna)}${attribute('ss_stt', status)}` +
  (content.length > 3 ? content.slice(3) : '/>');

export interface ExchangeRequest {
  readonly login: Login;
  readonly bookmark: Bookmark;
  /** The server is to count first what there is. */
  readonly preCount: boolean;
  readonly maxDocuments: number;
  /** Change elements. */
  readonly changes: string;
  /** The classes that are wanted whole. */
  readonly classes: readonly string[];
}

export function exchangeRequest(request: ExchangeRequest): string {
  const { login, bookmark, preCount, maxDocuments, changes, classes } = request;
  const { from, dom, lastdoc, ts } = bookmark;
  const attributes = [
    attribute('username', login.username),
    attribute('password', login.password),
    attribute('dom', dom),
    attribute('lastdoc', lastdoc),
    attribute('ts', ts && valueToString(ts)),
    attribute('from', from),
    preCount ? attribute('precount', 1) : '',
    attribute('max', maxDocuments),
  ];
  const wanted = classes.map((name) => `<rs${attribute('cls', name)} />`);
  return `<ss${attributes.join('')}>${changes}${wanted.join('')}</ss>`;
}

export function queryRequest(login: Login, command: string, parameters: readonly unknown[]): string {
  const { username, password } = login;
  const start = `<qry${attribute('username', username)}${attribute('password', password)}${attribute('cmd', command)}>`;
  return `${start}${parameters.map((value) => `<par${attribute('val', valueToString(value))}/>`).join('')}</qry>`;
}
