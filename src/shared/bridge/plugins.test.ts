import { expect, test } from 'vitest';
import { classesMap } from '../../client/emulator/plugins.ts';
import { plugins } from './plugins.ts';

test('the emulator of the shell knows the same plugins, and the cookies', () => {
  expect(Object.keys(classesMap).sort()).toEqual([...Object.keys(plugins), 'lscookies'].sort());
});
