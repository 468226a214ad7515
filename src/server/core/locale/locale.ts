import { publish } from '../namespace.ts';
import type { Session } from '../session/session.ts';

/** Time zone and formats of a session. */
export class Locale {
  readonly app: Session;
  declare timeZone: string | undefined;
  constructor(app: Session) {
    this.app = app;
  }
}
publish('Locale', Locale);
