import { publish } from '../../namespace.ts';
import type { Session } from '../../session/session.ts';
import type { View } from '../view.ts';

/** What a rule sheet sets. */
export interface Rule {
  /** The names on the way from the view to the holder of the property. */
  element: string[];
  value: unknown;
  /** Only the first value: the app may change it. */
  default?: boolean;
}

/** The rule sheets of a session. */
export class ACS {
  readonly app: Session;
  constructor(app: Session) {
    this.app = app;
  }
  getRules(): void {}
  applyRules(view: View): void {
    view.applyRules();
  }
}
publish('ACS', ACS);
