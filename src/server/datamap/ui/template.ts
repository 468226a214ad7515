import { kindOf } from '../../core/kind.ts';
import { bagOf } from '../../core/ui/element/bag.ts';
import { keepModel } from '../../core/ui/element/rules.ts';
import { childrenOf } from '../../core/ui/element/tree.ts';
import type { Child, RemElem } from '../../core/ui/rem-elem.ts';
import type { AnyMap } from '../datamap.ts';
import type { DataSchema } from '../schema.ts';
import type { DataRow } from '../row.ts';
import { isWithin, type CloneMap, type GroupPart } from './bindings.ts';

/** The templates of a list are taken out of the screen and stay as models; what held the row template becomes the list. */

export function setRowTemplate(schema: DataSchema, template: RemElem | null): void {
  schema.template = template;
  if (template) schema.setListBox(designedList(schema)!);
}

const designedList = ({ template, header }: DataSchema): RemElem | undefined =>
  (template && isWithin(template, header) ? header : template)?.parent as RemElem | undefined;

export function setGroupTemplate(
  schema: DataSchema,
  part: 'header' | 'footer',
  template: RemElem | null,
): void {
  schema[part] = template;
  if (!template) return;
  if (part === 'header' && schema.template && isWithin(schema.template, template)) {
    schema.setListBox(template.parent as RemElem);
  }
  takeOut(schema, part);
}

/** Lets a list ask for its rows. */
export function wireList(schema: DataSchema, listBox: RemElem | null): void {
  schema.listBox = listBox;
  const { parent: map, template } = schema;
  if (!listBox || !map) return;
  const list = bagOf(listBox);
  if (kindOf(listBox) === 'element') list['dataMap'] = map; // rows may also stand in a screen as such
  if (map.useWindow) {
    setRowCount(map, map.uiRows.length, map.view?.isOpen); // a list of another row may have shown as many
    list['onMissingRecord'] = ({ start, end }: { start: number; end: number }) =>
      map.onMissingRecord(start, end);
    list['onNavigate'] = navigation;
    return;
  }
  if (template) takeOut(schema, 'template');
  list['onNextPage'] = (event: unknown) => map.nextPage(event);
}

/** A virtual list sizes its scroller by this number, and asks for its rows again when it gets it anew. */
export function setRowCount(map: AnyMap, count: number, anew = false): void {
  const listBox = map.schema?.listBox as (RemElem & { rowCount?: number }) | null | undefined;
  if (!listBox) return;
  const same = listBox.rowCount === count;
  listBox.rowCount = count;
  if (anew && same) listBox.handleChanges([{ name: 'rowCount', object: listBox }]);
}

/** What a key or a click in a list or a chart says about the current row. */
export interface Navigation {
  cmd: string;
  columns?: number;
  rows?: number;
  pos?: number;
}

/** The handler of everything that shows rows: lists, charts, pickers. */
export function navigation(this: RemElem, { cmd, columns, rows, pos }: Navigation): void {
  const map = this.dataMap as DataSchema['parent'] | undefined;
  map?.onNavigate(cmd, columns, rows, pos);
}

const siblingIDs = {
  template: 'templateSiblingID',
  header: 'headerSiblingID',
  footer: 'footerSiblingID',
} as const;
type Part = keyof typeof siblingIDs;

/** Notes what stands behind a template, where its copies have to come before it. */
function takeOut(schema: DataSchema, part: Part): void {
  const template = schema[part]!;
  const siblings = childrenOf(template.parent);
  const place = siblings.indexOf(template as unknown as Child);
  if (place < 0) return;
  const behind = siblings[place + 1]?.id;
  schema[siblingIDs[part]] = behind;
  // The others may have stood before this one.
  for (const field of Object.values(siblingIDs)) if (schema[field] === template.id) schema[field] = behind;
  keepModel(template.parent, template as unknown as Child);
  template.parent.removeChild(template as unknown as Child);
}

/** The copies of the elements around a map that belongs to a row. */
const parentCopies = (schema: DataSchema): CloneMap | undefined =>
  (schema.parent?.parent as Partial<DataRow> | null)?.map;

/** Where headers or footers stand that no other header holds: mostly in the list of the rows. */
export function containerOf(schema: DataSchema, part: GroupPart): RemElem {
  const design = schema[part]!.parent as RemElem;
  if (design === designedList(schema)) return schema.listBox!;
  return (parentCopies(schema)?.[design.id] as RemElem | undefined) ?? design;
}

/** What has to stand behind the copies of a template; within a row or a group their copy of it. */
export function elementBehind(schema: DataSchema, part: Part, copies?: CloneMap): string | undefined {
  const id = schema[siblingIDs[part]];
  if (id === undefined) return undefined;
  return ((copies?.[id] ?? parentCopies(schema)?.[id]) as RemElem | undefined)?.id ?? id;
}
