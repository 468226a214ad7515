/*
 * Checks the parts of the chat that need no page: reading an operation from its text, finding an
 * element by a path of names, and joining what speech recognition has heard.
 */
import { expect, test } from 'vitest';
import { findElement, readOperation } from './dom-operation.ts';
import { heard } from './speech.ts';

// The value ends at a second '=', and texts such as 12 and true become a number and a boolean.
test.each([
  ['Card.Total.value=12', { kind: 'change', path: ['Card', 'Total'], property: 'value', value: 12 }],
  ['Total.checked = true=x', { kind: 'change', path: ['Total'], property: 'checked', value: true }],
  ['Save.click()', { kind: 'change', path: ['Save'], property: 'click', value: ')' }],
  ['Card.Total.visible', { kind: 'read', path: ['Card', 'Total'], property: 'visible' }],
])('%s is read', (description, expected) => {
  expect(readOperation(description)).toEqual(expected);
});

test('an element is found by its name and those above it', () => {
  const node = (name: string, ...elements: object[]): any => {
    const made = { name, elements };
    for (const child of elements) Object.assign(child, { parent: made });
    return made;
  };
  const second = node('Total');
  const tree = node('page', node('Bill', node('Total')), node('Card', second));
  // The Total of Bill comes earlier in the tree, so only the path can lead to this one; the name
  // alone finds the first.
  expect(findElement(tree, ['Card', 'Total'])).toBe(second);
  expect(findElement(tree, ['Total'])).toBe(tree.elements[0].elements[0]);
  expect(findElement(tree, ['Bill', 'Card'])).toBeUndefined();
});

// Plain texts are not final; here the flag of the second entry makes the whole final.
test.each([
  [['one', 'two'], 'one two', false],
  [[{ transcript: 'one' }, { transcript: 'two', isFinal: true }], 'one two', true],
  [undefined, '', false],
])('of %o is heard', (content, text, isFinal) => {
  expect(heard(content)).toEqual({ text, isFinal });
});
