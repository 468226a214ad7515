import { beforeEach, expect, test } from 'vitest';
import { FakeServer, nodeOf } from '../../../test/setup/client.ts';
import { tellTyped, Typed, watchTyping } from './typed.ts';

let server: FakeServer;
beforeEach(() => {
  server = new FakeServer();
  watchTyping(server.frame.life.signal);
  const field = { class: 'Input', events: ['onInput', 'onChange'] };
  server.open({ ...field, id: 'name' }, { ...field, id: 'secret', type: 'password' });
});

/** Types into a field and leaves the page; gives what the field has told. */
function type(id: string, text: string) {
  const field = nodeOf<HTMLInputElement>(id);
  field.value = text;
  field.dispatchEvent(new Event('input', { bubbles: true }));
  tellTyped();
  return server.events();
}
const valuesOf = (typed: Typed): unknown[] =>
  typed.events.flatMap(({ content }) => {
    const { name, value } = (content ?? {}) as { name?: string; value?: unknown };
    return name === 'value' ? [value] : [];
  });

test('the page keeps the latest text until the host has it, for its own session', () => {
  const typed = new Typed('one');
  typed.keep(type('name', 'An'));
  const last = type('name', 'Anna');
  typed.keep(last);
  expect(valuesOf(new Typed('one'))).toEqual(['Anna']);
  expect(valuesOf(new Typed('two'))).toEqual([]);
  expect(typed.events.at(-1)!.id).toBe('onChange');
  typed.forget(last);
  expect(sessionStorage).toHaveLength(0);
});

test('the page keeps no password, not even while its field shows it', () => {
  const typed = new Typed('one');
  typed.keep(type('secret', 'segreta'));
  nodeOf<HTMLInputElement>('secret').type = 'text';
  const told = type('secret', 'segreta2');
  expect(JSON.stringify(told)).toContain('segreta2');
  typed.keep(told);
  expect(sessionStorage).toHaveLength(0);
});

test('what the page brings along is no more than the next connection takes at once', () => {
  const typed = new Typed('one');
  typed.keep(type('name', 'Anna'));
  typed.keep([
    { obj: 'notes', id: 'chgProp', content: { name: 'value', value: 'x'.repeat(60_000) } },
    ...Array.from({ length: 10 }, (_, i) => ({
      ...{ obj: `field ${i}`, id: 'chgProp' },
      content: { name: 'value', value: String(i).repeat(9000) },
    })),
  ]);
  const kept = valuesOf(new Typed('one')).map((value) => String(value).slice(0, 4));
  expect(kept).toEqual(['Anna', '5555', '6666', '7777', '8888', '9999']);
});
