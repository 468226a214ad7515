import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { elementOf, FakeServer, nodeOf } from '../../../../test/setup/client.ts';

/** This page has no transitions, so the steps end by their time. */

let server: FakeServer;

beforeEach(() => {
  vi.useFakeTimers();
  server = new FakeServer();
  server.open({ id: 'a', class: 'Element', events: ['onEndAnimation'] });
});
afterEach(() => void vi.useRealTimers());

const step = (from: number, to: number): object => ({
  from: { style_opacity: from },
  to: { style_opacity: to },
  duration: 100,
});
const three = [step(0, 1), step(1, 2), step(2, 3)];

const play = (definition: object, command = 'playAnimation'): void =>
  server.send({ obj: 'a', id: command, cnt: JSON.stringify({ id: 'x', ...definition }) });

/** Each end as "segment", with "end" for the last and "stopped" for a stop. */
const ends = (): string[] =>
  server.events().map(({ content }) => {
    const { segment, final, stopped, id } = content as Record<string, unknown>;
    expect(id).toBe(stopped ? '' : 'x');
    return `${String(segment)}${final ? ' end' : ''}${stopped ? ' stopped' : ''}`;
  });

test.each([
  ['playAnimation', { segments: [step(0, 1)] }, ['-1 end'], '1'],
  ['playAnimation', { segments: [step(0, 1)], repetitions: 0 }, ['-1 end'], '1'],
  ['playAnimation', { segments: three, repetitions: 2 }, ['0', '1', '2', '0', '1', '-1 end'], '3'],
  ['revertAnimation', { segments: three, repetitions: 2 }, ['2', '1', '0', '2', '1', '-1 end'], '0'],
  ['playAnimation', { segments: [step(0, 1)], finalState: { style_opacity: 0.5 } }, ['-1 end'], '0.5'],
  ['playAnimation', { segments: three, autoreset: true }, ['0', '1', '-1 end'], '0'],
  ['playAnimation', { segments: [{ from: '', to: '', duration: 10 }] }, ['-1 end'], ''],
  ['playAnimation', { segments: [] }, [], ''],
  ['playAnimation', {}, [], ''],
])('%s of %j reports %j and leaves the opacity %s', (command, definition, reports, opacity) => {
  play(definition, command);
  vi.advanceTimersByTime(1000);
  expect(ends()).toEqual(reports);
  expect(nodeOf('a').style.opacity).toBe(opacity);
  expect(nodeOf('a').style.transitionProperty).toBe('');
});

test('a stop ends the running step and starts no other', () => {
  play({ segments: three });
  server.send({ obj: 'a', id: 'stopAnimation' });
  expect(ends()).toEqual(['0', '1 stopped']);
  expect(nodeOf('a').style.opacity).toBe('1');

  play({ segments: [step(0, 1)], finalState: { style_opacity: 0.5 } });
  server.send({ obj: 'a', id: 'stopAnimation' }, { obj: 'a', id: 'stopAnimation' });
  expect(ends()).toEqual(['-1 end']);
  expect(nodeOf('a').style.opacity).toBe('0.5');
  vi.advanceTimersByTime(1000);
  expect(ends()).toEqual([]);
});

test('an empty revert plays the last animation back; a pause holds it', () => {
  server.send({ obj: 'a', id: 'revertAnimation', cnt: '' });
  play({ segments: [step(0, 1)] });
  vi.advanceTimersByTime(50);
  server.send({ obj: 'a', id: 'pauseAnimation' });
  vi.advanceTimersByTime(1000);
  expect(ends()).toEqual([]);
  server.send({ obj: 'a', id: 'resumeAnimation' });
  vi.advanceTimersByTime(40);
  expect(ends()).toEqual([]);
  vi.advanceTimersByTime(20);
  expect(ends()).toEqual(['-1 end']);
  server.send({ obj: 'a', id: 'revertAnimation', cnt: '' });
  vi.advanceTimersByTime(100);
  expect(nodeOf('a').style.opacity).toBe('0');
});

test('whoever hears of the end may play again at once', () => {
  const a = elementOf('a');
  const endcallback = vi.fn(() => {
    if (endcallback.mock.calls.length < 3) a.currentAnimation!.play();
  });
  a.playAnimation({ segments: [step(0, 1)], endcallback });
  vi.advanceTimersByTime(1000);
  expect(endcallback).toHaveBeenCalledTimes(3);
  expect(ends()).toEqual([]);
});

test('an endless animation ends with its element', () => {
  play({ segments: [step(0, 1)], repetitions: 1e9 });
  vi.advanceTimersByTime(500);
  server.send({ obj: 'view', id: 'removeChild', cnt: 'a' });
  server.events();
  vi.advanceTimersByTime(500);
  expect(ends()).toEqual([]);
  expect(vi.getTimerCount()).toBe(0);
});
