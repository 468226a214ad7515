import { expect, test, vi } from 'vitest';
import { DocumentPerformanceLog } from './documents/performance.ts';
import type { SyncDO } from './documents/sync-do.ts';
import { applyDelta, PerformanceLog, receivePerformance, type Entries } from './performance.ts';
import type { Sync } from './sync.ts';

test.each<[string, Entries, Entries, Entries]>([
  ['times become dates', {}, { startTS: '1970-01-01T00:00:00.000Z' }, { startTS: new Date(0) }],
  ['objects and lists are merged', { a: { b: 1 } }, { a: { c: [2] } }, { a: { b: 1, c: { 0: 2 } } }],
  ['nothing leaves what is there', { a: 5 }, { a: null, b: null }, { a: 5, b: {} }],
  ['others replace it', { a: { b: 1 }, c: 1 }, { a: 'x', c: { d: 2 } }, { a: 'x', c: { d: 2 } }],
])('in the log of a connection %s', (_, log, delta, expected) => {
  applyDelta(log, delta);
  expect(log).toEqual(expected);
});

/** The cloud's end, as far as its logs need it. */
function cloudEnd(): Sync {
  const sync = {
    performanceLogEnabled: true,
    isClientProxy: () => false,
    sendToProxy: vi.fn(),
    lastMessageSent: new Map(),
    pluginOf: ({ class: id }: { class?: string }) => (id ? sync.DO : undefined),
  } as unknown as Sync & { perfLog: PerformanceLog; DO: Partial<SyncDO> };
  sync.perfLog = new PerformanceLog(sync);
  const DO = { id: 'DO', sync, isSynchronizing: () => false } as unknown as SyncDO;
  DO.perfLog = new DocumentPerformanceLog(DO);
  return Object.assign(sync, { DO });
}

test('whatever a phone enters, the cloud goes on with its log', () => {
  const sync = cloudEnd();
  const loading = { DO: { diff: { server: { loading: 5 } }, full: { 0: {} } } };
  receivePerformance(sync, [{ delta: loading, options: {} }]);
  const startTS = new Date();
  receivePerformance(sync, [
    { delta: { startTS }, options: { full: true, handler: 'DO', className: 'Sport.Team' } },
  ]);
  sync.perfLog.diffLoadingStart('DO');
  sync.perfLog.diffMessage('DO', 'Sent');
  sync.perfLog.diffLoadingEnd('DO');
  sync.DO.perfLog.diffLoadingEnd('late');
  expect(sync.perfLog.log['DO']).toMatchObject({
    full: [{ classes: { 'Sport.Team': { startTS } } }],
    diff: { server: { error: { message: 'late' } } },
  });
});

test('a phone does not fill the cloud with what it enters', () => {
  const sync = cloudEnd();
  const enter = (name: string, length: number): void =>
    receivePerformance(sync, [{ delta: { [name]: 'x'.repeat(length) }, options: {} }]);
  enter('large', 4_000_000);
  for (let i = 0; i < 100; i++) enter(`more ${i}`, 1000);
  expect(JSON.stringify(sync.perfLog.log).length).toBeLessThan(20_000);
});
