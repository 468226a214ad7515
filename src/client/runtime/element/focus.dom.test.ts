import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { elementOf, FakeServer, nodeOf } from '../../../../test/setup/client.ts';

let server: FakeServer;

beforeEach(() => {
  vi.useFakeTimers();
  server = new FakeServer();
  const field = { id: 'field', class: 'Input', value: 'abc' };
  server.open(
    { id: 'box', class: 'Element', children: [field] },
    { id: 'save', class: 'Button', events: ['onClick'] },
  );
  vi.advanceTimersByTime(200);
});
afterEach(() => void vi.useRealTimers());

const isFocused = (): boolean => document.activeElement === nodeOf('field');
const focus = (): void => server.send({ obj: 'field', id: 'focus' });

test('the focus comes when the element is shown', () => {
  nodeOf('box').style.display = 'none';
  focus();
  vi.advanceTimersByTime(1000);
  expect(isFocused()).toBe(false);
  nodeOf('box').style.display = '';
  vi.advanceTimersByTime(101);
  expect(isFocused()).toBe(true);
});

test('the focus gives up in the end, and at once with its element', () => {
  const tries = vi.spyOn(elementOf('field'), 'focus');
  nodeOf('box').style.display = 'none';
  focus();
  vi.advanceTimersByTime(5000);
  expect(tries).toHaveBeenCalledTimes(17);
  expect(vi.getTimerCount()).toBe(0);
  for (const end of [
    { obj: 'field', id: 'blur' },
    { obj: 'box', id: 'removeChild', cnt: { id: 'field' } },
  ]) {
    focus();
    expect(vi.getTimerCount()).toBe(1);
    server.send(end);
    expect(vi.getTimerCount()).toBe(0);
  }
});

test('transforms that stand still do not keep the focus away, however many there are', () => {
  nodeOf('box').style.transform = 'translateX(1px)';
  nodeOf('field').style.transform = 'translateX(2px)';
  focus();
  expect(isFocused()).toBe(false);
  vi.advanceTimersByTime(101);
  expect(isFocused()).toBe(true);
});

test('a container gives the focus to its field', () => {
  elementOf('box').focus();
  vi.advanceTimersByTime(1);
  expect(isFocused()).toBe(true);
});

const key = (keyCode: number, modifiers = {}): KeyboardEvent =>
  new KeyboardEvent('keydown', {
    keyCode,
    bubbles: true,
    cancelable: true,
    ...modifiers,
  } as KeyboardEventInit);

test.each([
  ['copy', 67, { ctrlKey: true }, 1, true],
  ['save', 83, { ctrlKey: true }, 1, false],
  ['left from the start', 37, {}, 0, false],
  ['right from the start', 39, {}, 0, true],
  ['left inside', 37, {}, 1, true],
  ['right from the end', 39, {}, 3, false],
  ['a letter', 65, {}, 1, false],
])('a text field keeps %s: %#', (_, code, modifiers, place, keeps) => {
  nodeOf<HTMLInputElement>('field').setSelectionRange(place, place);
  expect(elementOf('field').handleKeyDown(key(code, modifiers))).toBe(keeps);
});

test.each([
  ['a field', { class: 'Input' }, true],
  ['a field with lines', { class: 'Input', type: 'textarea' }, false],
  ['a button', { class: 'Button' }, false],
  ['a text that can be pressed', { class: 'Span', events: ['onClick'] }, false],
])('Enter on %s presses the main button: %s', (_, definition, presses) => {
  elementOf('save').cmdKey = 'ENTER';
  server.send({ obj: 'box', id: 'insertBefore', cnt: { child: { id: 'it', ...definition } } });
  const event = key(13);
  nodeOf('it').dispatchEvent(event);
  expect([event.defaultPrevented, server.events().some(({ obj }) => obj === 'save')]).toEqual([
    presses,
    presses,
  ]);
});

test('a key activates the element that waits for it, unless it is hidden or disabled', () => {
  const save = elementOf('save');
  save.cmdKey = 'CTRL-S';
  const press = (): number => {
    const event = key(83, { ctrlKey: true });
    nodeOf('field').dispatchEvent(event);
    const clicks = server.events().filter(({ id }) => id === 'onClick').length;
    expect(event.defaultPrevented).toBe(clicks > 0);
    return clicks;
  };
  expect(press()).toBe(1);
  save.enabled = false;
  expect(press()).toBe(0);
  save.enabled = true;
  save.visible = false;
  expect(press()).toBe(0);
});
