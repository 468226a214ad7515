import { afterEach, beforeEach, expect, test } from 'vitest';
import { FakeClient, startProcess, turns } from '../../test/setup/session.ts';
import { App, publish } from '../server/core/namespace.ts';
import { setSessionClass, type Session } from '../server/core/session/session.ts';
import { ClubSession } from './session.ts';

const told: unknown[] = [];
const before = App['Main'];
let client: FakeClient;
let app: Session;

beforeEach(async () => {
  told.length = 0;
  delete App['Main'];
  publish('Main', {
    postMessage: (_: Session, message: object) => void told.push(message),
    setonline: (_: Session, online: boolean) => void told.push(online),
  });
  startProcess();
  setSessionClass(ClubSession);
  client = new FakeClient();
  await client.start();
  app = client.session;
});
afterEach(() => {
  if (before) App['Main'] = before;
  else delete App['Main'];
});

test.each([
  [undefined, 'a{display:flex;align-items:center;flex-direction:row;color:#1a1a18 #292929}'],
  ['chrome120', 'a{display:flex;align-items:center;flex-direction:row;color:#1a1a18 #292929}'],
  [
    'safari11',
    'a{display:-webkit-flex;-webkit-align-items:center;-webkit-flex-direction:row;color:#1a1a18 #292929}',
  ],
])('styles for the browser %s', (ua, expected) => {
  app.device.setProp({ ...(ua && { ua }) });
  const css = 'a{ display:flex;align-items:center;flex-direction:row;color:$dark $darksoft}';
  expect(app.customizeStyle(css)).toBe(expected.replace('{', '{ '));
});

test('pictures and news of the phone reach the screens', async () => {
  const { camera, notification } = app.device;
  const photo = { path: 'uploaded/1.jpg' };
  camera.onUpload!(photo);
  await client.send({ obj: camera.id, id: 'onTransfer', content: { id: '1' } });
  expect(told).toEqual([
    { type: 'camera', photo },
    { type: 'transfer', event: { id: '1' } },
  ]);
  const news = (foreground: boolean) => ({
    obj: notification.id,
    id: 'onClick',
    content: { message: 'Nuovo giro', additionalData: { foreground } },
  });
  expect(await client.send(news(false))).toEqual([]);
  const [toast] = await client.send(news(true));
  expect(toast).toMatchObject({ id: 'popup', cnt: { options: { type: 'toast', message: 'Nuovo giro' } } });
});

test('only a phone shows whether it reaches the cloud', async () => {
  const DO: Record<string, (...args: unknown[]) => void> = {};
  const link = { DO, autoReconnectTimeout: 0 };
  class Linked extends ClubSession {
    override initSession(): void {
      Object.assign(this.sync, link);
      super.initSession();
    }
  }
  setSessionClass(Linked);
  const phone = new FakeClient();
  await phone.start();
  const { session } = phone;
  const events = async (): Promise<unknown[]> => {
    told.length = 0;
    DO['onDisconnect']!();
    DO['onConnect']!({ error: 'x' });
    DO['onConnect']!({ success: true }, () => told.push('done'));
    await turns();
    return [...told, (session.sync as unknown as typeof link).autoReconnectTimeout];
  };
  expect(await events()).toEqual(['done', 0]);
  session.offline = true;
  expect(await events()).toEqual([false, true, 'done', 100]);
});
