import type { AppFrame } from '../../host/app-frame.ts';

/** Marks on elements of the app: what is picked, and what a replay has found there. */

export const marks = ['markablearea', 'mark-selected'];

/** An element of the app, or the popup that stands open, which is none. */
export interface Picked {
  id: string;
  name?: string;
  domObj: HTMLElement;
}

/** A field is marked with its label, when it has one. */
export const markedNode = ({ client }: AppFrame, { id, domObj }: Picked): HTMLElement =>
  (client!.Utils['getRelatedDomObj']!(id) as HTMLElement | undefined) ?? domObj;

const popups = ['.alert-wrapper', '.popover-content', '.action-sheet-container', '.loading-wrapper'];

export function getOpenedPopup({ window }: AppFrame): HTMLElement | undefined {
  for (const popup of popups) {
    const node = window!.document.querySelector<HTMLElement>(popup);
    if (node) return node;
  }
  return undefined;
}
