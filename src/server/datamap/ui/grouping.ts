import { compareValues } from '../../core/locale/compare.ts';
import type { DataRow } from '../row.ts';
import type { AnyMap } from './bindings.ts';
import { takeOut } from './elements.ts';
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
  const inPage = row.inPagination();
  let owner: AnyMap | DataGroup = map;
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
      groups.splice(nextGroup?.owner === owner ? groups.indexOf(nextGroup) : groups.length, 0, group);
    }
    group.rows.splice(nextGroup === group ? group.rows.indexOf(next!) : group.rows.length, 0, row);
    if (level === criteria.length - 1) row.group = group;
    if (inPage) takeOver(map, group, level === criteria.length - 1);
    owner = group;
  });
}

/**
 * Rows of a group take the elements that the group in the same place had before. null at the head of the kept elements
 * means that the next row gets a new one.
 */
function takeOver(map: AnyMap, group: DataGroup, isLast: boolean): void {
  const kept = map.uiRecycleBin;
  while (kept[0]) {
    const entry = kept[0];
    const old = entry.group?.getGroup(group.level);
    const order = old ? old.compare(group) : 1;
    if (order > 0) {
      kept.unshift(null);
      return;
    }
    const isDeeper = Boolean(old!.groups?.length);
    if (order === 0) {
      if (old!.header || old!.footer) {
        const { header, footer } = old!;
        Object.assign(group, { map: old!.map, header, footer });
        Object.assign(old!, { map: {}, header: null, footer: null });
        for (const element of [header, footer]) element?.setDataGroup(group);
      }
      if (isDeeper !== isLast) return;
    }
    kept.shift();
    entry.group!.removeRow(entry.row!, true);
    takeOut(entry);
    if (order === 0) {
      kept.unshift(null);
      return;
    }
  }
}

/** The row is the last of the group that shows. */
function endsGroup(map: AnyMap, row: DataRow, group: DataGroup): boolean {
  const next = map.uiRows[row.position + 1] as DataRow | undefined;
  return !next?.inPagination() || groupOf(next, group.level) !== group;
}

/** Before a row is written: a new group's header comes with its first row, later ones follow every change. */
export function writeHeaders(map: AnyMap, row: DataRow): void {
  const { headerTemplate, footerTemplate } = map;
  if (!headerTemplate || !row.group) return;
  for (let level = 0, group; (group = groupOf(row, level)); level++) {
    if (group.firstRow === row || !group.justCreated || !group.header) group.updateElement('header');
    if (!footerTemplate && endsGroup(map, row, group)) group.justCreated = false;
  }
}

/** After a row is written: a new group's footer is complete with its last row. */
export function writeFooters(map: AnyMap, row: DataRow): void {
  if (!map.footerTemplate) return;
  for (let group = row.group as DataGroup | undefined; group; group = group.ownerGroup) {
    const isLast = endsGroup(map, row, group);
    if (isLast || !group.justCreated || !group.footer) group.updateElement('footer');
    if (isLast) group.justCreated = false;
  }
}

export function dropGroups(map: AnyMap): void {
  const groups = (map.groups ?? []) as DataGroup[];
  map.groups = undefined;
  for (const group of groups) {
    for (const row of group.rows) {
      row.removeElement();
      row.group = undefined;
    }
    group.remove(true);
  }
}
