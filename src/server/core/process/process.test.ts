import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { FakeClient, sent, startProcess, turns } from '../../../../test/setup/session.ts';
import type { Waiting } from '../../../shared/coroutine.ts';
import type { FromApp, ToApp } from '../../../shared/wire/parent-message.ts';
import { getClassByName, publish } from '../namespace.ts';
import { Session, setSessionClass } from '../session/session.ts';
import { log } from './log.ts';
import { SessionManager } from './server-sessions.ts';
import { handleException, handleMessage } from './start.ts';
import { state } from './state.ts';

const lines: string[] = [];

beforeEach(() => {
  lines.length = 0;
  const write = (line: string): void => void lines.push(String(line).replace(/^\S+ - /, ''));
  for (const level of ['log', 'error'] as const) vi.spyOn(console, level).mockImplementation(write);
  startProcess();
  setSessionClass(Session);
  state.info = { id: 'app' };
});
afterEach(() => {
  for (const sid of Object.keys(state.sessionMap)) delete state.sessionMap[sid];
  for (const name of [
    'info',
    'logger',
    'databaseList',
    'uncaughtException',
    'uncaughtExceptionHandler',
  ] as const) {
    delete state[name];
  }
  vi.restoreAllMocks();
});

const answersTo = (message: ToApp): FromApp[] => {
  const place = sent.length;
  handleMessage(message);
  return sent.slice(place);
};

/** Messages of the parent that change nothing, with the process's answers. */
test.each<[ToApp, FromApp[]]>([
  [{ type: 'wdreq' }, [{ type: 'wdres' }]],
  [{ type: 'gst' }, [{ type: 'gstr', cnt: { sessions: [] } }]],
  [{ type: 'dtf' }, [{ type: 'dtfr' }]],
  [{ type: 'inst' }, [{ type: 'instres', cnt: { appinfo: { id: 'app' } } }]],
  [{ type: 'test', cnt: { testAutoId: 't' } }, [{ type: 'testres', cnt: { testAutoId: 't' } }]],
  [{ type: 'terminate' }, []],
  [{ type: 'dcas', sid: 'none' }, []],
  [{ type: 'new in a later host' } as never, []],
])('%j', (message, answers) => {
  expect(answersTo(message)).toEqual(answers);
});

test('a log line says who writes and what about, and never fails', () => {
  const data = { app: 'mine', when: new Date(0) };
  log('DEBUG', 'hidden');
  log('INFO', 'Ready', 'here', data);
  const round: Record<string, unknown> = {};
  round['self'] = round;
  log('WARN', 'Odd', undefined, round);
  log('WARN', 'Lost', undefined, { sid: 'a-key-to-a-session' });
  expect(lines).toEqual([
    'INFO - Ready - (sender: here, data: {"app":"club","when":"1970-01-01T00:00:00.000Z"})',
    expect.stringMatching(/^WARN - Odd - \(data: \{"unreadable":/),
    'WARN - Lost - (data: {"sid":"a-key-...","app":"club"})',
  ]);
  expect(data.app).toBe('mine');
  const write = vi.fn();
  state.logger = { log: write };
  state.username = 'anna';
  log('DEBUG', 'seen', 'here', { x: 1 });
  expect(write).toHaveBeenCalledWith('DEBUG', 'seen', 'here', { x: 1, app: 'club', user: 'anna' });
});

class Late extends Session {
  override *onResume(): Waiting<void> {
    yield* this.sleep(0);
    throw new Error('late');
  }
}
publish('Test.Late', Late);

test('an error that nobody caught knows its session, and the app may end the process', async () => {
  setSessionClass(Late);
  const client = new FakeClient();
  await client.start();
  const escaped = new Promise((done) => process.once('uncaughtException', done));
  await client.send({ id: 'onResume' });
  const error = await escaped;
  expect(error).toMatchObject({ message: 'late', sid: client.sid });

  const given: unknown[] = [];
  state.uncaughtExceptionHandler = (options) => {
    given.push(options.exception);
    options.terminate = true;
    throw new Error('handler');
  };
  handleException(error);
  expect(state.uncaughtException).toMatch(/^late\nstack: Error: late/);
  handleException('only a text');
  expect(given).toEqual([error, { message: 'only a text' }]);
  expect(lines.filter((line) => line.startsWith('INFO'))).toHaveLength(2);
});

test('only what was published can be found by name', () => {
  class Member {}
  publish('Test.People.Member', Member);
  expect(getClassByName('Test.People.Member')).toBe(Member);
  for (const name of [
    'Test.People.Nobody',
    'None.Member',
    'sessionMap',
    'constructor',
    'Test.constructor',
    'log',
    '',
  ]) {
    expect(getClassByName(name)).toBeUndefined();
  }
});

describe('the schema update', () => {
  const updates: string[] = [];
  const database = (name: string, error?: string, settings: object = {}): { schemaUpdated?: boolean } => {
    class Database {
      declare static schemaUpdated?: boolean;
      name = name;
      createDBcallback: ((error?: unknown) => void) | undefined;
      constructor() {
        Object.assign(this, settings);
      }
      updateSchema(done: (result: unknown, error?: unknown) => void): void {
        updates.push(name);
        this.createDBcallback = () => done(null, error && new Error(error));
      }
      closeConnection(): void {}
    }
    publish(name, Database);
    return Database;
  };

  test('tells of all failures together, to everybody who waits', () => {
    const good = database('Test.Good');
    const bad = database('Test.Bad', 'no room');
    database('Test.Fixed', 'never asked', { readOnlySchema: true });
    state.databaseList = ['Test.Good', 'Test.Bad', 'Test.Fixed', 'Test.Missing'];
    expect([...answersTo({ type: 'inst' }), ...answersTo({ type: 'test' })]).toEqual([]);
    expect(updates).toEqual(['Test.Good', 'Test.Bad']);
    expect(answersTo({ type: 'cdbres', dbname: 'Test.Bad' })).toEqual([]);
    expect(answersTo({ type: 'cdbres', dbname: 'Test.Bad' })).toEqual([]);
    expect(lines.at(-1)).toContain("Can't route CreateDBResult: callback not found");
    const err = expect.stringMatching(
      /^Can't create\/update db Test.Missing: No database is published as .*\nCan't create\/update db Test.Bad: no room$/,
    );
    expect(answersTo({ type: 'cdbres', dbname: 'Test.Good' })).toEqual([
      { type: 'instres', cnt: { err } },
      { type: 'testres', cnt: { err } },
    ]);
    expect([good.schemaUpdated, bad.schemaUpdated]).toEqual([true, false]);
  });
});

test('a session of the synchronization begins and ends with its link, and outlives a request', () => {
  const heard: unknown[] = [];
  class CloudSession extends Session {
    override initSession(): void {
      this.sync.onProxyMessage = ({ cnt }) => heard.push(cnt.id);
      this.sync.handleMessage = (message) => heard.push(message);
      this.sync.isServerProxy = () => true;
    }
  }
  setSessionClass(CloudSession);
  const message = (id: string, febe = false): ToApp => ({
    type: 'sync',
    sid: { sidsrv: 'cloud', febe },
    cnt: { id, params: 'secret' },
  });
  handleMessage(message('msg'));
  handleMessage(message('connect', true));
  expect([heard, Object.keys(state.sessionMap)]).toEqual([[], []]);
  expect(lines).toHaveLength(2);
  expect(lines.join()).not.toContain('secret');
  handleMessage(message('connect'));
  const session = state.sessionMap['cloud']!;
  session.sendResponse(200);
  handleMessage({ type: 'syncBroad', cnt: { sid: 'other', msg: 'news' } });
  handleMessage({ type: 'syncBroad', cnt: { sid: 'cloud', msg: 'own' } });
  expect([heard, session.terminating]).toEqual([['connect', 'news'], undefined]);
  handleMessage(message('disconnect'));
  expect([Object.keys(state.sessionMap), session.terminating]).toEqual([[], true]);
});

describe('server sessions', () => {
  const ask = async (
    running: boolean | undefined,
    work: (app: Session, done: (result: unknown) => void) => void,
  ) => {
    const client = new FakeClient();
    await client.start();
    const place = sent.length;
    const done = vi.fn();
    work(client.session, done);
    const [query] = sent.slice(place) as { cnt: { cbId: string } }[];
    if (running === undefined) vi.advanceTimersByTime(10_000);
    else await client.send({ id: 'serverSessionCB', content: { cbId: query!.cnt.cbId, running } });
    await turns();
    const commands = sent
      .slice(place)
      .flatMap((message) => (message.type === 'serverSession' ? [message.cnt.cmd] : []));
    return [done.mock.calls[0]?.[0], commands];
  };

  test.each([
    ['startServerSession', false, [true, ['running', 'start']]],
    ['startServerSession', true, [false, ['running']]],
    ['startServerSession', undefined, [undefined, ['running']]],
    ['stopServerSession', true, [true, ['running', 'stop']]],
    ['stopServerSession', false, [false, ['running']]],
    ['runningServerSession', true, [true, ['running']]],
  ] as const)('%s when the host says %s', async (operation, running, outcome) => {
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    const call = SessionManager[operation] as Function;
    const args = operation === 'startServerSession' ? ['jobs', undefined] : ['jobs'];
    expect(await ask(running, (app, done) => call.call(SessionManager, app, ...args, done))).toEqual(outcome);
    expect(SessionManager.callbacks).toEqual({});
    vi.useRealTimers();
  });
});
