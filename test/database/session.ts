import moment from 'moment-timezone';
import type { DatabaseSession } from '../../src/server/database/model/session.ts';

/** A session as far as a database object sees it, in a zone that is not the test's own. */
export function databaseSession(more: Partial<DatabaseSession> = {}): DatabaseSession {
  const timeZone = 'Asia/Tokyo';
  return {
    id: 'S1',
    locale: { timeZone, moment: (value) => moment.tz(value as Date, timeZone) },
    sendCommands() {},
    getDefaultInstance: () => undefined,
    runsLocally: () => false,
    ...more,
  };
}
