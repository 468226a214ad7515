import type { Waiting } from '../../shared/coroutine.ts';
import { everySession } from '../../server/core/process/sessions.ts';
import { later } from '../../server/core/process/turns.ts';
import type { Session } from '../../server/core/session/session.ts';
import { CVDB } from '../documents/registry.ts';
import type { Utente } from '../documents/utente.ts';
import { readCredential } from '../rules/credential.ts';
import type { ClubSession } from '../session.ts';
import { drawToken, fits, makeCredential } from './credential.ts';
import { databaseOf, sql } from './sql.ts';

/**
 * Whom a cloud session has proved to be a member: by a password, by a token, or because the member has just signed up on
 * it. Nothing that a phone says of itself counts.
 */

const proofs = new WeakMap<Session, string>();

export const prove = (app: Session, code: string): void => void proofs.set(app, code);
export const provedCode = (app: Session): string | undefined => proofs.get(app);

/** The proved member as the database has it now: a role may have been taken away meanwhile. */
export function* provedMember(app: Session): Waiting<Utente | null> {
  const code = proofs.get(app);
  return code ? yield* CVDB.Utente.loadByKey(app, code, { cache: true }) : null;
}

// ---- Tokens: a phone keeps one to log in without the password. Here only their salted hashes are kept. ----

const ready = new Set<unknown>();

/** The table is made when it is first used. */
function* tokens<R>(app: Session, text: string, ...parameters: unknown[]): Generator<unknown, R[], any> {
  const place: unknown = databaseOf(app).options;
  if (!ready.has(place)) {
    yield* sql(app, makeTable);
    ready.add(place);
  }
  return yield* sql<R>(app, text, ...parameters);
}
const makeTable = `do $$ begin
  create table if not exists z_accesso (
    member char(24) not null, hash varchar(80) not null, date timestamptz not null default now()
  );
exception when unique_violation then null; -- another session makes it at this moment
end $$`;

/** A session's newest token, until its next call shows that it has arrived. */
const arriving = new WeakMap<Session, { member: string; hash: string }>();

/** The session has called again, so it has its new token: the ones before it end. */
export function* takeNote(app: Session): Waiting<void> {
  const token = arriving.get(app);
  if (!token) return;
  arriving.delete(app);
  yield* endFormer(app, token.member, token.hash);
}

/** A browser that opens several pages at once keeps one of their new tokens, and nobody knows which. */
const endFormer = (app: Session, member: string, hash: string) =>
  tokens(
    app,
    `delete from z_accesso where member = $1
      and date < (select date from z_accesso where hash = $2) - interval '1 minute'`,
    member,
    hash,
  );

export function* creaTokenAccesso(app: Session, member: Utente): Waiting<string> {
  yield* takeNote(app);
  const code = proofs.get(app);
  if (!code || code !== member?.Codice) throw new Error('Credenziali non valide');
  const token = drawToken();
  const hash = makeCredential(token);
  yield* tokens(app, 'insert into z_accesso (member, hash) values ($1, $2)', code, hash);
  arriving.set(app, { member: code, hash });
  return token;
}

/** Such pages also show the same token, which the first of them replaces: it is good for another minute. */
const shown = new Map<string, { hash: string; until: number }[]>();

const justShown = (member: string) =>
  (shown.get(member) ?? []).filter(({ until }) => until > performance.now());

export function* verificaTokenAccesso(app: Session, email: string, token: string): Waiting<Utente | null> {
  const member = yield* memberByEmail(app, email);
  if (!member) return null;
  const rows = yield* tokens<{ hash: string }>(
    app,
    'select hash from z_accesso where member = $1 order by date desc',
    member.Codice,
  );
  const recent = justShown(member.Codice);
  const known = [...rows, ...recent].find(({ hash }) => fits(readCredential(hash), String(token)));
  if (!known) return null;
  if (rows.includes(known)) {
    shown.set(member.Codice, [...recent, { hash: known.hash, until: performance.now() + 60_000 }]);
  }
  if (known === rows[0]) yield* endFormer(app, member.Codice, known.hash);
  prove(app, member.Codice);
  return member;
}

export function* chiudiAccesso(app: Session): Waiting<void> {
  const code = proofs.get(app);
  proofs.delete(app);
  arriving.delete(app);
  if (code) yield* endTokens(app, code);
}

function* endTokens(app: Session, member: string): Waiting<void> {
  shown.delete(member);
  yield* tokens(app, 'delete from z_accesso where member = $1', member);
}

/** After a change of the password only the session that has made it stays logged in. Browsers leave the member's screens. */
export function* endOtherLogins(app: Session, member: string): Waiting<void> {
  everySession((other) => {
    if (other === app || proofs.get(other) !== member) return;
    proofs.delete(other);
    if ((other as ClubSession).Utente) later(other, () => void (other as ClubSession).logOut());
  });
  arriving.delete(app);
  yield* endTokens(app, member);
}

// ---- Passwords ----

export function* memberByEmail(app: Session, email: string): Waiting<Utente | null> {
  const Email = String(email ?? '').toLowerCase();
  return Email ? yield* CVDB.Utente.loadByKey(app, { Email }) : null;
}
