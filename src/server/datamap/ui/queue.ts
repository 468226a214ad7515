import { later } from '../../core/process/turns.ts';
import type { AnyMap } from '../datamap.ts';
import type { DataRow } from '../row.ts';
import type { DataGroup } from './groups.ts';

/** The rows that wait for their elements to be written. A long list is written in slices, so that it holds nobody up. */

const sliceMs = 5;

export function enqueue(map: AnyMap, row: DataRow): void {
  if (isEmpty(map)) plan(map);
  map.rowsToUpdate.add(row);
  row.ueTimer = true;
}

export function dequeue(map: AnyMap, row: DataRow): void {
  if (!row.ueTimer) return;
  map.rowsToUpdate.delete(row);
  row.ueTimer = false;
}

/** Headers and footers are written after the rows. */
export function planGroup(map: AnyMap, group: DataGroup): void {
  if (!map.parentElement) return;
  if (isEmpty(map)) plan(map);
  map.groupsToUpdate.add(group);
}

const isEmpty = (map: AnyMap): boolean => !map.rowsToUpdate.size && !map.groupsToUpdate.size;

const plan = (map: AnyMap): void => later(map.app!, () => map.updateElementRows());

/** After all rows of a slice are written: headers and footers follow what has changed in their groups. */
function writeGroups(map: AnyMap): void {
  const changed = [...(map.groupsToUpdate as Set<DataGroup>)];
  map.groupsToUpdate.clear();
  for (const group of changed) group.update();
}

export function runSlice(map: AnyMap): void {
  const queue = map.rowsToUpdate as Set<DataRow>;
  const end = performance.now() + sliceMs;
  let left = queue.size; // those that join meanwhile get the next slice
  try {
    for (const row of queue) {
      if (!left-- || performance.now() >= end) break;
      queue.delete(row);
      row.updateElementTimer();
    }
    writeGroups(map);
  } finally {
    if (!isEmpty(map)) plan(map);
  }
}
