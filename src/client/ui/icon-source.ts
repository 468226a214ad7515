import { abs } from '../runtime/addresses.ts';
import { family } from './family.ts';
import { provideSymbol } from './symbols.ts';

/** Where an icon comes from, as a property of a widget writes it. */
export type IconSource =
  | { kind: 'symbol'; id: string }
  | { kind: 'classes'; classes: string; text?: string }
  | { kind: 'ion'; name: string }
  | { kind: 'image'; address: string };

/** "svg:" and a symbol's id, "cls:" and class names (with ", text"), "ion:" and an icon's name, or an image address. */
export function iconSource(text: string): IconSource {
  const value = text.slice(4);
  if (text.startsWith('svg:')) return { kind: 'symbol', id: value };
  if (text.startsWith('cls:')) {
    const comma = value.indexOf(',');
    if (comma < 0) return { kind: 'classes', classes: value };
    return { kind: 'classes', classes: value.slice(0, comma), text: value.slice(comma + 1) };
  }
  if (text.startsWith('ion:')) return { kind: 'ion', name: value };
  return { kind: 'image', address: text };
}

const svg = 'http://www.w3.org/2000/svg';

/** Makes the node that shows an icon; a class of the widget's own goes before those of the icon. */
export function drawIcon(text: string, own = ''): HTMLElement | SVGElement {
  const icon = draw(iconSource(text));
  if (own) icon.setAttribute('class', `${own} ${icon.getAttribute('class') ?? ''}`.trimEnd());
  return icon;
}

function draw(source: IconSource): HTMLElement | SVGElement {
  switch (source.kind) {
    case 'symbol': {
      provideSymbol(source.id);
      const node = document.createElementNS(svg, 'svg');
      const use = document.createElementNS(svg, 'use');
      use.setAttribute('href', `#${source.id}`);
      node.append(use);
      node.setAttribute('aria-hidden', 'true');
      return node;
    }
    case 'image': {
      const node = document.createElement('img');
      node.src = abs(source.address);
      node.alt = '';
      return node;
    }
    default: {
      const node = document.createElement(source.kind === 'ion' ? 'ion-icon' : 'div');
      node.className = source.kind === 'ion' ? family.iconClass(source.name) : source.classes;
      if (source.kind === 'classes') node.textContent = source.text ?? '';
      node.setAttribute('aria-hidden', 'true');
      return node;
    }
  }
}
