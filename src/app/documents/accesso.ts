import type { Waiting } from '../../shared/coroutine.ts';
import { publish } from '../../server/core/namespace.ts';
import type { Session } from '../../server/core/session/session.ts';
import { documentOf } from './club-document.ts';
import { cloud } from './cloud.ts';
import type { Utente } from './utente.ts';

/** Logging in without a password: the cloud gives a token to whoever has proved to be a member. */
export class Accesso extends documentOf(null, {
  remote: ['creaTokenAccesso', 'verificaTokenAccesso', 'chiudiAccesso'],
}) {
  /** A new token for the member who is logged in on this connection; for anybody else it fails. */
  static *creaTokenAccesso(app: Session, member: Utente): Waiting<string> {
    return yield* cloud.creaTokenAccesso(app, member);
  }
  /** The member with that e-mail and token, who is logged in from now on; null when they don't fit. */
  static *verificaTokenAccesso(app: Session, email: string, token: string): Waiting<Utente | null> {
    return yield* cloud.verificaTokenAccesso(app, email, token);
  }
  /** Ends the member's token and login. */
  static *chiudiAccesso(app: Session): Waiting<void> {
    yield* cloud.chiudiAccesso(app);
  }
}
publish('CVDB.Accesso', Accesso);
