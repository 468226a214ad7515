import { Client } from '../runtime/namespace.ts';

/** Drawings that widgets use by themselves, on 24 by 24. An app may bring others under the same ids. */
const drawings: Record<string, string> = {
  'icon-caret-dropdown': 'M6 9h12l-6 7z',
  'icon-listsorter': 'M4 6h16v2H4zM4 11h16v2H4zM4 16h16v2H4z',
  'video-camera': 'M2 6h13v12H2zM17 10l5-4v12l-5-4z',
  mic: 'M9 2h6v12H9zM5 11h2v5h10v-5h2v7h-6v4h-2v-4H5z',
  cross: 'M5 3l7 7 7-7 2 2-7 7 7 7-2 2-7-7-7 7-2-2 7-7-7-7z',
};

const svg = 'http://www.w3.org/2000/svg';

/** Puts a drawing of ours into the page when nobody has brought one; what the app brings later stands before it. */
export function provideSymbol(id: string): void {
  if (!Object.hasOwn(drawings, id) || document.getElementById(id)) return;
  const page = document.createElementNS(svg, 'svg');
  const symbol = document.createElementNS(svg, 'symbol');
  const path = document.createElementNS(svg, 'path');
  page.style.display = 'none';
  symbol.id = id;
  symbol.setAttribute('viewBox', '0 0 24 24');
  path.setAttribute('d', drawings[id]!);
  symbol.append(path);
  page.append(symbol);
  document.body.append(page);
  Client.mainFrame.addedObjects.push(page);
}
