import { expect, test } from 'vitest';
import { kindOf, titleOf, typedAs } from './option-rows.ts';

test.each([
  ['eventColor', '#fff', true, 'colour'],
  ['defaultFontColor', null, false, 'text'],
  ['header', { left: '' }, true, 'record'],
  ['scales', { x: 1 }, false, undefined],
  ['callback', () => 1, false, undefined],
  ['showLines', true, false, 'check'],
  ['legendTemplate', null, false, 'lines'],
])('%s with the value %o', (name, value, takesRecords, kind) => {
  expect(kindOf(name, value, takesRecords)).toBe(kind);
});

test('the first key in an option names its section, and numbers stay numbers', () => {
  const sections = [['anim', 'A'], ['animSteps', 'B']] as const; // prettier-ignore
  expect([titleOf('animSteps', sections), titleOf('x', sections)]).toEqual(['A', undefined]);
  expect([typedAs('1', 0), typedAs('', 0), typedAs('1', '0')]).toEqual([1, '', '1']);
});
