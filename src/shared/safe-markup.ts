/**
 * What markup that people or data bring may hold: formatting, lists, tables, images and links, with their classes and
 * styles. Pages filter nodes by it; the server side, which has none, filters the text.
 */

export const safeTags: ReadonlySet<string> = new Set(
  (
    'a abbr b big blockquote br caption center code col colgroup dd del div dl dt em figcaption figure font h1 h2 h3 h4 h5 ' +
    'h6 hr i img ins kbd li mark ol p pre q s samp small span strike strong sub sup table tbody td tfoot th thead tr tt u ul'
  ).split(' '),
);

export const safeAttributes: ReadonlySet<string> = new Set(
  'class style title alt width height align valign color face size colspan rowspan dir lang start'.split(' '),
);

/** Elements whose content is no text for people. */
export const droppedTags: ReadonlySet<string> = new Set(
  'script style template noscript iframe object embed svg math title'.split(' '),
);

const token =
  /<!--|-->|<(\/?)([a-z][a-z0-9]*)((?:\s+[^\s"'<>/=]+(?:\s*=\s*(?:"[^"]*"|'[^']*'|[^\s"'<>`]+))?)*)\s*\/?>/gi;
const attribute = /([^\s"'<>/=]+)\s*=\s*(?:"([^"]*)"|'([^']*)'|([^\s"'<>`]+))/g;

/** No scheme stands before the first slash, nor a reference that could be its colon. */
const relative = /^[^:&]*($|[/?#])/;
const link = /^(https?:\/\/|mailto:|tel:|sms:|geo:)/i;
const image = /^(https?:\/\/|blob:|file:|data:image\/(png|jpe?g|gif|webp);base64,)/i;

const addresses: Readonly<Record<string, RegExp | undefined>> = { 'a href': link, 'img src': image };

const asText = (text: string): string => text.replaceAll('<', '&lt;').replaceAll('>', '&gt;');

/** Leaves out of a text of markup whatever could run, load a page or send a form. Its text stays. */
export function safeMarkup(markup: string): string {
  let result = '';
  let end = 0;
  /** What ends the part that is being left out. */
  let until: string | undefined;
  for (const match of markup.matchAll(token)) {
    const [whole, closing, name, given = ''] = match;
    const kind = name?.toLowerCase() ?? whole;
    if (until === undefined) result += asText(markup.slice(end, match.index));
    end = match.index + whole.length;
    if (until !== undefined) {
      if (until === (closing ? `/${kind}` : kind)) until = undefined;
    } else if (kind === '<!--') until = '-->';
    else if (kind === '-->') result += asText(whole);
    else if (droppedTags.has(kind)) until = closing ? undefined : `/${kind}`;
    else if (safeTags.has(kind)) result += closing ? `</${kind}>` : `<${kind}${attributesOf(kind, given)}>`;
  }
  return until === undefined ? result + asText(markup.slice(end)) : result;
}

function attributesOf(kind: string, given: string): string {
  let result = '';
  for (const [, written = '', ...values] of given.matchAll(attribute)) {
    const name = written.toLowerCase();
    const value = values.find((one) => one !== undefined) ?? '';
    const address = addresses[`${kind} ${name}`];
    if (!safeAttributes.has(name) && !(address && (relative.test(value) || address.test(value)))) continue;
    result += ` ${name}="${asText(value).replaceAll('"', '&quot;')}"`;
  }
  return kind === 'a' ? `${result} rel="noopener"` : result;
}
