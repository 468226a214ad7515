/*
 * Compares saving a parent document and its changed children with the same number of updates sent
 * straight through the client. Two small tables are declared for the documents and created by hand
 * in the database, and both contestants then write to the same hundred child rows. The first save
 * inserts everything outside the clock, so that the rounds measure updates only.
 */
import pg from 'pg';
import { publish } from '../src/server/core/namespace.ts';
import { Session } from '../src/server/core/session/session.ts';
import { Postgres } from '../src/server/database/drivers/postgres/postgres.ts';
import { id, key, refersTo, required, table, text } from '../src/server/database/schema/declare.ts';
import { documentsOf } from '../src/server/documents/define.ts';
import { outcome, timed, withDatabase } from './database.ts';
import type { Figure } from './server-core.ts';

const count = 100;

const Parents = table(1, 'Parents', { Codice: id(1, key), Nome: text(2, required) });
const Children = table(2, 'Children', {
  Codice: id(1, key),
  IDParent: id(2, required, refersTo('FK_Parent', Parents, 'cascade')),
  Nome: text(3, required),
  Nota: text(4),
  Foto: text(5),
});

const documentOf = documentsOf('DBBench');
/**
 * Child is declared further down, so it is named within a function that is only called later; a
 * direct reference would fail while this class is being defined.
 */
class Parent extends documentOf(Parents, { children: { Children: () => Child } }) {}
publish('Bench.Parent', Parent);
class Child extends documentOf(Children) {}
publish('Bench.Child', Child);

function newSession(address: string): Session {
  const session = new Session('bench');
  const db = new Postgres(session as never);
  // The name has to be the one given to documentsOf and the key in defaultInstance, for the
  // documents to find their database.
  db.schema = { name: 'DBBench' };
  db.setOptions(address);
  session.defaultInstance['DBBench'] = db;
  return session;
}

/** Saving a document with 100 changed children takes at most twice the bare statements in one transaction. */
export const measureDocuments = (): Promise<Figure[]> =>
  withDatabase(async (address) => {
    const client = new pg.Client(address);
    await client.connect();
    // The columns repeat the declarations above, as nothing here derives the tables from them. A
    // column added there is needed here, too.
    await client.query(`create table Parents (Codice char(24) primary key, Nome varchar not null);
      create table Children (Codice char(24) primary key, IDParent char(24) not null references Parents,
        Nome varchar not null, Nota varchar, Foto varchar)`);
    const app = newSession(address);
    const parent = new Parent(app, { Nome: 'parent' });
    parent.inserted = true;
    for (let i = 0; i < count; i++) {
      const child = new Child(app, { Nome: `child ${i}`, Nota: 'text', Foto: 'a.jpg' });
      child.inserted = true;
      parent.Children.add(child);
    }
    const children = parent.Children.getLoopCollection();
    const save = async (): Promise<void> => {
      // A save that is refused gives a false result and no exception, so without this check a
      // failed save could pass for a fast one.
      if (!(await outcome(parent.save()))) throw new Error(parent.getDocErrors());
    };
    // Inserts the parent and its hundred children. The keys that the bare updates look for are in
    // the database from here on.
    await save();
    // Declared outside the loop because bare writes the number of the round into its text.
    let round = 0;
    const bare = async (): Promise<void> => {
      // One transaction around all hundred updates, each sent once the one before is answered.
      await client.query('begin');
      for (const { Codice } of children) {
        await client.query('update Children set Nome = $1 where Codice = $2', [`bare ${round}`, Codice]);
      }
      await client.query('commit');
    };
    const best = { bare: Infinity, save: Infinity };
    // In turns, and the best of each: others use the machine too.
    for (round = 0; round < 120; round++) {
      best.bare = Math.min(best.bare, await timed(bare));
      // A new text in each round makes every child count as changed: in round 7 it goes from
      // "saved 6" to "saved 7". The documents know nothing of the "bare 7" written in between. The
      // assignments stay outside the timed part.
      for (const child of children) child.Nome = `saved ${round}`;
      best.save = Math.min(best.save, await timed(save));
    }
    await client.end();
    return [
      {
        what: 'saving a document with 100 changed children, against bare SQL',
        measured: best.save,
        limit: best.bare * 2,
        unit: 'ms',
      },
    ];
  });
