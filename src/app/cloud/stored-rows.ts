import type { Waiting } from '../../shared/coroutine.ts';
import type { Row } from '../../server/database/model/query.ts';
import { copyQuery } from '../../server/datamap/copy-query.ts';
import type { Document } from '../../server/documents/document.ts';
import type { DocumentClass } from '../../server/documents/types.ts';
import { databaseOf } from './sql.ts';

/** How the database has these documents at this moment, found by the keys with which they were loaded or are to be stored. */
export function* storedRows(docs: readonly Document[]): Waiting<ReadonlyMap<Document, Row>> {
  const found = new Map<Document, Row>();
  const classes = new Set(docs.map((doc) => doc.class));
  for (const documentClass of classes) {
    const own = docs.filter((doc) => doc.class === documentClass);
    const keys = documentClass.schema.properties.filter(({ pk }) => pk).map(({ name }) => name);
    const keyOf = (valueOf: (name: string) => unknown): string => JSON.stringify(keys.map(valueOf));
    const rows = new Map<string, Row>();
    for (const row of yield* rowsWith(own, documentClass, keys[0]!))
      rows.set(
        keyOf((name) => row[name]),
        row,
      );
    for (const doc of own) {
      const row = rows.get(keyOf((name) => keyIn(doc, name)));
      if (row) found.set(doc, row);
    }
  }
  return found;
}

const keyIn = (doc: Document, name: string): unknown =>
  doc.inserted ? doc.getProp(name) : doc.getOriginalValue(name);

/** Without the hooks of a load: nobody will see these. */
function* rowsWith(docs: readonly Document[], documentClass: DocumentClass, key: string): Waiting<Row[]> {
  const [doc] = docs;
  const db = databaseOf(doc!.app!);
  const query = copyQuery(doc!.getLoadQuery());
  if (!query) return [];
  const values = new Set(docs.map((one) => keyIn(one, key)));
  const list = [...values].flatMap((value, i) => [
    { expr: i ? ',' : '(' },
    { value, asPar: true, dt: 'vc' as const },
  ]);
  const column = { expr: key, from: query.from!.length > 1 ? 'A' : '' };
  (query.where ??= []).push({ expr: 'in', p: [column, { p: [...list, { expr: ')' }] }] });
  const parameters: unknown[] = [];
  const result = yield* db.runSQL(db.createSqlStatement(query, parameters), true, parameters);
  return result.rows.map((_, i) => db.getRow(result, i, documentClass.schema));
}
