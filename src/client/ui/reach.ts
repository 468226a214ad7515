const listening = new WeakSet<HTMLElement>();

/** Lets the keyboard reach and press a node that is no button by nature. */
export function actAsButton(node: HTMLElement): void {
  node.setAttribute('role', 'button');
  node.tabIndex = 0;
  if (listening.has(node)) return;
  listening.add(node);
  node.addEventListener('keydown', (event) => {
    if (event.target !== node || (event.key !== 'Enter' && event.key !== ' ')) return;
    event.preventDefault();
    node.dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true }));
  });
}

/**
 * The same for a node on which the screen listens to clicks. Controls inside a button would be out of reach, so a node with
 * some only takes the focus.
 */
export function reachClicks(node: HTMLElement, names?: string[]): void {
  if (!names?.includes('onClick') || node instanceof HTMLButtonElement) return;
  actAsButton(node);
  if (node.querySelectorAll('button, input, [tabindex]').length) node.removeAttribute('role');
}
