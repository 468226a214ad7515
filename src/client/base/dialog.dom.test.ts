import { beforeEach, expect, test, vi } from 'vitest';
import { elementOf, FakeServer, nodeOf } from '../../../test/setup/client.ts';
import type { DialogOptions } from '../../shared/widgets/base/dialog.ts';
import type { Dialog } from './dialog.ts';

let server: FakeServer;

beforeEach(() => {
  server = new FakeServer();
  server.open({ id: 'opener', class: 'Button' });
  nodeOf('opener').focus();
});

const open = (options: DialogOptions): Dialog => {
  const elements = [{ id: 'field', class: 'Input' }];
  const view = { id: 'popup', type: 'view', req: {}, elements, options: { mode: 'popup', ...options } };
  server.send({ id: 'openView', cnt: view });
  return elementOf('popup-modal') as Dialog;
};
const press = (node: HTMLElement, type = 'mousedown'): boolean =>
  node.dispatchEvent(new Event(type, { bubbles: true }));
const closings = (): unknown[] => server.events().filter(({ id }) => id === 'close');

test('one press outside asks the server once to close the view', () => {
  const { backgroundDiv } = open({ modal: true, autoclose: true });
  press(nodeOf('field'));
  press(nodeOf('popup-modal')); // the free space between fields loses nobody's work
  expect(closings()).toEqual([]);
  press(backgroundDiv, 'touchend');
  press(backgroundDiv);
  expect(closings()).toEqual([{ obj: 'popup', id: 'close', content: {} }]);
  expect(nodeOf('field').isConnected).toBe(true);
});

test('a popup without a grey layer sees presses anywhere in the page', () => {
  open({ autoclose: true });
  press(nodeOf('opener'));
  expect(closings()).toHaveLength(1);
});

test('a view and its dialog close together, whoever begins, and the focus returns', () => {
  vi.useFakeTimers();
  for (const close of [
    () => server.send({ id: 'closeView', cnt: { id: 'popup' } }),
    () => elementOf('popup-modal').close(),
    () => vi.advanceTimersByTime(3000),
  ]) {
    const { backgroundDiv } = open({ modal: true, timeout: 3000 });
    expect(document.activeElement).toBe(nodeOf('popup-modal'));
    close();
    expect(backgroundDiv.isConnected).toBe(false);
    expect(['popup', 'popup-modal', 'field'].filter((id) => elementOf(id))).toEqual([]);
    expect(server.frame.views).toHaveLength(1);
    expect(document.activeElement).toBe(nodeOf('opener'));
  }
  vi.useRealTimers();
});

test('a notice leaves the focus where it is', () => {
  open({ position: 'top', timeout: 3000 });
  expect(document.activeElement).toBe(nodeOf('opener'));
});
