import { actAsButton } from './reach.ts';
import type { Element } from '../runtime/element/element.ts';

/** Gives a widget another kind of page node. It keeps its attributes, and what the screen listens to. */
export function retag(widget: Element, tag: string): void {
  const { domObj: old } = widget;
  widget.changeTag(tag);
  const { domObj: node } = widget;
  if (node === old) return;
  if (old.parentNode) old.replaceWith(node); // inside something that is not in the page itself
  for (const { name, value } of old.attributes) if (!node.hasAttribute(name)) node.setAttribute(name, value);
  for (const name in old) if (name.startsWith('on')) Reflect.set(node, name, Reflect.get(old, name));
  if (old.getAttribute('role') === 'button') actAsButton(node);
}
