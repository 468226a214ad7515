import { Client } from '../runtime/namespace.ts';

type HeaderRecord = Record<string, string>;

/** Entries of the page head that the server adds and removes. */
export class HeaderList {
  readonly id = 'header-list-ui';

  constructor() {
    Client.eleMap[this.id] = this as never;
  }

  add({ headType, ...entry }: HeaderRecord): void {
    if (!headType) return;
    if (headType === 'title') {
      document.title = entry['value'] ?? '';
      return;
    }
    const node = document.createElement(headType);
    for (const [name, value] of Object.entries(entry)) {
      if (name === 'innerHTML') node.innerHTML = value;
      else node.setAttribute(name, value);
    }
    document.head.append(node);
  }

  remove({ headType, ...entry }: HeaderRecord): void {
    if (!headType) return;
    const same = (node: globalThis.Element): boolean =>
      Object.entries(entry).every(([name, value]) => node.getAttribute(name) === value);
    [...document.head.children].find(same)?.remove();
  }
}
Client['HeaderList'] = HeaderList;
