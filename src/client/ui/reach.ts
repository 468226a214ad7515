import { make } from './make.ts';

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

/** Whether screen readers would take what stands in the node for a row of a list. */
export const isInList = (node: HTMLElement | null): boolean =>
  node?.closest('[role]')?.getAttribute('role') === 'list';

/**
 * The same for a node on which the screen listens to clicks. What stands in a button is out of reach, and a list's row that is
 * one is no row any more. So a row, and whatever holds controls, has a button in it instead that bears the name of its heading.
 */
export function reachClicks(node: HTMLElement, names?: string[]): void {
  if (!names?.includes('onClick') || node instanceof HTMLButtonElement) return;
  const isRow = isInList(node.parentElement);
  if (!isRow && !node.querySelectorAll('button, input, [tabindex]').length) return actAsButton(node);
  if (isRow) node.setAttribute('role', 'listitem');
  const { id } = node.querySelectorAll(':is(h1, h2, h3, h4, h5, h6)[id]')[0] ?? node;
  // Alone, "Join" would not say what.
  for (const button of node.querySelectorAll('button[id]')) {
    button.setAttribute('aria-labelledby', `${button.id} ${id}`);
  }
  const press = make('button', 'press');
  press.type = 'button';
  press.setAttribute('aria-labelledby', id);
  node.prepend(press);
}

/** The same for a link, which the keyboard reaches by itself as soon as it has an address. */
export function reachLink(node: HTMLElement, names?: string[]): void {
  if (node.hasAttribute('href')) return;
  reachClicks(node, names);
  if (node.getAttribute('role') !== 'button') return;
  const addresses = new MutationObserver(() => {
    addresses.disconnect();
    for (const name of ['role', 'tabindex']) node.removeAttribute(name);
  });
  addresses.observe(node, { attributeFilter: ['href'] });
}
