import { beforeAll, expect, test } from 'vitest';
import { clubDatabase } from '../../app/schema/db-corvalle.ts';
import { Mtb as MtbTable, Utenti } from '../../app/schema/members.ts';
import { useDatabase } from '../../../test/setup/database.ts';
import { outcome } from '../../../test/setup/waiting.ts';
import { publish } from '../core/namespace.ts';
import { Session } from '../core/session/session.ts';
import { text } from '../database/schema/declare.ts';
import { Postgres } from '../database/drivers/postgres/postgres.ts';
import '../database/drivers/postgres/schema.ts';
import { documentsOf } from './define.ts';
import './register.ts';

const documentOf = documentsOf('DBCorvalle');
class Utente extends documentOf(Utenti, { children: { Mtb: () => Mtb }, derived: { completo: text } }) {
  override afterLoad(): void {
    this.completo = `${this.Cognome} ${this.Nome}`;
  }
}
publish('TestD.Utente', Utente);
class Mtb extends documentOf(MtbTable) {}
publish('TestD.Mtb', Mtb);

const address = useDatabase();
const Club = clubDatabase(Postgres);
function newSession(): Session {
  const session = new Session('s' + Math.random());
  const db = new Club(session as never);
  db.createDb = function* () {};
  db.setOptions(address.url);
  session.defaultInstance['DBCorvalle'] = db;
  return session;
}
beforeAll(async () => {
  const db = newSession().defaultInstance['DBCorvalle'] as InstanceType<ReturnType<typeof clubDatabase>>;
  await outcome((db as any).updateSchema());
});

test('smoke', async () => {
  const app = newSession();
  const u = new Utente(app, { Nome: 'Anna', Cognome: 'Rossi', NickName: 'a', Email: 'a@b', Password: 'x' });
  u.inserted = true;
  const m = new Mtb(app, { Nome: 'bici' });
  m.inserted = true;
  u.Mtb.add(m);
  expect(u.Codice).toHaveLength(24);
  expect([await outcome(u.save()), u.getDocErrors()]).toEqual([true, '']);
  const again = (await outcome(Utente.loadByKey(newSession(), u.Codice, { childLevel: 1 })))!;
  expect(again.completo).toBe('Rossi Anna');
  expect(again.Mtb.rows[0]!.Nome).toBe('bici');
  expect(again.isModified()).toBe(false);
});
