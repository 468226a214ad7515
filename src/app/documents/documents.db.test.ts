import { expect, test } from 'vitest';
import { databaseOf, statementsOf, store, useClub } from '../../../test/club/session.ts';
import { outcome } from '../../../test/setup/waiting.ts';
import { allOrNothing } from '../../server/core/all-or-nothing.ts';
import { all, settled } from '../../shared/coroutine.ts';
import { shownMember } from './shown-members.ts';

const club = useClub();

test('what a list shows of members takes one statement', async () => {
  const app = club.open();
  const names = ['Ada', 'Bruno', 'Carla'];
  const codes: string[] = [];
  for (const Nome of names) {
    const Email = `${Nome}@example.org`;
    codes.push(
      (await store(app, 'Utente', { Nome, Cognome: 'Rossi', NickName: Nome, Email, Password: '' })).Codice,
    );
  }
  const statements = statementsOf(app);
  const wanted = [...codes, codes[0]!, '?', null];
  const shown = await outcome(all(wanted.map((code) => shownMember(app, code))));
  expect(shown.map((member) => member?.NickName)).toEqual([...names, 'Ada', undefined, undefined]);
  expect(statements).toHaveLength(1);
});

test('inside a save, what is shown of a member is what the save has written', async () => {
  const app = club.open();
  const shown = await outcome(
    allOrNothing(databaseOf(app), function* () {
      const values = {
        Nome: 'Dora',
        Cognome: 'Rossi',
        NickName: 'Dora',
        Email: 'dora@example.org',
        Password: '',
      };
      const { Codice } = yield* settled(store(app, 'Utente', values));
      return yield* shownMember(app, Codice);
    }),
  );
  expect(shown?.NickName).toBe('Dora');
});
