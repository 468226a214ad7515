import type { Element, WidgetDefinition } from '../runtime/element/element.ts';
import { isInsertion } from '../runtime/element/tree.ts';
import { takePress } from '../runtime/frame/touches.ts';
import { make } from '../ui/make.ts';

/** Parts of markup that several widgets of the family have. */

/** The classes of the widgets that a widget is made with. */
export const childClasses = ({ children = [] }: WidgetDefinition): unknown[] =>
  children.map((entry) => {
    const { c, class: name = c } = (isInsertion(entry) ? entry.child : entry) as Record<string, unknown>;
    return name;
  });

export const nowhere = 'javascript:void(0)';

/** A link that leads nowhere: the kit draws it as one, and the keyboard reaches it. */
export function makeLink(...content: Node[]): HTMLAnchorElement {
  const link = make('a', '', ...content);
  link.href = nowhere;
  return link;
}

/** True unless the screen has given the link an address. */
export const leadsNowhere = (link: HTMLElement): boolean => link.getAttribute('href') === nowhere;

/** What the kit acts on. */
const acted = '[data-toggle], [data-dismiss], [data-slide], [data-slide-to]';

/**
 * The kit hears a click at the top of the page: the widgets around a node on which it acts have to let it through. A
 * widget that listens itself has a policy for that.
 */
export function leaveToKit(node: HTMLElement): void {
  node.addEventListener('click', (event) => {
    if (!node.onclick && node.closest(acted)) takePress(event);
  });
}

/** The cross with which the kit closes what lies around it. */
export function makeCross(closes: 'modal' | 'alert'): HTMLButtonElement {
  const sign = make('span', '', '×');
  sign.ariaHidden = 'true';
  const button = make('button', 'close', sign);
  button.type = 'button';
  button.dataset['dismiss'] = closes;
  leaveToKit(button);
  return button;
}

/** Presses on a link or label that is disabled count as little as those on a button. */
export function disable(node: HTMLElement, disabled = false): void {
  Object.assign(node, { disabled });
  node.ariaDisabled = disabled ? 'true' : null;
}

/** Puts a node around a widget's own, in its place. As the outermost node it hides with the widget from then on. */
export function wrap(widget: Element, outer: HTMLElement): HTMLElement {
  const { domObj } = widget;
  if (domObj.parentNode) domObj.replaceWith(outer);
  outer.append(domObj);
  if (widget.visible === false) {
    outer.style.display = 'none';
    domObj.style.display = widget.oldDisplay ?? '';
    widget.oldDisplay = '';
  }
  return outer;
}
