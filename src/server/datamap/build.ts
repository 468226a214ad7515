import { cloneObject } from '../core/text/objects.ts';
import type { PlainDefinition } from '../core/ui/definition.ts';
import { addChild } from '../core/ui/element/build.ts';
import type { Parent } from '../core/ui/element/tree.ts';
import type { View } from '../core/ui/view.ts';
import type { ColumnDefinition } from './columns.ts';
import type { DataMap, MapQuery } from './datamap.ts';
import { LikeTypes } from './qbe.ts';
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
  map._useWindow = false;
  map._pageSize = 0;
  map._pageLimit = 0;
  map.rowsInReach = 0;
  map.uiCache = [];
  map.uiRecycleBin = [];
  map.searchOptions = { likeType: LikeTypes.startsWith };
  map.elements = [];
  map.outputElements = [];
  map.rows = [];
  map.uiRows = [];
  map._schema = null;
  map._position = null;
  map.oldRow = null;
  map._query = null;
  map.clientRefs = null;
  map.needReload = false;
  map.autoLoad = false;
  map.recursive = false;
  map.parent = null;
  map.maxRows = 0;
  map.loaded = false;
  map.loadingData = false;
  map.loadsBegun = 0;
  map.loadsShown = 0;
  map.loadsDropped = 0;
  map.searching = false;
  map.rowsToUpdate = new Set();
  map.groupsToUpdate = new Set();
  map.dataPagingMode = 0;
  map.dataPageSize = 100;
  map.dataPagingPreCount = false;
  map.loadingPages = [];
  map.dataEnd = Infinity;
  map._sortBy = [];
  map._upsert = false;
  map.observed = false;
  map.optimisticLocking = false;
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
