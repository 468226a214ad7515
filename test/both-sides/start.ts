import { state } from '../../src/server/core/process/state.ts';
import { Session, setSessionClass } from '../../src/server/core/session/session.ts';

/** A test's app is one screen. */
export function startWith(screen: Parameters<Session['show']>[0]): void {
  setSessionClass(
    class extends Session {
      override onStart(): void {
        this.show(screen);
      }
    },
  );
  state.info = { id: 'test' };
}
