/*
 * Checks, with fake timers, when a copy takes the place of a focused field during a scroll and
 * when the field comes back. Touches and scrolls are fired by hand on the row or the field.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { FakeServer, nodeOf } from '../../../test/setup/client.ts';
import { guardCaret } from './caret-guard.ts';

let field: HTMLInputElement;

beforeEach(() => {
  vi.useFakeTimers();
  const server = new FakeServer();
  // Must come before guardCaret, which adds no listeners on other systems.
  Object.assign(server.frame.device, { operatingSystem: 'ios' });
  guardCaret();
  server.open({ id: 'row', class: 'Element', children: [{ id: 'field', class: 'Input', value: 'Anna' }] });
  field = nodeOf('field');
  field.focus();
});
afterEach(() => void vi.useRealTimers());

const fire = (type: string, node: HTMLElement = nodeOf('row')): boolean =>
  node.dispatchEvent(Object.assign(new Event(type, { bubbles: true }), { touches: [], changedTouches: [] }));
/**
 * The copy is appended to the field's parent, so it is the second input.
 */
const copy = (): HTMLInputElement | undefined => [...nodeOf('row').querySelectorAll('input')][1];

test('a copy stands in for the field while the page scrolls', () => {
  fire('touchstart');
  fire('touchmove');
  expect([field.className, copy()?.value]).toEqual(['behind-copy', 'Anna']);
  fire('touchend');
  // The end of the touch allows 500 ms; the scroll at 400 ms starts a new wait of 300. The copy is
  // therefore still there at 600 ms and gone at 700.
  vi.advanceTimersByTime(400);
  fire('scroll');
  vi.advanceTimersByTime(200);
  expect(copy()).toBeDefined();
  vi.advanceTimersByTime(100);
  expect([field.className, copy(), document.activeElement]).toEqual(['', undefined, field]);
});

test('who goes to another field meanwhile stays there', () => {
  fire('touchmove');
  const other = document.createElement('input');
  nodeOf('row').parentElement!.append(other);
  other.focus();
  expect([copy(), document.activeElement]).toEqual([undefined, other]);
});

test('a long touch on the field itself, and a field that asks for it, keep the caret', () => {
  fire('touchstart', field);
  // 600 ms exceed the 500 of a long touch; the fake clock moves Date.now along.
  vi.advanceTimersByTime(600);
  fire('touchmove', field);
  expect(copy()).toBeUndefined();
  fire('touchend', field);
  nodeOf('row').setAttribute('dontholdcaret', 'true');
  fire('touchmove');
  expect(copy()).toBeUndefined();
});
