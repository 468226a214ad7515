import { beforeEach, expect, test, vi } from 'vitest';
import { FakeServer, nodeOf } from '../../../test/setup/client.ts';
import { Ion } from './platform.ts';
import { registerPointerEvents } from './pointer.ts';
import { registerClickListener } from './press.ts';

let server: FakeServer;
let node: HTMLElement;
const myClick = vi.fn<() => void>();

beforeEach(() => {
  server = new FakeServer();
  server.open({ id: 'part', class: 'Button' });
  node = nodeOf('part');
  myClick.mockClear();
  registerClickListener({ id: 'part', myClick }, node);
});

function fire(type: string, at = 0): void {
  const event = new MouseEvent(type, { bubbles: true, clientX: at, clientY: at });
  node.dispatchEvent(Object.assign(event, { touches: [], changedTouches: [] }));
}
const isPressed = (): boolean => node.classList.contains('activated');

test('a scroll during a press takes its look and its click away', () => {
  fire('mousedown');
  expect(isPressed()).toBe(true);
  server.frame.preventClick();
  expect(isPressed()).toBe(false);
  fire('mousedown');
  fire('click', 10);
  expect([isPressed(), myClick.mock.calls.length]).toEqual([false, 0]);
});

test.each([
  ['md', 10, true],
  ['md', 0, false],
  ['ios', 10, false],
] as const)('a click on %s at %d px spreads: %s', (platform, at, spreads) => {
  Ion.platform = platform;
  fire('click', at);
  fire('click', at);
  expect(myClick).toHaveBeenCalledTimes(2);
  const [effect, ...others] = node.querySelectorAll<HTMLElement>('ion-button-effect');
  expect([effect!.style.opacity === '0', others.length]).toEqual([spreads, 0]);
});

test('a tap reaches the hooks once, though the page sends mouse events after it', () => {
  const widget = { pointerStart: vi.fn<() => void>(), pointerEnd: vi.fn<() => void>() };
  registerPointerEvents(node, 'column 2', widget);
  for (const type of ['touchstart', 'touchmove', 'touchend', 'mousedown', 'mouseup']) fire(type);
  expect(widget.pointerStart).toHaveBeenCalledExactlyOnceWith(expect.any(Event), 'column 2');
  expect(widget.pointerEnd).toHaveBeenCalledOnce();
});
