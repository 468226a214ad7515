import type { Element, Parent } from '../../runtime/element/element.ts';
import { Client } from '../../runtime/namespace.ts';
import { isWidget } from '../../ui/is-widget.ts';
import { isKeyboardOpen } from '../keyboard.ts';

/** The bars at the upper and lower edges of a page, between which its content scrolls. */

export interface Bar {
  node: HTMLElement;
  edge: 'top' | 'bottom';
  /** It belongs to the screen, so the phone's keyboard covers it. */
  isFixed: boolean;
}

interface Tabs extends Element {
  placement?: string;
  tabbar: HTMLElement;
}

/** The headers and footers beside a content, and the tab bars of all tabs around it. */
export function barsAround({ parent }: Element): Bar[] {
  const bars: Bar[] = [];
  for (const node of parent.domObj.children as Iterable<HTMLElement>) {
    if (node.matches('ion-header')) bars.push({ node, edge: 'top', isFixed: false });
    else if (node.matches('ion-footer')) {
      bars.push({ node, edge: 'bottom', isFixed: getComputedStyle(node).position === 'fixed' });
    }
  }
  for (let at: Parent | undefined = parent; at; at = at.parent) {
    if (!isWidget(at, 'IonTabs')) continue;
    const { placement, tabbar: node } = at as Tabs;
    const isTop = placement === 'top';
    bars.push({ node, edge: isTop ? 'top' : 'bottom', isFixed: !isTop });
  }
  return bars;
}

/** px that the bars take at both edges; nothing while one of them can't be measured, since something around it is hidden. */
export function measure(bars: Bar[]): { top: number; bottom: number } | undefined {
  const room = { top: 0, bottom: 0 };
  for (const { node, edge, isFixed } of bars) {
    if (!node.getClientRects().length && getComputedStyle(node).display !== 'none') return undefined;
    if (!isFixed || !isKeyboardOpen()) room[edge] += node.clientHeight;
  }
  return room;
}

const pinned = new WeakSet<HTMLElement>();

/** Android makes the whole page smaller for its keyboard: what belongs to the screen's edge stays where it is. */
export function pin(bars: Bar[]): void {
  if (Client.mainFrame.device.operatingSystem !== 'android' || isKeyboardOpen()) return;
  const fixed = bars.filter(({ node, isFixed }) => isFixed && node.clientHeight > 0);
  const tops = fixed.map(({ node }) => node.offsetTop);
  fixed.forEach(({ node }, place) => {
    pinned.add(node);
    node.style.top = `${tops[place]}px`;
    node.style.bottom = 'auto'; // it may still grow
  });
}

/** Also a bar that has left the screen's edge meanwhile. */
export function unpin(bars: Bar[]): void {
  if (isKeyboardOpen()) return;
  for (const { node } of bars) if (pinned.delete(node)) node.style.top = node.style.bottom = '';
}
