/*
 * Tests the mail and document clients against a local recorder that stands in for the service:
 * settings.google points at it, it keeps the requests and answers with what service.answer
 * returns. Each test sets its answers, runs operations through outcome, then takes the recorded
 * requests to check them. The recorder has to be started before the settings are changed, since
 * they need its address. Files are written below a temporary folder through a NodeDriver, and one
 * test hands a finished mail to Python to have it read by another parser.
 */
import { execFileSync } from 'node:child_process';
import fs from 'node:fs/promises';
import os from 'node:os';
import path from 'node:path';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { describeWith } from '../../../../test/setup/describe-with.ts';
import { Recorder } from '../../../../test/setup/recorder.ts';
import { outcome } from '../../../../test/setup/waiting.ts';
import { state } from '../../core/process/state.ts';
import type { File } from '../../fs/file.ts';
import { NodeDriver } from '../../fs/node/node-driver.ts';
import { settings } from '../settings.ts';
import { GAC } from './documents.ts';
import { Gmail } from './gmail.ts';
import type { Token } from './oauth.ts';

const service = new Recorder();
/**
 * A copy, because beforeAll changes settings.google in place and afterAll puts these values back.
 */
const before = { ...settings.google };
const app = { id: 's1' };
const keys = { clientId: 'id', clientSecret: 'secret' };
/**
 * Expires an hour from now, so a test that wants an old token has to set one itself.
 */
const token: Token = { access_token: 'a1', refresh_token: 'r1', expiry_date: Date.now() + 3_600_000 };
const mails = '/gmail/v1/users/me';
const base64url = (text: string): string => Buffer.from(text).toString('base64url');

let folder: string;
let files: NodeDriver;
let gmail: Gmail;

beforeAll(async () => {
  folder = await fs.mkdtemp(path.join(os.tmpdir(), 'google-'));
  // The driver's root is the folder itself, but files.file('a.png') ends up in its files
  // directory, which therefore has to exist.
  await fs.mkdir(path.join(folder, 'files'));
  files = new NodeDriver({ rootPath: folder });
  await service.start();
  const { url } = service;
  Object.assign(settings.google, { token: `${url}/token`, mail: url, script: url, drive: url });
  Object.assign(state, { parentType: 'master', serverUrl: 'https://club.test', name: 'club', id: 'my/club' });
});
afterAll(async () => {
  Object.assign(settings.google, before);
  service.stop();
  await fs.rm(folder, { recursive: true });
});
beforeEach(() => {
  // Drops what earlier tests left in the recorder. The client is new as well, so a token renewed
  // in one test doesn't reach the next.
  service.take();
  service.answer = () => undefined;
  gmail = new Gmail(app, { ...keys, token });
});

test('the owner of an account lets the app in', async () => {
  const fresh = new Gmail(app, keys);
  const address = new URL(fresh.generateAuthURL({ state: 'x1' }));
  expect(Object.fromEntries(address.searchParams)).toEqual({
    response_type: 'code',
    client_id: 'id',
    redirect_uri: 'https://club.test/club?mode=rest&cmd=gmail',
    access_type: 'offline',
    scope: 'https://mail.google.com/',
    state: 'x1',
    approval_prompt: 'force',
  });
  // The reason shown to the caller is the error_description, "Bad code", and not the code
  // invalid_grant.
  service.answer = () => ({ status: 400, body: { error: 'invalid_grant', error_description: 'Bad code' } });
  await expect(outcome(fresh.generateToken('c0'))).rejects.toThrow(
    'Error while trying to retrieve access token: Bad code',
  );
  service.answer = () => ({ body: { access_token: 'a1', refresh_token: 'r1', expires_in: 3600 } });
  expect(await outcome(fresh.generateToken('c1'))).toMatchObject({ access_token: 'a1', refresh_token: 'r1' });
  expect(service.take().at(-1)!.body).toMatchObject({ code: 'c1', client_secret: 'secret' });
  // With this parentType the address names the app and the project instead: s1 comes from the app,
  // and my/club turns into my-club so that its slash doesn't split the path. The value is set back
  // before the next checks, which expect the usual state.
  state.parentType = 'ide';
  expect(new GAC(app).redirectURL).toBe('https://club.test/s1/my-club/run?mode=rest&cmd=gauth');
  state.parentType = 'master';
  // Without keys, generateAuthURL throws at once, while an operation such as listLabels reports
  // its error through its outcome.
  expect(() => new Gmail(app).generateAuthURL()).toThrow('Missing  parameters for generating the url');
  await expect(outcome(new Gmail(app, { token }).listLabels())).rejects.toThrow(
    'Missing parameters for authentication',
  );
  // Clients may end up in a log or an answer as JSON, so neither the client secret nor the refresh
  // token r1 may show there.
  expect(JSON.stringify([fresh, gmail])).not.toMatch(/secret|r1/);
});

test('an old token is renewed once, and keeps what renews it', async () => {
  // An expiry of 1 is one millisecond after the start of 1970, so the token is long out of date
  // before the first request.
  gmail.token = { ...token, expiry_date: 1 };
  // The renewal answers without a refresh token, as it may; the client has to keep r1 from the old
  // token or it couldn't renew again.
  service.answer = ({ line }) => (line.includes('token') ? { body: { access_token: 'a2' } } : undefined);
  // Both operations start while the token is old and have to share one renewal: three requests in
  // all, with a single POST to /token. The lines are sorted because the two reads may come in
  // either order.
  await Promise.all([outcome(gmail.listLabels()), outcome(gmail.listThreads({ q: 'ride' }))]);
  const asked = service.take();
  expect(asked.map(({ line }) => line).toSorted()).toEqual([
    `GET ${mails}/labels`,
    `GET ${mails}/threads?q=ride`,
    'POST /token',
  ]);
  expect(asked.at(-1)!.headers.authorization).toBe('Bearer a2');
  expect(gmail.oauth2Client!.credentials.refresh_token).toBe('r1');
});

test('a refused token is renewed once, and the app can keep the new one', async () => {
  // By its date the token is still good, but the service refuses everything that doesn't carry a2.
  // Both requests may meet a 401, and still one renewal has to serve them.
  service.answer = ({ line, headers }) => {
    if (line.includes('token')) return { body: { access_token: 'a2' } };
    return headers.authorization === 'Bearer a2' ? undefined : { status: 401, body: {} };
  };
  await Promise.all([outcome(gmail.listLabels()), outcome(gmail.listThreads())]);
  expect(service.lines().filter((line) => line.includes('token'))).toHaveLength(1);
  expect(gmail.token).toMatchObject({ access_token: 'a2', refresh_token: 'r1' });

  // Here the renewed token is refused too. The three lines are the first try, the renewal and the
  // second try; after that the 401 goes to the caller instead of starting another round.
  service.answer = ({ line }) =>
    line.includes('token') ? { body: { access_token: 'a3' } } : { status: 401, body: {} };
  await expect(outcome(gmail.listLabels())).rejects.toThrow('status 401');
  expect(service.lines()).toHaveLength(3);
});

// Each row has a title, the call, the request line it should cause and, where it matters, the
// body. Bodies are compared with toMatchObject, so a request may hold more fields than the row
// lists. The second argument of trashThread turns the POST to trash into a DELETE, and getThread
// without options asks for the full format.
test.each<[string, (mail: Gmail) => unknown, string, unknown?]>([
  [
    'createLabel',
    (mail) => mail.createLabel('Rides'),
    `POST ${mails}/labels`,
    { name: 'Rides', messageListVisibility: 'show' },
  ],
  ['trashThread', (mail) => mail.trashThread('t1'), `POST ${mails}/threads/t1/trash`],
  ['trashThread for ever', (mail) => mail.trashThread('t1', true), `DELETE ${mails}/threads/t1`],
  ['getThread', (mail) => mail.getThread('t1'), `GET ${mails}/threads/t1?format=full`],
  [
    'updateThread',
    (mail) => mail.updateThread('t1', { addLabelIds: ['a'] }),
    `POST ${mails}/threads/t1/modify`,
    { addLabelIds: ['a'] },
  ],
])('%s asks for the right thing', async (_, ask, line, body) => {
  await outcome(ask(gmail) as never);
  const [asked] = service.take();
  expect(asked!.line).toBe(line);
  if (body) expect(asked!.body).toMatchObject(body);
});

test('a message comes with its texts, images and attachments, and leaves with them', async () => {
  const part = (mimeType: string, text: string) => ({ mimeType, body: { data: base64url(text) } });
  // Header names come in mixed case, and TO has to be found like to. Its value is split at the
  // commas into three recipients: Rossi has no angle brackets, so the word serves as both name and
  // address, while Ugo gets the address from within his.
  const payload = {
    headers: [
      { name: 'from', value: 'Anna <anna@club.test>' },
      { name: 'TO', value: 'eva@club.test, Rossi, Ugo <ugo@club.test>' },
      { name: 'Subject', value: 'Giro' },
    ],
    parts: [
      { parts: [part('text/plain', 'Ciao'), part('text/html', '<img src="cid:i1"><img src="cid:i1">')] },
      {
        mimeType: 'image/png',
        filename: 'a.png',
        headers: [{ name: 'Content-ID', value: '<i1>' }],
        body: { attachmentId: 'A1' },
      },
    ],
  };
  // Attachments come as base64url without padding: "png?>" arrives as cG5nPz4, but the data
  // address in the HTML has to hold cG5nPz4= in standard base64.
  service.answer = ({ line }) => {
    if (line.includes('/attachments/')) return { body: { data: base64url('png?>') } };
    return line.includes('drafts/d1') ? { body: { id: 'd1', message: { id: 'm1', payload } } } : undefined;
  };
  const mail = await outcome(gmail.getDraft('d1'));
  const image = Buffer.from('png?>').toString('base64');
  expect(mail).toMatchObject({
    draftId: 'd1',
    id: 'm1',
    from: 'anna@club.test',
    fromName: 'Anna',
    to: [
      { name: 'eva@club.test', address: 'eva@club.test' },
      { name: 'Rossi', address: 'Rossi' },
      { name: 'Ugo', address: 'ugo@club.test' },
    ],
    body: 'Ciao',
    htmlBody: `<meta charset="utf-8">\n<img src="data:image/png;base64,${image}"><img src="cid:i1">`,
    attachments: [{ inline: true, id: 'A1', fileName: 'a.png' }],
  });
  // Given a file, getAttachment writes the decoded bytes there instead of returning the encoded
  // text.
  const file = files.file('a.png');
  await outcome(mail.getAttachment('A1', file));
  expect(await fs.readFile(path.join(folder, 'files/a.png'), 'utf8')).toBe('png?>');

  // The image was fetched twice by now, for the HTML and for the file, but neither fetch stores it
  // in the attachment. buildBody can't wait for a request and so throws, while send goes through
  // wholeBody, which fetches the content first.
  expect(() => mail.buildBody()).toThrow('The content of the attachment a.png was not loaded');
  service.take();
  await outcome(mail.send());
  // The last request is the one that sends, since the fetch of the attachment comes before it.
  const sent = service.take().at(-1)!;
  expect(sent.line).toBe(`POST ${mails}/drafts/send`);
  expect(Buffer.from(sent.body.message.raw, 'base64url').toString()).toContain(image);
  expect(mail.draftId).toBeUndefined();
});

/** Reads a mail as other programs do. */
const reader = `
import email, email.policy, json, sys
mail = email.message_from_binary_file(sys.stdin.buffer, policy=email.policy.default)
parts = [[part.get_filename(), part.get_payload(decode=True).hex()] for part in mail.iter_attachments()]
print(json.dumps([mail['from'], mail['to'], mail['bcc'], mail['subject'], parts[-2:]]))
`;

describeWith('python3', 'python3')('a mail', () => {
  test('is read elsewhere as it was written, whatever people are called', async () => {
    const mail = gmail.gmailNewMessage({ from: 'club@club.test', fromName: 'Il "Club"', body: 'Ciao' });
    mail.addTo('Eva <evil@club.test>, Eva', 'eva@club.test');
    mail.addTo('"Ugo Rossi"', 'ugo@club.test'); // as a mail that was read has it
    // The line break must not let the rest become a header of its own: the reader finds no bcc,
    // and the break comes back as a space within the subject. The fifty accented letters make it
    // long and not plain ASCII, so its encoding is tried as well.
    mail.subject = `Perché no?\r\nBcc: evil@club.test ${'è'.repeat(50)}`;
    // A zero, a carriage return, a line feed and 255 would be changed by any handling as text, so
    // the contents are compared in hex.
    const bytes = Buffer.from([0, 13, 10, 255]);
    // Added one after the other, because the reader's last two parts are compared in this order.
    for (const name of ['tessera "è".pdf', 'a.bin']) {
      await fs.writeFile(path.join(folder, 'files', name), bytes);
      await outcome(mail.addAttachment(files.file(name)));
    }
    await outcome(mail.send());
    const { line, body } = service.take()[0]!;
    // The message has no draftId, so it goes to messages/send with raw at the top of the body; a
    // draft has it under message.
    expect(line).toBe(`POST ${mails}/messages/send`);
    const input = Buffer.from(body.raw, 'base64url');
    expect(JSON.parse(execFileSync('python3', ['-c', reader], { input }).toString())).toEqual([
      '"Il \\"Club\\"" <club@club.test>',
      '"Eva <evil@club.test>, Eva" <eva@club.test>, Ugo Rossi <ugo@club.test>',
      null,
      `Perché no? Bcc: evil@club.test ${'è'.repeat(50)}`,
      [
        ['tessera "è".pdf', bytes.toString('hex')],
        ['a.bin', bytes.toString('hex')],
      ],
    ]);
  });
});

test('a document is made by the script, and becomes a file', async () => {
  const documents = new GAC(app, { ...keys, token });
  // The names differ on the way out: load is sent as templateName and save as filePath, while
  // scriptId goes into the address of the request.
  const wish = { load: 'Modulo', save: 'Soci/Anna', set: { nome: 'Anna' }, scriptId: 'S1' };
  service.answer = ({ line }) => {
    if (line.includes('/scripts/')) return { body: { response: { result: { id: 'D1' } } } };
    if (line.includes('/export')) return { body: Buffer.from('%PDF') };
    return line.includes('/token')
      ? { body: { access_token: 'a2' } }
      : { body: { webViewLink: 'https://x' } };
  };
  // With a file under export, the document is also exported as PDF into it; the outcome is the
  // document's id, D1, either way.
  expect(await outcome(documents.exec({ ...wish, export: files.file('anna.pdf') }))).toBe('D1');
  expect(await fs.readFile(path.join(folder, 'files/anna.pdf'), 'utf8')).toBe('%PDF');
  const [run, exported] = service.take();
  expect([run!.line, exported!.line]).toEqual([
    'POST /v1/scripts/S1:run',
    'GET /drive/v3/files/D1/export?mimeType=application%2Fpdf',
  ]);
  const parameters = [{ templateName: 'Modulo', filePath: 'Soci/Anna', set: { nome: 'Anna' } }];
  expect(run!.body).toEqual({ devMode: false, function: 'exec', parameters });
  expect(await outcome(documents.getGdriveUrl('D1'))).toBe('https://x');
  await outcome(documents.downloadDOC(files.file('anna.txt'), 'D1', 'text/plain'));
  expect(documents.token).toMatchObject({ access_token: 'a2', refresh_token: 'r1' });

  // The two places of the stack trace are joined as function:line with a space after each, hence
  // "exec:3 exec:3 ". An error without details falls back to the general message.
  const place = { function: 'exec', lineNumber: 3 };
  const details = [{ errorMessage: 'No template.', scriptStackTraceElements: [place, place] }];
  for (const [answer, message] of [
    [{ error: { details } }, 'Script error message: No template.Script error stacktrace: exec:3 exec:3 '],
    [{ error: {} }, 'Error while script execution'],
  ] as const) {
    service.answer = () => ({ body: answer });
    await expect(outcome(documents.exec(wish))).rejects.toThrow(message);
  }
  // These answers have no error status, but their type isn't the PDF that was asked for. Each has
  // to be refused, with a web page merely named and a plain text quoted.
  for (const [type, text, message] of [
    ['text/html; charset=utf-8', '<p>Accesso alla rete</p>', 'a web page came in its place'],
    ['text/plain', 'Blocked by the company', '"Blocked by the company" came in its place'],
  ] as const) {
    const other = { type, body: Buffer.from(text) };
    service.answer = ({ line }) => (line.includes('/export') ? other : { body: { access_token: 'a3' } });
    await expect(outcome(documents.downloadDOC(files.file('anna.pdf'), 'D1'))).rejects.toThrow(message);
  }
  service.answer = () => ({ status: 404, body: { error: { message: 'Gone' } } });
  await expect(outcome(documents.downloadDOC(files.file('anna.pdf') as File, 'D1'))).rejects.toThrow('Gone');
  // After three failed downloads to the same file, it still holds what the first export wrote.
  expect(await fs.readFile(path.join(folder, 'files/anna.pdf'), 'utf8')).toBe('%PDF');
  // An empty save counts as missing. The client has no keys either, yet the complaint is about the
  // document.
  await expect(outcome(new GAC(app).exec({ ...wish, save: '' }))).rejects.toThrow(
    'Missing parameters for the creation of document',
  );
});
