import { expect, test } from 'vitest';
import { expandCommands, expandProperties } from './expand.ts';

test('short names become long ones, in their order', () => {
  const update = { obj: 'a', id: 'ue', cnt: { v: 1, errorText: 'Bad', s: { bc: 'red', c: 'blue' } } };
  const others = [
    { id: 'ov', cnt: { v: 1 } },
    { obj: 'a', id: 'updateElement', cnt: { v: 1 } },
    { obj: 'a', id: 'constructor', cnt: {} },
  ];
  const commands = [update, ...structuredClone(others)];
  expandCommands(commands);
  expect(commands).toEqual([
    {
      obj: 'a',
      id: 'updateElement',
      cnt: { value: 1, errorText: 'Bad', style: { backgroundColor: 'red', color: 'blue' } },
    },
    { ...others[0], id: 'openView' },
    ...others.slice(1),
  ]);
  expect(Object.keys(update.cnt)).toEqual(['value', 'errorText', 'style']);
});

test('a definition', () => {
  const definition = { id: 'x', c: 'Button', n: 'ok', s: 'color: red', title: 'c' };
  expect(expandProperties(definition)).toEqual({
    id: 'x',
    class: 'Button',
    name: 'ok',
    style: 'color: red',
    title: 'c',
  });
});
