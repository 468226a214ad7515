import { beforeEach, expect, test } from 'vitest';
import { elementOf, FakeServer, nodeOf } from '../../../../test/setup/client.ts';
import '../../base/dialog.ts';
import type { Element } from './element.ts';

let server: FakeServer;
let field: Element;

beforeEach(() => {
  server = new FakeServer();
  server.open({ id: 'a', class: 'Input' });
  field = elementOf('a');
});

test('the error of the server goes while the user types and is back at the value it was set for', () => {
  const node = nodeOf<HTMLInputElement>('a');
  const type = (value: string, final?: boolean): [string | undefined, boolean] => {
    node.value = value;
    field.checkError(final);
    return [field.errorMessage, node.classList.contains('element-invalid')];
  };
  server.send({ obj: 'a', id: 'updateElement', cnt: { errorText: 'Missing' } });
  expect(type('')).toEqual(['Missing', true]);
  expect(type('x')).toEqual(['', false]);
  expect(type('')).toEqual(['Missing', true]);
  expect(type('x', true)).toEqual(['', false]);
  expect(type('')).toEqual(['', false]); // a committed value has settled the matter
});

test.each(['', null])('the error text %j is no error', (errorText) => {
  server.send({ obj: 'a', id: 'updateElement', cnt: { errorText: 'Missing' } });
  server.send({ obj: 'a', id: 'updateElement', cnt: { errorText } });
  expect([field.errorMessage, nodeOf('a').className]).toEqual(['', '']);
});

test('a focused element shows its error beside it, as plain text, until it is left or closed', () => {
  const popups = (): (string | null)[] =>
    [...document.querySelectorAll('.error-popup')].map(({ textContent }) => textContent);
  const visit = (type: string): boolean => nodeOf('a').dispatchEvent(new FocusEvent(type));
  server.send({ obj: 'a', id: 'updateElement', cnt: { usePopupError: true } });
  visit('focus');
  expect(popups()).toEqual([]);
  server.send({ obj: 'a', id: 'updateElement', cnt: { errorText: '<b>Bad</b>' } });
  for (let i = 0; i < 2; i++) {
    visit('focus');
    visit('focus');
    expect(popups()).toEqual(['<b>Bad</b>']);
    visit('blur');
    expect(popups()).toEqual([]);
  }
  visit('focus');
  field.setError('');
  expect(popups()).toEqual([]);
  visit('blur');
  field.setError('Bad');
  visit('focus');
  server.send({ obj: 'view', id: 'removeChild', cnt: 'a' });
  expect(popups()).toEqual([]);
});

test.each([
  ['Help', 'hint--top hint--rounded'],
  [{ text: 'Help', position: 'bottom', rounded: false }, 'hint--bottom'],
  [
    { text: 'Help', style: 'error', size: 'small', always: true, animate: 'false', bounce: true },
    'hint--top hint--error hint--small hint--always hint--rounded hint--no-animate hint--bounce',
  ],
])('the tooltip %j', (tooltip, classes) => {
  const node = nodeOf('a');
  const former = { text: 'Early', position: 'left', style: 'info' };
  server.send({ obj: 'a', id: 'updateElement', cnt: { tooltip: former } });
  server.send({ obj: 'a', id: 'updateElement', cnt: { className: 'own', tooltip } });
  expect(node.getAttribute('aria-label')).toBe('Help');
  expect(node.className).toBe(`own ${classes}`);
  server.send({ obj: 'a', id: 'updateElement', cnt: { tooltip: '' } });
  expect(node.hasAttribute('aria-label')).toBe(false);
  expect(node.className).toBe('own');
});
