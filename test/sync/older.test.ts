import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { state } from '../../src/server/core/process/state.ts';
import type { Session } from '../../src/server/core/session/session.ts';
import type { Database } from '../../src/server/database/database.ts';
import type { Row } from '../../src/server/database/model/query.ts';
import { SQLite } from '../../src/server/database/drivers/sqlite/sqlite.ts';
import { NodeDriver } from '../../src/server/fs/node/node-driver.ts';
import '../../src/server/sync-legacy/register.ts';
import type { SyncVessany } from '../../src/server/sync-legacy/service.ts';
import { useSQLite } from '../setup/sqlite.ts';
import { outcome } from '../setup/waiting.ts';
import { useOlderServer } from './older-server.ts';
import { contents, create, Phone, Rider, rules, save, Team } from './parts.ts';

const server = useOlderServer();
useSQLite();

let app: Session;
let older: SyncVessany;
let store: Database;
let traced: string[];
let count = 0;

beforeAll(() => {
  state.fs = new NodeDriver({ rootPath: '.' }) as never;
});
beforeEach(async () => {
  const name = `older${++count}`;
  const phone = new Phone(name);
  await SQLite.openInPage!(name);
  phone.make();
  app = phone.session;
  store = app.defaultInstance['DBSync'] as Database;
  await outcome(store.updateSchema());
  older = app.syncf as SyncVessany;
  traced = [];
  app.dttobj.addItemParam = (_, value) => void traced.push(String(value));
  app.dttobj.addWarning = () => {};
  older.dataStore = 'DBSync';
  older.username = 'anna';
  older.password = 'geheim';
  older.serverUrl = server.url;
});

const rowsOf = async (sql: string): Promise<Row[]> => (await outcome(store.runSQL(sql, true))).rows;
const changes = (): Promise<Row[]> =>
  rowsOf("select STATUS, CONTENT from ZZ_SYNC where STATUS <> '.' order by ID");
const synchronize = (...answers: typeof server.answers): Promise<boolean> => {
  server.answers = answers;
  return outcome(older.synchronize());
};
const teamNames = async (): Promise<string[]> =>
  (await contents(app)).map((text) => (JSON.parse(text as string) as Team).Name!);
const dnaOf = (code: string): string => `{"Sport$Team","${code}"}`;

const code = (letter: string): string => letter.repeat(24);

test('saved documents are recorded in the transaction of their save, and only while there is a server', async () => {
  older.serverUrl = '';
  await save(create(Team, app, { Name: 'Before' }));
  expect(await rowsOf("select name from sqlite_master where name = 'ZZ_SYNC'")).toEqual([]);
  older.serverUrl = server.url;

  // The table goes with the first transaction, and comes again with the next.
  await outcome(store.beginTransaction());
  await save(create(Team, app, { Name: 'Never' }));
  await outcome(store.rollbackTransaction());

  const team = create(Team, app, { Code: code('a'), Name: 'One', Open: true, Secret: 'x' });
  team.Riders.add(create(Rider, app, { Code: code('r') }));
  await save(team);
  older.enableOptimisticLock('Sport.Team');
  team.Points = 2;
  await save(team);
  team.Secret = 'y';
  await save(team); // nothing that travels
  team.suspendSync = true;
  team.Name = 'Two';
  await save(team);
  team.deleted = team.Riders.rows[0]!.deleted = true;
  await save(team);
  expect(await changes()).toEqual([
    {
      STATUS: 'I',
      CONTENT: `<do Code="${code('a')}" Name="One" Points="~~NULL~~" Founded="~~NULL~~" Open="-1"/>`,
    },
    { STATUS: 'I', CONTENT: `<do Code="${code('r')}" Team="${code('a')}" Name="~~NULL~~"/>` },
    { STATUS: 'U', CONTENT: '<do Points="2" Points_old="~~NULL~~"/>' },
    { STATUS: '1', CONTENT: '<do Name="Two" Name_old="One"/>' },
    { STATUS: '2', CONTENT: '' },
    { STATUS: 'D', CONTENT: '' },
  ]);
  expect(await outcome(older.variationNumber())).toBe(6);
  expect(await outcome(older.lastSynchronization())).toBeNull();

  const other = create(Team, app, { Name: 'Key' });
  await save(other);
  other.Code = code('k');
  expect(await outcome(other.save())).toBe(false);
  expect(other.getDocErrors()).toContain('Cannot sync a primary key change');
});

test('an exchange sends the changes, applies those of the server and remembers where it was', async () => {
  await save(create(Team, app, { Code: code('a'), Name: 'Mine' }));
  const meanwhile = async (): Promise<object> => {
    await save(create(Team, app, { Code: code('b'), Name: 'Meanwhile' }));
    const change = { ss_id: 9, ss_dna: dnaOf(code('a')), ss_stt: 'U', Name: 'Theirs', Name_old: 'x' };
    return { ss: { do: change, maxid: 10, dom: 'IT', lastdoc: 'here', completed: 'no', elapsedMS: 1 } };
  };
  // What a rule saves besides is news for the server, what it has sent is not.
  rules.onSave = function* ({ Name }, { phase }) {
    if (Name === 'Theirs' && phase === 'afterSave')
      yield* create(Team, app, { Code: code('c'), Name: 'By rule' }).save();
  };
  expect(await synchronize(meanwhile, { ss: { maxid: '11' } })).toBe(true);
  rules.onSave = undefined;
  const sent = (id: number, letter: string, name: string): string =>
    `<do ss_id="${id}" ss_dna="{&quot;Sport$Team&quot;,&quot;${code(letter)}&quot;}" ss_stt="I" ` +
    `Code="${code(letter)}" Name="${name}" Points="~~NULL~~" Founded="~~NULL~~" Open="~~NULL~~"/>`;
  const login = 'username="anna" password="geheim"';
  expect(server.requests).toEqual([
    `<ss ${login} dom="" lastdoc="" ts="" from="0" max="0">${sent(2, 'a', 'Mine')}</ss>`,
    `<ss ${login} dom="IT" lastdoc="here" ts="" from="10" max="0">` +
      `${sent(3, 'b', 'Meanwhile')}${sent(4, 'c', 'By rule')}</ss>`,
  ]);
  expect(await teamNames()).toEqual(expect.arrayContaining(['Theirs', 'Meanwhile', 'By rule']));
  expect(await changes()).toEqual([]);
  const ended = Number(await outcome(older.lastSynchronization()));
  expect(Math.abs(Date.now() - ended)).toBeLessThan(60_000);
  expect(older).toMatchObject({ isSynchronizing: false, processedDocs: 1, actualDocument: 1, progress: 1 });
  expect(traced.join()).not.toContain('geheim');
});

test.each<[string, object | string]>([
  ['is no JSON', '<html>'],
  ['is about something else', { qry: {} }],
  ['cancels', { ss: { canceled: 'yes', maxid: 5 } }],
  ['has an error', { ss: { error: 'a &amp; b', maxid: 5 } }],
  ['has no number', { ss: { do: { ss_dna: dnaOf(code('n')), ss_stt: 'I', Name: 'New' } } }],
])('an answer that %s leaves everything as it was', async (_, answer) => {
  await save(create(Team, app, { Name: 'Mine' }));
  expect(await synchronize(answer).catch(() => false)).toBe(false);
  expect(await teamNames()).toEqual(['Mine']);
  expect(await changes()).toHaveLength(1);
  expect(await rowsOf('select DNA from ZZ_SYNC where ID = 1')).toEqual([{ DNA: '0' }]);
  expect(store.isInTransaction()).toBe(false);
});

test('a round whose commit fails has not been', async () => {
  await save(create(Team, app, { Name: 'Mine' }));
  older.dataStore!._commitTransaction = async (client) => {
    if (server.requests.length) {
      await client.rollback();
      throw new Error('disk full');
    }
    await client.commit();
  };
  await expect(synchronize({ ss: { maxid: 5 } })).rejects.toThrow('disk full');
  expect(await changes()).toHaveLength(1);
});

test('changes of the server find their documents, whatever their order', async () => {
  const team = create(Team, app, { Code: code('a'), Name: 'Old', Points: 5, Secret: 'x' });
  team.Riders.add(create(Rider, app, { Code: code('r'), Name: 'Anna' }));
  await save(team);
  await save(create(Team, app, { Code: code('b'), Name: 'B' }));
  const rider = (letter: string): string => `{"Sport$Rider","${code(letter)}"}`;
  const change = (ss_dna: string, ss_stt: string, more = {}): object => ({
    ss_id: 3,
    ss_dna,
    ss_stt,
    ...more,
  });
  const sent = [
    change(rider('s'), 'I', { Team: code('n'), Name: 'Before her team' }),
    change(dnaOf(code('n')), 'U', { Name: 'New' }),
    change(dnaOf(code('b')), 'D'),
    change(dnaOf(code('b')), 'I', { Name: 'B again', Open: '-1' }),
    change(dnaOf(code('m')), 'D'),
    change(dnaOf(code('a')) + rider('r'), 'D'),
    change(dnaOf(code('a')) + rider('r'), 'I', { Name: 'Anna again' }),
    change(dnaOf(code('a')) + rider('t'), 'I', { Name: 'Bea' }),
    { ss_id: 0, ss_dna: dnaOf(code('a')), ss_stt: 'U', Name: 'A &amp; B', Secret: 'theirs' },
    change('{"CVDB$Nobody","1"}', 'U'),
    change('no identity', 'U'),
  ];
  await outcome(store.runSQL('pragma foreign_keys = on', false));
  expect(await synchronize({ ss: { do: sent, maxid: 9 } })).toBe(true);
  const rows = (await contents(app)).map((text) => JSON.parse(text as string) as Row);
  const found = (wanted: Row): unknown => expect.objectContaining(wanted);
  expect(rows).toHaveLength(6);
  expect(rows).toEqual(
    expect.arrayContaining([
      found({ Code: code('a'), Name: 'A & B', Secret: 'x' }),
      found({ Code: code('b'), Name: 'B again', Open: true }),
      found({ Code: code('n'), Name: 'New' }),
      found({ Code: code('r'), Name: 'Anna again', Team: code('a') }),
      found({ Code: code('s'), Team: code('n') }),
      found({ Code: code('t'), Team: code('a') }),
    ]),
  );
  expect(rows.find(({ Code }) => Code === code('a'))).not.toHaveProperty('Points', 5);
  expect(await changes()).toEqual([]);
  expect(traced).toContain('1 documents cannot be saved. Trying again...');
  expect(traced).toContain('Cannot get document from DNA no identity');
});

test('a child moves to another document: a new one, or one that the server names after its deletion', async () => {
  const team = create(Team, app, { Code: code('a'), Name: 'Old' });
  for (const letter of ['r', 's']) team.Riders.add(create(Rider, app, { Code: code(letter) }));
  await save(team);
  await save(create(Team, app, { Code: code('b'), Name: 'B' }));
  const change = (parent: string, rider: string, ss_stt: string, more = {}): object => ({
    ss_id: 3,
    ss_dna: `${dnaOf(code(parent))}${rider && `{"Sport$Rider","${code(rider)}"}`}`,
    ss_stt,
    ...more,
  });
  const sent = [
    change('n', '', 'I', { Name: 'New' }),
    change('n', 'r', 'U', { Team: code('n') }),
    change('a', 's', 'D'),
    change('b', 's', 'I', { Team: code('b'), Name: 'Back' }),
  ];
  expect(await synchronize({ ss: { do: sent, maxid: 9 } })).toBe(true);
  expect(await rowsOf('select "Team", "Name" from "Riders" order by "Code"')).toEqual([
    { Team: code('n'), Name: null },
    { Team: code('b'), Name: 'Back' },
  ]);
});

test('of many changes to the children of one document, none looks through all the children', async () => {
  const looks = vi.spyOn(Rider.prototype, 'getDNA');
  const count = 300;
  const sent = Array.from({ length: count }, (_, i) => {
    const rider = String(i).padStart(24, 'r');
    const ss_dna = `${dnaOf(code('a'))}{"Sport$Rider","${rider}"}`;
    return { ss_id: i + 2, ss_dna, ss_stt: 'I', Team: code('a') };
  });
  const team = { ss_id: 1, ss_dna: dnaOf(code('a')), ss_stt: 'I', Name: 'A' };
  expect(await synchronize({ ss: { do: [team, ...sent], maxid: 9 } })).toBe(true);
  expect(await contents(app)).toHaveLength(count + 1);
  expect(looks.mock.calls.length).toBeLessThan(10 * count);
});

test('what fails here or there is reported, and the rest is kept', async () => {
  const sent = [
    { ss_id: 1, ss_dna: dnaOf(code('a')), ss_stt: 'I', Name: 'Good' },
    { ss_id: 2, ss_dna: dnaOf(code('b')), ss_stt: 'I', Points: 3 }, // a name is required
    { ss_id: 3, ss_dna: dnaOf(code('c')), ss_stt: 'I', ss_err: 1, Name: 'C', Name_err: 'too &lt; short' },
    {
      ss_id: 4,
      ss_dna: dnaOf(code('d')),
      ss_stt: 'I',
      ss_err: 2,
      Name: 'D',
      do_err1: 'no',
      do_err2: 'never',
    },
    { ss_id: 5, ss_dna: dnaOf(code('e')), ss_stt: 'D', ss_err: 1, do_err1: 'in use' },
  ];
  expect(await synchronize({ ss: { do: sent, maxid: 4 } })).toBe(false);
  expect((await teamNames()).toSorted()).toEqual(['C', 'Good']);
  expect(await outcome(older.lastSynchronization())).toBeNull();
  const { serverErrors, clientErrors } = older.getAllDocsInError();
  expect(serverErrors.rows.map((doc) => doc!.getErrors())).toEqual([['too < short'], ['never'], ['in use']]);
  expect(clientErrors.rows.map((doc) => doc!.getDNA())).toEqual([`"Sport$Team","${code('b')}"`]);
  expect(older.getTotalDocuments()).toBe(4);
});

test('classes that come whole are asked for, and their own changes are not sent', async () => {
  await save(create(Team, app, { Name: 'Mine' }));
  older.resyncClass('Sport.Team');
  older.preCount = true;
  older.maxDocuments = 1;
  const first = { maxid: 1, total: 7, lastdoc: 'x', completed: 'no' };
  expect(await synchronize({ ss: first }, { ss: { maxid: 1 } })).toBe(true);
  expect(server.requests.map((text) => text.replace(/.* from/, ''))).toEqual([
    '="0" precount="1" max="1"><rs cls="Sport.Team" /></ss>',
    '="1" max="1"><rs cls="Sport.Team" /></ss>',
  ]);
  expect(older).toMatchObject({ classToResync: [], totalDocuments: 7 });
  expect(await changes()).toEqual([]);
});

test('the server is asked first whether it is there, and answers queries', async () => {
  app.device.isInsideShell = () => true;
  expect(await synchronize()).toBe(false);
  expect(traced.at(-1)).toContain('was not reached in 5 seconds');
  server.answers = [{ qry: { MD: { Column: { Name: 'Sum', Type: 1 } }, Rows: { Row: { c1: '3' } } } }];
  const map = await outcome(older.query('totals', [1]));
  expect(map!.rows.map((row) => row!['Sum'] as unknown)).toEqual([3]);
});

test('changes kept in another database follow the save, and never one that is undone', async () => {
  const other = new SQLite(app as never);
  other.schema = { name: `older-changes${count}` };
  older.dataStore = other;
  await outcome(store.beginTransaction());
  await save(create(Team, app, { Name: 'Never' }));
  await outcome(store.rollbackTransaction());
  await save(create(Team, app, { Name: 'Kept' }));
  await expect.poll(() => outcome(older.variationNumber())).toBe(1);
  expect(await outcome(older.getClientVariations())).toContain('Name="Kept"');
});

test('with equal tables a whole document may name its values by their places', async () => {
  Team.schema.fastResync = true;
  const whole = { ss_id: 0, ss_dna: dnaOf(code('a')), ss_stt: 'I', P2: 'A', P3: '4', P6: 'secret', P99: 'x' };
  expect(await synchronize({ ss: { do: whole, maxid: 1 } })).toBe(true);
  delete Team.schema.fastResync;
  expect(await contents(app)).toEqual([expect.stringContaining('"Name":"A","Points":4')]);
  expect((await contents(app)).join()).not.toContain('secret');
});

test('documents of another domain are left alone', async () => {
  const [team, rider] = [create(Team, app, {}), create(Rider, app, {})];
  team.Riders.add(rider);
  expect(older.verifyDocDomain(rider, 'IT')).toBe(true);
  team.do_domain = 'IT-Torino';
  expect([older.verifyDocDomain(rider, 'IT'), older.verifyDocDomain(rider, 'FR')]).toEqual([true, false]);
});
