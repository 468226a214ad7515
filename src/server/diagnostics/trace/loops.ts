import type { DTTItem } from './dtt-item.ts';
import { debugCycles } from './types.ts';

/** Loops of instrumented code: after some iterations of one, its request takes no more items until the loop ends. */

export function countIteration(item: DTTItem): void {
  const request = item.parent;
  const loops = (request.loops ??= []);
  const known = loops.find(
    (loop) => loop.item.objid === item.objid && loop.item.parentItem === item.parentItem,
  );
  if (!known) {
    loops.push({ item, cnt: 1, filter: false });
    return;
  }
  known.cnt++;
  if (known.filter || known.cnt <= debugCycles) return;
  known.filter = known.item.filter = true;
  request.loopFilter = (request.loopFilter ?? 0) + 1;
}

export function endLoop(id: string, parentItem: DTTItem | undefined): void {
  const request = parentItem?.parent;
  const last = request?.loops?.at(-1);
  if (!last || last.item.objid !== id || last.item.parentItem !== parentItem) return;
  request!.loops!.pop();
  if (last.filter) request!.loopFilter!--;
}
