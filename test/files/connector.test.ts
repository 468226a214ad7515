/*
 * Runs the shared file cases on a RemoteFS whose other end is an in-process connector over a
 * NodeDriver in a temporary folder. A request leaves through the replaced host.send, is kept in
 * `sent`, is carried out by `serve`, and its reply returns through RemoteFS.handleResponse. The
 * tests share `disk`, `remote` and `sent`; besides the cases they look at the shape of a request,
 * at whole-file copies and at a connector that disconnects.
 */
import { mkdtemp, mkdir, rm } from 'node:fs/promises';
import os from 'node:os';
import path from 'node:path';
import { afterAll, beforeAll, describe, expect, test } from 'vitest';
import type { Waiting } from '../../src/shared/coroutine.ts';
import type { ConnectorReply, ConnectorRequest } from '../../src/shared/wire/parent-message.ts';
import { host, setHost } from '../../src/server/core/host.ts';
import type { FS } from '../../src/server/fs/fs.ts';
import { NodeDriver } from '../../src/server/fs/node/node-driver.ts';
import { RemoteFS } from '../../src/server/fs/remote-fs.ts';
import { connector } from './connector.ts';
import { cases, runCases } from './operations.ts';
import { outcome } from './outcome.ts';

describe('a file system behind a connector', () => {
  // Taken before beforeAll replaces the host, so that afterAll can put it back.
  const before = host;
  let root: string;
  let disk: FS;
  let remote: RemoteFS;
  const sent: ConnectorRequest[] = [];

  beforeAll(async () => {
    root = await mkdtemp(path.join(os.tmpdir(), 'files-'));
    await mkdir(path.join(root, 'files'));
    disk = new NodeDriver({ rootPath: root });
    const serve = connector(disk.storage, (reply) => RemoteFS.handleResponse(reply));
    setHost({
      ...before,
      send(message) {
        if (message.type !== 'ccm') return;
        sent.push(message.cnt);
        // Requests for `far` and `other` stay unanswered, which keeps the operations of the last
        // test waiting.
        if (message.cnt.conn === 'office') void serve(message.cnt);
      },
    });
    remote = new RemoteFS({ id: 's1' }, 'office://papers', 'key');
  });
  afterAll(async () => {
    setHost(before);
    await rm(root, { recursive: true });
  });

  test('does with files what a server does', async () => {
    const results = await runCases(remote);
    const byName = (of: (i: number) => unknown) =>
      Object.fromEntries(cases.map(({ name }, i) => [name, of(i)]));
    expect(byName((i) => results[i])).toEqual(byName((i) => cases[i]!.gives));
  });

  test('says which connector, which of its file systems and which operation it means', async () => {
    // The cases before have filled the list; once emptied, its first entry is the request of this
    // write.
    sent.length = 0;
    await outcome(remote.file('a.txt').write(new Uint8Array([1]), 0));
    const { cbid, ...data } = sent[0]!.data;
    expect(cbid).toHaveLength(24);
    // `sent` holds the request before the connector turns it into JSON, so the two last arguments
    // are still undefined, not null.
    expect({ ...sent[0], data }).toEqual({
      conn: 'office',
      type: 'remoteCmd',
      key: 'key',
      data: {
        cmd: 'write',
        cid: remote.id,
        fs: 'papers',
        args: [{ _t: 'file', path: 'a.txt' }, { _t: 'buffer', data: 'AQ==' }, 0, undefined, undefined],
      },
    });
  });

  test('copies whole files both ways, of any size', async () => {
    for (const size of [0, 262_144, 600_000]) {
      // A period of 251 does not line up with pieces whose size is a power of two: byte 262_144 is
      // 100, not 0, so a misplaced piece would show.
      const content = new Uint8Array(size).map((_, i) => i % 251);
      const from = disk.file('from');
      await disk.storage.createFile(from);
      await disk.storage.write(from, content);
      await disk.storage.close(from);
      await outcome(from.put(remote.file('there')));
      await outcome(remote.file('there').put(disk.file('back')));
      const back = disk.file('back').readSync() as Uint8Array;
      expect(Buffer.compare(back, content)).toBe(0);
    }
    expect(await outcome(remote.file('there').put())).toEqual(new Error('Destination file cannot be null'));
  });

  test('a connector that goes away ends what waits for it, each operation in its own way', async () => {
    const far = new RemoteFS({ id: 's1' }, 'far://x', '');
    const other = new RemoteFS({ id: 's1' }, 'other://x', '');
    const works: Waiting<unknown>[] = [
      far.file('a').remove(),
      far.file('a').readAll(),
      far.file('a').exists(),
      far.url('http://a/').get(),
    ];
    // outcome calls run at once, so the operations are under way before the disconnect below.
    const results = Promise.all(works.map((work) => outcome(work)));
    let isAnswered = false;
    void outcome(other.file('a').exists()).then(() => (isAnswered = true));
    // Gathering the arguments of the callback shows that it gets the error and nothing else.
    const named = new Promise((resolve) =>
      far.deleteFile(far.file('a'), (...answer: unknown[]) => resolve(answer)),
    );

    const gone: ConnectorReply = { type: 'disconnect', data: { name: 'far' } };
    RemoteFS.handleDisconnect(gone);
    const lost = new Error('Remote connector disconnected');
    // exists answers false and a request gives a response that holds the error; the other two
    // throw.
    expect(await results).toEqual([lost, lost, false, { error: lost }]);
    expect(await named).toEqual([lost]);
    expect(isAnswered).toBe(false);
  });
});
