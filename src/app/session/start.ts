import type { Waiting } from '../../shared/coroutine.ts';
import { log } from '../../server/core/process/log.ts';
import { LinkFailure } from '../../server/sync/sync-cmd.ts';
import { CVDB } from '../documents/registry.ts';
import type { Utente } from '../documents/utente.ts';
import { votesPerYear } from '../rules/votes.ts';
import { uploadedAddress } from '../services/file-address.ts';
import type { ClubSession } from '../session.ts';
import { forgetLogin, storedLogin } from './credentials.ts';
import { connectToCloud } from './link.ts';
import { enter, refuse } from './login.ts';

/** The tabs of Home, counted from the left. */
const noticeBoard = 4;

/** Begins the session of a member who has logged in before, or of a visitor. */
export function* start(app: ClubSession): Waiting<void> {
  app.NumVoti = votesPerYear;
  if (app.runsLocally()) connectToCloud(app);
  app.PathFiles = uploadedAddress(app, '');
  app.TabAttivoHome = noticeBoard;
  const { main } = app; // without a screen the client can show no alert
  try {
    const stored = storedLogin(app);
    if (!stored || !(yield* logInAgain(app, stored))) main.push('Intro');
  } finally {
    app.theme['gmapKey'] = `key=${app.getParameter('gmapKey') ?? ''}`;
    app.theme['mapTiles'] = `tiles=${encodeURIComponent(app.getParameter('mapTiles') ?? '')}`;
    app.smartObjectMessages = {};
    app.defineSmartObjectMessages();
    app.customizeSmartObjectMessages();
  }
}

function* logInAgain(app: ClubSession, { email, token }: { email: string; token: string }): Waiting<boolean> {
  let member: Utente | null = null;
  try {
    member = yield* CVDB.Accesso.verificaTokenAccesso(app, email, token);
    // Else the next start would be refused, too. Once the refusal is closed, another tab may have kept a new login already.
    if (!member) forgetLogin(app);
  } catch (error) {
    if (error instanceof LinkFailure) return yield* logInAgain(app, { email, token });
    log('WARN', `The stored login could not be checked: ${String(error)}`, 'ClubSession.onStart');
  }
  if (member) return yield* enter(app, member);
  yield* refuse(app);
  return false;
}
