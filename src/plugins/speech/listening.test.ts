import { expect, test } from 'vitest';
import { begin, step, type Effects, type Heard, type ListeningOptions } from './listening.ts';

const phrase = (transcript: string, isFinal = true) => ({ transcript, confidence: 1, isFinal });
const [ciao, maybe] = [phrase('ciao'), phrase('ciao a', false)];
const start = { type: 'start' } as const;
const end = { type: 'end' } as const;
const result = { type: 'result', phrases: [ciao, maybe] } as const satisfies Heard;

const cases: [string, ListeningOptions, Heard[], answers: unknown[], reports: unknown[]][] = [
  ['a sentence', {}, [start, result, { type: 'speechend' }, end], [{ result: ['ciao'] }], [[ciao]]],
  ['guesses', { interimResults: true }, [start, result, end], [{ result: ['ciao'] }], [[ciao, maybe]]],
  [
    'a microphone that is refused',
    {},
    [{ type: 'error', error: 'not-allowed' }, end],
    [{ error: 'not-allowed' }, { error: 'Permission denied' }, { result: [] }],
    [],
  ],
  ['without an end', { continuos: true }, [start, result, end], [], [[ciao]]],
  ['until silence', { timeOut: 9 }, [start, result, end], [{ result: ['ciao'] }], [[ciao]]],
  ['refused, until silence', { timeOut: 9 }, [end], [{ error: 'Permission denied' }], []],
];

test.each(cases)('%s', (_, options, events, answers, reports) => {
  let listening = begin(options);
  const effects: Effects[] = [];
  for (const event of events) {
    const [next, effect] = step(listening, event);
    listening = next;
    effects.push(effect);
  }
  expect(effects.flatMap((effect) => effect.answers ?? [])).toEqual(answers);
  expect(effects.flatMap(({ report }) => (report ? [report] : []))).toEqual(reports);
  const waits = effects.filter(({ silence }) => silence === 'wait').length;
  expect(waits).toBe(options.timeOut ? events.length - 1 : 0);
});
