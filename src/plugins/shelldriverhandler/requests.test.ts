import { expect, test } from 'vitest';
import type { HttpRequestOptions } from '../../shared/files/contract.ts';
import { nativeRequest } from './requests.ts';

const json = (data: unknown) => ({ data, serializer: 'json' });
const text = (data: string) => ({ data, serializer: 'utf8' });

test.each<[method: string, options: HttpRequestOptions, sent: object]>([
  ['GET', { params: { a: 1, b: [2, 3], c: null } }, { params: { a: '1', b: ['2', '3'], c: '' } }],
  ['POST', { params: { a: 1 } }, { data: { a: '1' }, serializer: 'urlencoded' }],
  ['POST', { body: { a: 1 }, params: { b: 1 } }, json({ a: 1 })],
  ['PUT', { body: '[1]' }, json([1])],
  ['PUT', { body: '12' }, text('12')],
  ['PATCH', { body: '{' }, text('{')],
  [
    'POST',
    { body: new Uint8Array([1, 2, 3]).subarray(1) },
    { data: new Uint8Array([2, 3]).buffer, serializer: 'raw' },
  ],
])('the phone sends %s %j', (method, options, sent) => {
  const headers = { 'content-type': 'x', 'Content-Length': '9', 'X-Count': 3 as unknown as string };
  const authentication = { username: 'anna', password: 'pw' };
  expect(nativeRequest(method, { ...options, headers, authentication })).toEqual({
    method: method.toLowerCase(),
    headers: { 'X-Count': '3', Authorization: `Basic ${btoa('anna:pw')}` },
    ...sent,
  });
});
