import { publish } from '../../src/server/core/namespace.ts';
import { state } from '../../src/server/core/process/state.ts';
import { Session, setSessionClass } from '../../src/server/core/session/session.ts';
import type { Definition, HandlersOf } from '../../src/server/core/ui/definition.ts';
import { screen } from '../../src/server/core/ui/view.ts';

/** An app whose users may write what they think of it. */

const tree = [
  { class: 'Button', name: 'write', innerText: 'Write to us', _on: { onClick: 'ask' } },
] as const satisfies readonly Definition[];

class Home extends screen(tree) implements HandlersOf<typeof tree> {
  ask(): void {
    this.app.feedback.newFeedback({ description: 'I like it' });
  }
}
publish('Test.Home', Home);

class FeedbackSession extends Session {
  override onStart(): void {
    this.feedback.enabled = true;
    this.show(Home);
  }
  override defineStyle(): void {
    this.device.sendViewport();
  }
}
setSessionClass(FeedbackSession);
state.info = { id: 'feedback-test', appName: 'Test' };
