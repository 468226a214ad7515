import { kindOf } from '../../kind.ts';
import { rawOf } from '../observe/interception.ts';
import { RemElem, type Child } from '../rem-elem.ts';
import type { View } from '../view.ts';
import { nameChild } from './tree.ts';

/** Links that a copy makes for itself, or gets from whoever inserts it. */
const ownLinks = new Set([
  'app',
  'view',
  'parent',
  'row',
  'id',
  'style',
  'elements',
  'animations',
  'definedProperties',
]);

/** Copies an element with all below it, for a row of a list. `map` receives each source's id with its copy. */
export function cloneElement(source: RemElem, map: Record<string, unknown> | undefined, view: View): RemElem {
  const copy = new RemElem(view);
  const from = rawOf(source) as unknown as Record<string, unknown>;
  const to = rawOf(copy) as unknown as Record<string, unknown>;
  if (map) map[source.id] = copy;
  to['id'] = copy.app.generateCounter();
  copy.app.eleMap[copy.id] = copy;
  for (const name in from) {
    const value = from[name];
    const kind = kindOf(value);
    const isChild = (kind === 'element' || kind === 'view') && name !== 'group';
    if (!ownLinks.has(name) && !isChild) to[name] = value;
  }
  copyStyle(source, copy);
  if (source.animations.length) to['animations'] = [...source.animations];
  if (source.elements) {
    copy.elements = source.elements.map((child) => cloneChild(child, map, view, copy));
  }
  copy.applyRules();
  return copy;
}

function copyStyle(source: RemElem, copy: RemElem): void {
  const style = rawOf(copy.style);
  const { id } = style;
  Object.assign(style, rawOf(source.style), { id });
}

/** Copies a child and gives it its new parent, under its name. */
export function cloneChild(
  child: Child,
  map: Record<string, unknown> | undefined,
  view: View,
  parent: RemElem | View,
): Child {
  const copy = child['clone'](map, view) as Child;
  (rawOf(copy) as Child)[kindOf(copy) === 'datamap' ? 'parentElement' : 'parent'] = parent;
  nameChild(parent, copy);
  return copy;
}
