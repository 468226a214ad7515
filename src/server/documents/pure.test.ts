import { expect, test } from 'vitest';
import { Copia, Lettore, Libro } from '../../../test/documents/library.ts';
import { databaseSession } from '../../../test/database/session.ts';
import { publish } from '../core/namespace.ts';
import { Database } from '../database/database.ts';
import type { DatabaseSession } from '../database/model/session.ts';
import { required, table, text, upTo, id, key } from '../database/schema/declare.ts';
import { documentsOf } from './define.ts';
import { parseDNA, writeDNA } from './dna.ts';
import { pairUp } from './merge.ts';
import type { DocumentSchema } from './schema.ts';
import { saveAction } from './state.ts';
import { deleteOf, insertOf, updateOf, type StoredValues } from './statements.ts';

const quoted = 'a"b,c\\';

test.each<[string, unknown[], string]>([
  ['CVDB.Evento', ['abc'], '"CVDB$Evento","abc"'],
  ['CVDB.Evento', ['a"b'], '"CVDB$Evento","a""b"'],
  ['CVDB.Evento', ['', quoted, '"'], '"CVDB$Evento","","a""b,c\\",""""'],
  ['CVDB.Evento', [12, null, 1e21, true], '"CVDB$Evento",12,,1e+21,true'],
  ['CVDB.Evento', [], '"CVDB$Evento"'],
  ['Plain', [-1.5], '"Plain",-1.5'],
])('the identity of %s %j', (className, pks, dna) => {
  expect(writeDNA({ className }, pks)).toBe(dna);
  expect(parseDNA(dna)).toEqual({ className, pks });
});

test('an identity tells the package apart, and what is none is refused', () => {
  const dna = writeDNA({ className: 'CVDB.Evento', package: 'p.q' }, [1]);
  expect(dna).toBe('"p.q.CVDB$Evento",1');
  expect(parseDNA(dna).className).toBe('CVDB.Evento');
  for (const text of ['', 'abc', '"open', '"A"x', '"A",x']) expect(() => parseDNA(text), text).toThrow();
});

test('documents find their other versions by whole keys, each one once', () => {
  const keyOf = (text: string) => text.match(/\d+/)?.[0];
  expect(pairUp(['a1', 'a', 'b1', 'c2'], ['x1', 'x', 'y1', 'z1', 'w3'], keyOf)).toEqual([
    'a1',
    undefined,
    'b1',
    undefined,
    undefined,
  ]);
});

test('what a save does follows from the flags', () => {
  const action = (flags: string) =>
    saveAction({
      inserted: flags.includes('i'),
      updated: flags.includes('u'),
      deleted: flags.includes('d'),
      loaded: flags.includes('l'),
    });
  const expected = { '': 'none', l: 'none', i: 'insert', iu: 'insert', u: 'none', ul: 'update', d: 'none' };
  const more = { dl: 'delete', udl: 'delete', id: 'none', iudl: 'none', il: 'insert' };
  for (const [flags, wanted] of Object.entries({ ...expected, ...more }))
    expect(action(flags), flags).toBe(wanted);
});

// ---- Queries, as SQL of the common dialect ----

const Persone = table(1, 'Persone', { Codice: id(1, key), Nome: text(2, required) });
const Soci = table(2, 'Soci', { IDPersona: id(1, key), Tessera: text(2, upTo(8)) });
const documentOf = documentsOf('DBClub');
class Persona extends documentOf(Persone) {}
publish('PureTest.Persona', Persona);
class Socio extends documentOf(Soci, { base: Persona }) {}
publish('PureTest.Socio', Socio);
class InMemoria extends documentOf(null, { derived: { Taglia: text } }) {}

const db = new Database(databaseSession() as DatabaseSession);
const sql = (query: Parameters<Database['createSqlStatement']>[0] | null): unknown => {
  const parameters: unknown[] = [];
  return query && [db.createSqlStatement(query, parameters).replaceAll(/\s+/g, ' ').trim(), ...parameters];
};

test.each([
  ['one table', Copia, 'select ID, IDLibro, Scaffale from Copie'],
  [
    'a related table',
    Libro,
    'select A.ID, A.IDAutore, A.Titolo, A.Prezzo, B.Nome as Autore from Libri A ' +
      'left outer join Autori B on B.ID = A.IDAutore',
  ],
  [
    'a chain of them',
    Lettore,
    'select A.Codice, A.Nome, A.IDPreferito, B.Titolo, C.Nome as Autore from Lettori A ' +
      'left outer join Libri B on B.ID = A.IDPreferito left outer join Autori C on C.ID = B.IDAutore',
  ],
  [
    'a table for each level of the class',
    Socio,
    'select A.Codice, A.Nome, B.Tessera from Persone A inner join Soci B on A.Codice = B.IDPersona',
  ],
  ['nothing', InMemoria, null],
])('the load query reads %s', (_, documentClass, wanted) => {
  expect(sql(new documentClass().getLoadQuery())).toEqual(wanted && [wanted]);
});

/** A document as the statements see it. */
const stored = (values: object, originalValues?: object, loaded = false): StoredValues => ({
  loaded,
  originalValues: originalValues as never,
  datamap: undefined,
  getProp: (name) => values[name as never],
  getOriginalValue: (name) => ({ ...values, ...originalValues })[name as never],
});

test('each level of a class writes its own table, and finds the row as it was', () => {
  const { schema } = Socio;
  const levels = [schema.baseMD as DocumentSchema, schema];
  const doc = stored({ Codice: 'c', Nome: 'Ada', Tessera: null }, { Codice: 'b', Tessera: 't' }, true);
  expect([insertOf, updateOf, deleteOf].map((make) => levels.map((level) => sql(make(doc, level))))).toEqual([
    [
      ['insert into Persone ( Codice, Nome ) values ( ?, ? )', 'c', 'Ada'],
      ['insert into Soci ( IDPersona, Tessera ) values ( ?, ? )', 'c', null],
    ],
    [
      ['update Persone set Codice = ? where Codice = ?', 'c', 'b'],
      ['update Soci set Tessera = ? where IDPersona = ?', null, 'b'],
    ],
    [
      ['delete from Persone where Codice = ?', 'b'],
      ['delete from Soci where IDPersona = ?', 'b'],
    ],
  ]);
});

test('a statement leaves out what another table has, and compares what others may have changed', () => {
  const book = stored({ ID: 1, Titolo: 'b', Prezzo: null, Autore: 'x' }, { Titolo: 'a' });
  const { schema } = Libro;
  expect(sql(insertOf(book, schema))).toEqual([
    'insert into Libri ( ID, Titolo, Prezzo ) values ( ?, ?, ? )',
    1,
    'b',
    null,
  ]);
  expect(sql(updateOf(book, schema))).toEqual([
    'update Libri set Titolo = ? where ID = ? and IDAutore is null and Titolo = ? and Prezzo is null',
    'b',
    1,
    'a',
  ]);
  expect(insertOf({ ...book, loaded: true }, schema)).toMatchObject({ upsert: true, counter: 'ID' });
  expect(updateOf(stored({ ID: 1 }, { Autore: 'y' }), schema)).toBeNull();
});
