import { DataTypes } from '../core/locale/datatypes.ts';
import { publish } from '../core/namespace.ts';
import type { RemElem } from '../core/ui/rem-elem.ts';
import type { ResultColumn } from '../database/model/dialect.ts';
import { DataColumn, nameOfToken, type ColumnDefinition } from './columns.ts';
import type { DataMap } from './datamap.ts';
import { schemaFromJson, schemaToJson, type SchemaListJson } from './json.ts';
import type { MapQuery } from './map-state.ts';
import { setGroupTemplate, setRowTemplate, wireList } from './ui/template.ts';

export interface SchemaDefinition {
  id?: string;
  /** The columns in order. */
  p?: readonly ColumnDefinition[];
  [field: string]: unknown;
}

/** Each row goes through all columns, which is slow in an object that has got them one by one. */
const byName = (columns: readonly DataColumn[]): Record<string, DataColumn> =>
  Object.setPrototypeOf(Object.fromEntries(columns.map((column) => [column.name, column])), null);

/** The columns of a data map, and the elements that show its rows. */
export class DataSchema {
  declare parent: DataMap<any> | null;
  declare columns: Record<string, DataColumn>;
  /** The element that stands for one row. */
  declare template: RemElem | null;
  declare header: RemElem | null | undefined;
  declare footer: RemElem | null | undefined;
  declare listBox: RemElem | null;
  /** The elements that stood behind the templates in their containers. */
  declare templateSiblingID: string | undefined;
  declare headerSiblingID: string | undefined;
  declare footerSiblingID: string | undefined;

  constructor(parent: DataMap<any> | null, definition?: SchemaDefinition) {
    this.template = null;
    this.parent = parent;
    // Names are looked up here that come from outside; they must not find members of all objects.
    this.columns = Object.create(null) as Record<string, DataColumn>;
    this.listBox = null;
    const { p, ...fields } = definition ?? {};
    Object.assign(this, fields);
    for (const column of p ?? []) this.addColumn(column);
  }

  addColumn(definition: ColumnDefinition): DataColumn {
    const column = new DataColumn(this, definition);
    column.index = Object.keys(this.columns).length;
    return (this.columns[definition.name] = column);
  }
  /** Databases change the letter case of names; the query has them as the app writes them. */
  addResultColumns(query: MapQuery, found: readonly ResultColumn[]): void {
    const select = (typeof query === 'object' && query?.type === 's' && query.select) || [];
    const names = new Map(select.map(nameOfToken).map((name) => [name?.toLowerCase(), name]));
    for (const { name, datatype } of found) {
      this.addColumn({ name: names.get(name.toLowerCase()) ?? name, datatype });
    }
  }

  // ---- Elements ----

  /** Takes the element out of the screen; what held it becomes the list. Group templates and columns come after it. */
  setTemplate(template: RemElem | null): void {
    setRowTemplate(this, template);
  }
  setHeaderTemplate(template: RemElem | null): void {
    setGroupTemplate(this, 'header', template);
  }
  setFooterTemplate(template: RemElem | null): void {
    setGroupTemplate(this, 'footer', template);
  }
  setListBox(listBox: RemElem | null): void {
    wireList(this, listBox);
  }
  /** Shows in the elements that another schema was shown in. */
  takeElements(other: DataSchema): void {
    const { template, header, footer, listBox, templateSiblingID, headerSiblingID, footerSiblingID } = other;
    if (template && !this.template) {
      Object.assign(this, { template, header, footer, listBox });
      Object.assign(this, { templateSiblingID, headerSiblingID, footerSiblingID });
    }
    for (const [name, { elements }] of Object.entries(other.columns)) {
      const column = this.columns[name];
      if (column && !column.elements.length) column.elements = [...elements];
    }
  }

  // ---- Columns ----

  /** The columns by name, or as a list in which each stands at its index. */
  getColumns(asArray: true): DataColumn[];
  getColumns(asArray?: false): Record<string, DataColumn>;
  getColumns(asArray?: boolean): DataColumn[] | Record<string, DataColumn> {
    if (!asArray) return this.columns;
    const list: DataColumn[] = [];
    for (const column of Object.values(this.columns)) list[column.index] = column;
    return list;
  }
  /** The column whose values the database gives. */
  getAutoincrementColumn(): DataColumn | null {
    return Object.values(this.columns).find(({ datatype }) => datatype === DataTypes.AUTOINCR) ?? null;
  }

  // ---- Copies ----

  clone(): this {
    const copy = new (this.constructor as new (parent: DataMap<any> | null) => this)(this.parent);
    const columns = Object.values(this.columns).map((column) => column.clone());
    for (const column of columns) column.parent = copy;
    return Object.assign(copy, this, { columns: byName(columns) });
  }
  toJSON(): SchemaListJson {
    return schemaToJson(this);
  }
  loadFromJSON(json: SchemaListJson): void {
    schemaFromJson(this, json);
  }
}
publish('DataSchema', DataSchema);
