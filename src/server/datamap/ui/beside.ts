import { compareValues } from '../../core/locale/compare.ts';
import { bagOf } from '../../core/ui/element/bag.ts';
import { callWidget, type RemElem } from '../../core/ui/rem-elem.ts';
import type { DataColumn } from '../columns.ts';
import type { AnyMap } from '../datamap.ts';
import type { DataRow } from '../row.ts';
import type { CloneMap, RowElementEntry } from './bindings.ts';

/**
 * What users enter beside the records of a list, in fields that show no column, such as how many pieces they want of each. It
 * belongs to the record, and stays beside it when the elements go on to other rows.
 */
interface Entered {
  row: DataRow;
  /** The field in the template, and the property that holds what was entered. */
  field: string;
  property: string;
  value: unknown;
}

const entered = new WeakMap<AnyMap, Entered[]>();

/** Whether both rows are the same record: a list that loads again has new rows. Those that are not stored yet have no key. */
function isSame(map: AnyMap, row: DataRow, other: DataRow): boolean {
  if (row === other) return true;
  const keys = map.schema!.getColumns(true).filter(({ pk }) => pk);
  const valueOf = (one: DataRow, key: DataColumn): unknown => one.getValueContainer(key)[key.name] ?? null;
  return (
    keys.length > 0 &&
    keys.every((key) => valueOf(row, key) !== null && compareValues(valueOf(row, key), valueOf(other, key)))
  );
}

/** Only in fields that the row's element has: the list may have got another template since. */
const enteredBeside = (map: AnyMap, row: DataRow, copies: CloneMap = {}): Entered[] =>
  entered.get(map)?.filter((one) => copies[one.field] && isSame(map, one.row, row)) ?? [];

/** A user has entered something that no column takes. */
export function noteEntered(row: DataRow, element: RemElem, property: string, value: unknown): void {
  const { datamap: map, map: copies = {} } = row;
  const field = Object.keys(copies).find((id) => copies[id] === element);
  if (!map || !field) return;
  const earlier = enteredBeside(map, row, copies).find(
    (one) => one.field === field && one.property === property,
  );
  if (earlier) earlier.value = value;
  else entered.set(map, [...(entered.get(map) ?? []), { row, field, property, value }]);
}

/** The row's element is about to leave it; the app may have changed there what was entered. */
export function keepEntered(row: DataRow): void {
  for (const one of enteredBeside(row.datamap!, row, row.map))
    one.value = bagOf(row.map![one.field]!)[one.property];
}

/** The element goes on to the row: what was entered beside its former one stays with that. */
export function showEntered(
  { map: copies, row: former }: Omit<RowElementEntry, 'element'>,
  row: DataRow,
): void {
  const map = row.datamap!;
  const shown = former ? Object.values(copies as Record<string, RemElem>) : [];
  const pads = shown.filter((copy) => copy.class === 'SignaturePad');
  if (!pads.length && !entered.has(map)) return;
  if (former && !isSame(map, former, row)) {
    for (const pad of pads) callWidget(pad, 'clear'); // the screen does not know what is drawn there
    const design: RemElem[] = [];
    map.template!.allElements(design);
    for (const { field, property } of enteredBeside(map, former, copies))
      bagOf(copies[field]!)[property] = bagOf(design.find(({ id }) => id === field) ?? {})[property] ?? null;
  }
  for (const { field, property, value } of enteredBeside(map, row, copies))
    bagOf(copies[field]!)[property] = value ?? null;
}
