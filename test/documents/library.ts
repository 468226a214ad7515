/*
 * Describes a small database as seven linked tables and builds a document class over each, so that
 * tests can load, change and save rows as trees of objects. Tables refer to tables declared before
 * them, and parents name their child classes through functions. Saves of authors and books pass
 * through one shared rules object, which a test may fill or empty. A session needs its own
 * database object, from librarySession with a driver or from addLibrary, before databaseOf can
 * return it.
 */
import { publish } from '../../src/server/core/namespace.ts';
import { Session } from '../../src/server/core/session/session.ts';
import type { Database } from '../../src/server/database/database.ts';
import type { DatabaseSession } from '../../src/server/database/model/session.ts';
import {
  atMost,
  day,
  decimal,
  flag,
  id,
  integer,
  key,
  refersTo,
  required,
  schemaOf,
  table,
  text,
  upTo,
  type Column,
} from '../../src/server/database/schema/declare.ts';
import { documentsOf, from } from '../../src/server/documents/define.ts';
import type { SaveStep } from '../../src/server/documents/types.ts';
import type { Waiting } from '../../src/shared/coroutine.ts';

/** A library: authors with their books, books with their copies, and readers. Poets are authors whom people also meet. */

/** A key that the database gives. */
const counter = (number: number): Column<number> => ({ number, datatype: 'ai', pk: true });

export const Autori = table(1, 'Autori', {
  ID: counter(1),
  Nome: text(2, required),
  Nato: day(3),
  Vivo: flag(4, { defval: 'true' }),
});
/**
 * refersTo takes the table object itself, so Autori has to be declared first.
 */
export const Libri = table(2, 'Libri', {
  ID: counter(1),
  IDAutore: integer(2, required, refersTo('FK_Autore', Autori, 'cascade')),
  Titolo: text(3, required, upTo(12)),
  Prezzo: decimal(4),
});
export const Copie = table(3, 'Copie', {
  ID: counter(1),
  IDLibro: integer(2, required, refersTo('FK_Libro', Libri, 'cascade')),
  Scaffale: text(3),
});
export const Lettori = table(4, 'Lettori', {
  Codice: id(1, key),
  Nome: text(2, required, atMost(30)),
  IDPreferito: integer(3, refersTo('FK_Preferito', Libri, 'restrict')),
});
/**
 * The key is also the reference to Autori, so an author has at most one row here.
 */
export const Poeti = table(5, 'Poeti', {
  IDAutore: integer(1, key, refersTo('FK_Poeta', Autori, 'cascade')),
  Scuola: text(2),
});
export const Incontri = table(6, 'Incontri', {
  ID: counter(1),
  IDPoeta: integer(2, required, refersTo('FK_Ospite', Poeti, 'cascade')),
  Tipo: text(3, required),
  Luogo: text(4),
});
export const Premi = table(7, 'Premi', {
  IDIncontro: integer(1, key, refersTo('FK_Incontro', Incontri, 'cascade')),
  Somma: decimal(2),
});

export const schema = schemaOf('DBLibrary', [Autori, Libri, Copie, Lettori, Poeti, Incontri, Premi]);

const documentOf = documentsOf('DBLibrary', { allowRemoteCall: true });

/** What documents do in their hooks, for the test at hand. */
export const rules: { onSave?: ((doc: Autore | Libro, step: SaveStep) => Waiting<void> | void) | undefined } =
  {};

/**
 * Libro is given through a function because its class is declared further down and can't be read
 * yet when this line runs.
 */
export class Autore extends documentOf(Autori, {
  children: { Libri: () => Libro },
  derived: { NomeGrande: text },
}) {
  override onSave(step: SaveStep): Waiting<void> | void {
    // The hook is looked up at each call, so one set after the document was made still applies;
    // with none set the result is undefined.
    return rules.onSave?.(this, step);
  }
  override afterLoad(): void {
    this.NomeGrande = this.Nome.toUpperCase();
  }
}
publish('Library.Autore', Autore);

/**
 * Both lists read Incontri and differ in Tipo, so a row with a Tipo other than L or P belongs to
 * neither.
 */
export class Poeta extends documentOf(Poeti, {
  base: Autore,
  children: {
    Letture: { of: () => Incontro, where: { Tipo: 'L' } },
    Premi: { of: () => Premio, where: { Tipo: 'P' } },
  },
}) {}
publish('Library.Poeta', Poeta);

export class Libro extends documentOf(Libri, {
  children: {
    Copie: { of: () => Copia, orderBy: 'Scaffale' },
    InSala: { of: () => Copia, where: { Scaffale: 'S' } },
  },
  derived: { Autore: from(Autori, 'Nome') },
  optimisticLocking: true,
}) {
  override onSave(step: SaveStep): Waiting<void> | void {
    return rules.onSave?.(this, step);
  }
}
publish('Library.Libro', Libro);

export class Copia extends documentOf(Copie) {}
publish('Library.Copia', Copia);

/**
 * Lettori has no column for an author, so Autore takes two steps: IDPreferito leads to the book,
 * and the book's IDAutore to the name.
 */
export class Lettore extends documentOf(Lettori, {
  derived: { Titolo: from(Libri, 'Titolo'), Autore: from(Autori, 'Nome', Libri) },
}) {}
publish('Library.Lettore', Lettore);

export class Incontro extends documentOf(Incontri, {
  derived: { Scuola: from(Poeti, 'Scuola') },
  optimisticLocking: true,
}) {}
publish('Library.Incontro', Incontro);

export class Premio extends documentOf(Premi, { base: Incontro, optimisticLocking: true }) {}
publish('Library.Premio', Premio);

let count = 0;

/** A session with the library's database. */
export function librarySession(driver?: typeof Database, address?: string): Session {
  const session = new Session(`library-${++count}`);
  session.locale.timeZone = 'Europe/Rome';
  if (driver) addLibrary(session, driver, address);
  return session;
}

/** Gives a session its own object for the library's database. */
export function addLibrary(session: Session, driver: typeof Database, address?: string): void {
  // The class is made within the call because its base is the driver passed in.
  class DBLibrary extends driver {
    constructor(app?: DatabaseSession) {
      super(app);
      this.schema = schema;
      if (address) this.setOptions(address);
    }
  }
  // databaseOf reads this same key, which is also the name given to documentsOf and schemaOf, so
  // keep them equal.
  session.defaultInstance['DBLibrary'] = new DBLibrary(session as unknown as DatabaseSession);
}

export const databaseOf = (session: Session): Database => session.defaultInstance['DBLibrary'] as Database;
