/**
 * Lets the markup through that texts for people may hold: formatting, lists, tables, images and links, with their classes
 * and styles. Whatever could run, load a page or send a form is left out; its text stays.
 */

const tags = new Set(
  (
    'a abbr b big blockquote br caption center code col colgroup dd del div dl dt em figcaption figure font h1 h2 h3 h4 h5 ' +
    'h6 hr i img ins kbd li mark ol p pre q s samp small span strike strong sub sup table tbody td tfoot th thead tr tt u ul'
  ).split(' '),
);

const attributes = new Set(
  'class style title alt width height align valign color face size colspan rowspan dir lang start'.split(' '),
);

/** Elements whose content is no text for people. */
const dropped = new Set([
  'script',
  'style',
  'template',
  'noscript',
  'iframe',
  'object',
  'embed',
  'svg',
  'math',
  'title',
]);

const links = new Set(['http:', 'https:', 'mailto:', 'tel:', 'sms:', 'geo:']);
const images = new Set(['http:', 'https:', 'blob:', 'file:']);

const schemeOf = (address: string): string => {
  try {
    return new URL(address, document.baseURI).protocol;
  } catch {
    return '';
  }
};

const isImage = (address: string): boolean =>
  images.has(schemeOf(address)) || /^data:image\/(png|jpe?g|gif|webp);base64,/i.test(address.trim());

/** Makes nodes of a text of markup, ready to be put into the page. */
export function cleanMarkup(markup: string): DocumentFragment {
  const parsed = new DOMParser().parseFromString(markup, 'text/html');
  const result = document.createDocumentFragment();
  copyChildren(parsed.body, result);
  return result;
}

function copyChildren(from: Node, to: Node): void {
  for (const node of from.childNodes) {
    if (node.nodeType === Node.TEXT_NODE) to.appendChild(document.createTextNode(node.nodeValue ?? ''));
    else if (node.nodeType === Node.ELEMENT_NODE) copyElement(node as Element, to);
  }
}

function copyElement(element: Element, to: Node): void {
  const tag = element.localName;
  if (dropped.has(tag)) return;
  if (!tags.has(tag)) return copyChildren(element, to);
  const copy = document.createElement(tag);
  for (const { name, value } of element.attributes) {
    const isLink = tag === 'a' && name === 'href' && links.has(schemeOf(value));
    const isSource = tag === 'img' && name === 'src' && isImage(value);
    if (attributes.has(name) || isLink || isSource) copy.setAttribute(name, value);
  }
  if (tag === 'a') copy.setAttribute('rel', 'noopener');
  copyChildren(element, copy);
  to.appendChild(copy);
}
