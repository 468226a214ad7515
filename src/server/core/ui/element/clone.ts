import { isDataMap, kindOf } from '../../kind.ts';
import { rawOf } from '../observe/interception.ts';
import { RemElem, type Child } from '../rem-elem.ts';
import type { View } from '../view.ts';
import { bagOf } from './bag.ts';
import { entriesOf } from './own-style.ts';
import { nameChild, type Parent } from './tree.ts';

/** What a copy makes for itself, or gets from whoever inserts it. */
const ownMembers = new Set([
  'app',
  'view',
  'parent',
  'row',
  'id',
  'elements',
  'animations',
  'definedProperties',
  'clid',
  'cbmap',
]);

/** Copies an element with all below it, for a row of a list. `map` receives each source's id with its copy. */
export function cloneElement(source: RemElem, map: Record<string, unknown> | undefined, view: View): RemElem {
  const copy = copyTree(rawOf(source), map, view);
  copy.applyRules();
  return copy;
}

/** Copies the element behind its interception; gives the copy as everybody else sees it. */
function copyTree(source: RemElem, map: Record<string, unknown> | undefined, view: View): RemElem {
  const copy = new RemElem(view);
  const raw = rawOf(copy);
  const from = bagOf(source);
  const to = bagOf(raw);
  const id = view.app.generateCounter();
  to['id'] = id;
  view.app.eleMap[id] = copy;
  if (map) map[source.id] = copy;
  for (const name in from) {
    if (ownMembers.has(name)) continue;
    const value = from[name];
    const kind = kindOf(value);
    if (kind !== 'element' && kind !== 'view') to[name] = value;
  }
  // What a rule holds at its value comes back as it was before, should the rule end for the copy.
  for (const { name, value } of [...source.definedProperties].reverse()) to[name] = value;
  Object.assign(entriesOf(raw), entriesOf(source));
  if (source.animations.length) to['animations'] = [...source.animations];
  if (source.elements) to['elements'] = source.elements.map((child) => cloneChild(child, map, view, copy));
  return copy;
}

/** Copies a child and gives it its new parent, under its name. */
export function cloneChild(
  child: Child,
  map: Record<string, unknown> | undefined,
  view: View,
  parent: Parent,
): Child {
  const source = rawOf(child);
  const copy = (
    kindOf(source) === 'element'
      ? copyTree(source as unknown as RemElem, map, view)
      : child['clone'](map, view)
  ) as Child;
  rawOf(copy)[isDataMap(copy) ? 'parentElement' : 'parent'] = parent;
  nameChild(parent, source.name, copy);
  return copy;
}
