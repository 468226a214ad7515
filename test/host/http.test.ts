import fs from 'node:fs';
import http from 'node:http';
import path from 'node:path';
import { beforeAll, describe, expect, test } from 'vitest';
import { Page, start, useHost, visit } from './fixture.ts';

const host = useHost({
  UPLOAD_MB: '1',
  UPLOAD_FILES: '2',
  LAUNCHERS: 'https://launcher.example',
  WEB_API: 'CVDB.Evento',
});

const png = new Uint8Array([0x89, 0x50, 0x4e, 0x47, 13, 10, 26, 10, 1, 2, 3]);
const uploads = () => fs.readdirSync(path.join(host.dataDir, 'apps/club/files/uploaded'));

function form(...files: [name: string, content: string | Uint8Array<ArrayBuffer>][]): FormData {
  const data = new FormData();
  data.append('note', 'ciao');
  for (const [name, content] of files) data.append('file', new Blob([content]), name);
  return data;
}

const ask = (query: string, init?: RequestInit) => fetch(`${host.origin}/club/?mode=rest&${query}`, init);

describe('requests to the app', () => {
  test('get their answer from a session of their own', async () => {
    const response = await ask('a=1&a%20b=2', {
      method: 'POST',
      headers: { 'Content-Type': 'application/json', Cookie: 'login=x' },
      body: '{"op":"list"}',
    });
    expect(response.headers.get('x-app')).toBe('1');
    expect(await response.json()).toMatchObject({
      query: { mode: 'rest', a: '1', 'a b': '2' },
      body: { op: 'list' },
      method: 'POST',
      cookies: { login: 'x' },
    });
  });

  test('reach the session that they name, one at a time', async () => {
    const ids = await visit(`${host.origin}/club/`);
    const page = new Page(host.origin, ids);
    page.say(start);
    await page.next('started');
    const answers = await Promise.all(['1', '2', '3'].map((n) => ask(`sid=${ids.sid}&n=${n}`)));
    const texts = (await Promise.all(answers.map((answer) => answer.json()))) as any[];
    expect(texts.map(({ sid, query }) => [sid, query.n])).toEqual(['1', '2', '3'].map((n) => [ids.sid, n]));
    page.close();
  });

  test('to a class of the web API name that class', async () => {
    const answer = await fetch(`${host.origin}/club/Evento(ID='x')?$top=1`);
    expect(await answer.json()).toMatchObject({ class: 'CVDB.Evento', url: "/club/Evento(ID='x')?$top=1" });
  });

  test.each([
    ['an unknown session', 410, 'sid=abc', {}],
    ['a foreign page', 403, '', { headers: { Origin: 'https://elsewhere.example' } }],
    [
      'a foreign picture',
      403,
      '',
      { headers: { 'Sec-Fetch-Site': 'cross-site', 'Sec-Fetch-Mode': 'no-cors' } },
    ],
    [
      'text that is no JSON',
      400,
      '',
      { method: 'POST', body: '{', headers: { 'Content-Type': 'application/json' } },
    ],
  ])('for %s: %i', async (_what, status, query, init) => {
    expect((await ask(query, init)).status).toBe(status);
  });

  const many = Array.from({ length: 1001 }, (_, i) => [`f${i}`, '']);
  test.each([
    ['a long text', 'BROWSER_MESSAGE_KB', [['a', 'è'.repeat(300_000)]]],
    ['many fields', '1000 fields', many],
  ])(
    'with %s are refused whole in a form of either kind, and the answer names the limit',
    async (_, limit, fields) => {
      const whole = new FormData();
      for (const [name, value] of fields) whole.append(name!, value!);
      for (const body of [whole, new URLSearchParams(fields)]) {
        const answer = await ask('', { method: 'POST', body });
        expect([answer.status, await answer.text()]).toEqual([413, expect.stringContaining(limit)]);
      }
    },
  );

  test('of a launcher are allowed and may be read by it', async () => {
    const headers = { Origin: 'https://launcher.example' };
    expect((await ask('', { headers })).headers.get('access-control-allow-origin')).toBe(headers.Origin);
  });
});

describe('uploads', () => {
  test('are kept under a name of their own and can be read', async () => {
    const answer = await ask('taken', {
      method: 'POST',
      body: form(['../../Foto à.PNG', png], ['a.svg', '<svg/>']),
    });
    const { files, body } = (await answer.json()) as any;
    expect(body).toEqual({ note: 'ciao' });
    expect(files[0]).toMatchObject({
      path: expect.stringMatching(/^uploaded\/\w{32}\.png$/),
      originalName: 'Foto à.PNG',
    });
    const picture = await fetch(files[0].publicUrl);
    expect([...new Uint8Array(await picture.arrayBuffer())]).toEqual([...png]);
    expect(picture.headers.get('content-type')).toBe('image/png');
    expect(picture.headers.get('x-content-type-options')).toBe('nosniff');
    const drawing = await fetch(files[1].publicUrl);
    expect(drawing.headers.get('content-disposition')).toBe('attachment');
  });

  test.each([
    ['too large', 413, '', form(['a.txt', new Uint8Array(1024 * 1024 + 1)])],
    ['too many', 413, '', form(['a.txt', 'a'], ['b.txt', 'b'], ['c.txt', 'c'])],
    ['a program', 415, '', form(['a.js', 'alert(1)'])],
    ['no picture', 415, '', form(['a.png', '<html>'])],
    ['not taken by the app', 200, 'msgType=dropzone', form(['a.txt', 'a'])],
  ])('that are %s: %i, and nothing stays', async (_what, status, query, body) => {
    const before = uploads();
    expect((await ask(query, { method: 'POST', body })).status).toBe(status);
    expect(uploads()).toEqual(before);
  });

  test('that are refused leave their connection free for the next request', async () => {
    const agent = new http.Agent({ keepAlive: true, maxSockets: 1 });
    const post = (type: string) =>
      new Promise<number | undefined>((resolve, reject) => {
        const options = { agent, method: 'POST', headers: { 'Content-Type': type } };
        http
          .request(`${host.origin}/club/?mode=rest`, options, (response) => {
            response.resume().on('end', () => resolve(response.statusCode));
          })
          .on('error', reject)
          .end('x'.repeat(12 * 1024 * 1024));
      });
    const types = ['text/plain', 'multipart/form-data', 'multipart/form-data; boundary=a'];
    const codes: unknown[] = [];
    for (const type of types) codes.push(await post(type));
    expect(codes).toEqual([413, 400, 400]);
    agent.destroy();
  });

  test('that can not be written are answered too', async () => {
    const folder = path.join(host.dataDir, 'apps/club/files/uploaded');
    fs.renameSync(folder, `${folder}.away`);
    const answer = await ask('', { method: 'POST', body: form(['a.txt', 'x'.repeat(1024 * 1024)]) });
    fs.renameSync(`${folder}.away`, folder);
    expect(answer.status).toBe(500);
  });
});

describe('files', () => {
  beforeAll(() => {
    const write = (file: string, text: string) => {
      fs.mkdirSync(path.dirname(file), { recursive: true });
      fs.writeFileSync(file, text);
    };
    write(path.join(host.www, 'client.js'), 'let a; '.repeat(1000));
    write(path.join(host.www, 'objects/ion/list.js'), '1');
    write(path.join(host.www, 'resources/logo.svg'), '<svg/>');
    write(path.join(host.www, '.secret'), 'x');
    write(path.join(host.www, '../server/app.js'), 'class');
    write(path.join(host.www, '../host.mjs'), 'x');
    write(path.join(host.dataDir, 'apps/club/files/private/log/a.json'), 'x');
    write(path.join(host.dataDir, 'apps/club/files/_logs/a.json'), 'x');
    write(path.join(host.dataDir, 'apps/club/files/temp/Club.log'), 'x');
    write(path.join(host.dataDir, 'apps/club/files/film.mp4'), '0123456789');
    for (const photo of ['0b5e1c1e-9d2f-4a43-8a51-6d0f5a3f7c11', 'foto1']) {
      write(path.join(host.dataDir, `apps/club/files/uploaded/${photo}.jpg`), 'x');
    }
  });

  test('are compressed, and not sent again while they stay the same', async () => {
    const address = `${host.origin}/club/client/client.js`;
    const first = await fetch(address, { headers: { 'Accept-Encoding': 'gzip' } });
    expect(Number(first.headers.get('content-length'))).toBeLessThan(200);
    expect((await first.text()).length).toBe(7000);
    expect(first.headers.get('content-security-policy')).toBe(
      "frame-ancestors 'self' https://launcher.example",
    );
    const headers = { 'Accept-Encoding': 'gzip', 'If-None-Match': first.headers.get('etag')! };
    expect((await fetch(address, { headers })).status).toBe(304);
    fs.writeFileSync(path.join(host.www, 'client.js'), 'new');
    expect(await (await fetch(address, { headers })).text()).toBe('new');
  });

  test.each([
    ['client/client.js', 'no-cache'],
    ['client/client.js?v=1a2b', 'max-age=31536000, immutable'],
    ['files/film.mp4?v=1a2b', 'no-cache'],
    ['resources/logo.svg', 'max-age=3600, stale-while-revalidate=2592000'],
    ['files/uploaded/0b5e1c1e-9d2f-4a43-8a51-6d0f5a3f7c11.jpg', 'private, max-age=31536000, immutable'],
    ['files/uploaded/foto1.jpg', 'no-cache'],
  ])('%s may be kept: %s', async (name, expected) => {
    const { status, headers } = await fetch(`${host.origin}/club/${name}`);
    expect([status, headers.get('cache-control')]).toEqual([200, expected]);
  });

  test.each([
    ['client/objects/ion/list.js', 200],
    ['objects/ion/list.js', 200],
    ['server/app.js', 200],
    ['client/nothing.js', 404],
    ['client/.secret', 404],
    ['client/..%2f..%2fhost.mjs', 404],
    ['server/..%2fhost.mjs', 404],
    ['files/private/log/a.json', 404],
    ['files//private/log/a.json', 404],
    ['files/_logs/a.json', 404],
    ['files/temp/Club.log', 404],
    ['files/%70rivate/log/a.json', 404],
    ['files/uploaded/..%2fprivate/log/a.json', 404],
    ['client/%', 404],
  ])('%s: %i', async (name, status) => {
    expect((await fetch(`${host.origin}/club/${name}`)).status).toBe(status);
  });

  test('that are long can be read in parts', async () => {
    const read = async (range: string) => {
      const response = await fetch(`${host.origin}/club/files/film.mp4`, { headers: { Range: range } });
      return [response.status, response.headers.get('content-range'), await response.text()];
    };
    expect(await read('bytes=2-4')).toEqual([206, 'bytes 2-4/10', '234']);
    expect(await read('bytes=-3')).toEqual([206, 'bytes 7-9/10', '789']);
    expect(await read('bytes=20-')).toEqual([416, 'bytes */10', '']);
  });
});
