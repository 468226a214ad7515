import { isDataMap, kindOf } from '../../core/kind.ts';
import { rawOf } from '../../core/ui/observe/interception.ts';
import type { Child, RemElem } from '../../core/ui/rem-elem.ts';
import type { AnyMap } from '../datamap.ts';
import { titleOf } from '../kinds.ts';

/** What a screen's tree says about a data map and the elements that show it. */
export interface DeclaredElements {
  /** The name of the element that stands for one row. */
  template?: string;
  headerTemplate?: string;
  footerTemplate?: string;
  /** The columns that fill elements: `{ titolo: 'Titolo', 'foto.alt': 'Titolo', 'riga.style.color': 'Colore' }`. */
  fills?: Readonly<Record<string, string>>;
  /** The columns that widgets get of all rows: `{ fldTipo: ['Codice', 'Nome'] }`. */
  feeds?: Readonly<Record<string, readonly string[]>>;
  /** The elements stand, but the columns come only with a class of documents or with the first rows. */
  waits?: boolean;
}

const names: ReadonlySet<string> = new Set<keyof DeclaredElements>([
  'template',
  'headerTemplate',
  'footerTemplate',
  'fills',
  'feeds',
]);

/** Takes out of a definition what concerns elements, which are not there yet. */
export function takeDeclared(properties: Record<string, unknown>): DeclaredElements {
  const declared: Record<string, unknown> = {};
  for (const name of Object.keys(properties)) {
    if (!names.has(name)) continue;
    declared[name] = properties[name];
    delete properties[name];
  }
  return declared;
}

/** Binds a map as its definition says, once the screen's elements stand. */
export function bindDeclared(map: AnyMap): void {
  const { declared } = map;
  if (!declared) return;
  const { template, headerTemplate, footerTemplate, fills = {}, feeds = {}, waits } = declared;
  if (!map.schema) map.addSchema({});
  map.declared = undefined;
  // All are looked up first: with a template everything inside it leaves the screen.
  const [row, header, footer] = [template, headerTemplate, footerTemplate].map((name) =>
    name && !waits ? elementNamed(map, name) : null,
  );
  if (row) refuseLists(map, row);
  const within = row ?? map.template;
  const targets = Object.entries(fills).map(([target, column]) => {
    const [name = '', ...property] = target.split('.');
    return { element: elementNamed(map, name, within), property: property.join('.') || undefined, column };
  });
  const widgets = Object.entries(feeds).map(
    ([name, columns]) => [elementNamed(map, name, within), columns] as const,
  );
  if (header) map.headerTemplate = header;
  if (footer) map.footerTemplate = footer;
  if (row) map.template = row;

  const { columns } = map.schema!;
  if (!Object.keys(columns).length) {
    map.declared = { fills, feeds, waits: true };
    return;
  }
  for (const { element, property, column } of targets) {
    if (!columns[column]) throw new Error(`The ${titleOf(map)} has no column ${column}`);
    columns[column].addElement(element, property);
  }
  for (const [element, names] of widgets) map.attachElement(element, 'data', [...names]);
}

/** Finds an element by its name: in the row template, then in that of the map around this one, then in the screen. */
function elementNamed(map: AnyMap, name: string, template?: RemElem | null): RemElem {
  const places = [template, map.parentDatamap?.template, ...(map.view?.elements ?? [])];
  for (const place of [places[0], places[1], places.slice(2)]) {
    const found = new Set<RemElem>();
    for (const top of [place].flat()) if (top) collect(top as unknown as Child, name, found);
    if (found.size > 1) throw new Error(`The ${titleOf(map)}: several elements are called ${name}`);
    for (const element of found) return element;
  }
  throw new Error(`The ${titleOf(map)}: no element is called ${name}`);
}

/** Looks also at what other data maps have taken out of the screen. */
function collect(child: Child, name: string, found: Set<RemElem>): void {
  const raw = rawOf(child);
  if (kindOf(raw) === 'view') return;
  if (isDataMap(raw)) {
    const { template } = raw as unknown as AnyMap;
    if (template) collect(template as unknown as Child, name, found);
  } else if (raw.name === name) found.add(child as unknown as RemElem);
  for (const inner of (raw['elements'] ?? []) as Child[]) collect(inner, name, found);
}

/** A list inside the rows needs a map for each row, not one for each element that shows a row. */
function refuseLists(map: AnyMap, template: RemElem): void {
  for (const child of template.elements ?? []) {
    const raw = rawOf(child);
    const inner = isDataMap(raw) ? (raw as unknown as AnyMap) : undefined;
    if (inner?.template || inner?.declared?.template) {
      throw new Error(
        `The ${titleOf(inner)} belongs among the children of ${map.name}, in whose rows it shows`,
      );
    }
    if (kindOf(raw) === 'element') refuseLists(map, raw as unknown as RemElem);
  }
}
