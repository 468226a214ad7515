import { expect, test } from 'vitest';
import { CVDB } from '../../src/app/documents/registry.ts';
import { WebApiService } from '../../src/server/web-api/service/service.ts';
import { UID24ToUID36 } from '../../src/shared/ids.ts';
import { outcome } from '../setup/waiting.ts';
import { usePeople } from './people.ts';
import { store, useClub } from './session.ts';

/** What other programs get when the club's classes are published, as README.md shows it. */

const club = useClub();
const logIn = usePeople(club);

for (const { schema } of [CVDB.Evento, CVDB.Utente]) {
  const allowed = {
    webApiReadAllowed: true,
    webApiWriteAllowed: true,
    webApiMethodsAllowed: ['getNumUtenti'],
  };
  Object.assign(schema, { services: ['webAPI'], ...allowed });
}

async function ask(method: string, path: string, body?: object): Promise<[code: number, body: unknown]> {
  const app = club.open();
  app.isWebApi = app.responseDue = true;
  let answer: [number, unknown] | undefined;
  app.sendResponse = (code, text) => void (answer = [code as number, text]);
  const [resource] = path.split(/[(?_]/);
  await outcome(
    new WebApiService(app).processRequest({
      ...{ class: `CVDB.${resource}`, url: `/club/${path}`, method, protocol: 'https', host: 'club.test' },
      ...(body && { body, headers: { 'content-length': '1' } }),
    }),
  );
  return answer!;
}

test('the table of rights judges what programs want, and a refusal is no failure', async () => {
  const { Codice: IDUtente } = await logIn('ada');
  const ride = { IDUtente, Titolo: 'Giro', DaData: new Date(), TipoAttivita: 'mtb', Stato: 'I' } as const;
  const { Codice } = await store(club.open(), 'Evento', ride);
  const one = `Evento('${UID24ToUID36(Codice)}')`;
  for (const [method, path, body] of [
    ['GET', "Evento?$filter=Stato eq 'I'&$top=20&$count=true"],
    ['GET', one],
    ['PATCH', one, { Titolo: 'Mio' }],
    ['DELETE', one],
    ['POST', 'Evento', { Titolo: 'Mio', DaData: '2030-01-01', TipoAttivita: UID24ToUID36(Codice) }],
    ['POST', 'Utente__getNumUtenti', {}],
    ['GET', 'Utente'],
    ['GET', 'Utente?$orderby=Password'],
  ] as const) {
    const [code] = await ask(method, path, body);
    expect([method, path, code]).toEqual([method, path, 403]);
  }
});

test('of a member leaves no more than the e-mail for which a program asks', async () => {
  const [code, body] = await ask('GET', "Utente?$filter=Email eq 'bruno@example.org'");
  expect([code, body]).toMatchObject([
    200,
    { value: [{ Codice: expect.any(String), Email: 'bruno@example.org' }] },
  ]);
  const [member] = (body as { value: object[] }).value;
  expect(Object.keys(member!).filter((name) => !name.startsWith('@'))).toEqual(['Codice', 'Email']);
});
