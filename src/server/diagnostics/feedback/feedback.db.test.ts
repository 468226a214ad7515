/*
 * Runs feedback commands of recorded sessions against a real PostgreSQL database made for this
 * run, and compares what clients are told with what the tables hold. The tests share the tables
 * and depend on their order: the first leaves ticket 1, the second adds 2 to 9 and the third 10
 * and 11. Later ones stand a local HTTP server in for the feedback server, or replace the
 * session's methods with spies.
 */
import http from 'node:http';
import type { AddressInfo } from 'node:net';
import pg from 'pg';
import { afterAll, beforeAll, expect, inject, test, vi } from 'vitest';
import { trackingTables } from '../../../host/database/tracking.ts';
import { recordedSession, useProcess, type Recorded } from '../../../../test/diagnostics/session.ts';
import { sent } from '../../../../test/setup/session.ts';
import { host, setHost } from '../../core/host.ts';
import { publish } from '../../core/namespace.ts';
import { handleMessage } from '../../core/process/start.ts';
import { state } from '../../core/process/state.ts';
import { screen } from '../../core/ui/view.ts';
import { endPools } from '../../database/drivers/postgres/client.ts';
import '../../database/drivers/postgres/postgres.ts';

useProcess();

/**
 * The screen that the first ticket is about; the name it is published under comes back as
 * viewName.
 */
class Trail extends screen([{ class: 'Button', name: 'join', id: 'join-id' }] as const) {}
publish('Test.Trail', Trail);

/**
 * Without the quotes PostgreSQL would refuse the leading dollar sign and fold the capitals to
 * small letters. Connection addresses take the same name unquoted.
 */
const name = '"$trackingDB$"';

/** Runs statements and gives the rows of the last. */
async function ask(database: string, sql: string): Promise<Record<string, any>[]> {
  const client = new pg.Client(`${inject('pgUrl')}/${database}`);
  await client.connect();
  try {
    // pg gives a single result for one statement and an array for several; flat makes a list of
    // both, so the last is found either way.
    const answers = [await client.query(sql)].flat();
    return answers.at(-1)!.rows as Record<string, any>[];
  } finally {
    await client.end();
  }
}
const tracking = (sql: string): Promise<Record<string, any>[]> => ask('$trackingDB$', sql);

beforeAll(async () => {
  // Goes through the database postgres because the new one is not there yet; dropping it needs
  // another connection too, as no database can be dropped from within.
  await ask('postgres', `create database ${name}`);
  await tracking(trackingTables);
  state.defaultConString = inject('pgUrl');
  // buildOf cuts the version at the @ and takes out the dashes, which leaves 15 zero bytes and ff.
  // In Base64 that is twenty times A and then /w==, the buildid expected below.
  state.info = {
    id: 'app',
    buildVersion: '00000000-0000-0000-0000-0000000000ff@1',
    buildName: 'b',
    appName: 'Club',
  };
});
afterAll(async () => {
  // The pools end before the drop; force then cuts whatever connection is still open, which would
  // otherwise make it fail.
  await endPools();
  await ask('postgres', `drop database ${name} with (force)`);
  delete state.defaultConString;
});

/** A session whose app takes feedback. */
function openSession(): Recorded {
  const session = recordedSession();
  session.feedback.enabled = true;
  return session;
}

/** Runs a command and gives the answer that the client gets. */
async function command(session: Recorded, request: object): Promise<any> {
  // Commands that run at the same time need a session each: a second call on the same session
  // would replace the listener of the first, which then never gets its answer.
  const told = vi.spyOn(session, 'sendCommands');
  const answer = await new Promise((resolve) => {
    // Listens before the command is given, so that an answer within the call itself is not lost.
    // Other messages to the client are swallowed meanwhile.
    told.mockImplementation((commands) => {
      for (const { id, cnt } of commands) if (id === 'feedbackCommandResponse') resolve(cnt);
    });
    session.feedbackCommand(request);
  });
  told.mockRestore();
  return answer;
}

/**
 * The quotes and the SQL have to come back from the table unchanged, which they do only when they
 * travel as values and not as part of a statement.
 */
const ticket = (source: object = {}): object => ({
  op: 'addticket',
  fromApp: true,
  authorName: "O'Neil",
  description: "'; drop table issues; --",
  sourceObj: JSON.stringify(source),
  idx: 7,
});

test('tickets are added, listed, voted for and commented on', async () => {
  const session = openSession();
  const view = session.show(Trail);
  const source = { viewId: view.id, markerObjId: view.join.id, markerObjName: '\\u0000' };
  const added = await command(session, ticket({ ...source, markerObjName: '\\u0000\0\ud83d' }));
  expect(added).toEqual({ op: 'addticket', fromApp: true, res: { fid: expect.any(String), idx: 7 } });
  const { fid: id } = added.res;

  const vote = { AuthorID: 'a', AuthorName: 'A', ActivityDate: '2024-1-1 1:1:1', ActivityType: 70 };
  const update = (type: string, act: object): Promise<any> =>
    command(session, { op: 'updateticket', type, id, act: JSON.stringify(act) });
  // A vote keeps only its four known fields, so more is gone from the list below; a comment keeps
  // all of its fields, Message among them.
  expect((await update('addvote', { ...vote, more: 1 })).res).toBe('OK');
  await update('addcomment', { ...vote, Message: 'm' });
  await update('addvote', { ...vote, AuthorID: 'b' });
  // Withdrawing compares JSON texts. The spread leaves AuthorID in its place, so the order of
  // keys, and with it the text, is that of the vote just added.
  await update('removevote', { ...vote, AuthorID: 'b' });
  // This matches no activity, and the type after it is unknown: neither changes anything, yet both
  // must be answered or the test would hang here.
  await update('removevote', { unknown: 1 });
  await update('unknown', vote);

  expect((await command(session, { op: 'gettickets', viewFilter: 'other' })).res).toBe('[]');
  const { res } = await command(session, { op: 'gettickets', viewId: view.id });
  // The source comes back with the view's pid in place of its id. Where there is no pid the field
  // is undefined, which toEqual treats as absent.
  expect(JSON.parse(res)).toEqual([
    {
      id,
      issueapplicationid: expect.stringMatching(/^.{24}$/),
      projectjsonid: '',
      applicationjsonid: 'app',
      buildid: 'AAAAAAAAAAAAAAAAAAAA/w==',
      buildformat: 'SRV',
      authorid: expect.stringMatching(/^.{24}$/),
      authorname: "O'Neil",
      description: "'; drop table issues; --",
      sourceobject: {
        ...source,
        viewId: view.pid ?? undefined,
        viewName: 'Test.Trail',
        markerObjId: view.join.id,
      },
      creationdate: expect.any(String),
      issuetype: 1,
      activities: [vote, { ...vote, Message: 'm' }],
      code: 1,
      screenshot: null,
      buildname: 'b',
      votes: 0,
    },
  ]);
});

test('tickets of one app that come together get numbers of their own, and one row for each format', async () => {
  const all = Array.from({ length: 8 }, () => openSession());
  // Half of the sessions get the other format, so two formats compete for numbers at once.
  for (const session of all.slice(4)) session.device['_isInsideShell'] = true;
  await Promise.all(all.map((session) => command(session, ticket())));
  // Number 1 is from the test before. The eight new ones continue it across both formats, and a
  // number drawn twice or skipped would show here.
  const codes = await tracking("select code from issues where applicationjsonid = 'app' order by code");
  expect(codes.map(({ code }) => code as number)).toEqual([1, 2, 3, 4, 5, 6, 7, 8, 9]);
  expect(await tracking('select format from issueapplications order by format')).toEqual([
    { format: 'ONL' },
    { format: 'SRV' },
  ]);
});

test('pages of ten, and what is refused', async () => {
  const session = openSession();
  // Two more make eleven tickets, just enough for a second page with one on it.
  await Promise.all([ticket(), ticket()].map((each) => command(openSession(), each)));
  const codesFrom = async (offset?: unknown): Promise<number[]> =>
    JSON.parse((await command(session, { op: 'gettickets', offset })).res).map(
      ({ code }: { code: number }) => code,
    );
  // The offset is read with parseInt, so ' 10x' counts as 10: the ten newest are skipped and only
  // ticket 1 is left.
  expect([await codesFrom(), await codesFrom(' 10x')]).toEqual([[11, 10, 9, 8, 7, 6, 5, 4, 3, 2], [1]]);
  for (const [request, err] of [
    [{ op: 'gettickets', offset: 'abc' }, 'Invalid offset'],
    [{ op: 'gettickets', offset: -1 }, 'Invalid offset'],
    [{ op: 'updateticket', type: 'addvote', act: '{' }, expect.stringContaining('JSON')],
  ] as const) {
    expect((await command(session, request)).err).toEqual(err);
  }
  // A source that is not JSON throws out of the call itself instead of being answered, so the
  // command helper is not used here.
  expect(() => session.feedbackCommand({ op: 'addticket', sourceObj: 'none' })).toThrow('JSON');
});

test('what a failed statement says stays on the server', async () => {
  const session = openSession();
  session.dttobj.enabled = true;
  const output = vi.spyOn(console, 'log').mockImplementation(() => {});
  // With the table renamed, statements on issues fail for a real reason, and nothing is lost.
  await tracking('alter table issues rename to away');
  const { err } = await command(session, { op: 'gettickets' });
  const recorded = JSON.stringify(session.dttobj.currRequest); // it ends soon
  await command(session, ticket());
  // Renamed back before anything is compared, so that a failed expectation does not take the table
  // from the tests that follow.
  await tracking('alter table away rename to issues');
  expect(output.mock.calls.join().match(/App\.Session\.\w+/g)).toEqual([
    'App.Session.execFeedbackQuery',
    'App.Session.feedbackCommand',
  ]);
  // The client gets an object with general words, whereas the statement and the database's
  // complaint stand in the recorded request.
  expect(err).toEqual({ err: 'The feedback server has a problem' });
  expect(recorded).toMatch(/Feedback query error: .*issues.* \(select \*/);
  output.mockRestore();
});

test('an app in a page sends its commands to a feedback server', async () => {
  const bodies: any[] = [];
  const server = http.createServer((request, response) => {
    // The first request gets a proper answer, the second a text that is not JSON.
    void request.toArray().then((pieces) => {
      bodies.push(JSON.parse(Buffer.concat(pieces).toString()));
      response.end(bodies.length > 1 ? 'no JSON' : JSON.stringify({ op: 'addticket', res: 'its answer' }));
    });
  });
  await new Promise<void>((done) => void server.listen(0, '127.0.0.1', done));
  const session = openSession();
  session.proxy = { send() {} };
  setHost({ ...host, mode: 'page' });
  // Without a server address this one fails before anything is sent, so bodies[0] belongs to the
  // first round of the loop below.
  const answers = [await command(session, ticket())];
  session.feedback.serverUrl = `http://127.0.0.1:${(server.address() as AddressInfo).port}/feedback`;
  for (let i = 0; i < 2; i++) answers.push(await command(session, ticket()));
  // Back to process mode, since the rest of the test plays the feedback server itself.
  setHost({ ...host, mode: 'process' });
  server.close();
  expect(answers).toMatchObject([
    { op: 'addticket', fromApp: true, err: 'server url missing' },
    { op: 'addticket', fromApp: true, res: 'its answer' },
    { op: 'addticket', fromApp: true, err: "The feedback server's answer can't be read" },
  ]);

  // The feedback server's own session gets it as a request.
  const { id: sid } = openSession();
  const query = { mode: 'rest', msgType: 'feedback' };
  // Another app id gives the ticket a numbering of its own: its code is 1, although the app before
  // has reached 11.
  const body = { ...bodies[0], appinfo: { ...bodies[0].appinfo, id: 'phone' } };
  handleMessage({ type: 'appmsg', sid, request: { query, body } });
  await vi.waitFor(
    () =>
      expect(sent.find((message) => message.type === 'rest' && message.sid === sid)).toMatchObject({
        code: 200,
        text: { op: 'addticket', res: { idx: 7 } },
      }),
    30_000,
  );
  expect(await tracking("select code, buildformat from issues where applicationjsonid = 'phone'")).toEqual([
    { code: 1, buildformat: 'MOB' },
  ]);
});

test('an app that takes no feedback gives none away', async () => {
  // These sessions never had feedback enabled. The extra field list shows that a refusal, too,
  // returns what the request carried.
  for (const request of [{ op: 'gettickets' }, ticket()])
    expect(await command(recordedSession(), { ...request, list: 3 })).toMatchObject({
      err: 'Feedback service not enabled',
      list: 3,
    });
});

test('a screenshot goes up before its ticket, and clients hear when feedback is there', () => {
  const session = openSession();
  const told = vi.spyOn(session, 'sendCommands');
  const ran = vi.spyOn(session, 'feedbackCommand').mockImplementation(() => {});
  const own = (): void => {};
  const camera = { onTransfer: own as (transfer: object) => void, getScreenshot: vi.fn() };
  Object.assign(session.device, { camera });
  const request = {
    op: 'addticket',
    cmd: 'msgType=feedback-screenshot',
    serverUrl: 'u',
    feedback: { idx: 1 },
  };
  // A public address joins the ticket as its screenshot, an unreadable answer lets the ticket go
  // without one, and after a failed transfer no ticket is sent.
  for (const transfer of [
    { responseText: '[{"_publicUrl":"p"}]' },
    { responseText: 'x' },
    { error: 'off' },
  ]) {
    // Asked anew in each round, because a transfer puts the camera's own handler back, as the last
    // line of the loop checks.
    session.getFeedbackScreenshot(request);
    camera.onTransfer(transfer);
    expect(camera.onTransfer).toBe(own);
  }
  expect(camera.getScreenshot).toHaveBeenCalledWith({ upload: { cmd: request.cmd } });
  expect(ran.mock.calls).toEqual([[{ idx: 1, screenshot: 'p' }], [{ idx: 1 }]]);
  expect(told).toHaveBeenCalledTimes(2);

  // A camera that can't take screenshots must keep its handler, as no transfer would ever put it
  // back.
  const phoneless = { onTransfer: own };
  Object.assign(session.device, { camera: phoneless });
  session.getFeedbackScreenshot(request);
  expect(phoneless).toEqual({ onTransfer: own });

  told.mockClear();
  Object.assign(session.feedback, { serverUrl: 'a', enabled: true });
  // Object.assign sets fields in the written order. Setting enabled again while the address is
  // still a must not repeat the first message; only the new address brings another.
  Object.assign(session.feedback, { enabled: true, serverUrl: 'b' });
  session.feedback.newFeedback({ title: 't' });
  expect(told.mock.calls.flat(2)).toEqual([
    { id: 'isFeedbackEnabledResponse', cnt: { enabled: true, serverUrl: 'a', ide: false } },
    { id: 'isFeedbackEnabledResponse', cnt: { enabled: true, serverUrl: 'b', ide: false } },
    { id: 'showAddFeedbackPopup', cnt: { opt: { title: 't' }, serverUrl: 'b' } },
  ]);
});
