import { kindOf } from '../../kind.ts';
import type { Session } from '../../session/session.ts';
import { cloneObject } from '../../text/objects.ts';
import { t } from '../../text/translate.ts';
import type { PlainDefinition, Translatable } from '../definition.ts';
import { RemElem, type Child } from '../rem-elem.ts';
import type { View, ViewDefinition } from '../view.ts';
import { bagOf } from './bag.ts';
import { operationsOf } from './operations.ts';
import { giveStyle, parsedStyle } from './own-style.ts';
import { handleNames } from './style-parameters.ts';
import { childrenOf, nameChild, viewOf, type Parent } from './tree.ts';

/** What else a definition may hold among the children, by its `class`: timers, data maps. */
const makers = new Map<string, (view: View, definition: PlainDefinition, parent: Parent) => Child>();

/** Lets definitions hold objects that are no widgets. */
export function defineChildKind(
  name: string,
  make: (view: View, definition: PlainDefinition, parent: Parent) => Child,
): void {
  makers.set(name, make);
}

/** Fills a new element. `raw` takes the values; `self` is the element as everybody else sees it. */
export function buildElement(raw: RemElem, self: RemElem, definition: PlainDefinition | undefined): void {
  const { app } = raw;
  const bag = bagOf(raw);
  const style: Record<string, unknown> = {};
  giveStyle(raw, style);
  if (!definition) return;
  for (const name in definition) {
    if (name === 'children') continue;
    if (name === 'style') {
      Object.assign(style, parsedStyle(definition.style));
      handleNames(app, style);
    } else readProperty(app, bag, name, definition[name]);
  }
  Object.assign(bag, operationsOf(definition.class));
  if (bag['id'] !== undefined) bag['pid'] = bag['id'];
  bag['id'] = app.generateCounter();
  app.eleMap[raw.id] = self;
  if (!definition.children) return;
  raw.elements = [];
  for (const child of definition.children) addChild(self, child);
}

/** Properties of widgets whose names the element itself needs: `view` is the screen that it stands in. */
const otherNames: Readonly<Record<string, string>> = { view: 'viewName' };

/**
 * Sets one property of a definition; a name behind "&" stands for a text with translations. Definitions are shared by
 * all sessions, so lists and records are copied.
 */
export function readProperty(
  app: Session,
  bag: Record<string, unknown>,
  given: string,
  value: unknown,
): void {
  if (given.startsWith('_')) return;
  const name = Object.hasOwn(otherNames, given) ? otherNames[given]! : given;
  if (name.startsWith('&')) {
    const property = name.slice(1);
    const { t: text, id } = value as Translatable;
    bag[property] = t({ id: `${id}&${property}`, lc: app.langCode, t: text });
  } else if (typeof value !== 'object' || kindOf(value)) bag[name] = value;
  else {
    const copy = cloneObject(value);
    if (Array.isArray(copy)) for (const entry of copy as unknown[]) translateEntry(app, entry);
    bag[name] = copy;
  }
}

/** Entries of option lists have texts of their own. */
function translateEntry({ langCode: lc }: Session, entry: unknown): void {
  if (typeof entry !== 'object' || entry === null) return;
  const option = entry as { id?: string; n?: string; d?: string };
  if (!option.id) return;
  if (option.n !== undefined) option.n = t({ id: `${option.id}&text`, lc, t: option.n });
  if (option.d !== undefined) option.d = t({ id: `${option.id}&detail`, lc, t: option.d });
}

/** Makes the child that a definition describes, at the end of its parent's children. */
export function addChild(parent: Parent, definition: PlainDefinition): void {
  const view = viewOf(parent);
  const make = makers.get(definition.class ?? '');
  let child: Child;
  if (definition.child) {
    child = view.app.createView(definition as ViewDefinition) as unknown as Child;
    child['setParent'](view, parent);
  } else if (make) child = make(view, definition, parent);
  else child = new RemElem(view, definition, parent) as unknown as Child;
  childrenOf(parent).push(child);
  nameChild(parent, definition.name, child);
}

/** Merges a definition into an element that exists: what a derived screen or the holder of a subview adapts. */
export function mergeDefinition(element: RemElem, definition: PlainDefinition): void {
  if (definition._xc) {
    const bag = bagOf(element);
    for (const name in definition) {
      if (name === 'id' || name === 'oid' || name === 'children') continue;
      if (name === 'style') Object.assign(element.style, parsedStyle(definition.style));
      else readProperty(element.app, bag, name, definition[name]);
    }
  }
  mergeChildren(element, definition.children ?? []);
}

/**
 * Merges definitions into the children with the same design ids; those without one become new children. Subviews among the
 * children stay as they are, unless they are to take part.
 */
export function mergeChildren(parent: Parent, definitions: PlainDefinition[], subviews?: boolean): void {
  for (const definition of definitions) {
    const { id, oid } = definition;
    const match = parent.elements?.find(({ pid }) => pid !== undefined && (pid === id || pid === oid));
    if (!match) addChild(parent, definition);
    else if (kindOf(match) === 'element' || (subviews && kindOf(match) === 'view'))
      match['applyDefaults'](definition);
  }
}
