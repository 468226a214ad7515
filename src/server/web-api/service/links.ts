import { fromBase64, toBase64, utf8 } from '../../../shared/bytes.ts';
import { decodeText } from '../../../shared/files/text.ts';
import type { DocumentSchema } from '../../documents/schema.ts';

/** Addresses in answers: of a document, and of the next page of a list. */

/** What a page needs to know of those before it. */
export interface SkipToken {
  /** 1 is the second one. */
  page: number;
  pageSize: number;
  /** What the last row has of the order, and its key. */
  lastRow: Record<string, unknown>;
  /** How many rows may still come, when the caller has set a limit for all pages. */
  left?: number;
}

/** Rows: no list has more. */
const farthest = 1_000_000;

const isCount = (value: unknown, least: number): value is number =>
  Number.isInteger(value) && (value as number) >= least && (value as number) <= farthest;

/** The alphabet is that of addresses; the usual one is read, too, also after its "+" has become a blank. */
export function writeToken(token: SkipToken): string {
  const letters: Record<string, string> = { '+': '-', '/': '_', '=': '' };
  return toBase64(utf8(JSON.stringify(token))).replace(/[+/=]/g, (letter) => letters[letter]!);
}

/** Whoever follows a link may have written it: what is no token of this class fails. */
export function readToken(text: string, { columns, properties }: DocumentSchema): SkipToken {
  const usual = text.replace(/[- ]/g, '+').replaceAll('_', '/').replace(/=+$/, '');
  const token = JSON.parse(decodeText(fromBase64(usual))) as Partial<SkipToken> | null;
  const { page, pageSize, lastRow, left } = token ?? {};
  const counts = isCount(page, 1) && isCount(pageSize, 1) && page * pageSize <= farthest;
  if (!counts || (left !== undefined && !isCount(left, 1))) throw new Error('Wrong counts');
  const isRecord = typeof lastRow === 'object' && lastRow !== null;
  const known = isRecord && Object.keys(lastRow).every((name) => Object.hasOwn(columns, name));
  const isPlain =
    known && Object.values(lastRow).every((value) => typeof value !== 'object' || value === null);
  if (!isPlain || properties.some(({ pk, name }) => pk && !Object.hasOwn(lastRow, name)))
    throw new Error('Wrong row');
  return { page, pageSize, lastRow, ...(left === undefined ? {} : { left }) };
}

/** The address of the page behind this one: the request's own, with another token. */
export function nextLink(domain: string, url: string, token: SkipToken): string {
  const [path = '', ...query] = url.split('?');
  const kept = query
    .join('?')
    .split('&')
    .filter((option) => option && decodeURIComponent(option.split('=', 1)[0]!) !== '$skiptoken');
  return `${domain}${path}?${[...kept, `$skiptoken=${writeToken(token)}`].join('&')}`;
}

/** One value of a document's key; texts stand in quotes. */
export interface KeyValue {
  name: string;
  value: unknown;
  isText: boolean;
}

/** The key of a document in its address. Several values need their names to be told from each other. */
export function keyPredicate(keys: readonly KeyValue[]): string {
  const literals = keys.map(({ name, value, isText }) => {
    const text = isText && value !== null ? `'${String(value).replaceAll("'", "''")}'` : String(value);
    return (keys.length > 1 ? `${name}=` : '') + encodeURIComponent(text);
  });
  return `(${literals.join(',')})`;
}
