import { expect, test } from 'vitest';
import { fillEmptyClub } from '../../src/app/cloud/first-club/fill.ts';
import { CVDB } from '../../src/app/documents/registry.ts';
import { outcome } from '../setup/waiting.ts';
import { useClub } from './session.ts';

const club = useClub();

test('an empty database gets a small club once, though two hosts begin together, and nobody a letter', async () => {
  const app = club.open();
  const logins = await Promise.all([app, club.open()].map((host) => outcome(fillEmptyClub(host))));
  const [staff, member, ...more] = logins.flat();
  expect(more).toEqual([]);
  for (const [login, role] of [
    [staff, 'A'],
    [member, 'G'],
  ] as const) {
    const found = await outcome(CVDB.Utente.loadByCredentials(app, login!.email, login!.password));
    expect(found?.Ruolo).toBe(role);
  }
  const events = await outcome(CVDB.Evento.loadCollection(app, { Stato: 'I' }, { orderBy: 'DaData' }));
  expect(new Set(events.getLoopCollection().map(({ Location }) => Location))).toEqual(new Set(['R', 'B']));
  expect(events.getLoopCollection().every(({ DaData }) => DaData > new Date())).toBe(true);
  const memos = await outcome(CVDB.Bacheca.loadCollection(app));
  expect(memos.length).toBeGreaterThan(10);
  expect(memos.getLoopCollection().filter(({ Messaggio }) => !Messaggio)).toEqual([]);
  expect(club.mails()).toEqual([]);
});
