import { expect, test } from 'vitest';
import { readCookies, storeCookie } from './store.ts';

test('only the valid cookies of the app itself are read, and what has expired goes', () => {
  storeCookie('club-', { name: 'mail', value: 'old', exdays: 1 });
  storeCookie('club-', { name: 'mail', value: 'a@b.it', exdays: 999 });
  storeCookie('club-', { name: 'login', value: 'x', exdays: -1 });
  storeCookie('club-', { name: 'cleared', value: '' });
  localStorage.setItem('club-broken', '{');
  storeCookie('clubhouse-', { name: 'mail', value: 'other', exdays: 1 });
  localStorage.setItem('root', 'club');
  expect(readCookies('club-')).toEqual({ mail: 'a@b.it' });
  expect(Object.keys(localStorage).sort()).toEqual(['club-mail', 'clubhouse-mail', 'root']);
});
