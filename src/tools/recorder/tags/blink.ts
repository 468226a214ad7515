/*
 * Finds the nodes of all results first, then switches their marks together. The promise resolves
 * after 6 turns of 400 ms, about 2.4 seconds, and the recorder waits for it.
 */
import type { AppFrame } from '../../host/app-frame.ts';
import type { TagResult } from '../messages.ts';
import { getOpenedPopup, markedNode, marks, type Picked } from './marks.ts';

/**
 * Has to be even: marks go on in turns 0, 2 and 4 and off in 1, 3 and 5, so none stay behind.
 */
const turns = 6;
const turnTime = 400;

/** Lets the checked elements show three times what was found there. */
export async function blink(frame: AppFrame, results: TagResult[]): Promise<void> {
  const shown = results.flatMap(({ elId: id, error }) => {
    const own = frame.client!.eleMap[id]?.domObj as HTMLElement | undefined;
    const domObj = own ?? (id === 'popup' ? getOpenedPopup(frame) : undefined);
    return domObj ? { node: markedNode(frame, { id, domObj } satisfies Picked), error } : [];
  });
  for (let turn = 0; turn < turns; turn++) {
    await new Promise((passed) => setTimeout(passed, turnTime));
    for (const { node, error } of shown)
      for (const mark of error ? [...marks, 'error'] : marks) node.classList.toggle(mark, turn % 2 === 0);
  }
}
