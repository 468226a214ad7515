import { expect, test } from 'vitest';
import type { StorageKind } from '../../../shared/files/contract.ts';
import { checkPath } from './disk-paths.ts';

test.each<[string, StorageKind | undefined, string | undefined, string | undefined]>([
  // path, type, where it is read, where it is written
  ['docs/a.txt', 'permanent', '/app/files/docs/a.txt', '/app/files/docs/a.txt'],
  ['', 'permanent', '/app/files', '/app/files'],
  ['a/', 'temp', '/app/files/temp/a', '/app/files/temp/a'],
  ['private/x', 'permanent', '/app/files/private/x', '/app/files/private/x'],
  ['private/x', undefined, undefined, undefined],
  ['a/../private/x', undefined, undefined, undefined],
  ['a/x', undefined, '/app/files/a/x', '/app/files/a/x'],
  ['../resources/ab12.htm', 'resource', '/app/resources/ab12.htm', undefined],
  ['../resources/x', 'permanent', '/app/resources/x', undefined],
  ['../resources2/x', 'permanent', undefined, undefined],
  ['/../server/x', 'permanent', undefined, undefined],
  ['../private/x', 'temp', undefined, undefined],
  ['x\0', 'permanent', undefined, undefined],
  ['x', 'constructor' as StorageKind, undefined, undefined],
])('%j of the type %s', (path, type, read, written) => {
  const object = () => ({ path, ...(type && { type }) });
  expect([checkPath('/app', false, object()), checkPath('/app', true, object())]).toEqual([read, written]);
});

test('a resource keeps the last part of its path', () => {
  const file = { path: '../resources/ab12.htm', type: 'resource' as const };
  checkPath('/app', false, file);
  expect(file.path).toBe('ab12.htm');
});
