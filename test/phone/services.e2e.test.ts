import { strToU8, zipSync } from 'fflate';
import { expect, test } from 'vitest';
import { describeOnPhone, useLauncher } from './launcher.ts';

const phone = await useLauncher();

type Done = (result?: any, error?: unknown) => void;
interface AppSession {
  fs: { file(path: string): any; directory(path: string): any; url(address: string): any };
  device: Record<'media' | 'sqlite', Record<string, (...args: any[]) => void>>;
}

/** A second of silence. */
function silence(): Uint8Array {
  const [rate, header] = [8000, 44];
  const sound = Buffer.alloc(header + rate, 128);
  sound.write('RIFF', 0);
  sound.writeUInt32LE(36 + rate, 4);
  sound.write('WAVEfmt ', 8);
  for (const [at, value] of [16, 0x10001, rate, rate, 0x80001].entries())
    sound.writeUInt32LE(value, 16 + at * 4);
  sound.write('data', 36);
  sound.writeUInt32LE(rate, 40);
  return sound;
}

describeOnPhone('an app on the real host', () => {
  test('keeps files and databases on the phone, and asks servers through it', async () => {
    const page = await phone.open();
    const app = await phone.appIn(page);
    phone.served.set('/data.json', '{"a":1}');
    phone.served.set('/text.zip', zipSync({ 'b.txt': strToU8('b') }));
    const found = await app.evaluate(async (origin) => {
      const { fs, device } = (globalThis as any).Client.Proxy.session as AppSession;
      const ended = (start: (done: Done) => void): Promise<any> =>
        new Promise((resolve, reject) => start((result, error) => (error ? reject(error) : resolve(result))));

      await ended((done) => fs.directory('kept').create(done));
      const file = fs.file('kept/a.txt');
      await ended((done) => file.create(null, done));
      file.write('più ');
      file.write('su');
      await ended((done) => file.close(done));
      const text = await ended((done) => file.readAll(done));
      const late = fs.file('kept/a.txt');
      await ended((done) => late.length(done));
      const loaded = await (await fetch(late.publicUrl)).text();

      await ended((done) => fs.url(`${origin}/text.zip`).download(fs.file('text.zip'), {}, done));
      await ended((done) => fs.file('text.zip').unzip('out', done));
      const unpacked = await ended((done) => fs.file('out/b.txt').readAll(done));

      const { sqlite } = device;
      const id = await ended((done) => sqlite['openDatabase']!('DBTry', done));
      const query = (sql: string) => ended((done) => sqlite['query']!(id, sql, [], done));
      await query('create table t (n unique)');
      await query('begin');
      sqlite['query']!(id, 'insert into t values (1)', []);
      sqlite['query']!(id, 'insert into t values (1)', []);
      const refusal = await query('commit').catch((error: unknown) => String(error));
      const { rows } = await query('select count(*) as n from t');

      const ask = (usePlugin: boolean) =>
        ended((done) => fs.url(`${origin}/data.json`).get({ usePlugin }, done)).then(({ status, body }) => [
          status,
          body,
        ]);
      return { text, loaded, unpacked, refusal, rows, asked: [await ask(false), await ask(true)] };
    }, phone.origin);
    expect(found).toEqual({
      text: 'più su',
      loaded: 'più su',
      unpacked: 'b',
      refusal: expect.stringMatching(/UNIQUE|constraint/),
      rows: [{ n: 0 }],
      asked: Array(2).fill([200, '{"a":1}']),
    });
  });

  test('plays the sounds that it has loaded', async () => {
    phone.served.set('/silence.wav', silence());
    const page = await phone.open();
    const app = await phone.appIn(page);
    await page.mouse.click(5, 5); // browsers play nothing before
    const found = await app.evaluate(async (origin) => {
      const { media } = ((globalThis as any).Client.Proxy.session as AppSession).device;
      const src = 'silence.wav';
      await new Promise((done) => media['download']!(src, `${origin}/${src}`, {}, done));
      const size = await new Promise((done) => media['size']!(src, done));
      const states: number[] = [];
      const isOver = new Promise<void>((done) => {
        media['onStatusChange'] = ({ status }: { status: number }) => {
          states.push(status);
          if (status === 4) done();
        };
      });
      media['play']!(src);
      await isOver;
      return { size, states };
    }, phone.origin);
    expect(found).toEqual({ size: 8044, states: expect.arrayContaining([2, 4]) });
  });
});
