import type { AppFrame } from '../../host/app-frame.ts';

/** Lies over the app while its elements are picked, or while a replay works it. The app looks for it by its id. */
const id = 'tagPanel';

export const veilOf = ({ window }: AppFrame): HTMLElement | null =>
  window?.document.getElementById(id) ?? null;

/** Whoever replays a test must not press anything; whoever picks elements sees that the app stands still. */
export function layVeil({ window }: AppFrame, isSeen: boolean): HTMLElement {
  const { document } = window!;
  const veil = document.createElement('div');
  veil.id = id;
  // Nothing outside an open dialog can be pressed.
  const dialog = [...document.querySelectorAll('dialog[open]')].at(-1);
  Object.assign(veil.style, {
    position: dialog ? 'fixed' : 'absolute',
    inset: '0',
    zIndex: '1000',
    background: isSeen ? 'rgb(0 0 0 / 20%)' : 'transparent',
  });
  (dialog ?? document.getElementById('app-ui')!).append(veil);
  return veil;
}
