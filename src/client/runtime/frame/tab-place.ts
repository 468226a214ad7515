/**
 * A field that gives up the focus, as after Enter, is where the tab key goes on from. Safari forgets the place and begins at
 * the top of the page, so it is shown there again when the key comes.
 */
export function keepTabPlace(signal: AbortSignal): void {
  let left: Element | undefined;
  const listen = <K extends keyof DocumentEventMap>(
    type: K,
    listener: (event: DocumentEventMap[K]) => void,
  ): void => document.addEventListener(type, listener, { capture: true, signal });
  listen('focusout', ({ target }) => (left = target as Element));
  listen('focusin', () => (left = undefined));
  listen('mouseup', () => (left = undefined)); // where somebody has pressed is a place of its own
  listen('keydown', ({ code, shiftKey }) => {
    if (code === 'Tab' && left?.isConnected && document.activeElement === document.body)
      begin(left, shiftKey);
  });
}

/** The focus goes on from where the node that had it last has left the page. */
function begin(at: Element, backwards: boolean): void {
  const mark = document.createElement('span');
  mark.tabIndex = -1;
  at[backwards ? 'before' : 'after'](mark);
  const hush = (event: Event): void => event.stopImmediatePropagation(); // no widget has the focus
  for (const type of ['focus', 'focusin']) document.addEventListener(type, hush, true);
  mark.focus({ preventScroll: true });
  for (const type of ['focus', 'focusin']) document.removeEventListener(type, hush, true);
  mark.remove();
}
