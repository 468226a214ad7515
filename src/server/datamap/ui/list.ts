import type { Child, RemElem } from '../../core/ui/rem-elem.ts';
import type { DataRow } from '../row.ts';
import type { AnyMap, CloneMap } from './bindings.ts';
import { entryOf, takeOut } from './elements.ts';
import type { DataGroup } from './groups.ts';
import { dequeue } from './queue.ts';

/** Rows come into a list, leave it and change their order. Their elements stay, and go on to other rows. */

type Rows = (DataRow | undefined)[];

const isInPage = (map: AnyMap, position: number): boolean => !map.pageSize || position < map.currentPageSize;

/** A row has become visible at a place. */
export function enter(map: AnyMap, row: DataRow, position: number): void {
  const shows = isInPage(map, position);
  take(map, row, shows);
  if (!shows || !map.pageSize || map.loadingData) return;
  const pushedOut = (map.uiRows as Rows)[map.currentPageSize];
  if (!pushedOut) return;
  dequeue(map, pushedOut);
  pushedOut.removeElement();
  (pushedOut.group as DataGroup | undefined)?.hideRow();
  pushedOut.updateElement(); // it lets the client know that more rows wait
}

/** Gives a row its group and the next element that is free. */
function take(map: AnyMap, row: DataRow, shows: boolean, anew?: boolean): void {
  map.calcRowGroups(row);
  const entry = shows ? map.uiRecycleBin.shift() : undefined;
  if (entry) row.attachElement(entry);
  else row.updateElement(anew);
}

/** A row that was visible at a place is gone. */
export function leave(map: AnyMap, row: DataRow, position: number): void {
  row.removeElement();
  if (map.loadingData || !map.pageSize || position >= map.currentPageSize) return;
  map.updatePageLimit();
  const slidIn = (map.uiRows as Rows)[map.currentPageSize - 1];
  if (slidIn && !slidIn.hasElement()) slidIn.updateElement();
}

/** Keeps the elements of the present rows, as they show, for so many rows that are to come. */
export function keepElements(map: AnyMap, count: number): void {
  if (map.useWindow) return;
  const groups = map.groups as DataGroup[] | undefined;
  if (groups && map._groupBy && count) {
    groups.forEach((group, i) => (group.oldIndex = i));
    map.groups = undefined;
  } else map.removeGroups();
  if (map.pageSize) map._pageLimit = map.pageSize;
  for (const row of map.uiRows as Rows) {
    const entry = row?.detachElement(true);
    if (entry) map.uiRecycleBin.push(entry);
  }
}

export function dropElements(map: AnyMap): void {
  if (map.useWindow) return;
  for (const entry of map.uiRecycleBin.splice(0)) {
    if (!entry) continue;
    entry.group?.removeRow(entry.row!, true);
    takeOut(entry);
  }
}

/** Hands the kept elements to the rows in their new order. */
export function placeAgain(map: AnyMap): void {
  (map.uiRows as Rows).forEach((row, i) => row && take(map, row, isInPage(map, i), true));
}

/** Inserts a row's new element where the row stands. */
export function insertElement(map: AnyMap, row: DataRow): void {
  const entry = entryOf(row);
  if (!entry) return;
  const group = row.group as DataGroup | undefined;
  const list = group?.getRowContainer() ?? map.schema!.listBox!;
  list.insertBefore(entry.element as unknown as Child, elementBehind(map, row, group));
  entry.append = false;
  row.spliced = false;
}

function elementBehind(map: AnyMap, row: DataRow, group: DataGroup | undefined): string | undefined {
  if (row.spliced) {
    const rows: Rows = group?.rows ?? map.uiRows;
    for (let i = (group ? rows.indexOf(row) : row.position) + 1; i < rows.length; i++) {
      const next = entryOf(rows[i]);
      if (next && !next.append) return next.element.id;
    }
  }
  return group?.getElementBehindRows()?.id ?? elementBehindList(map, group?.map);
}

/** What stood behind the row template in the screen's design; within a row or a group their copy of it. */
export function elementBehindList(map: AnyMap, copies?: CloneMap): string | undefined {
  const id = map.schema!.templateSiblingID;
  if (id === undefined) return undefined;
  const parentCopies = (map.parent as Partial<DataRow> | null)?.map;
  return ((copies?.[id] ?? parentCopies?.[id]) as RemElem | undefined)?.id ?? id;
}
