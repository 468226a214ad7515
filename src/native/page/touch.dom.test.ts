import { beforeEach, expect, test, vi } from 'vitest';
import { TH } from './touch.ts';

const clicks: string[] = [];

beforeEach(() => {
  vi.useFakeTimers();
  clicks.length = 0;
  document.body.innerHTML = `
    <label id="label" for="name">Name</label><input id="name" /><input id="mail" /><input id="tick" type="checkbox" />
    <button id="go">Go</button><button id="late-one" class="want-click">Own</button>
    <div click-delay="150"><p><a id="link">Link</a></p></div>
    <div click-delay="150"><p><b><i><a id="deep">Deep</a></i></b></p></div>`;
  TH.init(document.body);
  document.body.onclick = ({ target }) => void clicks.push((target as Element).id);
});

/** Lets one finger, or two, touch an element; the end tells whether the browser may still act by itself. */
function touch(id: string, { ms = 0, moved = 0, fingers = 1, cancelled = false } = {}): boolean {
  const target = document.getElementById(id)!;
  const send = (type: string, x: number, all: number, changed = 1): boolean => {
    const finger = (identifier: number) => ({
      identifier,
      screenX: x,
      screenY: 0,
      clientX: x,
      clientY: 0,
      target,
    });
    const list = Array.from({ length: all }, (_, i) => finger(i));
    const event = new Event(type, { bubbles: true, cancelable: true });
    Object.assign(event, {
      touches: list,
      targetTouches: list,
      changedTouches: [finger(0)].slice(0, changed),
    });
    return target.dispatchEvent(event);
  };
  send('touchstart', 0, fingers);
  if (moved) send('touchmove', moved, fingers);
  vi.advanceTimersByTime(ms);
  if (cancelled) send('touchcancel', 0, 0);
  return send('touchend', moved, 0);
}

test.each([
  ['a short tap', 'go', { ms: 300, moved: 20 }, ['go'], false],
  ['a long press', 'go', { ms: 301 }, [], true],
  ['a movement', 'go', { moved: 21 }, [], true],
  ['two fingers', 'go', { fingers: 2 }, [], true],
  ['a cancelled touch', 'go', { cancelled: true }, [], true],
  ['an element that wants its own click', 'late-one', {}, [], true],
  ['a tick box', 'tick', {}, ['tick'], false],
  ['a field', 'name', {}, [], false],
] as const)('%s on an iPhone', (_, id, how, clicked, isLeftToBrowser) => {
  expect(touch(id, how)).toBe(isLeftToBrowser);
  expect(clicks).toEqual(clicked);
});

test('a tap opens the keyboard, and one beside the field closes it', () => {
  touch('label');
  expect(document.activeElement!.id).toBe('name');
  expect(touch('name')).toBe(true); // it moves the cursor
  touch('mail');
  expect(document.activeElement!.id).toBe('mail');
  touch('go');
  expect([document.activeElement!.id, clicks]).toEqual(['', ['go']]);
});

test('a click waits where something near asks for it', () => {
  touch('link');
  touch('deep');
  expect(clicks).toEqual(['deep']);
  vi.advanceTimersByTime(150);
  expect(clicks).toEqual(['deep', 'link']);
});
