import { beforeEach, expect, test, vi } from 'vitest';
import { FakeServer, nodeOf } from '../../../test/setup/client.ts';
import './button.ts';
import './text.ts';

let server: FakeServer;
beforeEach(() => {
  vi.useFakeTimers();
  server = new FakeServer();
  return () => vi.useRealTimers();
});

const update = (cnt: object): void => {
  server.send({ obj: 'it', id: 'updateElement', cnt });
  vi.advanceTimersByTime(500);
};
const open = (c: string, more: object): void => {
  server.open({ id: 'it', c, innerText: 'Ride', ...more });
  vi.advanceTimersByTime(500);
};
const act = (type: string): void => {
  nodeOf('it').dispatchEvent(new MouseEvent(type, { bubbles: true }));
  vi.advanceTimersByTime(500);
};
/** What the page shows beside the widget. */
const shown = (): string[] =>
  [...document.querySelectorAll('.tooltip-inner, .popover-title:not([style*="none"]), .popover-content')].map(
    (node) => node.innerHTML,
  );

test('a tooltip shows the last text, as typed, also when its widget gets another node', () => {
  open('BSText', { tooltip: 'Early' });
  update({ tooltip: '1 < 2' });
  act('mouseover');
  expect([shown(), nodeOf('it').title]).toEqual([['1 &lt; 2'], '']);
  act('mouseout');
  update({ tag: 'h2' });
  expect(shown()).toEqual([]);
  act('mouseover');
  expect(shown()).toEqual(['1 &lt; 2']);
  update({ tooltip: '' });
  act('mouseout');
  act('mouseover');
  expect(shown()).toEqual([]);
});

test('a hint is as it was last described, and goes when nothing is said any more', () => {
  open('BSButton', { popover: { title: 'Start', content: 'At nine', placement: 'bottom' } });
  const seen = ['At ten', ''].map((popover) => {
    update({ popover });
    act('click');
    return [...shown(), document.querySelector('.popover')?.className];
  });
  expect(seen).toEqual([['At ten', 'popover fade right in'], [undefined]]);
});

test('a tooltip keeps its text when the popover beside it goes', () => {
  open('BSButton', { tooltip: 'At nine', popover: { title: 'Start', content: 'At the lake' } });
  update({ popover: null });
  act('mouseover');
  expect(shown()).toEqual(['At nine']);
});

test('while a screen is designed, the kit shows nothing', () => {
  server.frame.isEditing = () => true;
  open('BSText', { tooltip: 'At nine', popover: 'Sunday' });
  act('mouseover');
  const named = ['aria-label', 'popover', 'data-content'].map((name) => nodeOf('it').getAttribute(name));
  expect([shown(), named]).toEqual([[], ['At nine', null, null]]);
});

test('a popover opens and closes by clicks, and goes with its widget', () => {
  open('BSButton', { popover: { title: null, content: 'At <b>nine</b>', placement: 'bottom' } });
  act('click');
  expect(shown()).toEqual(['At &lt;b&gt;nine&lt;/b&gt;']);
  update({ visible: false });
  expect(shown()).toEqual([]);
  update({ visible: true });
  act('click');
  expect(shown()).toHaveLength(1);
  server.send({ obj: 'view', id: 'removeChild', cnt: 'it' });
  vi.advanceTimersByTime(500);
  expect(document.getElementById('app-ui')!.innerHTML).toBe('');
});

test('a widget that gets another node and closes at once ends its tooltip once', () => {
  open('BSText', { tooltip: 'At nine' });
  act('mouseover');
  server.send({ obj: 'it', id: 'updateElement', cnt: { tag: 'h2' } });
  server.send({ obj: 'view', id: 'removeChild', cnt: 'it' });
  vi.advanceTimersByTime(500);
  expect(shown()).toEqual([]);
});
