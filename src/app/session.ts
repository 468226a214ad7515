import { Session } from '../server/core/session/session.ts';
import { publish } from '../server/core/namespace.ts';
import { Welcome } from './screens/welcome.ts';
import { setUpSession } from './session-setup.ts';

/** The club's session. */
export class ClubSession extends Session {
  override initSession(): void {
    setUpSession(this);
  }
  override onStart(): void {
    this.show(Welcome);
  }
  override defineStyle(): void {
    if (this.styleDefined) return;
    this.styleDefined = true;
    this.sendCommands([{ id: 'loadStyle', cnt: { css: '', svg: [], req: {}, theme: this.theme } }]);
    this.device.sendViewport();
  }
}
publish('ClubSession', ClubSession);
