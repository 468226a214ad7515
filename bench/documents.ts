import { chmod, mkdtemp, rm } from 'node:fs/promises';
import os from 'node:os';
import path from 'node:path';
import pg from 'pg';
import { embeddedServer } from '../src/host/database/database.ts';
import { run, type Waiting } from '../src/shared/coroutine.ts';
import { publish } from '../src/server/core/namespace.ts';
import { Session } from '../src/server/core/session/session.ts';
import { endPools } from '../src/server/database/drivers/postgres/client.ts';
import { Postgres } from '../src/server/database/drivers/postgres/postgres.ts';
import { id, key, refersTo, required, table, text } from '../src/server/database/schema/declare.ts';
import { documentsOf } from '../src/server/documents/define.ts';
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
class Parent extends documentOf(Parents, { children: { Children: () => Child } }) {}
publish('Bench.Parent', Parent);
class Child extends documentOf(Children) {}
publish('Bench.Child', Child);

function newSession(address: string): Session {
  const session = new Session('bench');
  const db = new Postgres(session as never);
  db.schema = { name: 'DBBench' };
  db.setOptions(address);
  session.defaultInstance['DBBench'] = db;
  return session;
}

const outcome = <T>(work: Waiting<T>): Promise<T> =>
  new Promise((resolve, reject) =>
    run(work, (result, error) => (error ? reject(error as Error) : resolve(result as T))),
  );

/** Milliseconds for one run. */
async function timed(job: () => Promise<unknown>): Promise<number> {
  const start = performance.now();
  await job();
  return performance.now() - start;
}

/** Saving a document with 100 changed children takes at most twice the bare statements in one transaction. */
export async function measureDocuments(): Promise<Figure[]> {
  const folder = await mkdtemp(path.join(os.tmpdir(), 'club-bench-'));
  await chmod(folder, 0o755); // as root, the server runs under another user
  const server = await embeddedServer(folder, 'bench');
  const address = `${server.address}/bench-documents`;
  const client = new pg.Client(address);
  try {
    await server.create('documents');
    await client.connect();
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
      if (!(await outcome(parent.save()))) throw new Error(parent.getDocErrors());
    };
    await save();
    let round = 0;
    const bare = async (): Promise<void> => {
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
      for (const child of children) child.Nome = `saved ${round}`;
      best.save = Math.min(best.save, await timed(save));
    }
    return [
      {
        what: 'saving a document with 100 changed children, against bare SQL',
        measured: best.save,
        limit: best.bare * 2,
        unit: 'ms',
      },
    ];
  } finally {
    await Promise.all([client.end(), endPools()]);
    await server.stop();
    await rm(folder, { recursive: true, force: true });
  }
}
