import type { View } from '../../../server/core/ui/view.ts';

const loads = new WeakMap<View, Map<string, number>>();

/**
 * Begins a load of something that a screen shows. The result tells, after each wait, whether there is still a use for it:
 * no newer load of the same has begun, and the screen is open.
 *
 *     const isNewest = newest(this, 'eventi');
 *     const events = yield* CVDB.Evento.loadCollection(this.app);
 *     if (!isNewest()) return;
 */
export function newest(screen: View, what: string): () => boolean {
  const own = loads.get(screen) ?? new Map<string, number>();
  loads.set(screen, own);
  const number = (own.get(what) ?? 0) + 1;
  own.set(what, number);
  return () => own.get(what) === number && Boolean(screen.app.eleMap[screen.id]);
}
