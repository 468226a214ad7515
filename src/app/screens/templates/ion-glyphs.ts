import { publish } from '../../../server/core/namespace.ts';
import type { Session } from '../../../server/core/session/session.ts';

/** Design tools look for a class of this name in the family; it has nothing to do. */
export class IonGlyphs {
  declare readonly app: Session;

  constructor(app: Session, _data?: unknown) {
    this.app = app;
  }
}
publish('Ion.IonGlyphs', IonGlyphs);
