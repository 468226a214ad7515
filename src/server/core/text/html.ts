import { encodeMarkup } from '../../../shared/markup.ts';

/** Texts as HTML or XML, and back. */

const names: Record<string, string> = { quot: '"', amp: '&', lt: '<', gt: '>' };
const named: Record<string, string> = { '"': '&quot;', '&': '&amp;', '<': '&lt;', '>': '&gt;' };

const reference = (character: string): string => `&#${character.charCodeAt(0)};`;

/**
 * Encodes a text, with references for all that is no plain letter. With `crlf` line feeds become "<br/>", with
 * `keepHtmlTags` the text's own markup stays, with `removeIllegalXmlChars` it loses what XML cannot hold.
 */
export function htmlEncode(
  value: unknown,
  crlf?: boolean,
  keepHtmlTags?: boolean,
  removeIllegalXmlChars?: boolean,
): string {
  let text = String(value ?? '');
  if (removeIllegalXmlChars) text = text.replace(/[^\t\n\r\x20-\ud7ff\ue000-\ufffd]/g, '');
  if (keepHtmlTags) return text.replace(/[\0-\r\x7f-\uffff]/g, reference);
  return text.replace(/["&<>\0-\r\x7f-\uffff]/g, (character) => {
    if (character === '\n') return crlf ? '<br/>' : '&#xA;';
    if (character === '\r') return crlf ? '' : '&#xD;';
    return named[character] ?? reference(character);
  });
}

const known = /&(?:#[xX]([\da-fA-F]+)|#(\d+)|(quot|amp|lt|gt));/g;
const any = new RegExp(`${known.source}|&(?!#)[^;]*;`, 'g');

/**
 * Decodes character references; with `allToken` also the four names that `htmlEncode` writes. `decodeSpecialChar` decodes
 * these as well and drops every other name.
 */
export function htmlDecode(value: unknown, allToken?: boolean, decodeSpecialChar?: boolean): string {
  return String(value ?? '').replace(
    decodeSpecialChar ? any : known,
    (whole: string, hex?: string, decimal?: string, name?: string) => {
      if (hex) return characterOf(Number.parseInt(hex, 16));
      if (decimal) return characterOf(Number(decimal));
      if (decodeSpecialChar) return name ? names[name]! : '';
      return allToken ? names[name!]! : whole;
    },
  );
}

/** Codes above 65535 stand for one character, not for what 16 bits keep of them. */
const characterOf = (code: number): string =>
  code > 0xffff && code <= 0x10ffff ? String.fromCodePoint(code) : String.fromCharCode(code);

/** A value as markup that shows it; nothing, false and 0 show nothing. */
export function htmlEscape(_app: unknown, value: unknown): string {
  if (!value) return '';
  return encodeMarkup(value instanceof Date ? (value.toJSON() ?? '') : String(value));
}
