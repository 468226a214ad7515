import { isDataMap, kindOf } from '../../kind.ts';
import { bagOf } from '../element/bag.ts';
import { cloneChild } from '../element/clone.ts';
import type { Child, RemElem } from '../rem-elem.ts';
import type { View, ViewClass } from '../view.ts';
import { connect } from './build.ts';

/** Copies a view with all that it holds, for another row of a list. */
export function cloneView(source: View, map: Record<string, unknown>): View {
  const copy = source.app.createView(source.className);
  map[source.id] = copy;
  for (const name of ['pid', 'opt', 'owner', 'parent', 'name'] as const) {
    if (source[name] !== undefined) bagOf(copy)[name] = source[name];
  }
  for (const built of copy.elements) built.close(true); // its own construction made them; copies take their place
  copy.elements = source.elements.map((child) => cloneChild(child, map, copy, copy));
  copy.visible = source.visible;
  for (const child of copy.elements)
    if (kindOf(child) === 'element') (child as unknown as RemElem).applyRules();
  source.elements.forEach((child, i) => bindList(child, copy.elements[i]!, map));
  connect(copy, source.constructor as ViewClass);
  for (const [name, value] of Object.entries(source)) {
    if (typeof value === 'function') bagOf(copy)[name] = value;
  }
  return copy;
}

/** A copied data map shows its rows in the copy of the list that shows the source's. */
function bindList(source: Child, copy: Child, map: Record<string, unknown>): void {
  const listBox = source['schema']?.listBox as Child | undefined;
  if (isDataMap(copy) && source['template'] && listBox) copy['schema'].setListBox(map[listBox.id]);
}
