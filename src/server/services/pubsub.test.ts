/*
 * Checks how Pubsub elements pass messages to each other, on a real Redis server with a password
 * and without any server. The first group starts its own server on a free port and stops it at the
 * end; elements made by join, or placed on screens by the tree, talk through it. The later tests
 * use port 9, where nothing is expected to answer, for a missing topic, an ended session and a
 * failed connection. All tests share one view, so they close the elements and pages that they
 * open.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { freePort } from '../../../test/setup/ports.ts';
import { describeWith } from '../../../test/setup/describe-with.ts';
import { startServer } from '../../../test/setup/programs.ts';
import { FakeClient, startProcess } from '../../../test/setup/session.ts';
import { publish } from '../core/namespace.ts';
import { deleteSession } from '../core/process/sessions.ts';
import type { Definition, HandlersOf } from '../core/ui/definition.ts';
import { screen, View } from '../core/ui/view.ts';
import type { PubsubElement } from '../pubsub-element.ts';
import { Pubsub } from './pubsub.ts';

/**
 * Neither port nor password is given here, as the port is known only when the server starts; the
 * test sets them on each page.
 */
const tree = [
  { class: 'Pubsub', name: 'news', topic: 'rides', _on: { onMessage: 'hear' } },
] as const satisfies readonly Definition[];

class Page extends screen(tree) implements HandlersOf<typeof tree> {
  declare heard: unknown[];
  override onLoad(): void {
    // Each page needs a list of its own, since two pages of this class are compared.
    this.heard = [];
  }
  hear(_id: string, message: unknown): void {
    this.heard.push(message);
  }
}
publish('Test.News', Page);

let view: View;

beforeAll(async () => {
  startProcess();
  const client = new FakeClient();
  await client.start();
  view = new View(client.session);
});

/**
 * Makes an element without connecting it and returns it with the list of what it hears. Each entry
 * holds the arguments of one onMessage call: the sender's pubID, then the message.
 */
function join(topic: string | undefined, port: number, password?: string): [Pubsub, unknown[][]] {
  const element = new Pubsub(view, { name: 'news', topic, port, password });
  const heard: unknown[][] = [];
  element.onMessage = (...message) => void heard.push(message);
  return [element, heard];
}
/**
 * Makes a promise of the callback, whose second argument is the error. If connect never calls
 * back, the test runs into its time limit.
 */
const connected = (element: PubsubElement): Promise<void> =>
  new Promise((done, fail) => element.connect((_, error) => (error ? fail(error as Error) : done())));

describeWith('redis-server', 'redis-server')('on a Redis server', () => {
  let port: number;
  let stop: () => Promise<void>;
  beforeAll(async () => {
    port = await freePort();
    stop = await startServer(
      'redis-server',
      ['--port', `${port}`, '--save', '', '--requirepass', 'right'],
      port,
    );
  });
  // stop is still undefined if the server failed to start.
  afterAll(() => stop?.());

  test('elements hear each other, not themselves, and only on their topic', async () => {
    // Eva begins on another topic, so that her later change to "rides" is tested on an open
    // connection.
    const [[anna, toAnna], [eva, toEva]] = [join('rides', port, 'right'), join('meetings', port, 'right')];
    await Promise.all([connected(anna), connected(eva)]);
    eva.chgProp({ name: 'topic', value: 'rides' });
    eva.chgProp({ name: 'host', value: '' });
    eva.sendMessage({ km: 12 });
    // Messages travel through the server, so their arrival has to be waited for.
    await vi.waitFor(() => expect(toAnna).toEqual([[eva.pubID, { km: 12 }]]));
    anna.sendMessage('Ciao');
    await vi.waitFor(() => expect(toEva).toEqual([[anna.pubID, 'Ciao']]));
    // Still only Eva's message: Anna's own "Ciao" has reached Eva by now but did not come back to
    // Anna.
    expect(toAnna.length).toBe(1);
    anna.sendMessage('The last');
    // Closing right after sending must not lose the message, so Eva's count still has to reach 2.
    anna.close();
    await vi.waitFor(() => expect(toEva.length).toBe(2));
    eva.close();
    expect(view.app.eleMap[eva.id]).toBeUndefined();
  });

  test('one belongs to its screen', async () => {
    const [other] = join('rides', port, 'right');
    const pages = [view.app.show(Page), view.app.show(Page)];
    // Has to happen before connecting, as the elements come from the tree without a port.
    for (const { news } of pages) Object.assign(news, { port, password: 'right' });
    await Promise.all([other, ...pages.map(({ news }) => news)].map(connected));
    other.sendMessage('Ciao');
    await vi.waitFor(() => expect(pages.map(({ heard }) => heard)).toEqual([['Ciao'], ['Ciao']]));
    const { news } = pages[0]!;
    pages[0]!.close();
    // The page's closing has closed its element too, so both calls report false instead of
    // connecting anew.
    expect([news.sendMessage('x'), news.connect()]).toEqual([false, false]);
    other.sendMessage('again');
    // Waits for the page that is still open first. Only once the message has arrived there does
    // the unchanged count of the closed page mean anything.
    await vi.waitFor(() => expect(pages[1]!.heard.length).toBe(2));
    expect(pages[0]!.heard.length).toBe(1);
    pages[1]!.close();
    other.close();
  });
});

test('without a topic nothing happens', () => {
  // No server is needed, since connect gives up before it would use the port.
  const [element] = join(undefined, 9);
  expect([element.connect(), element.sendMessage('x'), element.subscriber]).toEqual([
    false,
    false,
    undefined,
  ]);
  expect(element.port).toBe(9);
  element.close();
});

test('one that code has made ends with its session', async () => {
  const client = new FakeClient();
  await client.start();
  // This one is on no screen that could close it, so the end of the session has to.
  const element = new Pubsub(new View(client.session), { topic: 'rides', port: 9 });
  element.connect();
  deleteSession(client.sid);
  expect([element.subscriber, element.connect()]).toEqual([undefined, false]);
});

test('a server that is down is an error in time, in the log once, and never shows the password', async () => {
  const lines = vi.spyOn(console, 'log').mockImplementation(() => {});
  // Only timeouts are faked, so the ten seconds below pass at once while the network works as
  // usual.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const [element] = join('rides', 9, 'secret');
  // The catch is attached at once, so the rejection is handled whenever it comes, and the message
  // becomes the value to compare.
  const answer = connected(element).catch((error: Error) => error.message);
  // Time moves on only after the first failure has been logged.
  await vi.waitFor(() => expect(lines).toHaveBeenCalled());
  await vi.advanceTimersByTimeAsync(10_000);
  expect(await answer).toBe('The Redis server 127.0.0.1:9 does not answer: connect ECONNREFUSED 127.0.0.1:9');
  element.close();
  vi.useRealTimers();
  // However many attempts were made in the ten seconds, the log has one line.
  expect(lines).toHaveBeenCalledTimes(1);
  // Looks for the password in the logged text and in the element's own enumerable properties, each
  // turned into a string.
  expect(lines.mock.calls.join() + JSON.stringify(Object.entries(element).map(String))).not.toContain(
    'secret',
  );
  lines.mockRestore();
});
