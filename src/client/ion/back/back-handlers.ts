import type { MainFrame } from '../../runtime/frame/main-frame.ts';

/**
 * The one road of every "back": the phone's key, the browser's button and a page's own button all end in the frame's history,
 * which tells the server side. Then the family asks who takes it, in a fixed order; listeners on the window would run in the order
 * in which they were registered, whatever lies on top.
 */

/** True when the "back" is taken and nobody else may have it. */
export type BackHandler = (event: Event) => boolean;

/** Who is asked first. */
const stages = ['popups', 'navigation'] as const;
export type BackStage = (typeof stages)[number];

const handlers: Record<BackStage, BackHandler[]> = { popups: [], navigation: [] };

/** Adds a handler; of one stage the latest is asked first. The result takes it away. */
export function handleBack(stage: BackStage, handler: BackHandler): () => void {
  handlers[stage].unshift(handler);
  return () => {
    handlers[stage] = handlers[stage].filter((known) => known !== handler);
  };
}

/** Lets the handlers take a "back" that the history has announced, or one that stands in for it. True when one has. */
export function goBack(event: Event): boolean {
  return stages.some((stage) => handlers[stage].some((handler) => handler(event)));
}

export function listenForBack(frame: MainFrame): void {
  frame.goBack = goBack;
}
