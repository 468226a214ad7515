import { expect, test } from 'vitest';
import { callerOf } from './origins.ts';

const rules = {
  publicUrl: 'https://club.example',
  allowedOrigins: ['https://friend.example'],
  launchers: ['capacitor://localhost'],
  design: false,
};
const host = 'inside:8080';

test.each([
  ['a program without a page', {}, 'trusted'],
  ['the page itself', { origin: 'http://inside:8080' }, 'trusted'],
  ['the public address', { origin: 'https://club.example' }, 'trusted'],
  ['a listed page', { origin: 'https://friend.example' }, 'trusted'],
  ['a launcher', { origin: 'capacitor://localhost' }, 'trusted'],
  ['another page', { origin: 'https://club.example.evil' }, 'foreign'],
  ['a page that hides its origin', { origin: 'null' }, 'foreign'],
  ['a picture on another page', { 'sec-fetch-site': 'cross-site', 'sec-fetch-mode': 'no-cors' }, 'foreign'],
  ['a link on another page', { 'sec-fetch-site': 'cross-site', 'sec-fetch-mode': 'navigate' }, 'visitor'],
])('%s', (_who, headers, caller) => {
  expect(callerOf({ host, ...headers }, rules)).toBe(caller);
});

test.each([
  ['localhost:8080', 'trusted'],
  ['127.0.0.1:8080', 'trusted'],
  ['[::1]:8080', 'trusted'],
  ['localhost.evil.example:8080', 'foreign'],
])('a page of %s, while the app is designed: %s', (own, caller) => {
  expect(callerOf({ host: own, origin: `http://${own}` }, { ...rules, design: true })).toBe(caller);
});
