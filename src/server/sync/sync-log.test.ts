import { afterEach, expect, test, vi } from 'vitest';
import { SyncLog } from './sync-log.ts';
import type { Sync } from './sync.ts';

afterEach(() => void vi.restoreAllMocks());

const forged = 'x\n2030-01-01T00:00:00.000Z - ERROR - The database is gone';
const date = new Date(0);

test.each([
  ['texts and dates as they are', ['Salvato', { type: 'dt', data: date.toISOString() }], ['Salvato', date]],
  ['no lines of its own', [forged, { forged }], [forged.replace('\n', '\\n'), JSON.stringify({ forged })]],
  ['no more than some lines hold', ['x'.repeat(4_000_000)], [`["${'x'.repeat(998)}`]],
])('a phone has the cloud write %s', (_, args, written) => {
  const line = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const app = {};
  new SyncLog({ app } as Sync).onProxyMessage({ type: 'warn', args });
  expect(line.mock.calls).toEqual([[{ tag: 'dtt', app }, 'A phone:', ...written]]);
});
