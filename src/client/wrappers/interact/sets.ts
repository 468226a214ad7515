import type { Element } from '../../runtime/element/element.ts';

/** Which nodes can be dragged, resized or dropped on. */

export type Action = 'drag' | 'resize' | 'drop';

const classes: Record<Action, string> = {
  drag: 'interact-draggable-element',
  resize: 'interact-resizable-element',
  drop: 'interact-droppable-element',
};

/** The nodes that are there now. */
function nodesOf(widget: Element, mode: string): globalThis.Element[] | undefined {
  const { domObj, view } = widget;
  const parent = domObj.parentElement!;
  switch (mode) {
    case 'parent':
      return [parent];
    case 'siblings':
      return [...parent.children].filter((node) => node !== domObj);
    case 'children':
      return [...domObj.children];
    case 'view':
      return (view.elements as Element[]).flatMap((element) => element.getRootObject?.() ?? []);
    default:
      return undefined;
  }
}

/**
 * The selector of a set. Nodes that the widget has chosen itself are marked as its own, so that two such widgets on a screen
 * don't move each other's.
 */
export function selectorOf(widget: Element, action: Action, accepted: string): string {
  const nodes = nodesOf(widget, accepted);
  if (!nodes) return accepted.startsWith('.') ? accepted : `.${accepted}`;
  const mark = `data-${action}-${accepted}`;
  for (const node of nodes) {
    if (accepted !== 'parent') node.classList.add(classes[action]);
    const owners = new Set(node.getAttribute(mark)?.split(' '));
    node.setAttribute(mark, [...owners.add(widget.id)].join(' '));
  }
  return `[${mark}~=${CSS.escape(widget.id)}]`;
}
