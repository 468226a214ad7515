import { Session } from '../server/core/session/session.ts';
import { publish } from '../server/core/namespace.ts';
import { Welcome } from './screens/welcome.ts';

/** The club's session. */
export class ClubSession extends Session {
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
