import type { Element } from '../../runtime/element/element.ts';
import { show } from '../../runtime/element/visibility.ts';

/** Lets two pages show in the place of one, for as long as they change. */

/** Remembers styles of a node; the result puts them back. */
export function keep({ style }: HTMLElement, names: string[]): () => void {
  const former = names.map((name) => [name, Reflect.get(style, name) as string]);
  return () => void Object.assign(style, Object.fromEntries(former));
}

/** Sets styles of a node until the result puts the former ones back. */
export function lend(node: HTMLElement, styles: Record<string, string>): () => void {
  const release = keep(node, Object.keys(styles));
  Object.assign(node.style, styles);
  return release;
}

/** Where a page that came beside another one is, seen from the place that both should have. */
export interface Layer {
  x: number;
  y: number;
  release: () => void;
}

/** Displays a hidden page beside the one that shows. It takes no room, so nothing else in the screen moves. */
export function layOver(coming: Element, shown: Element): Layer {
  const node = coming.getRootObject();
  const other = shown.getRootObject();
  const isRow = node.parentElement?.classList.contains('container-horizontal');
  show(coming);
  const { position } = getComputedStyle(node);
  const releases: (() => void)[] = [];
  if (position === 'static' || position === 'relative') {
    // Two full pages would otherwise share the room of one.
    if (isRow) releases.push(lend(node, { flex: '0 0 100%', marginRight: '-100%' }));
    else {
      releases.push(lend(other, { flexShrink: '0' }), lend(node, { flexShrink: '0', marginBottom: '' }));
      node.style.marginBottom = `${-node.offsetHeight}px`;
    }
  }
  const [one, two] = [node.getBoundingClientRect(), other.getBoundingClientRect()];
  return {
    x: one.left >= two.right || one.right <= two.left ? one.left - two.left : 0,
    y: one.top >= two.bottom || one.bottom <= two.top ? one.top - two.top : 0,
    release: () => releases.forEach((release) => release()),
  };
}

/** Cuts off what leaves a node, unless the user can scroll there. */
export function clip(node: HTMLElement): () => void {
  const { overflowX } = getComputedStyle(node);
  const isWider = node.scrollWidth > node.clientWidth;
  const scrolls = overflowX === 'scroll' || (isWider && ['visible', 'auto'].includes(overflowX));
  return scrolls ? () => {} : lend(node, { overflow: 'hidden' });
}
