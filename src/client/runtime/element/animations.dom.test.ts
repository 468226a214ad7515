/*
 * Plays an element's triggered animations against a fake server and checks the inline style, the
 * classes and the place in the page at chosen moments. Messages and pointer events start the
 * effects, and the clock is fake, so that an effect comes to its end only when a test advances the
 * time. Checks right after a trigger therefore see the end values of the running step, and checks
 * after the advance see what is left once the effect is over.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { TriggeredAnimation } from '../../../shared/wire/animation.ts';
import { FakeServer, nodeOf } from '../../../../test/setup/client.ts';

/** This page has no transitions: a step's end values stand at once, and its time ends it. */

let server: FakeServer;

// Timers set from here on are fake, those that a test starts by opening its element included.
beforeEach(() => {
  vi.useFakeTimers();
  server = new FakeServer();
});
afterEach(() => void vi.useRealTimers());

/**
 * Opens the element under test with its animations as JSON texts, the form in which definitions
 * arrive. It is visible from the start, so an "enter" animation is already running when this
 * returns.
 */
const open = (animations: Partial<TriggeredAnimation>[], properties: object = {}): HTMLElement => {
  const texts = animations.map((animation) => JSON.stringify(animation));
  server.open({ id: 'a', class: 'Element', visible: true, ...properties, animations: texts });
  return nodeOf('a');
};
const update = (cnt: object): void => server.send({ obj: 'a', id: 'updateElement', cnt });

test('an element fades out before it is hidden, and has its display back when it is shown', () => {
  const { style } = open([{ trigger: 'exit', type: 'fade' }], { style: { display: 'flex' } });
  update({ visible: false });
  // The display must still be there during the fade, or nothing of it would be seen. The end then
  // sets "none" and clears the opacity together, so that the element is not transparent when it is
  // shown again.
  expect([style.display, style.opacity]).toEqual(['flex', '0']);
  vi.advanceTimersByTime(300);
  expect([style.display, style.opacity]).toEqual(['none', '']);
  update({ visible: true });
  expect(style.display).toBe('flex');
});

test('an element that is shown again while it leaves, stays', () => {
  const { style } = open([{ trigger: 'exit', type: 'fade' }]);
  update({ visible: false });
  vi.advanceTimersByTime(100);
  update({ visible: true });
  // The exit began 100 ms earlier and would be over within these 300 ms. If it had not been
  // stopped, the display would now be "none".
  vi.advanceTimersByTime(300);
  expect([style.display, style.opacity]).toEqual(['', '']);
});

test('a new element comes in from hidden, and goes out the same way back', () => {
  // There is no "exit" definition: with `autoreverse` the "enter" one is played backwards, from 1
  // to 0.5.
  const { style } = open([{ trigger: 'enter', type: 'zoom', from: 0.5, autoreverse: true }]);
  expect(style.transform).toBe('scale(1,1) perspective(1px)');
  vi.advanceTimersByTime(300);
  update({ visible: false });
  expect(style.transform).toBe('scale(0.5,0.5) perspective(1px)');
  vi.advanceTimersByTime(300);
  expect(style.display).toBe('none');
});

test('an element that has collapsed expands to its own size again', () => {
  const both = [
    { trigger: 'exit', type: 'expand' },
    { trigger: 'enter', type: 'expand' },
  ];
  const { style } = open(both, { style: { width: '80px', minWidth: '10px' } });
  // Lets the entering animation that opening has started run out, so that the loop begins with the
  // element at rest.
  vi.advanceTimersByTime(300);
  for (const visible of [false, true]) {
    update({ visible });
    // While the size changes the minimum is 0, or the 10px would stop the element from collapsing
    // completely. Both values are back even after the exit, because the next entering reads its
    // final size from the style.
    expect(style.minWidth).toBe('0px');
    vi.advanceTimersByTime(300);
    expect([style.width, style.minWidth]).toEqual(['80px', '10px']);
  }
});

// In each case no effect moves the element itself, so there is no end to wait for. Waiting for one
// would leave the element in the page for good.
test.each([
  ['no animation at all', [{ trigger: 'exit', type: 'fade' }], { animate: false }],
  ['a ripple only', [{ trigger: 'exit', type: 'ripple' }], {}],
  ['an effect without its values', [{ trigger: 'exit', type: 'change' }], {}],
  ['an effect without steps', [{ trigger: 'exit', type: 'custom', segments: [] }], {}],
  ['an effect on another element', [{ trigger: 'exit', type: 'fade', target: 'other' }], {}],
])('%s: the element is hidden, and removed, at once', (_, animations, properties) => {
  server.open({ id: 'other', class: 'Element' });
  const node = open(animations, properties);
  update({ visible: false });
  expect(node.style.display).toBe('none');
  update({ visible: true });
  server.send({ obj: 'view', id: 'removeChild', cnt: 'a' });
  expect(node.isConnected).toBe(false);
});

test.each(['exit', 'remove'])('the node of a closed element leaves at the end of its %s', (trigger) => {
  server.open({ id: 'box', class: 'Element', children: [] });
  const child = { id: 'a', class: 'Element', visible: true };
  // Two steps of 100 ms each: at 150 ms the second is running and the node must still be there, at
  // 250 ms both are over. Removal at the end of the first step would fail the check at 150 ms.
  const segments = [1, 2].map((opacity) => ({ to: { style_opacity: opacity }, duration: 100 }));
  const animations = [JSON.stringify({ trigger, type: 'custom', segments })];
  server.send({ obj: 'box', id: 'insertBefore', cnt: { child: { ...child, animations } } });
  const node = nodeOf('a');
  // The record asks for the animation; the element is closed on the server's side while its node
  // stays until the effect ends.
  server.send({ obj: 'box', id: 'removeChild', cnt: { id: 'a', triggerAnimation: true } });
  vi.advanceTimersByTime(150);
  expect(node.isConnected).toBe(true);
  vi.advanceTimersByTime(100);
  expect(node.isConnected).toBe(false);
});

test('a press plays forwards, its release backwards, wherever the pointer is by then', () => {
  const node = open([
    { trigger: 'active', type: 'fade', from: 1, to: 0.5 },
    { trigger: 'active', type: 'ripple' },
  ]);
  // The event gives no `clientY`, which leaves it 0, and the circle is expected halfway down.
  node.dispatchEvent(new MouseEvent('mousedown', { clientX: 5 }));
  expect(node.style.opacity).toBe('0.5');
  expect(node.querySelector('circle')!.getAttribute('cx')).toBe('5');
  expect(node.querySelector('circle')!.getAttribute('cy')).toBe('50%');
  server.frame.preventClick(); // a scroll has begun
  // The release comes from the body and not from the node, as when the pointer has been moved
  // away, and comes after the click was prevented. The fade must go back to 1 all the same.
  document.body.dispatchEvent(new MouseEvent('mouseup', { bubbles: true }));
  expect(node.style.opacity).toBe('1');
  vi.advanceTimersByTime(500);
  // The circle takes itself out, and the release has not added a second one.
  expect(node.children).toHaveLength(0);

  node.dispatchEvent(new MouseEvent('mousedown'));
  vi.advanceTimersByTime(600);
  server.frame.preventClick();
  node.dispatchEvent(new MouseEvent('mousedown'));
  expect(node.style.opacity).toBe('0.5');
});

test('hovering plays a custom animation forwards and its first step back, any number of times', () => {
  const segments = [{ from: { style_opacity: 0.2 }, to: { style_opacity: 0.8 }, duration: 10 }];
  const node = open([{ trigger: 'hover', type: 'custom', segments }]);
  // No time passes between the events, so each play begins while the one before, of 10 ms, is
  // still unfinished.
  for (let i = 0; i < 2; i++) {
    node.dispatchEvent(new MouseEvent('mouseover'));
    expect(node.style.opacity).toBe('0.8');
    node.dispatchEvent(new MouseEvent('mouseout'));
    expect(node.style.opacity).toBe('0.2');
  }
});

test('classes change after the delay and change back after the duration', () => {
  const classes = { addclasses: 'lit', removeclasses: 'dim', delay: 10, duration: 50, restore: true };
  const node = open([{ trigger: 'click', type: 'class', ...classes }], { className: 'dim' });
  node.click();
  // Nothing changes before the delay is over: "lit" comes at 10 ms and "dim" is back at 60 ms, the
  // delay plus the duration.
  expect(node.className).toBe('dim');
  vi.advanceTimersByTime(10);
  expect(node.className).toBe('lit');
  vi.advanceTimersByTime(50);
  expect(node.className).toBe('dim');
  // A prevented click must not start the effect; otherwise "lit" would stand there 10 ms later.
  server.frame.preventClick();
  node.click();
  vi.advanceTimersByTime(10);
  expect(node.className).toBe('dim');
});

test('a text that the server changes is a change', () => {
  const { style } = open([{ trigger: 'change', type: 'fade' }]);
  update({ innerText: 'new' });
  expect(style.opacity).toBe('1');
});
