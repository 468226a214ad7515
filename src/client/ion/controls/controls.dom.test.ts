/*
 * Runs select, segment, range and search bar against a fake server and compares both sides of
 * each: what the page shows and what the widget sends. Messages are taken out of the server's list
 * when they are read, so an expectation covers just what came since the last reading. Timers are
 * fake, and tests run them forward where a widget finishes its work later.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { elementOf, FakeServer, nodeOf } from '../../../../test/setup/client.ts';
import '../list/item.ts';
import { Ion } from '../platform.ts';
import './range.ts';
import './searchbar.ts';
import './segment.ts';
import './select.ts';

let server: FakeServer;
beforeEach(() => {
  server = new FakeServer();
  Ion.platform = 'md';
  vi.useFakeTimers();
  // Vitest calls the returned function after the test, so the real timers come back.
  return () => vi.useRealTimers();
});

const update = (obj: string, cnt: object): void => server.send({ obj, id: 'updateElement', cnt });
/** What the widget has told since the last call: changes as name and value, events by their names. */
const told = (): unknown[][] =>
  server.received.splice(0).map((events) =>
    events.map(({ id, content }) => {
      // An event may come without content, hence the empty record. A change of value to 10 reads
      // 'value=10', an event just 'onChange'.
      const { name, value } = (content ?? {}) as Record<string, unknown>;
      return id === 'chgProp' ? `${String(name)}=${String(value)}` : id;
    }),
  );

/**
 * The values mix numbers and a text, 0 stands apart from no value, and one name contains a comma,
 * which matters where names are joined or split.
 */
const list = [
  { n: 'Zero', v: 0 },
  { n: 'Ten', v: 10 },
  { n: 'Two', v: 2 },
  { n: 'A, b', v: 'ab' },
];
const openSelect = (more: object): void => {
  const select = { id: 'select', class: 'IonSelect', list, events: ['onChange'], ...more };
  server.open({ id: 'row', class: 'IonItem', children: [select] });
  // Throws away what the opening has sent, so that tests see only their own changes.
  told();
};
const shown = (): string => nodeOf('select').querySelector('.select-text')!.textContent;
const press = (node: Element): void =>
  void node.dispatchEvent(new MouseEvent('mousedown', { bubbles: true }));

// Values match across types: '10' finds 10, and '' finds 0. Several names follow the list, not the
// value, so '2,10' gives 'Ten, Two'. The row counts any value but '' as one, even 'x', which no
// option has.
test.each([
  ['its option', { value: 2 }, 'Two'],
  ['the option of a text', { value: '10' }, 'Ten'],
  ['0 for no value', { value: '' }, 'Zero'],
  ['several in their order', { value: '2,10', multiple: true }, 'Ten, Two'],
  ['a placeholder for an unknown value', { value: 'x', placeHolder: 'None' }, 'None'],
])('a select shows %s', (_, properties, text) => {
  openSelect(properties);
  expect(shown()).toBe(text);
  expect(nodeOf('row').classList.contains('input-has-value')).toBe(properties.value !== '');
});

test('a value of the server side is told by its text, one of the user whole', () => {
  openSelect({ value: 2, clear: true });
  update('select', { value: 10 });
  update('select', { value: '10' });
  // The first update tells the new text alone, without value or event; '10' after 10 shows the
  // same text and tells nothing. Clearing is the user's act, so value, text and event go out
  // together.
  expect(told()).toEqual([['selectedText=Ten']]);
  press(nodeOf('select').querySelector('.select-clear-icon')!);
  expect(told()).toEqual([['value=', 'selectedText=Zero', 'onChange']]);
});

test('each chip takes away what it stands for', () => {
  openSelect({ value: 'ab,2,10', multiple: true, useChips: true });
  const chips = (): HTMLElement[] => [...nodeOf('select').querySelectorAll<HTMLElement>('ion-chip')];
  // The chips follow the joined text, so the option 'A, b' makes two of them.
  expect(chips().map(({ textContent }) => textContent)).toEqual(['Ten', 'Two', 'A', 'b']);
  press(chips()[0]!.querySelector('button')!);
  expect(told()).toEqual([['value=ab,2', 'selectedText=Two, A, b', 'onChange']]);
  // Two, A and b are left, so this is b. It belongs to 'ab', and the whole option goes, both chips
  // with it.
  press(chips()[2]!.querySelector('button')!);
  expect(told()).toEqual([['value=2', 'selectedText=Two', 'onChange']]);
});

test('options follow the rows of a data map', () => {
  openSelect({ value: 3, list: undefined });
  const data = (cnt: object): string => {
    update('select', { data: cnt });
    return shown();
  };
  // No row has the id 3 yet, so nothing shows. The next message has no pos and adds a row.
  expect(data({ columns: ['id', 'name'], data: [[1, 'One']] })).toBe('');
  expect(data({ data: [3, 'Three'] })).toBe('Three');
  // With a pos the row there is replaced: One becomes Four. A pos without data, as below, removes
  // the row, and the value 4 finds nothing again.
  data({ pos: 0, data: [4, 'Four'] });
  update('select', { value: 4 });
  expect(shown()).toBe('Four');
  data({ pos: 0 });
  update('select', { value: 4 });
  expect(shown()).toBe('');
});

test('the choice of several is told in the order of the box', () => {
  openSelect({ multiple: true, value: '10' });
  nodeOf('select').querySelector<HTMLElement>('.item-cover')!.click();
  const alert = document.querySelector('ion-alert')!;
  expect([...alert.querySelectorAll('[aria-checked=true]')].map(({ id }) => id)).toEqual(['10']);
  // An attribute selector, because '#2' is not valid CSS: an id selector cannot begin with a
  // digit.
  for (const id of ['2', 'ab']) alert.querySelector<HTMLElement>(`[id="${id}"]`)!.click();
  alert.querySelector<HTMLElement>('#b1')!.click();
  vi.runAllTimers();
  // The value reads 2,10,ab although 10 was checked first; the text keeps to the order of the
  // list.
  expect(told()).toEqual([['value=2,10,ab', 'selectedText=Ten, Two, A, b', 'onChange']]);
});

test('the label of a select stands before it, and the row shows how', () => {
  openSelect({ label: 'Size', labelPosition: 'stacked', color: 'danger' });
  // Held in a variable, because once the select is gone the label can no longer be found through
  // it. The label is an element of its own and has to leave together with the select.
  const label = nodeOf('select').previousElementSibling!;
  expect([label.textContent, label.hasAttribute('stacked'), label.hasAttribute('danger')]).toEqual([
    'Size',
    true,
    true,
  ]);
  expect(nodeOf('row').classList.contains('item-label-stacked')).toBe(true);
  update('select', { labelPosition: 'hidden' });
  const { classList } = nodeOf('row');
  expect([classList.contains('item-label-stacked'), classList.contains('item-label-hidden')]).toEqual([
    false,
    true,
  ]);
  expect(nodeOf('select').classList.contains('select-nolabel')).toBe(true);
  server.send({ obj: 'row', id: 'removeChild', cnt: { id: 'select' } });
  expect(label.isConnected).toBe(false);
});

/**
 * Ids joined by commas, so a second marked button would show up as well; '' means none is marked.
 */
const active = (): string => [...document.querySelectorAll('.segment-activated')].map(({ id }) => id).join();

test('a segment marks the button with its value, and tells every value but the first', () => {
  const button = (value: unknown) => ({ id: `button${String(value)}`, class: 'IonSegmentButton', value });
  server.open({
    id: 'segment',
    class: 'IonSegment',
    value: 'a',
    events: ['onChange'],
    children: [button('a'), button('b'), button(undefined), button(1)],
  });
  // Gives the marked button first, then a list for each batch of messages; a lone id means that
  // nothing was told.
  const change = (value: () => void): unknown => {
    value();
    vi.runAllTimers();
    return [active(), ...told()];
  };
  told();
  expect(change(() => {})).toEqual(['buttona']);
  expect(change(() => nodeOf('buttonb').click())).toEqual(['buttonb', ['value=b', 'onChange']]);
  expect(change(() => nodeOf('buttonb').click())).toEqual(['buttonb']);
  // A button without a value changes nothing when clicked.
  expect(change(() => nodeOf('buttonundefined').click())).toEqual(['buttonb']);
  // The text '1' is not the number 1 of the button: no button is marked, yet the change is told.
  expect(change(() => update('segment', { value: '1' }))).toEqual(['', ['value=1', 'onChange']]);
  // New classes from the screen must not wipe out the mark of the active button.
  update('button1', { className: 'mine', disabled: true });
  expect(change(() => update('segment', { value: 1 }))).toEqual(['button1', ['value=1', 'onChange']]);
  update('button1', { className: '' });
  expect(active()).toBe('button1');
  expect(change(() => update('segment', { value: 0 }))).toEqual(['', ['value=0', 'onChange']]);
  expect(change(() => nodeOf('buttonb').click())).toEqual(['buttonb', ['value=b', 'onChange']]);
});

test('without a value the screen marks a button itself', () => {
  const button = { id: 'button', class: 'IonSegmentButton', icon: 'map', className: 'segment-activated' };
  server.open({ id: 'segment', class: 'IonSegment', children: [button] });
  // With no value in the segment, the class from the screen decides, and ariaPressed follows it.
  expect(nodeOf('button').ariaPressed).toBe('true');
  update('button', { className: '' });
  expect([active(), nodeOf('button').ariaPressed]).toEqual(['', 'false']);
  update('button', { label: 'Map' });
  update('button', { icon: 'home' });
  // A label takes the place of the icon, and a new icon does not bring it back while the label is
  // there.
  expect(nodeOf('button').innerHTML).toBe('Map');
  update('button', { label: '' });
  update('button', { icon: 'home' });
  expect(elementOf('button').domObj.firstElementChild!.className).toBe('ion-md-home');
});

// Classes for the state come first and the screen's own class last.
test.each([
  ['IonRange', { pin: true, disabled: true }, 'range-has-pin range-disabled own'],
  ['IonSearchbar', { value: 'Lake' }, 'searchbar-active searchbar-has-value own'],
])("%s shows how it is beside the screen's classes", (widget, more, expected) => {
  server.open({ id: 'one', class: widget, className: 'own', ...more });
  expect(nodeOf('one').className).toBe(expected);
});
