import type { Waiting } from '../../shared/coroutine.ts';
import { state } from '../../server/core/process/state.ts';
import { CVDB } from '../documents/registry.ts';
import type { Utente } from '../documents/utente.ts';
import type { ClubSession } from '../session.ts';

/** The two cookies with which a member is logged in the next time: the e-mail, and a token in place of the password. */
const emailCookie = 'cvrem';
const tokenCookie = 'cvrpw';
/** Where the club is reached by https, a browser never sends them without. */
const lasting = () => ({ exdays: 9999, secure: state.serverUrl?.startsWith('https:') === true });

export function storedLogin({ cookies }: ClubSession): { email: string; token: string } | undefined {
  const [email, token] = [cookies[emailCookie], cookies[tokenCookie]];
  return email && token ? { email: String(email), token: String(token) } : undefined;
}

/** Keeps the login of the member with a new token, which replaces the one of this device. */
export function* keepLogin(app: ClubSession, member: Utente): Waiting<void> {
  const token = yield* CVDB.Accesso.creaTokenAccesso(app, member);
  app.setCookie(emailCookie, member.Email, lasting());
  app.setCookie(tokenCookie, token, lasting());
}

export function forgetLogin(app: ClubSession): void {
  for (const name of [emailCookie, tokenCookie]) app.setCookie(name, '', lasting());
}
