import { expect, test } from 'vitest';
import { fromBrowser, readCookies } from './browser-events.ts';

const start = { id: 'onStart', content: { os: 'x' } };
const click = { obj: '1a', id: 'onClick', opened: 'https://x.test' };
const answer = { id: 'serverSessionCB', content: { running: true } };

test.each([
  ['the start comes first', false, [start, click], [start, click]],
  ['nothing before the start', false, [click, start], []],
  ['one start for each client', true, [start, click], [click]],
  ['no start in the middle', true, [click, start], [click]],
  ['an element may have an event of that name', true, [{ ...start, obj: '1a' }], [{ ...start, obj: '1a' }]],
  ['no name of a server session', false, [{ ...start, name: 'jobs' }], [start]],
  ['nothing beside an event', true, [{ ...click, name: 'jobs', cookies: {}, cnt: { params: [] } }], [click]],
  ['no answer in place of the host', true, [answer, click, { ...answer, obj: '' }], [click]],
  ['no files, which come by request', true, [{ ...click, id: 'onUpload' }, click], [click]],
  [
    'cookies of the shell with their own fields only',
    false,
    [
      {
        ...start,
        cookies: { login: 'x', list: {}, $info: { id: 'x' }, $device: { uuid: 'u', setProp: 'x' } },
      },
    ],
    [{ ...start, cookies: { login: 'x', $device: { uuid: 'u' } } }],
  ],
])('%s', (_rule, started, events, allowed) => {
  expect(fromBrowser(events, started)).toEqual(allowed);
});

test('cookies of a request, without those that have a meaning inside', () => {
  const header = 'sid=1; a=b=c; $device=x; __proto__=y; empty=; a=second; cid=2';
  expect(readCookies(header)).toEqual({ a: 'b=c', empty: '' });
});
