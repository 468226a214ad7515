import { afterEach, expect, test } from 'vitest';
import { launcher } from '../../shared/bridge/phone.ts';
import { adaptUrl, localServer } from './local-server.ts';

const data = 'file:///var/new/Library/NoCloud/';
const served = 'http://localhost:8080/local-filesystem//var/new/Library/NoCloud/fs/Club/';

afterEach(() => {
  launcher.UIWebView = false;
  delete localServer.port;
});

test.each([
  ['file:///var/old/Library/NoCloud/fs/Club/a.jpg', `${served}a.jpg?t0k`],
  ['file:///var/new/Library/NoCloud/fs/Club/', served],
  ['file:///var/new/Library/Caches/fs/Club/a.jpg', 'file:///var/new/Library/Caches/fs/Club/a.jpg'],
])('a page loads %s from %s', (url, address) => {
  Object.assign(localServer, { port: 8080, token: 't0k' });
  expect(adaptUrl(url, data)).toBe(address);
  launcher.UIWebView = true;
  expect(adaptUrl(url, data)).toBe(url);
});
