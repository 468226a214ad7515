import type { FromToken, QueryToken, SelectQuery, ValueToken } from '../database/model/query.ts';
import { compare } from '../datamap/conditions.ts';
import { copyQuery } from '../datamap/copy-query.ts';
import type { DocumentProperty, DocumentSchema, Relation } from './schema.ts';

/** The query that loads the documents of a class: its table, those of its base classes, and what it shows of related ones. */

export type SchemaByName = (className: string) => DocumentSchema | undefined;

/** Null for documents that no database has. Whoever adds conditions takes a copy: a class may have a query of its own. */
export function composeLoadQuery(level: DocumentSchema, schemaOf: SchemaByName): SelectQuery | null {
  if (level.query) return level.query;
  const base = level.baseMD ? composeLoadQuery(level.baseMD, schemaOf) : null;
  if (!level.dmCode) return base;
  if (!base && !level.datamodel) return null;
  const composition = new Composition(
    base ? copyQuery(base) : { type: 's', dm: level.datamodel!, select: [], from: [] },
  );
  composition.addLevel(level, schemaOf);
  return composition.query;
}

const isOuter = ({ join }: FromToken): boolean => join === 'left outer join';

/** The last table of the base levels, not one that only shows something. */
export const mainTable = (from: readonly FromToken[], table?: string): FromToken | undefined =>
  from.findLast((token) => !isOuter(token) && (table === undefined || token.expr === table));

class Composition {
  readonly query: SelectQuery;
  readonly #select: QueryToken[];
  readonly #from: FromToken[];
  /** The aliases of related tables, by relation and the class that declares it. */
  readonly #related = new Map<string, string>();

  constructor(query: SelectQuery) {
    this.query = query;
    this.#select = query.select ??= [];
    this.#from = query.from ??= [];
  }

  addLevel(level: DocumentSchema, schemaOf: SchemaByName): void {
    const base = mainTable(this.#from);
    const table: FromToken = { expr: level.dmCode! };
    const alias = this.#addTable(table);
    if (base) {
      table.join = 'inner join';
      table.p = equalities(Object.entries(level.fieldMap), base.alias!, alias);
    }
    for (const property of level.properties.slice(level.baseMD?.properties.length ?? 0)) {
      if (property.expression) {
        const expression = qualified(property.expression, this.#aliasOf(table)) as ValueToken;
        this.#select.push({ ...expression, alias: property.name });
      } else if (property.dmCode) this.#addColumn(level, table, property, schemaOf);
    }
  }

  #aliasOf(table: FromToken): string {
    return table.alias ?? '';
  }

  #addColumn(
    level: DocumentSchema,
    table: FromToken,
    property: DocumentProperty,
    schemaOf: SchemaByName,
  ): void {
    const { name, dmCode } = property;
    const from = property.relatedDoc ? this.#relatedAlias(level, property, schemaOf) : this.#aliasOf(table);
    this.#select.push({ expr: dmCode, from, ...(name === dmCode ? {} : { alias: name }) });
  }

  /** The first table has no alias until there is a second. */
  #addTable(table: FromToken): string {
    const last = this.#from.at(-1);
    if (last && !last.alias) {
      last.alias = 'A';
      this.#select.forEach((token, i) => (this.#select[i] = qualified(token, 'A')));
    }
    this.#from.push(table);
    if (!last) return '';
    return (table.alias = String.fromCharCode(last.alias!.charCodeAt(0) + 1));
  }

  #relatedAlias(level: DocumentSchema, property: DocumentProperty, schemaOf: SchemaByName): string {
    const { relatedDoc, relatedCls } = property;
    const declaring = relatedCls && relatedCls !== level.className ? schemaOf(relatedCls) : level;
    const relation = declaring?.relatedDocs.find(({ name }) => name === relatedDoc);
    if (!declaring || !relation) {
      throw new Error(
        `${level.className} shows ${property.name} through ${relatedDoc}, which is no relation`,
      );
    }
    if (declaring !== level && !this.#from.some(({ expr }) => expr === declaring.dmCode)) {
      // A chain whose first link shows nothing itself.
      const link = level.relatedDocs.find((other) => other.class === declaring.className);
      if (link) this.#join(level, link, schemaOf);
    }
    return this.#join(declaring, relation, schemaOf);
  }

  #join(declaring: DocumentSchema, relation: Relation, schemaOf: SchemaByName): string {
    const key = `${relation.name} ${declaring.className}`;
    const known = this.#related.get(key);
    if (known) return known;
    const { dmCode: table, fieldMap = {} } = schemaOf(relation.class) ?? {};
    const start = this.#from.findLast(({ expr }) => expr === declaring.dmCode);
    if (!table || !start)
      throw new Error(`The relation ${relation.name} of ${declaring.className} leads to no table`);
    const token: FromToken = { expr: table, join: 'left outer join' };
    const alias = this.#addTable(token);
    const keys = relation.pks.map((pk, i) => [fieldMap[pk] ?? pk, relation.fks[i]!] as const);
    token.p = equalities(keys, alias, start.alias!);
    this.#related.set(key, alias);
    return alias;
  }
}

/** "A.x = B.y and A.z = B.w" as tokens from left to right. */
function equalities(
  columns: readonly (readonly [string, string])[],
  one: string,
  other: string,
): QueryToken[] {
  return columns.flatMap(([left, right], i) => [
    ...(i ? [{ expr: 'and' }] : []),
    compare('=', { expr: left, from: one }, { expr: right, from: other }),
  ]);
}

/** Says of fields that named no table which one they mean. */
export function qualified(token: QueryToken, table: string): QueryToken {
  if (token.select) return token;
  const { from, p } = token as ValueToken;
  return {
    ...token,
    ...(from === '' ? { from: table } : {}),
    ...(p ? { p: p.map((operand) => qualified(operand, table)) } : {}),
  } as QueryToken;
}
