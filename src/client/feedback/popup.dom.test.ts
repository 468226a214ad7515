import { beforeEach, expect, test, vi } from 'vitest';
import { FakeServer } from '../../../test/setup/client.ts';
import { Client } from '../runtime/namespace.ts';
import { FeedbackTools } from './popup.ts';

let server: FakeServer;

beforeEach(() => {
  vi.useFakeTimers();
  server = new FakeServer();
  Client['feedbackClient'] = FeedbackTools;
  server.send({ id: 'isFeedbackEnabledResponse', cnt: { enabled: true } });
  vi.spyOn(console, 'error').mockImplementation(() => {});
  return () => {
    vi.useRealTimers();
    vi.restoreAllMocks();
  };
});

const find = <N extends HTMLElement>(selector: string): N =>
  [...document.querySelectorAll<N>(`.feedbackscreen ${selector}`)].at(-1)!;
const text = (): HTMLTextAreaElement => find('textarea');

function write(description: string): void {
  server.send({ id: 'showAddFeedbackPopup', cnt: { opt: { author: 'Anna' } } });
  text().value ||= description;
  text().dispatchEvent(new Event('input'));
}
const answer = (outcome: object): void =>
  server.send({ id: 'feedbackCommandResponse', cnt: { op: 'addticket', fromApp: true, ...outcome } });
const message = (): string | null =>
  find('.feedback-message-cnt:not(.feedback-invisible)')?.textContent ?? null;

test('a popup sends one ticket, and its answer never ends the next popup', () => {
  server.events();
  write('Slow');
  for (const _ of [1, 2]) find('.feedback-submit').click();
  text().dispatchEvent(new Event('input'));
  find('.feedback-submit').click();
  find('.feedback-close').click();
  write('');
  answer({ res: {} });
  expect([server.events().map(({ id }) => id), message()]).toEqual([['feedbackCommand'], null]);
  find('.feedback-close').click();
});

test.each([
  ['is refused', () => answer({ err: 'Too long' }), 'Too long'],
  ['gets no answer', () => vi.advanceTimersByTime(60_000), 'Error sending feedback'],
])('when a ticket %s, the popup says so and the next one holds the text', (_, fail, said) => {
  write('<b>Loud</b>');
  const { value } = text();
  find('.feedback-submit').click();
  fail();
  expect(message()).toBe(said);
  find('.feedback-close').click();
  write('');
  expect(text().value).toBe(value);
  find('.feedback-submit').click();
  answer({ res: {} });
  expect(message()).toBe('Feedback sent successfully');
  find('.feedback-close').click();
  write('');
  expect(text().value).toBe('');
  find('.feedback-close').click();
});
