/*
 * Tests the index and the trace files of sessions on real files in the log folder of a test
 * process, from the bytes of one slot to purges, a full disk and live debugging. Sessions write in
 * the background through the shared queue, so the tests wait with `eventually` or queue an empty
 * task before they read. The index test must put its file in place before the process first writes
 * a record, because the number of slots is read from disk at that moment.
 */
import { readFileSync, writeFileSync, existsSync } from 'node:fs';
import { open, type FileHandle } from 'node:fs/promises';
import path from 'node:path';
import { expect, test, vi } from 'vitest';
import {
  eventually,
  recordedSession,
  useProcess,
  type Recorded,
} from '../../../../test/diagnostics/session.ts';
import { sent } from '../../../../test/setup/session.ts';
import { DTT } from './dtt.ts';
import { DTTRequest } from './dtt-request.ts';
import { fileWork } from './file-work.ts';
import { recordIn, slotOf, slotSize, type SessionRecord } from './slots.ts';
import type { Delivery } from './types.ts';

const folder = path.join(useProcess(), 'files/private/log');
const index = path.join(folder, 'index0.json');

const ago = (days: number): Date => new Date(Date.now() - days * 86_400_000);
const record = (sessionID: string, start: Date, more: Partial<SessionRecord> = {}): SessionRecord => ({
  sessionID,
  buildVersion: '0',
  start,
  updated: start,
  ...more,
});

/** What the index holds, slot by slot. */
function slots(): (Partial<SessionRecord> | undefined)[] {
  const bytes = readFileSync(index);
  return Array.from({ length: bytes.length / slotSize }, (_, i) =>
    recordIn(bytes.subarray(i * slotSize, (i + 1) * slotSize)),
  );
}
const ids = (): (string | undefined)[] => slots().map((slot) => slot?.sessionID);

/**
 * A failure arrives as a text in `done`, so this promise resolves in either case and the tests
 * compare its value.
 */
const purge = (options: object = {}): Promise<string | undefined> =>
  new Promise((done) => DTT.purgeSessionsInfo(options, done));

/** A session with an automatic trace. */
function traced(name: string): Recorded {
  // Name and id are the same text here: the id names the trace file, and the name lets the session
  // be written at all.
  const session = recordedSession(name, name);
  session.dttobj.enableDttTrace = true;
  return session;
}

test('a name too long for its slot loses its end', () => {
  // A pair takes four bytes in JSON, two for the è and two for the escaped quote, so 500 pairs are
  // far beyond 512 bytes. Asking for 80 pairs, or 320 bytes, also proves that the cut doesn't take
  // much more than it must.
  const slot = slotOf(record('s', new Date(0), { sessionName: 'è"'.repeat(500) }));
  expect(slot).toHaveLength(slotSize);
  expect(recordIn(slot)!.sessionName).toMatch(/^(è"){80,}/);
});

test('the index and the files of traced sessions, over the life of a process', async () => {
  // What earlier runs have left: a session of its time, an old one with a trace, a slot that was never written.
  const old = path.join(folder, 'dtt_old.json');
  writeFileSync(old, '{},');
  // 29 and 31 days lie on either side of the default limit of 30. With the zeroed slot behind them
  // the file has 1536 bytes, so the records of this process start at slot 3.
  const left = [record('young', ago(29)), record('old', ago(31), { dttFile: true })].map(slotOf);
  writeFileSync(index, Buffer.concat([...left, new Uint8Array(slotSize)]));

  const [anna, , nobody] = [traced('anna'), traced('berta'), recordedSession(undefined, 'nobody')];
  // This session has an id but no name, and so it gets neither a record nor a file, in spite of
  // its trace.
  nobody.dttobj.enableDttTrace = true;
  anna.dttobj.addItem('', DTT.ItemTypeMap.INFO, 'not for a file');
  anna.dttobj.addWarning('o', 'careful');
  await eventually(() => expect(ids()).toEqual(['young', 'old', undefined, 'anna', 'berta']));
  expect(slots()[3]).toMatchObject({ buildVersion: '1@test', sessionName: 'anna', warnings: 1 });

  // The close of a request, and a result that comes after it.
  const { dttobj: trace } = anna;
  const request = trace.currRequest!;
  request.close();
  trace.addException(request.items[0] ?? '', new Error('late'));
  trace.currRequest!.close();
  nobody.dttobj.addWarning('o', 'careful');
  nobody.dttobj.currRequest!.close();
  const file = path.join(folder, 'dtt_anna.json');
  await eventually(() => {
    const entries = JSON.parse(`[${readFileSync(file, 'utf8').slice(0, -1)}]`) as Delivery[];
    const items = entries.map(({ req }) => DTTRequest.load(req).items).flat();
    expect(items.map((item) => item.params![0]!._v)).toEqual(['careful', 'late']);
    // The exception comes after the close, yet its item carries the id of the first request and
    // goes on with its numbers.
    expect(items.map((item) => item.getID())).toEqual([1, 2].map((n) => `ite-${request.id}-${n}`));
  });
  expect(existsSync(path.join(folder, 'dtt_nobody.json'))).toBe(false);

  // A purge moves the records of this process, and later changes find their new places.
  const messages: string[] = [];
  expect(await purge({ logFn: (_: string, text: string) => messages.push(text) })).toBeUndefined();
  // The zeroed slot is number 2 and begins at 2 * 512 = 1024.
  expect(messages).toEqual([`Error while reading DTT index file (read: ${index}): empty block at pos 1024`]);
  expect([ids(), existsSync(old)]).toEqual([['young', 'anna', 'berta'], false]);
  // The purge has moved anna from slot 3 to 1 and left three slots, so carla gets slot 3. With a
  // stale number, anna's change would be written to that same slot.
  anna.dttobj.addWarning('o', 'again');
  traced('carla');
  await eventually(() => expect(ids()).toEqual(['young', 'anna', 'berta', 'carla']));
  expect(slots()[1]).toMatchObject({ exceptions: 1, warnings: 2, dttFile: true });

  const before = readFileSync(index);
  // One purge is awaited before the next, since a call during another returns at once. Neither
  // finds work: nothing is old any more, and worker 7 has no index.
  expect([await purge(), await purge({ workerIdx: 7 })]).toEqual([undefined, undefined]);
  expect(await purge({ beforeDate: 'some day', logFn() {} })).toBe('some day is no date');
  expect(readFileSync(index)).toEqual(before);
  // With tomorrow as the limit each session is old. An index that keeps nothing is deleted, not
  // written empty.
  await purge({ beforeDate: ago(-1) });
  expect([existsSync(index), existsSync(file)]).toEqual([false, false]);
});

test('a full disk leaves the file as it was', async () => {
  const { dttobj: trace } = traced('full');
  const file = path.join(folder, 'dtt_full.json');
  const warn = async (text: string): Promise<void> => {
    trace.addWarning('', text);
    trace.currRequest!.close();
    // The queue takes turns, so this empty task ends only after the append that the close has
    // queued.
    await fileWork.run(() => {});
  };
  await warn('before');
  const before = readFileSync(file, 'utf8');
  // The class of file handles can't be imported as a value, so an open handle is needed to reach
  // its prototype. A spy there also catches handles that are opened later.
  const handle = await open(file);
  const write = vi.spyOn(Object.getPrototypeOf(handle) as FileHandle, 'write');
  await handle.close();
  // An appending write has null as its position. It leaves half an entry behind before it fails,
  // so the file is as before only if that half is taken back.
  write.mockImplementation(async function (this: FileHandle, ...[, , , position]: unknown[]) {
    if (position === null) await this.appendFile('{"half');
    throw new Error('no space left on device');
  });
  await warn('lost');
  expect(readFileSync(file, 'utf8')).toBe(before);
  write.mockRestore();
  await warn('after');
  expect(JSON.parse(`[${readFileSync(file, 'utf8').slice(0, -1)}]`)).toHaveLength(2);
});

test('live debugging begins with what the file has, and goes back to the file', async () => {
  const session = traced('a/../b');
  const { dttobj: trace } = session;
  trace.addWarning('', 'before');
  trace.currRequest!.close();
  trace.currRequest = null;
  session.fireParameterChange('enableDtt', '', session.id);
  // The stored trace comes as one JSON text, and a live request as a delivery object, so `content`
  // may be either.
  const news = (): { content: string | Delivery }[] =>
    sent.filter((message) => message.type === 'dtt' && message.sid === session.id) as never;
  await eventually(() => expect(news()).toHaveLength(1));
  expect(JSON.parse(news()[0]!.content as string)).toMatchObject([{ appid: 'app' }]);
  trace.currRequest!.close();
  expect((news()[1]!.content as Delivery).req).toContain('*** start live debug session ***');
  session.fireParameterChange('enableDtt', session.id, '');
  expect([trace.enabled, trace.traceEnabled]).toEqual([true, true]);
  // The slashes of the id are encoded, so the file stays in the log folder; sending it has not
  // removed it.
  expect(existsSync(path.join(folder, 'dtt_a%2F..%2Fb.json'))).toBe(true);
});

// Pieces of the filter are not trimmed: ' ros' passes because the name has a space before Rossi.
test.each([
  ['', 'Anna Rossi', true],
  ['x, ros', 'Anna Rossi', true],
  ['x,ros', 'Anna Rossi', true],
  ['x', 'Anna Rossi', false],
  ['', undefined, false],
])('the filter %j and the session %j', (filter, name, isWritten) => {
  const session = recordedSession(name);
  vi.spyOn(session, 'getParameter').mockReturnValue(filter);
  expect(session.dttobj.canTraceSession()).toBe(isWritten);
  // A warning lets a session through that the filter has refused, but not one without a name.
  session.dttobj.warnCount = 1;
  expect(session.dttobj.canTraceSession()).toBe(Boolean(name));
});
