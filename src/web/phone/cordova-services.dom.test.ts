import { expect, test, vi } from 'vitest';
import { cordovaServices } from './cordova-services.ts';

test('a contact loses the parts of its name that a new one lacks', async () => {
  const saved: unknown[] = [];
  const save = function (this: unknown, ok: () => void): void {
    saved.push(this);
    ok();
  };
  vi.stubGlobal('navigator', { contacts: { create: () => ({ save }) } });
  const { contacts } = cordovaServices;
  const ada = { name: { givenName: 'Ada', familyName: null }, nickname: null };
  await contacts.save({ id: null, ...ada });
  await contacts.save({ id: '7', ...ada });
  await contacts.save({ id: '8', name: null, nickname: 'Al' });
  const others = { familyName: '', middleName: '', honorificPrefix: '', honorificSuffix: '' };
  expect(saved).toEqual([
    { id: null, ...ada },
    { id: '7', name: { givenName: 'Ada', ...others }, nickname: '' },
    { id: '8', name: null, nickname: 'Al' },
  ]);
});
