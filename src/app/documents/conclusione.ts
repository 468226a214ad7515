import type { Waiting } from '../../shared/coroutine.ts';
import { publish } from '../../server/core/namespace.ts';
import type { Session } from '../../server/core/session/session.ts';
import { documentOf } from './club-document.ts';
import { cloud } from './cloud.ts';

/** The end of an event, which the cloud stores as a whole: the event, who has taken part, and their counts of rides. */
export class Conclusione extends documentOf(null, { remote: ['concludi'] }) {
  /**
   * Takes the keys of the event and of its riders. False when nothing could be stored; then all is as before.
   *
   * @param again the caller knows that the event has been concluded: the ride counts once more
   */
  static *concludi(
    app: Session,
    evento: string,
    bikers: string[],
    nota: string | null,
    again: boolean,
  ): Waiting<boolean> {
    return yield* cloud.concludi(app, evento, bikers, nota, again);
  }
}
publish('CVDB.Conclusione', Conclusione);
