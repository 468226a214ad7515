import { expect, test } from 'vitest';
import { extensionOf, normalizePath } from './paths.ts';

test.each([
  ['a\\b', 'a/b'],
  ['../resources/x.htm', '../resources/x.htm'],
  ['./a', './a'],
  ['a/../b', 'a/../b'],
  ['/a//b/', '/a//b/'],
])('%s is a path', (path, normalized) => {
  expect(normalizePath(path)).toBe(normalized);
});

test.each(['a/../../b', 'a//../../b', '/../x', '..', '../resources/../../x', 'x\0'])(
  '%j is refused',
  (path) => {
    expect(() => normalizePath(path)).toThrow(`Invalid path ${path}`);
  },
);

test.each([
  ['docs/archive.tar.gz', 'gz'],
  ['docs/.profile', ''],
  ['a.b/README', ''],
  ['name.', ''],
  ['', ''],
])('the extension of %j is %j', (path, extension) => {
  expect(extensionOf(path)).toBe(extension);
});
