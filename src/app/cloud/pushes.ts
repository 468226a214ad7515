import type { Waiting } from '../../shared/coroutine.ts';
import { log } from '../../server/core/process/log.ts';
import type { Session } from '../../server/core/session/session.ts';
import type { PushMessage } from '../../server/device/cloud.ts';
import { afterCommit } from '../../server/documents/transaction.ts';
import { CVDB } from '../documents/registry.ts';
import type { PushFlag } from '../rules/memo-types.ts';
import { databaseOf, lockMembers, sql, together } from './sql.ts';

/** A member, and the phone on which pushes reach that member. */
interface Recipient {
  member: string;
  token: string;
  /** The pushes that the member had not looked at then. */
  badge: number;
}

interface Push {
  message: PushMessage;
  recipients: Recipient[];
}

/** What goes out when the session's transaction has ended well. */
const outgoing = new WeakMap<Session, Push[]>();

export function* pushToMembers(app: Session, wish: PushFlag, message: PushMessage): Waiting<void> {
  const recipients = yield* sql<Recipient>(
    app,
    `select IDUtente as member, max(TokenNotifiche) as token, coalesce(max(Badge), 0) as badge
      from Dispositivi join Utenti on Utenti.Codice = IDUtente where ${wish}
      group by IDUtente having count(*) = 1 and trim(max(TokenNotifiche)) <> ''`,
  );
  if (!recipients.length) return;
  const delivery = afterCommit(databaseOf(app), () => {
    const pushes = outgoing.get(app);
    if (pushes) return void pushes.push({ message, recipients });
    outgoing.set(app, [{ message, recipients }]);
    return deliver(app);
  });
  if (delivery) yield* delivery;
}

/** Counts all pushes in one statement and hands them over. What they tell of is stored, so they leave also uncounted. */
function* deliver(app: Session): Waiting<void> {
  const pushes = outgoing.get(app)!;
  outgoing.delete(app);
  const members = pushes.flatMap(({ recipients }) => recipients.map(({ member }) => member));
  let badges = new Map<string, number>();
  try {
    badges = yield* raiseBadges(app, members);
  } catch (error) {
    log('WARN', `Pushes were not counted: ${String(error)}`, 'CVDB.Utils');
  }
  for (const { message, recipients } of pushes) {
    for (const { member, token, badge: known } of recipients) {
      const badge = (badges.get(member) ?? known) + 1;
      badges.set(member, badge);
      CVDB.Utils.InviaNotifica(app, { ...message, badge }, token);
    }
  }
}

/**
 * Adds one for each time that a member is named, and gives what the members had before. Their phones may store any number, and one
 * that grew too large for its column would end the counting for all.
 */
function* raiseBadges(app: Session, members: string[]): Waiting<Map<string, number>> {
  let rows: { member: string; before: number }[] = [];
  yield* together(app, function* () {
    yield* lockMembers(app, members);
    rows = yield* sql(
      app,
      `with pushed as (select member, count(*) as pushes from unnest($1::text[]) as member group by member)
      update Utenti set Badge = least(coalesce(Badge, 0) + pushes, 2147483647) from pushed where Codice = member
        returning member, Badge - pushes as before`,
      members,
    );
    return true;
  });
  return new Map(rows.map(({ member, before }) => [member, before]));
}
