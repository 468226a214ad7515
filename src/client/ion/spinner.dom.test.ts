/*
 * Follows one spinner through two updates and compares its nodes, to tell a change of classes from
 * a new drawing.
 */
import { expect, test } from 'vitest';
import { FakeServer, nodeOf } from '../../../test/setup/client.ts';
import { Ion } from './platform.ts';
import './spinner.ts';

test('a spinner is drawn anew only when its drawing changes', () => {
  Ion.platform = 'md';
  const server = new FakeServer();
  server.open({ id: 'busy', class: 'IonSpinner' });
  const node = nodeOf('busy');
  const [first] = node.children;
  // Without a type the twelve lines of "ios" are drawn, on md too.
  expect([node.className, node.children.length]).toEqual(['spinner-ios spinner-md-ios', 12]);
  server.send({
    obj: 'busy',
    id: 'updateElement',
    cnt: { color: 'primary', paused: true, className: 'own' },
  });
  expect(node.className).toBe('spinner-ios spinner-md-ios spinner-md-primary spinner-paused own');
  // The very same node is still there, so its animation was not started over.
  expect(node.firstElementChild).toBe(first);
  server.send({ obj: 'busy', id: 'updateElement', cnt: { type: 'dots' } });
  expect(node.children.length).toBe(3);
});
