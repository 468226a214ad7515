import { kindOf } from '../../core/kind.ts';
import { later } from '../../core/process/turns.ts';
import { bagOf } from '../../core/ui/element/bag.ts';
import { childrenOf, nameChild } from '../../core/ui/element/tree.ts';
import type { Child, RemElem } from '../../core/ui/rem-elem.ts';
import { copyQuery } from '../copy-query.ts';
import type { AnyMap, DataMap } from '../datamap.ts';
import { isDataMap, isRow } from '../kinds.ts';
import type { DataRow } from '../row.ts';
import type { CloneMap } from './bindings.ts';
import { feedRow } from './output.ts';

/**
 * Data maps inside the rows of another one: each row of a list of events has its own list of participants. What the screen
 * declares is only the model; every row gets a copy when it first shows, and keeps it from element to element.
 */

/** A map that stands in the rows of another one, of which only the rows' copies load and show anything. */
export const isModel = (map: AnyMap): boolean => Boolean(map.parentDatamap?.template) && !isRow(map.parent);

/** What a copy has for itself. */
const own = new Set<keyof AnyMap>([
  'id',
  'app',
  'view',
  'parent',
  'rows',
  'uiRows',
  'elements',
  '_schema',
  'loaded',
  'isWanted',
  'loadingData',
  'loadsBegun',
  'loadsShown',
  'loadsDropped',
  'loadingPages',
  'dataEnd',
  'searching',
  'lkeFilters',
  'parentRefs',
  'needReload',
  'clientRefs',
  'observed',
  'groups',
  'formerGroups',
  'oldRow',
  'uiCache',
  'uiRecycleBin',
  'uiStart',
  'uiEnd',
  'maxWindowSize',
  'lastMissingRecordRequest',
  'rowsToUpdate',
  'groupsToUpdate',
  'outputElements',
  'dataChangePlanned',
  'elapsedTimes',
  '_position',
  '_pageLimit',
  'rowsInReach',
  '_query',
  'searchOptions',
  '_calcRowCount',
]);

/** Makes a copy of a map for one row, or for the copy of the element that holds the map. */
export function cloneMap(source: AnyMap, map: CloneMap | undefined, view = source.view): AnyMap {
  const copy = new (source.constructor as typeof DataMap)(view) as AnyMap;
  copyState(source, copy, map);
  if (source.schema) {
    if (Object.keys(source.schema.columns).length) source.getRowClass(); // one for all copies
    copy.rowClass = source.rowClass;
    copy.schema = source.schema.clone();
    copy.schema!.parent = copy;
  }
  copy._query = copyQuery(source._query);
  return copy;
}

/** Fills a new map of the same class; collections add what is theirs. */
export function copyState(source: AnyMap, copy: AnyMap, map: CloneMap | undefined): void {
  const { view } = copy;
  const from = source as unknown as Record<string, unknown>;
  for (const name of Object.keys(source)) if (!own.has(name as never)) bagOf(copy)[name] = from[name];
  const app = (copy.app ??= source.app)!;
  copy.id = app.generateCounter();
  app.eleMap[copy.id] = copy;
  if (map) map[source.id] = copy;
  copy.searchOptions = { ...source.searchOptions };
  copy._pageLimit = copy.rowsInReach = source.pageSize;
  copy.outputElements = [...source.outputElements];
  for (const child of source.elements) {
    const childCopy = child['clone'](map, view) as Child;
    bagOf(childCopy)[isDataMap(childCopy) ? 'parentElement' : 'parent'] = copy;
    copy.elements.push(childCopy);
  }
  copy.templateDataMap = source;
  copy.needReload = source.autoLoad;
  later(app, () => begin(source, copy, map));
}

/** Once the copied elements stand, the one that holds the map gets its rows from the copy. */
function begin(source: AnyMap, copy: AnyMap, map: CloneMap | undefined): void {
  const { app, id, parentElement } = copy;
  if (app!.eleMap[id] !== copy) return; // closed meanwhile
  if (kindOf(parentElement) === 'element') {
    const holder = bagOf(parentElement as RemElem);
    if (holder['dataMap'] === source) holder['dataMap'] = copy;
  }
  const list = map?.[source.schema?.listBox?.id ?? ''] as RemElem | undefined;
  if (list && copy.template) copy.schema!.setListBox(list);
  if (copy.autoLoad) copy.refreshData();
}

/** Gives a row its copies of the maps inside it, and has them show in the row's present element. */
export function cloneForRow(map: AnyMap, row: DataRow): void {
  const isFirst = !row.subDataMaps;
  row.subDataMaps ??= copiesFor(map, row);
  for (const copy of row.subDataMaps) {
    if (copy.template) connectList(map, row, copy);
    feedRow(copy, row);
    if (!isFirst) copy.refreshData(); // it may have waited for a list
    copy.updateElements();
  }
}

function copiesFor(map: AnyMap, row: DataRow): AnyMap[] {
  const models = map.elements.filter(isDataMap) as unknown as AnyMap[];
  if (map.recursive && map.templateDataMap) models.push(map.templateDataMap);
  return models.map((model) => {
    const copy = model.clone() as AnyMap;
    copy.parentElement = map;
    copy.parent = row;
    if (model.name) Object.defineProperty(row, model.name, { configurable: true, value: copy });
    for (const given of model.rows as (DataRow | undefined)[]) {
      if (given && model !== map.templateDataMap) copy.add(new (copy.getRowClass())(copy, given));
    }
    return copy;
  });
}

function connectList(map: AnyMap, row: DataRow, copy: AnyMap): void {
  const design = copy.templateDataMap!.schema!.listBox;
  if (!design) return;
  const copies = row.map ?? {};
  if (copy.templateDataMap === map.templateDataMap && !copies[design.id]) {
    // The map repeats itself: each row holds a further list of the same kind.
    addList(row, design.clone(copies, map.view));
  }
  const list = copies[design.id] as RemElem | undefined;
  if (list) copy.schema!.setListBox(list);
}

function addList(row: DataRow, list: RemElem): void {
  const { entry } = row.uiProps;
  if (!entry) return;
  const { element, append } = entry;
  nameChild(element, list.name, list);
  if (append) {
    childrenOf(element).push(list as unknown as Child); // it reaches the client with the whole element
    list.setParent(element.view, element);
  } else element.appendChild(list as unknown as Child);
}
