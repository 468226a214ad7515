import { columnProperty, reportOf, tellsBack } from '../../../shared/widgets/reports.ts';
import { DataTypes } from '../../core/locale/datatypes.ts';
import { bagOf } from '../../core/ui/element/bag.ts';
import type { Child, RemElem } from '../../core/ui/rem-elem.ts';
import type { DataColumn } from '../columns.ts';
import type { AnyMap } from '../datamap.ts';
import type { DataRow } from '../row.ts';
import type { DataGroup } from './groups.ts';

/** Which properties of which elements show a column: in a form those of the current row, in a list those of each row. */

/** An element property, or an entry of its style, that shows a column. */
export interface ColumnBinding {
  /** The element of the screen's design; rows of a list have copies of it. */
  element: RemElem;
  prop: string;
  style?: boolean;
  /** The element lies in the map's row template, or is it. */
  template?: boolean;
  /** The element lies in the row template of the map in whose rows this one stands. */
  templateParent?: boolean;
  groupHeader?: boolean;
  groupFooter?: boolean;
}

/** What one update of a row or a group writes into one element. */
export interface ElementTarget {
  element: RemElem;
  prop: string;
  style?: boolean;
  /** The design element of the binding. */
  origElem: RemElem;
}

/** Copies by the id of what they were copied from. */
export type CloneMap = Record<string, unknown>;

/** A copy of the row template. It goes from row to row. */
export interface RowElementEntry {
  element: RemElem;
  map: CloneMap;
  /** Not inserted into the list yet. */
  append?: boolean;
  /** The row that shows it, or showed it last. */
  row?: DataRow | undefined;
}

/** A widget that shows all rows at once. */
export interface OutputElement {
  element: RemElem;
  prop: string;
  /** The names of the columns that it gets; the empty name stands for a blank one. */
  dcarray: string[];
}

export type GroupPart = 'header' | 'footer';

export const isWithin = (element: RemElem, outer: RemElem | null | undefined): boolean =>
  Boolean(outer) && (element === outer || element.isChildOf(outer));

export function bind(
  column: DataColumn,
  element: RemElem,
  property = columnProperty(element.class, bagOf(element)['type']),
): void {
  const schema = column.parent;
  const style = property.startsWith('style.');
  if (tellsBack(element.class) && reportOf(element.class, property) === 'entered')
    bagOf(element)['overColumn'] = true;
  if (property === 'value') makeRoom(column, bagOf(element));
  column.elements.push({
    element,
    prop: style ? property.slice('style.'.length) : property,
    style,
    template: isWithin(element, schema.template),
    templateParent: isWithin(element, schema.parent?.parentDatamap?.template),
    groupHeader: isWithin(element, schema.header),
    groupFooter: isWithin(element, schema.footer),
  });
}

/** Without a step the field would drop the decimals that the column holds. */
function makeRoom({ datatype, scale = 2 }: DataColumn, field: Record<string, unknown>): void {
  if (field['type'] !== 'number') return;
  if (datatype === DataTypes.DECIMAL) field['step'] ??= 1 / 10 ** scale; // 10 ** -4 is a little less than 0.0001
  if (datatype === DataTypes.FLOAT) field['step'] ??= 'any';
}

const targetOf = ({ prop, style, element: origElem }: ColumnBinding, element: RemElem): ElementTarget => ({
  element,
  prop,
  ...(style ? { style } : {}),
  origElem,
});

/** Without a row, the elements that show the current one. */
export function targetsOfRow(column: DataColumn, row: DataRow | null): ElementTarget[] {
  const map = column.parent.parent;
  if (!map || !column.elements.length) return [];
  const isCurrent = (map.row ?? null) === row;
  const parentMap = map.parentDatamap;
  const parentRow = parentMap ? (map.parent as DataRow | null) : null;
  const isInView = !parentMap || parentMap.row === parentRow || !(row ?? parentRow);
  const targets: ElementTarget[] = [];
  for (const binding of column.elements) {
    const { template, templateParent, groupHeader, groupFooter, element } = binding;
    let shown: RemElem | undefined;
    if (template) shown = row?.map?.[element.id] as RemElem | undefined;
    else if (!isCurrent || groupHeader || groupFooter) continue;
    else if (templateParent) shown = parentRow?.map?.[element.id] as RemElem | undefined;
    else if (isInView) shown = element;
    if (shown) targets.push(targetOf(binding, shown));
  }
  return targets;
}

/** A footer that stands inside the header belongs to the footer alone. */
export function targetsOfGroup(column: DataColumn, group: DataGroup, part: GroupPart): ElementTarget[] {
  return column.elements.flatMap((binding) => {
    const { template, groupHeader, groupFooter, element } = binding;
    const isOfPart = part === 'footer' ? groupFooter : groupHeader && !groupFooter;
    const copy = !template && isOfPart ? (group.map[element.id] as RemElem | undefined) : undefined;
    return copy ? [targetOf(binding, copy)] : [];
  });
}

// ---- Rows and their elements ----

/** A row at that place of the list has an element, or is about to get one. */
export const reaches = (map: AnyMap, position: number): boolean =>
  !map.pageSize || position < map.rowsInReach;

export const entryOf = (row: DataRow | undefined): RowElementEntry | undefined =>
  row?.hasElement() ? row.uiProps.entry : undefined;

/** Takes a copy of a template out of the screen. */
export function takeOut({ element, append }: RowElementEntry, animated?: boolean): void {
  if (append) element.close();
  else (element.parent as RemElem).removeChild(element as unknown as Child, animated);
}
