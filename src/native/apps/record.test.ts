import { describe, expect, test } from 'vitest';
import { mustInstall } from './install-decision.ts';
import { readCustomUrl } from './custom-url.ts';
import { emptyRecord, readConfig, type AppRecord } from './record.ts';

describe('what a list says of an app', () => {
  const read = (value: unknown, isOwn = false) => readConfig(value, 'iOS', isOwn);

  test('counts as far as it is known, and as only the launcher may say it', () => {
    const said = {
      name: 'Club',
      title: '',
      order: '2',
      dir: 'https://elsewhere.test/',
      run: 1,
      mode: 'online',
    };
    expect(read(said)).toEqual({ name: 'Club', title: '', order: 0, mode: 'online' });
    expect(read(said, true)).toMatchObject({ dir: 'https://elsewhere.test/' });
    expect(read({ name: 'Club', inplace: 'android, ios' })).toEqual({ name: 'Club', inplace: true });
    expect(read({ name: 'Club', inplace: 'android' })).toEqual({ name: 'Club', inplace: false });
  });

  test.each([null, 'Club', {}, { name: '' }, { name: '..' }, { name: 'a/b' }, { name: 7 }])(
    'is left out without a plain name: %j',
    (value) => expect(read(value)).toBeUndefined(),
  );
});

const known = { url: 'https://x.test/a.zip', version: '1', buildDate: 'may', installed: true };
const shipped = { ...known, url: `root:${known.url}`, root: true };

test.each<[string, boolean, Partial<AppRecord>, Partial<AppRecord>, object?]>([
  ['the same build', false, known, known],
  ['the same build after a failure', true, known, known, { hasFailed: true }],
  ['another version', true, known, { ...known, version: '2' }],
  ['another date', true, known, { ...known, buildDate: 'june' }],
  ['another address', true, known, { ...known, url: 'https://x.test/b.zip' }],
  ['a new app', true, {}, { ...known, installed: false }],
  ['an online app', false, {}, { ...known, online: true }],
  ['an app without a package', false, {}, { name: 'x' }],
  ['a stored app', false, {}, known, { isStored: true }],
  [
    'a stored app whose installation was cut off',
    true,
    {},
    { ...known, installing: true },
    { isStored: true },
  ],
  ['the app that comes with the launcher', false, {}, shipped],
  ['the same app from its server', false, shipped, { ...shipped, url: known.url }],
  ['a newer one from its server', true, shipped, { ...shipped, url: known.url, buildDate: 'june' }],
  ['a newer launcher', false, shipped, { ...shipped, version: '2' }],
])('%s is installed: %s', (_, wanted, before, after, state) => {
  const [old, now] = [before, after].map((fields) => ({ ...emptyRecord, ...fields }));
  expect(mustInstall(old!, now!, { isStored: false, hasFailed: false, ...state })).toBe(wanted);
});

test.each([
  ['club://Club?a=1&b=x=y', 'Club', { a: '1', b: 'x' }],
  ['club://Club', 'Club', { '': undefined }],
  ['club://Club?a%20=%20&flag', 'Club', { 'a%20': '%20', flag: undefined }],
  ['Club?a=1', '', { '': undefined }],
  ['://Club?a=1', '', { '': undefined }],
])('a custom address is read as it stands: %s', (url, command, params) => {
  expect(readCustomUrl(url)).toEqual({ command, params });
});
