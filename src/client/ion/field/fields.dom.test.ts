import { beforeEach, expect, test, vi } from 'vitest';
import type { ElementConfig } from '../../../shared/wire/element-config.ts';
import { FakeServer, nodeOf } from '../../../../test/setup/client.ts';
import '../datetime/datetime.ts';
import '../list/item.ts';
import '../list/list.ts';
import { Client } from '../../runtime/namespace.ts';
import './autocomplete.ts';
import './input.ts';
import './on-off.ts';

let server: FakeServer;
beforeEach(() => {
  server = new FakeServer();
  vi.useFakeTimers();
  return () => vi.useRealTimers();
});

const update = (obj: string, cnt: object): void => server.send({ obj, id: 'updateElement', cnt });
const inRow = (field: ElementConfig): ElementConfig => ({
  id: `row-${field.id}`,
  class: 'IonItem',
  children: [field],
});
const open = (...fields: ElementConfig[]): void => {
  server.open({
    id: 'list',
    class: 'IonList',
    radioGroup: true,
    events: ['onChange'],
    children: fields.map(inRow),
  });
  vi.runAllTimers();
  server.events();
};
/** The classes that a field has given its row. */
const rowOf = (id: string): string => nodeOf(`row-${id}`).className.replace(/^.*§ ?/, '');
const told = (): unknown[] =>
  server.events().map(({ obj, id, content }) => {
    const { name, value } = (content ?? {}) as { name?: string; value?: unknown };
    return id === 'chgProp' ? `${obj} ${name}=${String(value)}` : `${obj} ${id}`;
  });
const press = (id: string): void => {
  const button = nodeOf(id).querySelector('button')!;
  button.dispatchEvent(new MouseEvent('click', { bubbles: true }));
};

test.each(['IonInput', 'IonAutoComplete', 'IonDateTime'])(
  'the row knows how the label of an %s stands',
  (name) => {
    open({ id: 'a', class: name, label: 'Name', labelPosition: 'floating', color: 'danger' });
    const label = nodeOf('row-a').querySelector('ion-label')!;
    const marks = (): string[] => label.getAttributeNames().filter((mark) => mark !== 'id');
    expect([label.textContent, marks()]).toEqual(['Name', ['floating', 'danger']]);
    expect(rowOf('a').split(' ')).toContain('item-label-floating');
    update('a', { labelPosition: 'stacked', color: 'primary' });
    expect([marks(), rowOf('a').match(/item-label-\w+/g)]).toEqual([
      ['stacked', 'primary'],
      ['item-label-stacked'],
    ]);
    server.send({ obj: 'row-a', id: 'removeChild', cnt: { id: 'a' } });
    expect(nodeOf('row-a').querySelector('ion-label')).toBeNull();
  },
);

test.each(['text', 'textarea'])('a press on the label of a field of type %s leads into it', (type) => {
  open({ id: 'a', class: 'IonInput', type, label: 'Notes', labelPosition: 'stacked' });
  nodeOf('row-a').querySelector<HTMLElement>('ion-label')!.click();
  expect(document.activeElement).toBe(nodeOf('a'));
});

test('a row shows that its field has a text', () => {
  open({ id: 'a', class: 'IonInput', value: 0 });
  const hasValue = (): boolean => rowOf('a').includes('input-has-value');
  const states = [hasValue()];
  update('a', { value: '' });
  states.push(hasValue());
  nodeOf<HTMLInputElement>('a').value = 'x';
  nodeOf('a').dispatchEvent(new Event('input', { bubbles: true }));
  states.push(hasValue());
  expect(states).toEqual([true, false, true]);
});

test('an error shows below the field, and is told only when the page itself finds it', () => {
  open({ id: 'a', class: 'IonInput', value: 'anna', errorText: 'Taken' });
  const line = nodeOf('row-a').querySelector<HTMLElement>('.input-error-message')!;
  expect([line.textContent, line.parentElement!.parentElement!.classList.contains('is-invalid')]).toEqual([
    'Taken',
    true,
  ]);
  nodeOf('a').dispatchEvent(new Event('change'));
  expect(told()).toEqual(['a errorText=', 'a value=anna']);
  update('a', { errorText: '' });
  vi.runAllTimers();
  expect(line.hidden).toBe(true);
});

test.each([
  ['IonCheckbox', 'true', true],
  ['IonCheckbox', 'false', false],
  ['IonToggle', 1, true],
  ['IonToggle', 0, false],
])('an %s that is given %j is on: %s; a press turns it over', (name, checked, isOn) => {
  open({ id: 'a', class: name, checked, events: ['onChange'] });
  const state = (): string | null => nodeOf('a').querySelector('button')!.ariaChecked;
  expect(state()).toBe(String(isOn));
  press('a');
  expect([state(), told()]).toEqual([String(!isOn), [`a checked=${!isOn}`, 'a onChange']]);
  update('a', { disabled: true });
  press('a');
  expect(told()).toEqual([]);
});

test('of several radio buttons one is on, and the list has its value', () => {
  open({ id: 'a', class: 'IonRadio', value: 1, checked: true }, { id: 'b', class: 'IonRadio', value: 2 });
  const on = (): string[] => ['a', 'b'].filter((id) => rowOf(id).includes('item-radio-checked'));
  press('b');
  expect(told()).toEqual(['b checked=true']);
  vi.runAllTimers();
  expect([on(), told()]).toEqual([['b'], ['list value=2', 'list onChange']]);
  press('b');
  vi.runAllTimers();
  expect([on(), told()]).toEqual([['b'], ['b checked=true']]);
  nodeOf('b')
    .querySelector('button')!
    .dispatchEvent(new KeyboardEvent('keydown', { key: 'ArrowDown' }));
  vi.runAllTimers();
  expect(on()).toEqual(['a']);
});

test('whoever may only watch changes nothing', () => {
  Client.clientRole = 'ro';
  try {
    open(
      { id: 'text', class: 'IonInput', clear: true, value: 'x' },
      { id: 'pad', class: 'IonInput', numPad: 2 },
      { id: 'option', class: 'IonAutoComplete', clear: true },
      { id: 'toggle', class: 'IonToggle' },
      { id: 'date', class: 'IonDateTime', clear: true },
    );
    update('text', { readOnly: false });
    expect(['text', 'option'].map((id) => nodeOf<HTMLInputElement>(id).readOnly)).toEqual([true, true]);
    for (const button of document.querySelectorAll('button')) {
      for (const type of ['mousedown', 'click'])
        button.dispatchEvent(new MouseEvent(type, { bubbles: true }));
    }
    nodeOf('pad').click();
    vi.runAllTimers();
    expect([told(), document.querySelector('ion-popover')]).toEqual([[], null]);
  } finally {
    delete Client.clientRole;
  }
});
