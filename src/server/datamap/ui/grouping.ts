import { compareValues } from '../../core/locale/compare.ts';
import type { AnyMap } from '../datamap.ts';
import type { DataRow } from '../row.ts';
import { reaches } from './bindings.ts';
import { DataGroup } from './groups.ts';

/** Rows find their groups, and groups the headers and footers that others have left behind. */

const groupOf = (row: DataRow | undefined, level: number): DataGroup | undefined =>
  (row?.group as DataGroup | undefined)?.getGroup(level);

/** Puts a row that shows from now on into its group of each level, beside the row that follows it. */
export function findGroups(map: AnyMap, row: DataRow): void {
  const criteria = map._groupBy?.list ?? [];
  row.group = undefined;
  if (!criteria.length) return;
  const next = row.spliced ? (map.uiRows[row.position + 1] as DataRow | undefined) : undefined;
  const shows = reaches(map, row.position);
  let owner: AnyMap | DataGroup = map;
  let former = map.formerGroups;
  criteria.forEach((criterion, level) => {
    const column = Object.keys(criterion)[0]!;
    const value = row.getColumn(column) as unknown;
    const nextGroup = groupOf(next, level);
    const groups = (owner.groups ??= []) as DataGroup[];
    const isOurs = (group: DataGroup | undefined): boolean => compareValues(group?.value, value);
    const last = groups.at(-1); // rows come sorted
    let group: DataGroup | undefined = last && isOurs(last) ? last : groups.find(isOurs);
    if (!group) {
      group = new DataGroup(map, owner, level, column, value);
      if (shows) group.succeed(former?.[groups.length]);
      groups.splice(nextGroup?.owner === owner ? groups.indexOf(nextGroup) : groups.length, 0, group);
    }
    group.rows.splice(nextGroup === group ? group.rows.indexOf(next!) : group.rows.length, 0, row);
    if (level === criteria.length - 1) row.group = group;
    owner = group;
    former = group.former?.groups ?? undefined;
  });
}

/** A load or a sort makes new groups. Those in the same places take over the elements of the old ones. */
export function renewGroups(map: AnyMap): void {
  if (!map.groups) return; // those of a failed load still show
  dropGroups(map.formerGroups);
  map.formerGroups = map.groups;
  map.groupsToUpdate.clear();
  map.groups = undefined;
}

export function dropFormerGroups(map: AnyMap): void {
  const { formerGroups, groups = [] } = map as { formerGroups?: DataGroup[]; groups?: DataGroup[] };
  map.formerGroups = undefined;
  for (const group of groups) group.dropSpare();
  dropGroups(formerGroups);
  forget(groups);
}

function dropGroups(groups: readonly DataGroup[] = []): void {
  for (const group of groups) {
    group.dropSpare();
    group.remove();
  }
}

function forget(groups: readonly DataGroup[]): void {
  for (const group of groups) {
    group.former = undefined;
    forget(group.groups ?? []);
  }
}

/** Moves a row whose values have changed to those of another group; true when it has moved, and will be written there. */
export function changeGroup(map: AnyMap, row: DataRow): boolean {
  for (let group = row.group; ; group = group.ownerGroup) {
    if (!group) return false;
    if (!compareValues(group.value, row.getColumn(group.column))) break;
  }
  const current = map.row as DataRow | null;
  map.updateElementsInvisibleRow(row);
  map.updateElementsVisibleRow(row, { position: map.findRowPosition(row) });
  if (current) map.setPosition(current.position, true);
  return true;
}

/** Before a row is written: its element may have to go into the header of its group. */
export function makeHeaders(map: AnyMap, row: DataRow): void {
  if (!map.headerTemplate || !row.group) return;
  for (let level = 0; ; level++) {
    const group = groupOf(row, level);
    if (!group) return;
    if (!group.header) group.updateElement('header');
  }
}

export function removeGroups(map: AnyMap): void {
  const groups = (map.groups ?? []) as DataGroup[];
  map.groups = undefined;
  for (const group of groups) {
    for (const row of group.rows) {
      row.removeElement();
      row.group = undefined;
    }
    group.remove();
  }
}
