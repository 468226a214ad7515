import { expect, test } from 'vitest';
import { Autore, librarySession, Libro } from '../../../test/documents/library.ts';
import { publish } from '../core/namespace.ts';
import { id, key, table } from '../database/schema/declare.ts';
import { Collection } from './collection.ts';
import { documentsOf, holds } from './define.ts';
import { Document } from './document.ts';
import type { JsonOptions, Replacer } from './json-write.ts';

const app = librarySession();

const whole: JsonOptions = {
  skipStatus: false,
  skipType: false,
  skipOriginals: false,
  skipNulls: false,
  asString: false,
};

function verga(): Autore {
  const doc = new Autore(app, { ID: 1, Nome: 'Verga', Nato: new Date('1840-09-01T23:10:04Z'), Vivo: false });
  doc.Libri.add(new Libro(app, { ID: 2, IDAutore: 1, Titolo: 'Nedda' }));
  doc.setLoaded(undefined, true);
  doc.setOriginal();
  return doc;
}

test('the form holds values, and what else is asked for', () => {
  const doc = verga();
  expect(JSON.parse(doc.intoJSON())).toEqual({
    ID: 1,
    Nome: 'Verga',
    Nato: '1840-09-02',
    Vivo: false,
    Libri: [{ ID: 2, IDAutore: 1, Titolo: 'Nedda' }],
  });
  doc.Nome = 'Giovanni Verga';
  doc.setError('too long', 'Nome');
  doc.setError('no');
  const json = doc.intoJSON({ ...whole, childLevel: 0 }) as object;
  expect(Object.entries(json)).toEqual([
    ['@s.inserted', false],
    ['@s.updated', true],
    ['@s.deleted', false],
    ['@s.loaded', true],
    ['@s.hidden', false],
    ['@s.type', 'Library.Autore'],
    ['@s.error', 'no'],
    ['ID', 1],
    ['Nome', 'Giovanni Verga'],
    ['@e.Nome', 'too long'],
    ['@o.Nome', 'Verga'],
    ['Nato', '1840-09-02'],
    ['Vivo', false],
    ['NomeGrande', null],
  ]);
  expect(doc.Libri.intoJSON({ asObject: 0, asString: false })).toEqual({
    rows: [{ ID: 2, IDAutore: 1, Titolo: 'Nedda' }],
  });
  const empty = new Autore(app);
  expect(empty.Libri.length + empty.intoJSON().length).toBe(2);
  empty.Libri.loaded = true;
  expect(empty.intoJSON({ skipEmptyColls: false })).toBe('{"Libri":[]}');
});

test('a document comes back as it left, and types are checked', () => {
  const doc = verga();
  doc.Nome = 'G. Verga';
  const back = Document.fromJSON(app, JSON.stringify(doc.intoJSON(whole))) as Autore;
  expect([back.Nome, back.Nato, back.originalValues, back.loaded]).toEqual([
    'G. Verga',
    new Date('1840-09-01T23:10:04Z'),
    { Nome: 'Verga' },
    true,
  ]);
  expect([back.Libri.loaded, back.Libri.rows[0]!.parent, back.Libri.rows[0]!.Titolo]).toEqual([
    true,
    back,
    'Nedda',
  ]);
  const read =
    (json: object, documentClass: typeof Autore | typeof Document = Autore) =>
    () =>
      documentClass.fromJSON(app, json);
  expect(read({ Nome: 'x' }, Document)).toThrow('Class not defined');
  expect(read({ '@s.type': 'Library.Nobody' })).toThrow('Class Library.Nobody not found');
  expect(read({ '@s.type': 'Library.Libro' })).toThrow('Class Library.Libro not extend Library.Autore');
  expect(read({ '@s.type': 'Session' })).toThrow('not found');
  expect(read([])).toThrow('JSON form');
});

test('unknown keys replace nothing that a document has', () => {
  const doc = Autore.fromJSON(app, '{"save":1,"__proto__":{"a":1},"@s.x":2,"Nome":"a","@s.inserted":true}');
  expect(Object.hasOwn(doc, 'save')).toBe(false);
  expect([doc.Nome, doc.Vivo, doc.getProp('a')]).toEqual(['a', true, undefined]);
  expect(Object.keys(doc.intProps.extraAttributes!)).toEqual(['save', '__proto__', '@s.x']);
});

test('documents that a collection has already stay and take the new values', () => {
  const { Libri } = verga();
  const [nedda] = Libri.rows;
  Libri.loadFromJSON([{ Titolo: 'Eva' }, { ID: 2, Titolo: 'Nedda!' }, { Titolo: 'Eros' }]);
  expect(Libri.rows.map((book) => book!.Titolo)).toEqual(['Eva', 'Nedda!', 'Eros']);
  expect(Libri.rows[1]).toBe(nedda);
  const books = Collection.fromJSON(app, '{"rows":[{"ID":1}]}', { contentType: Libro });
  expect([books.loaded, books.rows[0] instanceof Libro]).toEqual([true, true]);
});

test('a dialect renames, changes, drops and adds keys', () => {
  const dialect: Replacer = (_, attribute) => {
    if (attribute.name === 'ID') attribute.name = 'id';
    else if (attribute.name === 'Nome') attribute.value = String(attribute.value).toUpperCase();
    else if (attribute.name === 'Vivo') attribute.name = '';
    else if (attribute.other !== undefined && attribute.other < 2) {
      attribute.name = `@more.${attribute.other}`;
      attribute.value = attribute.other;
    }
  };
  const json = verga().intoJSON({ replacer: dialect, childLevel: 0, asString: false }) as object;
  expect(Object.keys(json)).toEqual(['Nome', 'Nato', 'id', '@more.0', '@more.1']);
  const types: Replacer = (_, attribute) => {
    if (attribute.name === '@odata.type') attribute.name = '@s.type';
  };
  expect(
    Document.fromJSON(app, { '@odata.type': 'Library.Libro', Titolo: 'a' }, { replacer: types }),
  ).toBeInstanceOf(Libro);
});

class Video extends documentsOf('DBLibrary')(null, { derived: { Autore: holds(() => Autore) } }) {}
publish('JsonTest.Video', Video);

test('a document inside another travels with it', () => {
  const video = new Video(app);
  video.Autore = verga();
  const json = video.intoJSON({ childLevel: 0 });
  expect(json).toContain('"Autore":{"ID":1');
  expect(Video.fromJSON(app, json).Autore!.Nome).toBe('Verga');
});

class Nota extends documentsOf('DBLibrary')(
  table(5, 'Note', { Codice: id(1, key), Dati: { number: 2, datatype: 'j' } }),
) {}
publish('Library.Nota', Nota);

test.each(['12', '{"a":1}', 'abc', { a: 1 }, null])('the JSON value %j stays what it is', (Dati) => {
  const doc = new Nota(app, { Codice: 'a' });
  doc.setProp('Dati', Dati, false);
  doc.Dati = { b: 2 };
  doc.restoreOriginal();
  const sent = Nota.fromJSON(app, doc.intoJSON());
  const changed = new Nota(app, { Codice: 'a' });
  changed.applyChanges(doc);
  expect([doc, sent, changed].map((one) => one.Dati ?? null)).toEqual([Dati, Dati, Dati]);
});
