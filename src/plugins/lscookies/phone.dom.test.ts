import { expect, test } from 'vitest';
import { lendLauncher, PhoneApp } from '../../../test/setup/phone-app.ts';
import { lend } from '../../web/phone/host.ts';
import './phone.ts';

test('apps whose names begin alike keep their cookies apart, and leave the launcher its own entries', async () => {
  const [club, second, root] = [new PhoneApp('Club'), new PhoneApp('Club-2'), new PhoneApp('root')];
  lendLauncher(club, second, root);
  localStorage.setItem('root-lv', 'Club-1');
  for (const app of [club, second]) {
    app.tell('lscookies', 'setCookie', { name: 'mail', value: `of ${app.name}`, exdays: 1 });
  }
  expect(await club.ask('lscookies', 'getCookies')).toEqual({ result: { mail: 'of Club' } });
  expect(await second.ask('lscookies', 'getCookies')).toEqual({ result: { mail: 'of Club-2' } });
  expect(await root.ask('lscookies', 'getCookies')).toEqual({ result: {} });

  const stolen = { name: '2-mail', value: 'changed', exdays: 1 };
  expect(await club.ask('lscookies', 'setCookie', stolen)).toHaveProperty('error');
  root.tell('lscookies', 'setCookie', { name: 'lv', value: 'changed', exdays: 1 });
  expect(await second.ask('lscookies', 'getCookies')).toEqual({ result: { mail: 'of Club-2' } });
  expect(localStorage.getItem('root-lv')).toBe('Club-1');
});

test('a client that starts also learns what it runs on', () => {
  const club = new PhoneApp();
  lendLauncher(club);
  const read = (platform: string) => () => ({ uuid: 'u1', platform, model: '', version: '' });
  for (const platform of ['Android', 'iOS']) {
    lend({ device: { read: read(platform), name: async () => '' } });
    club.tell('lscookies', 'getCookies', { mode: 'startWithCookies' });
  }
  const message = { client: true, id: 'startWithCookies', destination: 'app' };
  const $info = { launcherID: 'id', launcherName: 'CVR' };
  expect(club.sent).toEqual([
    { ...message, cnt: { $device: { uuid: 'u1' }, $info } },
    { ...message, cnt: { $device: { uuid: 'u1', webview: 'WK' }, $info } },
  ]);
});
