import type { Waiting } from '../../shared/coroutine.ts';
import { Refusal } from '../../server/documents/refusal.ts';
import type { SaveStep } from '../../server/documents/types.ts';
import { CVDB } from '../documents/registry.ts';
import type { Utente } from '../documents/utente.ts';
import { passwordText } from '../rules/credential.ts';
import { refusals } from '../rules/refusals.ts';
import { vlRuolo, vltTipoNotifica } from '../values/club-lists.ts';
import { makeCredential } from './credential.ts';
import { letIn, provedCode } from './login.ts';
import { logoAddress } from './mails.ts';
import { limited } from './pace.ts';
import { lock, sql } from './sql.ts';
import { takeNote } from './tokens.ts';

/** The credential that a new member has got, until the row is stored: a second attempt must not hash the hash. */
const hashed = new WeakMap<Utente, string>();

export function* saveMember(member: Utente, { phase }: SaveStep): Waiting<void> {
  const isNew = member.inserted && !member.deleted;
  member.Email = (member.Email?.toLowerCase() || null) as string; // the column refuses a member without one
  if (phase === 'beforeSave') {
    yield* takeNote(member.app!);
    if (isNew) setUp(member);
    if (isNew || member.getOriginalValue('Email') !== member.Email) yield* claimEmail(member);
    if (member.Disclaimer && !member.DataAccettazione) member.DataAccettazione = now(member);
  }
  if (phase === 'afterSave' && isNew) yield* welcome(member);
}

const now = (member: Utente): Date => member.app!.locale.now().toDate();

function setUp(member: Utente): void {
  Object.assign(member, {
    DataIscrizione: now(member),
    UltimoAccesso: now(member),
    Attivo: true,
    Tessera: null,
    Ruolo: vlRuolo.Gruppo,
    NotifUtenti: false,
    NotifPartecipa: false,
    NotifMercha: true,
    NotifEventi: true,
    NotifGiri: false,
    NotifNews: true,
    NotifVideo: false,
    NotifPrenota: false,
  });
  if (hashed.get(member) === member.Password) return;
  const typed = passwordText(member.Password).trim();
  if (!typed) throw new Refusal(refusals.noPassword);
  member.Password = makeCredential(typed);
  hashed.set(member, member.Password);
}

/** Until the transaction ends, nobody else takes this e-mail. */
function* claimEmail(member: Utente): Waiting<void> {
  yield* lock(member.app!, 'Email', member.Email);
  const others = yield* sql(
    member.app!,
    'select 1 from Utenti where Email = $1 and Codice <> $2',
    member.Email,
    member.Codice,
  );
  if (others.length) throw new Refusal(refusals.emailTaken);
}

export function* setTessera(member: Utente): Waiting<void> {
  const [row] = yield* sql<{ last: number | null }>(member.app!, 'select max(Tessera) as last from Utenti');
  member.Tessera = (row?.last ?? 0) + 1;
}

/** Until the transaction ends, nobody else takes a card. */
function* claimCard(member: Utente): Waiting<void> {
  const app = member.app!;
  yield* lock(app, 'Tessera');
  yield* member.setTessera();
  yield* sql(app, 'update Utenti set Tessera = $1 where Codice = $2', member.Tessera, member.Codice);
}

function* welcome(member: Utente): Waiting<void> {
  const app = member.app!;
  const { Codice, Email } = member;
  yield* limited(app, { what: 'announcement', tooMany: () => false }, () =>
    CVDB.Utils.createMemo(app, Codice, vltTipoNotifica.Utente, Codice),
  );
  yield* member.inviaCredenziali(Email, ['@@logo@@', '%%username%%'], [logoAddress(), Email]);
  yield* claimCard(member); // last, or others who sign up would wait for this letter
  member.afterCommit(() => {
    if (!provedCode(app)) letIn(app, member);
  });
}
