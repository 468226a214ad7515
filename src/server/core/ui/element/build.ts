import { kindOf } from '../../kind.ts';
import { t } from '../../text/translate.ts';
import type { Session } from '../../session/session.ts';
import type { PlainDefinition, Translatable } from '../definition.ts';
import { intercept } from '../observe/interception.ts';
import { RemElem, type Child } from '../rem-elem.ts';
import type { View, ViewDefinition } from '../view.ts';
import { bagOf } from './bag.ts';
import { childrenOf, nameChild, type Parent } from './tree.ts';
import { handleParameters } from './style-parameters.ts';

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
export function buildElement(
  raw: RemElem,
  self: RemElem,
  view: View,
  definition: PlainDefinition | undefined,
  parent: Parent,
): void {
  const { app } = view;
  const bag = bagOf(raw);
  const style: Record<string, unknown> = {};
  bag['app'] = app;
  bag['view'] = view;
  bag['parent'] = parent;
  bag['visible'] = true;
  bag['animations'] = [];
  bag['dataMap'] = undefined;
  bag['definedProperties'] = [];
  bag['sendChg'] = true;
  bag['style'] = RemElem.useProxy ? intercept(style) : style;
  if (definition) {
    readProperties(app, bag, style, definition);
    if (bag['id'] !== undefined) bag['pid'] = bag['id'];
    bag['id'] = app.generateCounter();
    app.eleMap[raw.id] = self;
    if (definition.children) {
      raw.elements = [];
      for (const child of definition.children) addChild(self, child);
    }
  }
  style['id'] = app.generateCounter();
}

function readProperties(
  app: Session,
  bag: Record<string, unknown>,
  style: Record<string, unknown>,
  definition: PlainDefinition,
): void {
  for (const name in definition) {
    const value = definition[name];
    if (name === 'style') {
      Object.assign(style, parsedStyle(value));
      handleParameters(app, style);
    } else if (name !== 'children') readProperty(app, bag, name, value);
  }
}

/** Sets one property of a definition; a name behind "&" stands for a text with translations. */
function readProperty(app: Session, bag: Record<string, unknown>, name: string, value: unknown): void {
  if (name.startsWith('_')) return;
  if (name.startsWith('&')) {
    const property = name.slice(1);
    bag[property] = translate(app, value as Translatable, property);
  } else
    bag[name] = Array.isArray(value) ? value.map((entry: unknown) => translatedEntry(app, entry)) : value;
}

const translate = (app: Session, { t: text, id }: Translatable, property: string): string =>
  t({ id: `${id}&${property}`, lc: app.langCode, t: text });

/** Entries of option lists have texts of their own; the definition is shared, so the entry is copied. */
function translatedEntry(app: Session, entry: unknown): unknown {
  if (typeof entry !== 'object' || entry === null) return entry;
  const { id, n, d } = entry as { id?: string; n?: string; d?: string };
  if (!id) return entry;
  const copy: Record<string, unknown> = { ...entry };
  if (n !== undefined) copy['n'] = t({ id: `${id}&text`, lc: app.langCode, t: n });
  if (d !== undefined) copy['d'] = t({ id: `${id}&detail`, lc: app.langCode, t: d });
  return copy;
}

/** A style as a record, or as its JSON text; a text that does not parse is no style. */
export function parsedStyle(style: unknown): Record<string, unknown> {
  if (typeof style === 'object') return (style ?? {}) as Record<string, unknown>;
  if (!style) return {};
  try {
    return JSON.parse(String(style)) as Record<string, unknown>;
  } catch {
    return {};
  }
}

/** Makes the child that a definition describes, at the end of its parent's children. */
export function addChild(parent: Parent, definition: PlainDefinition): void {
  const isView = kindOf(parent) === 'view';
  const view = isView ? (parent as View) : (parent as RemElem).view;
  const make = makers.get(definition.class ?? '');
  let child: Child;
  if (definition.child) {
    child = view.app.createView(definition as ViewDefinition) as unknown as Child;
    child['setParent'](view, parent);
  } else if (make) child = make(view, definition, parent);
  else child = new RemElem(view, definition, parent) as unknown as Child;
  childrenOf(parent).push(child);
  nameChild(parent, child);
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

/** Merges definitions into the children with the same design ids; those without one become new children. */
export function mergeChildren(parent: Parent, definitions: PlainDefinition[]): void {
  for (const definition of definitions) {
    const { id, oid } = definition;
    const match = parent.elements?.find(({ pid }) => pid !== undefined && (pid === id || pid === oid));
    if (!match) addChild(parent, definition);
    else if (kindOf(match) === 'element') match['applyDefaults'](definition);
  }
}
