import { compareValues } from '../../core/locale/compare.ts';
import { bagOf } from '../../core/ui/element/bag.ts';
import { callWidget, type RemElem } from '../../core/ui/rem-elem.ts';
import type { AnyMap } from '../datamap.ts';
import type { DataRow } from '../row.ts';
import type { RowElementEntry } from './bindings.ts';

/**
 * What users enter beside the records of a list, in fields that show no column, such as how many pieces they want of each. It
 * belongs to the record, and stays beside it when the elements go on to other rows.
 */
interface Entered {
  record: DataRow | unknown[];
  /** The field in the template, and the property that holds what was entered. */
  field: string;
  property: string;
  value: unknown;
}

const entered = new WeakMap<AnyMap, Entered[]>();

/** What tells a record from others, also when it is loaded again: its keys, or only the row when it has none. */
function recordOf(map: AnyMap, row: DataRow): DataRow | unknown[] {
  const keys = map.schema!.getColumns(true).filter(({ pk }) => pk);
  return keys.length ? keys.map((key) => row.getValueContainer(key)[key.name] as unknown) : row;
}

const isSame = (record: Entered['record'], other: Entered['record']): boolean =>
  Array.isArray(record) && Array.isArray(other)
    ? record.every((key, i) => compareValues(key, other[i]))
    : record === other;

function enteredBeside(map: AnyMap, row: DataRow): Entered[] {
  const all = entered.get(map);
  if (!all) return [];
  const record = recordOf(map, row);
  return all.filter((one) => isSame(one.record, record));
}

/** A user has entered something that no column takes. */
export function noteEntered(row: DataRow, element: RemElem, property: string, value: unknown): void {
  const { datamap: map, map: copies = {} } = row;
  const field = Object.keys(copies).find((id) => copies[id] === element);
  if (!map || !field) return;
  const earlier = enteredBeside(map, row).find((one) => one.field === field && one.property === property);
  if (earlier) earlier.value = value;
  else
    entered.set(map, [...(entered.get(map) ?? []), { record: recordOf(map, row), field, property, value }]);
}

/** The row's element is about to leave it; the app may have changed there what was entered. */
export function keepEntered(row: DataRow): void {
  for (const one of enteredBeside(row.datamap!, row)) one.value = bagOf(row.map![one.field]!)[one.property];
}

/** The element goes on to the row: what was entered beside its former one stays with that. */
export function showEntered(
  { map: copies, row: former }: Omit<RowElementEntry, 'element'>,
  row: DataRow,
): void {
  const map = row.datamap!;
  if (former === row) return;
  const pads = Object.values(copies as Record<string, RemElem>).filter(
    (copy) => copy.class === 'SignaturePad',
  );
  if (!pads.length && !entered.has(map)) return;
  if (former && isSame(recordOf(map, former), recordOf(map, row))) return;
  if (former) {
    for (const pad of pads) callWidget(pad, 'clear'); // the screen does not know what is drawn there
    const design: RemElem[] = [];
    map.template!.allElements(design);
    for (const { field, property } of enteredBeside(map, former))
      bagOf(copies[field]!)[property] = bagOf(design.find(({ id }) => id === field)!)[property] ?? null;
  }
  for (const { field, property, value } of enteredBeside(map, row))
    bagOf(copies[field]!)[property] = value ?? null;
}
