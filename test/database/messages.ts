import { expect, test, vi } from 'vitest';
import { Database } from '../../src/server/database/database.ts';
import type { StoredMessage } from '../../src/server/database/sync/store.ts';
import { outcome } from '../setup/waiting.ts';

const ids = (messages: StoredMessage[]): unknown[] => messages.map(({ id }) => id);

/** What must hold of stored messages on every database. `open` gives a new object for a session with that channel. */
export function describeStoredMessages(open: (sync?: object) => Database): void {
  test('messages are stored, read, changed and deleted; the first row stays', async () => {
    Database.sequences = { A: 40 }; // a phone's session in this process has a table of the same name
    const db = open();
    const ts = new Date('2024-05-01T10:00:00Z');
    const message: StoredMessage = {
      uid: 'u'.repeat(24),
      sender: 's',
      device: 'd',
      topics: ['a'],
      body: { b: "'" },
      ts,
    };
    expect(await outcome(db.syncStoreMessage('A', { ...message, ttl: 3600 }))).toBe(true);
    const second: StoredMessage = { sender: 'other', body: 2, ts };
    await outcome(db.syncStoreMessage('A', second));
    expect(second.id).toBe(3);

    expect(await outcome(db.syncLoadMessages('A', { fromId: '2', toId: 2 }))).toEqual([
      { id: 2, ...message, ttl: 3600 },
    ]);
    expect(await outcome(db.syncLoadMessages('A', { fromId: 1, toId: 1 }))).toMatchObject([
      { id: 1, ts: null, body: null },
    ]);
    expect(ids(await outcome(db.syncLoadMessages('A', { expired: true })))).toEqual([2]);
    expect(ids(await outcome(db.syncLoadMessages('A', { notSenderId: 's', top: 5 })))).toEqual([3]);
    expect(await outcome(db.syncLoadMessages('A', { maxId: true }))).toEqual([{ id: 3 }]);
    expect(await outcome(db.syncStoredMessageCount('A'))).toBe(2);

    await outcome(db.syncUpdateMessage('A', { id: 1, body: 3 }));
    expect(await outcome(db.syncDeleteMessages('A', { expired: true }))).toBe(1);
    expect(await outcome(db.syncDeleteMessages('A', {}))).toBe(1);
    expect(await outcome(db.syncLoadMessages('A', {}))).toMatchObject([{ id: 1, body: 3 }]);

    await outcome(db.executeSQL("insert into z_syncA(body) values ('{')", false));
    await expect(outcome(db.syncLoadMessages('A', {}))).rejects.toThrow('Unable to read message with id=4: ');
  });

  test('sessions that store into a new handler at the same moment share its table', async () => {
    const messages: StoredMessage[] = [{ body: 1 }, { body: 2 }, { body: 3 }, { body: 4 }];
    const [one, two] = [open(), open()];
    const stored = await Promise.all(
      messages.map((message, i) => outcome((i % 2 ? one : two).syncStoreMessage('New', message))),
    );
    expect(stored).toEqual([true, true, true, true]);
    expect(new Set(ids(messages))).toEqual(new Set([2, 3, 4, 5]));
  });

  test('a table that was made in a transaction and rolled back is made again', async () => {
    const db = open();
    await outcome(db.beginTransaction());
    await outcome(db.syncStoreMessage('Undone', { body: 1 }));
    await outcome(db.rollbackTransaction());
    await outcome(db.beginTransaction());
    expect(await outcome(db.syncStoreMessage('Undone', { body: 2 }))).toBe(true);
    await outcome(db.commitTransaction());
    expect(await outcome(db.syncLoadMessages('Undone', { fromId: 2 }))).toMatchObject([{ body: 2 }]);
  });

  test('a handler name that is none fails without SQL', async () => {
    const db = open();
    const run = vi.spyOn(db, '_executeSQL');
    for (const name of ["x'; drop table a", 'a b', 'à']) {
      expect(await outcome(db.syncStoreMessage(name, {}))).toBe(false);
      await expect(outcome(db.syncDeleteMessages(name, {}))).rejects.toThrow('cannot be the name');
    }
    expect(run).not.toHaveBeenCalled();
  });

  test('a receiver gets every message that can be for it', async () => {
    const fireOnMessagesLoading = vi.fn((_: string, __: object, done: () => void) => done());
    const db = open({ fireOnMessagesLoading });
    const stored = [
      '*',
      'news',
      ['x', 'news'],
      'old',
      { team: 'A' },
      { team: ['B', 'A'] },
      { team: 'B' },
      {},
      { team: '*' },
      { team: 'A', zone: 1 },
      [{ team: 'C' }, { zone: 2 }],
    ];
    for (const topics of stored) await outcome(db.syncStoreMessage('T', { topics }));

    const cases: [receiver: unknown, gets: unknown[], misses: unknown[]][] = [
      ['*', stored, []],
      [undefined, stored, []],
      [['old', '*'], stored, []],
      ['news', ['*', 'news', ['x', 'news']], ['old', { team: 'A' }]],
      [{ team: 'A' }, ['*', { team: 'A' }, { team: ['B', 'A'] }, {}, { team: '*' }], [{ team: 'B' }, 'old']],
      [{ team: '*' }, [{ team: 'A' }, { team: 'B' }], ['old', 'news']],
      [{ team: ['A', 'C'], zone: 1 }, [{ team: 'A' }, { team: 'A', zone: 1 }, {}], [{ team: 'B' }]],
      [{ team: 'C', zone: 1 }, [[{ team: 'C' }, { zone: 2 }]], [{ team: 'A', zone: 1 }]],
    ];
    for (const [receiver, gets, misses] of cases) {
      const found = (await outcome(db.syncLoadMessages('T', { topics: receiver, fromId: 2 }))).map(
        ({ topics }) => topics,
      );
      expect(found).toEqual(expect.arrayContaining(gets));
      for (const topics of misses) expect(found).not.toContainEqual(topics);
    }
    expect(fireOnMessagesLoading).toHaveBeenCalledTimes(cases.length);
  });
}
