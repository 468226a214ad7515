import { droppedTags, safeAttributes, safeTags } from '../shared/safe-markup.ts';

/**
 * Lets the markup through that texts for people may hold: formatting, lists, tables, images and links, with their classes
 * and styles. Whatever could run, load a page or send a form is left out; its text stays.
 */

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
  if (droppedTags.has(tag)) return;
  if (!safeTags.has(tag)) return copyChildren(element, to);
  const copy = document.createElement(tag);
  for (const { name, value } of element.attributes) {
    const isLink = tag === 'a' && name === 'href' && links.has(schemeOf(value));
    const isSource = tag === 'img' && name === 'src' && isImage(value);
    if (safeAttributes.has(name) || isLink || isSource) copy.setAttribute(name, value);
  }
  if (tag === 'a') copy.setAttribute('rel', 'noopener');
  copyChildren(element, copy);
  to.appendChild(copy);
}
