import { expect, test } from 'vitest';
import type { DocumentName } from '../documents/registry.ts';
import { Utente } from '../documents/utente.ts';
import { refusals, refused } from '../rules/refusals.ts';
import { judge, withheld, type Asker, type Facts } from './rights.ts';

const now = new Date('2024-05-01T10:00:00Z');
const earlier = new Date('2024-05-01T09:59:59Z');
const later = new Date('2024-05-01T10:00:01Z');

const member: Asker = { Codice: 'me', Ruolo: 'G' };
const staff: Asker = { Codice: 'boss', Ruolo: 'A' };
const own = { IDUtente: 'me' };
const others = { IDUtente: 'her' };

const ask = (by: Asker, action: string, name: DocumentName, row: object = {}, facts: Facts = {}) =>
  judge(name, action, { by, row, facts, now });

/**
 * Who may read, insert, change and delete: s(trangers), m(embers) their own document, o(ther members), a(dministrators)
 * that of a member. What depends on more than that stands below.
 */
test.each<[DocumentName, ...string[]]>([
  ['Utente', 'moa', 's', '', ''],
  ['Evento', 'moa', 'a', 'a', 'a'],
  ['Merchandising', 'moa', 'a', 'a', 'a'],
  ['Acconto', 'a', 'a', 'a', 'a'],
  ['Partecipante', 'moa', 'a', '', 'ma'],
  ['Giro', 'moa', 'a', 'a', 'ma'],
  ['News', 'moa', 'a', 'a', 'ma'],
  ['Prenotazione', 'moa', '', 'ma', 'm'],
  ['Bacheca', 'moa', '', '', 'a'],
  ['BachecaLettura', 'moa', 'm', '', ''],
  ['NewsLettura', 'moa', 'm', '', ''],
  ['Iscrizione', 'moa', '', '', ''],
  ['Mtb', 'moa', 'm', 'm', 'm'],
  ['Video', 'moa', '', '', ''],
  ['Votazione', 'moa', '', '', ''],
  ['Dispositivo', 'moa', '', '', ''],
  ['Stagione', 'moa', '', '', ''],
  ['Parametro', 'moa', '', '', ''],
  ['TipoAttivita', 'moa', '', '', ''],
  ['TotaleTaglia', 'moa', '', '', ''],
  ['Log', 'a', '', '', ''],
  ['Accesso', '', '', '', ''],
  ['Conclusione', '', '', '', ''],
])('%s: read by %j, inserted by %j, changed by %j, deleted by %j', (name, ...expected) => {
  const asked = { s: [null, others], m: [member, own], o: [member, others], a: [staff, others] } as const;
  const may = ['read', 'insert', 'change', 'delete'].map((action) =>
    Object.entries(asked)
      .filter(([, [by, row]]) => typeof ask(by, action, name, row) !== 'string')
      .map(([letter]) => letter)
      .join(''),
  );
  expect(may).toEqual(expected);
});

const onlyOwn = { where: { IDUtente: 'me' } };

test.each<[string, unknown, unknown]>([
  ['read marks', ask(member, 'read', 'BachecaLettura'), onlyOwn],
  ['phones', ask(staff, 'read', 'Dispositivo'), { where: { IDUtente: 'boss' } }],
  ['applications', ask(member, 'read', 'Iscrizione'), onlyOwn],
  ['applications, for staff', ask(staff, 'read', 'Iscrizione'), {}],
  [
    'a member, for a stranger',
    ask(null, 'read', 'Utente', { Email: 'a@b.it' }),
    { where: { Email: 'a@b.it' } },
  ],
  ['all members, for a stranger', ask(null, 'read', 'Utente', { Email: '' }), refused],
])('of %s is shown', (_, answer, expected) => {
  expect(answer).toEqual(expected);
});

test('members change what they say of themselves, and nobody else does', () => {
  const { only } = ask(member, 'change', 'Utente', { Codice: 'me' }) as { only: string[] };
  expect(only).toEqual(expect.arrayContaining(['Nome', 'Foto', 'NotifTT', 'Badge', 'password']));
  for (const name of ['Ruolo', 'Password', 'Email', 'Tessera', 'NumGiri', 'Attivo'])
    expect(only).not.toContain(name);
  for (const by of [member, staff]) expect(ask(by, 'change', 'Utente', { Codice: 'her' })).toBe(refused);
});

const event = {
  ...{ Prenotabile: true, Aperto: true, Stato: 'I' as const, DataScadenzaPr: later },
  ...{ mealRefusal: '' as const, booked: false },
};
const item = { Prezzo: 12.5, Prenotabile: true, Disponibilita: 3 };
const season = { year: 2024, applied: false };
const votes = { year: 2024, given: 2 };
const set = (values: object) =>
  expect.objectContaining({ set: expect.objectContaining(values) as object }) as object;
const noPieces = 'Occorre inserire i seguenti campi: <br>Quantità';

test.each<[string, DocumentName, object, Facts, unknown]>([
  ['an event', 'Partecipante', { Tipo: 'E' }, { event }, set({ DataOra: now })],
  [
    'it at the last moment',
    'Partecipante',
    { Tipo: 'E' },
    { event: { ...event, DataScadenzaPr: now } },
    set({}),
  ],
  [
    'it without a deadline',
    'Partecipante',
    { Tipo: 'E' },
    { event: { ...event, DataScadenzaPr: null } },
    set({}),
  ],
  [
    'it too late',
    'Partecipante',
    { Tipo: 'E' },
    { event: { ...event, DataScadenzaPr: earlier } },
    'Tempo scaduto per le prenotazioni',
  ],
  [
    'a closed one',
    'Partecipante',
    { Tipo: 'E' },
    { event: { ...event, Aperto: false } },
    "Impossibile partecipare quando l'evento è chiuso.",
  ],
  [
    'one without bookings',
    'Partecipante',
    { Tipo: 'E' },
    { event: { ...event, Prenotabile: false } },
    refused,
  ],
  ['it twice', 'Partecipante', { Tipo: 'E' }, { event: { ...event, booked: true } }, refused],
  ['one that is gone', 'Partecipante', { Tipo: 'E' }, { event: null }, refused],
  [
    'the meal of a closed one',
    'Partecipante',
    { Tipo: 'T' },
    { event: { ...event, Aperto: false } },
    set({}),
  ],
  [
    'the meal too late',
    'Partecipante',
    { Tipo: 'T' },
    { event: { ...event, mealRefusal: refusals.tooLate } },
    refusals.tooLate,
  ],
  ['the meal for -5', 'Partecipante', { Tipo: 'T', NumeroTT: -5 }, { event }, refused],
  ['pieces', 'Prenotazione', { Quantita: 3 }, { item }, set({ Stato: 'P', Unitario: 12.5, Totale: 37.5 })],
  ['too many of them', 'Prenotazione', { Quantita: 4 }, { item }, 'Disponibilità non sufficiente'],
  ['-5 of them', 'Prenotazione', { Quantita: -5 }, { item }, noPieces],
  ['half of one', 'Prenotazione', { Quantita: 0.5 }, { item }, noPieces],
  ['a closed item', 'Prenotazione', { Quantita: 1 }, { item: { ...item, Prenotabile: false } }, refused],
  ['the season', 'Iscrizione', { AnnoIscrizione: 2024 }, { season }, set({ Stato: 'A', Pagato: false })],
  ['another season', 'Iscrizione', { AnnoIscrizione: 2023 }, { season }, refused],
  ['it twice', 'Iscrizione', { AnnoIscrizione: 2024 }, { season: { ...season, applied: true } }, refused],
  ['a film', 'Video', { LInk: 'https://x.it' }, {}, set({ DataInserimento: now })],
  ['a script', 'Video', { LInk: 'javascript:alert(1)' }, {}, refused],
  ['a third vote', 'Votazione', {}, { votes }, set({ Anno: 2024 })],
  ['a fourth', 'Votazione', {}, { votes: { ...votes, given: 3 } }, 'Limite numero voti raggiunto'],
])('a member asks for %s (%s)', (_, name, row, facts, expected) => {
  expect(ask(member, 'insert', name, { ...own, ...row }, facts)).toEqual(expected);
  if (name !== 'Video') expect(ask(member, 'insert', name, { ...others, ...row }, facts)).toBe(refused);
});

test('nobody leaves an event once it says who has taken part', () => {
  const leave = (by: Asker, Stato: 'I' | 'E'): unknown =>
    ask(by, 'delete', 'Partecipante', own, { event: { ...event, Stato } });
  expect([leave(member, 'I'), leave(member, 'E'), leave(staff, 'E')]).toEqual([{}, refused, {}]);
});

test('a booking is handed over by staff, its size is its owner’s', () => {
  const [mine, handedOver] = [member, staff].map((by) => ask(by, 'change', 'Prenotazione', own, { item }));
  expect(mine).toMatchObject({ only: ['Taglia', 'Nota', 'Unitario'], set: { Unitario: 12.5 } });
  expect(handedOver).toMatchObject({
    only: ['Stato', 'IDUtenteConsegna', 'DataConsegna'],
    set: { Stato: 'C', IDUtenteConsegna: 'boss', DataConsegna: now },
  });
});

test('memos are worded by the cloud, deposits bear who took them', () => {
  const facts = { memo: { Messaggio: 'Annullato', TipoDue: 'G' } };
  const row = { Tipo: 'A', Messaggio: '<b>Spam</b>', IDUtente: 'her' };
  expect(ask(staff, 'insert', 'Bacheca', row, facts)).toEqual(
    set({ Messaggio: 'Annullato', IDUtente: 'boss' }),
  );
  expect(ask(staff, 'insert', 'Bacheca', { ...row, Tipo: 'U' }, facts)).toBe(refused);
  expect(ask(member, 'insert', 'Bacheca', row, facts)).toBe(refused);
  for (const action of ['insert', 'change'])
    expect(ask(staff, action, 'Acconto', others)).toEqual({ set: { IDAdmin: 'boss' } });
});

test.each<[DocumentName, string, string]>([
  ['Utente', 'loadByCredentials', 'smoa'],
  ['Utente', 'sendPasswordEmail', 'smoa'],
  ['Utente', 'changePwd', 'm'],
  ['Utente', 'mailpassword', 'a'],
  ['Utente', 'getNumUtenti', 'moa'],
  ['Evento', 'getNumeroTT', 'moa'],
  ['Prenotazione', 'mailDisponibile', ''],
  ['Accesso', 'verificaTokenAccesso', 'smoa'],
  ['Accesso', 'creaTokenAccesso', 'moa'],
])('%s: %s may be called by %j', (name, method, expected) => {
  const [me, her] = [{ Codice: 'me' }, { Codice: 'her' }];
  const asked = { s: [null, her], m: [member, me], o: [member, her], a: [staff, her] } as const;
  const may = Object.entries(asked).filter(([, [by, row]]) => typeof ask(by, method, name, row) !== 'string');
  expect(may.map(([letter]) => letter).join('')).toBe(expected);
});

test('members see of others only what is meant for them, and strangers next to nothing', () => {
  const today = Utente.schema.properties.map(({ name }) => name);
  const hidden = (by: Asker, MostraProfilo: boolean) =>
    withheld(by, { Codice: 'me', MostraProfilo }, [...today, 'NewColumn']);
  const own = [
    ...['Password', 'Disclaimer', 'DataAccettazione', 'Fototessera'],
    ...['FotoCertificato', 'DataScadenzaCertificato', 'AccettaInformativa', 'DataInformativa'],
  ];
  for (const by of [staff, { Codice: 'her', Ruolo: 'G' } as const]) {
    expect(hidden(by, true)).toEqual([...own, 'NewColumn']);
    expect(hidden(by, false)).toEqual(['Email', ...own, 'NewColumn']);
  }
  expect(hidden(member, false)).toEqual(['Password']);
  const all = [...today, 'NewColumn'];
  expect(hidden(null, true)).toEqual(all.filter((name) => name !== 'Codice' && name !== 'Email'));
});
