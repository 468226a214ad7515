import { expect, test } from 'vitest';
import { step, type Link, type LinkEffect, type LinkEvent, type LinkRules } from './link-steps.ts';

const off: Link = {
  connectionStatus: 'disconnected',
  autoReconnectTimeout: undefined,
  autoReconnectAttempts: undefined,
  lostBecause: undefined,
};
const always: LinkRules = { mayConnect: true, always: true, inVain: 0 };

/** A connection that is gone has the next try planned before anybody hears of it. */
function take(from: Link, event: LinkEvent, rules: LinkRules): [Link, LinkEffect[]] {
  const [link, effects] = step(from, event, rules);
  const end = effects.findIndex((effect) => effect.do === 'close') + 1;
  if (!end) return [link, effects];
  const [next, planned] = step(link, { type: 'plan' }, rules);
  return [next, effects.toSpliced(end, 0, ...planned)];
}

/** What has to be done along the way, and where it ends. */
function walk(events: LinkEvent['type'][], rules = always, from = off): [string, ...string[]] {
  let link = from;
  const done: string[] = [];
  for (const type of events) {
    const [next, effects] = take(link, { type } as LinkEvent, rules);
    link = next;
    done.push(...effects.map(nameOf));
  }
  return [link.connectionStatus, ...done];
}
const nameOf = (effect: LinkEffect): string => {
  if (effect.do === 'retry') return `retry ${effect.after}`;
  if (effect.do !== 'tell') return effect.do;
  const { error, timeout } = effect.outcome;
  return `tell ${timeout ? 'timeout' : (error as Error).message}`;
};

const opened = ['open', 'stop retrying', 'limit answer'];

test.each<[string, LinkEvent['type'][], LinkRules, string[]]>([
  ['stands', ['connect', 'connect', 'opened', 'answered', 'connect'], always, ['connected', ...opened]],
  [
    'can not be reached',
    ['connect', 'failed'],
    always,
    ['disconnected', 'open', 'close', 'retry 125', 'tell timeout'],
  ],
  [
    'gets no answer',
    ['connect', 'opened', 'late'],
    always,
    ['disconnected', ...opened, 'close', 'retry 125', 'tell the end', 'tell timeout'],
  ],
  [
    'is refused by closing',
    ['connect', 'opened', 'closed'],
    always,
    ['disconnected', ...opened, 'stop retrying', 'close', 'retry 125', 'tell Connection refused'],
  ],
  [
    'is lost',
    ['connect', 'opened', 'answered', 'closed', 'closed'],
    always,
    ['disconnected', ...opened, 'stop retrying', 'close', 'retry 125', 'tell the end', 'stop retrying'],
  ],
  [
    'is lost for the third time before a change was taken',
    ['connect', 'opened', 'answered', 'closed'],
    { ...always, inVain: 3 },
    ['disconnected', ...opened, 'stop retrying', 'close', 'retry 1000', 'tell the end'],
  ],
  [
    'is ended by the app while somebody waits for it',
    ['connect', 'disconnect'],
    { ...always, mayConnect: false },
    ['disconnected', 'open', 'stop retrying', 'close', 'tell Connection refused', 'tell the end'],
  ],
  [
    'is lost and not wanted always',
    ['connect', 'opened', 'answered', 'closed'],
    { ...always, always: false },
    ['disconnected', ...opened, 'stop retrying', 'close', 'tell the end'],
  ],
])('a link that %s', (_, events, rules, expected) => {
  expect(walk(events, rules)).toEqual(expected);
});

test.each<[LinkEvent[], string]>([
  [[{ type: 'failed', error: new Error('no route') }], 'The cloud was not reached: Error: no route'],
  [[{ type: 'failed' }], 'The cloud was not reached in time'],
  [[{ type: 'opened' }, { type: 'late' }], 'The cloud did not answer in time'],
  [
    [
      { type: 'answered' },
      { type: 'closed', because: 'ping timeout' },
      { type: 'disconnect', because: 'off' },
    ],
    'ping timeout',
  ],
])('a link that is gone after %o says why', (events, because) => {
  let [link] = step(off, { type: 'connect' }, always);
  for (const event of events) [link] = step(link, event, always);
  expect(link.lostBecause).toBe(because);
});

test('retries wait twice as long each time, and end; an app that sets the time anew has them go on', () => {
  let link = off;
  const waits: number[] = [];
  const fail = (): boolean => {
    const [next, effects] = take(link, { type: 'failed' }, always);
    link = next;
    const retry = effects.find((effect) => effect.do === 'retry');
    if (retry) waits.push(retry.after);
    return retry !== undefined;
  };
  while (fail());
  expect([waits.length, waits[0], waits.at(-1), link]).toEqual([
    13,
    125,
    512_000,
    { ...off, lostBecause: 'The cloud was not reached in time' },
  ]);
  for (let i = 0; i < 3; i++) {
    link = { ...link, autoReconnectTimeout: 100 };
    fail();
  }
  expect(waits.slice(13)).toEqual([200, 200, 200]);
});
