import { Client } from '../namespace.ts';

/** An entry of the page head: its tag, or "title", as `headType`, and one value an attribute. */
type HeaderRecord = Record<string, unknown>;

/** Adds elements to the page's head on the server's word, and takes them away again. */
export class HeaderList {
  readonly id = 'header-list-ui';

  constructor() {
    Client.eleMap[this.id] = this as never;
  }

  add(record?: HeaderRecord): void {
    if (!record?.['headType']) return;
    const { headType, innerHTML, ...attributes } = record;
    if (headType === 'title') {
      document.title = String(record['value'] ?? '');
      return;
    }
    const node = document.createElement(String(headType));
    if (innerHTML !== undefined) node.innerHTML = String(innerHTML);
    for (const [name, value] of Object.entries(attributes)) node.setAttribute(name, String(value));
    document.head.append(node);
  }

  /** The first element with these attributes goes; a record without any names none. */
  remove(record?: HeaderRecord): void {
    if (!record?.['headType'] || record['headType'] === 'title') return;
    const { headType: _, ...attributes } = record;
    const entries = Object.entries(attributes);
    const isMeant = (node: globalThis.Element): boolean =>
      entries.length > 0 && entries.every(([name, value]) => node.getAttribute(name) === value);
    [...document.head.children].find(isMeant)?.remove();
  }
}
Client['HeaderList'] = HeaderList;
