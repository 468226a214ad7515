import { cloneObject } from '../core/text/objects.ts';
import type { PlainDefinition } from '../core/ui/definition.ts';
import { addChild } from '../core/ui/element/build.ts';
import type { Parent } from '../core/ui/element/tree.ts';
import type { View } from '../core/ui/view.ts';
import type { ColumnDefinition } from './columns.ts';
import type { DataMap, MapQuery } from './datamap.ts';
import { takeDeclared } from './ui/declared.ts';

/** Fills a new data map. Without a view it belongs to code, and shows its rows nowhere. */
export function buildMap(
  map: DataMap<any>,
  view: View | undefined,
  definition: PlainDefinition | undefined,
  parent: Parent | DataMap<any> | undefined,
): void {
  if (view) {
    map.view = view;
    map.parentElement = parent;
    map.app = view.app;
  }
  if (definition) define(map, definition);
}

/** Definitions are shared by all sessions, so what they hold is copied. */
function define(map: DataMap<any>, definition: PlainDefinition): void {
  const { class: _, id, children, query, ...properties } = definition;
  const declared = takeDeclared(properties);
  for (const [name, value] of Object.entries(properties)) {
    if (name.startsWith('_')) continue;
    if (name === 'p' || name === 'schema')
      map.addSchema({ p: (properties['p'] ?? []) as ColumnDefinition[] });
    else (map as Record<string, any>)[name] = cloneObject(value);
  }
  map.pid = id;
  if (map.app) {
    map.id = map.app.generateCounter();
    map.app.eleMap[map.id] = map;
    for (const child of children ?? []) addChild(map as unknown as Parent, child);
  }
  map.declared = declared;
  if (query) map.query = cloneObject(query) as MapQuery; // last, since an automatic load begins with it
}
