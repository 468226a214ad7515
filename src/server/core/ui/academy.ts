import { publish } from '../namespace.ts';
import type { Session } from '../session/session.ts';

const target = 'app-academy';

/** Tells the page around the app, an exercise, whether a check has passed. */
export class Academy {
  static verifyOK(app: Session): void {
    app.sendCommands([{ obj: target, id: 'verifyOK' }]);
  }
  static verifyKO(app: Session, message?: string): void {
    app.sendCommands([{ obj: target, id: 'verifyKO', txt: message ?? '' }]);
  }
}
publish('Academy', Academy);
