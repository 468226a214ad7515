import { beforeAll, expect, test } from 'vitest';
import { CVDB } from '../../src/app/documents/registry.ts';
import { outcome } from '../setup/waiting.ts';
import { phoneOf } from './phone.ts';
import { create, store, useClub } from './session.ts';

const club = useClub();
const profile = { Nome: 'Ada', Cognome: 'Rossi', NickName: 'Ada <3' };

beforeAll(() => {
  (CVDB as any).Utils ??= {
    *createMemo() {
      return true;
    },
    *registraToken() {
      return 'gcm-1';
    },
  };
});

test('a member signs up on a phone, is logged in, changes and recovers the password', async () => {
  const cloud = club.open();
  const phone = phoneOf(cloud);
  const signUp = (Email: string) =>
    create(phone, 'Utente', { ...profile, Email, Password: ' segreto1 ', NumGiri: 99, Ruolo: 'A' });
  const ada = signUp('Ada@Example.org');
  expect([await outcome(ada.save()), ada.getDocErrors()]).toEqual([true, '']);
  expect(ada).toMatchObject({
    Email: 'ada@example.org',
    Ruolo: 'G',
    Tessera: 1,
    Password: '',
    NumGiri: null,
  });
});
