import type { Element, Parent } from '../runtime/element/element.ts';
import { Client } from '../runtime/namespace.ts';
import { panelId } from '../runtime/page-ids.ts';
import { isWidget } from '../ui/is-widget.ts';

/** Panels and the tabs that show them: the first panel belongs to the first tab, and so on. */

export interface Panel extends Element {
  /** The tab that was made to show it. */
  tab?: { link: HTMLElement; href: string };
}

/** Lets the tab at a panel's place show it, unless the server side has given the tab another address. */
export function link(panel: Panel, isPanel: (child: Parent) => boolean, bar: Parent | undefined): void {
  const links = bar?.elements?.filter((child): child is Element => isWidget(child, 'MDLink'));
  const found = links?.[panel.parent.elements!.filter(isPanel).indexOf(panel)]?.domObj;
  if (!found || found.getAttribute('href')) return;
  if (panel.domObj.classList.contains('is-active')) found.classList.add('is-active');
  panel.tab = { link: found, href: '' };
  nameAgain(panel);
}

/** A tab finds its panel by the id of the panel's node, which changes while the screen is designed. */
function nameAgain({ domObj, tab }: Panel): void {
  if (!tab || (tab.link.getAttribute('href') ?? '') !== tab.href) return;
  tab.href = `#${domObj.id}`;
  tab.link.setAttribute('href', tab.href);
}

/** Gives a panel's node its id, and tells its tab. */
export function namePanel(panel: Panel, isEditing = Client.mainFrame.isEditing()): void {
  if (!isEditing) panel.domObj.id = panelId(panel.id);
  nameAgain(panel);
}
