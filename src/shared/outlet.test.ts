import { expect, test } from 'vitest';
import { Inlet, Outlet } from './outlet.ts';
import { sessionOf, type FromApp } from './wire/parent-message.ts';

const answer = (sid: string, text: string): FromApp => ({ type: 'rest', sid, code: 200, options: {}, text });
const toPhone = (sidsrv: string, text: string): FromApp => ({ type: 'phoneText', sid: { sidsrv }, text });

test('short messages pass the long ones of others, and each session keeps its order', () => {
  const written: (() => void)[] = [];
  const inlet = new Inlet<FromApp>();
  const arrived: string[] = [];
  const outlet = new Outlet((message, done) => {
    const received = inlet.receive(message as FromApp | string);
    const { text = '' } = (received ?? {}) as { text?: string };
    if (received) arrived.push(`${sessionOf(received)} ${text[0]} ${text.length}`);
    written.push(done);
    return false;
  });
  outlet.send(toPhone('a', '1'.repeat(200_000)));
  outlet.send(answer('b', '2'.repeat(100_000)));
  outlet.send(answer('c', '3'));
  outlet.send(toPhone('a', '4'));
  outlet.send(answer('c', '5'));
  while (written.length) written.shift()!();
  expect(arrived).toEqual(['c 3 1', 'c 5 1', 'b 2 100000', 'a 1 200000', 'a 4 1']);
});

test("a message that can't be written holds no other up", () => {
  const written: (() => void)[] = [];
  const arrived: string[] = [];
  const outlet = new Outlet((message, done) => {
    arrived.push(JSON.stringify(message));
    written.push(done);
    return false;
  });
  const endless = { text: {} };
  endless.text = endless;
  const send = () => outlet.send({ type: 'rest', sid: 'a', code: 200, options: {}, ...endless });
  expect(send).toThrow('circular');
  for (const sid of ['b', 'c', 'd']) outlet.send(answer(sid, ''));
  while (written.length) written.shift()!();
  expect(arrived).toHaveLength(3);
});
