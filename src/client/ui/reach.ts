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

/** Takes it out of the keyboard's reach again. */
export function unreach(node: HTMLElement): void {
  if (node.getAttribute('role') === 'button') {
    for (const name of ['role', 'tabindex']) node.removeAttribute(name);
  }
  pressOf(node)?.remove();
}

/** The roles of a list's rows by that of the list: what counts in a group of radio buttons are only those. */
const rowRoles: Record<string, string> = { list: 'listitem', radiogroup: 'none' };

/** What screen readers are to take a list's row for that stands in the node; nothing when that is in no list. */
export const rowRole = (node: HTMLElement | null): string | undefined =>
  rowRoles[node?.closest('[role]')?.getAttribute('role') ?? ''];

/** Makes a list a group of radio buttons or the other way round, with the rows that it has. */
export function setListRole(list: HTMLElement, role: 'list' | 'radiogroup'): void {
  const rows = [...list.querySelectorAll('[role=listitem], [role=none]')];
  const own = rows.filter((row) => row.parentElement!.closest('[role]') === list);
  list.setAttribute('role', role);
  for (const row of own) row.setAttribute('role', rowRoles[role]!);
}

/** What the keyboard reaches by itself. */
const controls = 'button, input, select, textarea, a[href], [tabindex]';

/**
 * The same for a node on which the screen listens to clicks. What stands in a button is out of reach, and a list's row that is
 * one is no row any more. So a row, and whatever holds controls, has a button in it instead that bears the name of its heading.
 */
export function reachClicks(node: HTMLElement, names?: string[]): void {
  if (!names?.includes('onClick') || node instanceof HTMLButtonElement) return;
  const { parentElement: outer } = node;
  const role = rowRole(outer);
  reach(node, role);
  // Texts and icons, which hold no widgets, are not in the page yet.
  if (outer && !role && !watched.has(node)) watch(node);
}

function reach(node: HTMLElement, role?: string): void {
  unreach(node);
  if (!role && !holdsControls(node)) return actAsButton(node);
  if (role) node.setAttribute('role', role);
  const { id } = node.querySelectorAll(':is(h1, h2, h3, h4, h5, h6)[id]')[0] ?? node;
  // Alone, "Join" would not say what; the button of a chip does.
  for (const button of node.querySelectorAll('button[id]:not(ion-chip > *)')) {
    button.setAttribute('aria-labelledby', `${button.id} ${id}`);
  }
  const press = make('button', 'press');
  press.type = 'button';
  press.setAttribute('aria-labelledby', id);
  node.prepend(press);
}

const watched = new WeakSet<HTMLElement>();

/** Controls may come into a node later, even before its button, or go: it is reached by what it holds then. */
function watch(node: HTMLElement): void {
  watched.add(node);
  const changes = new MutationObserver(() => {
    const isWhole = node.getAttribute('role') === 'button';
    const press = pressOf(node);
    if (!isWhole && !press) return; // it is out of reach on purpose
    if (holdsControls(node) ? press === node.firstElementChild : isWhole) return;
    const { activeElement: focused } = document;
    reach(node);
    if (focused && (focused === node || focused === press))
      (pressOf(node) ?? node).focus({ preventScroll: true });
    changes.takeRecords();
  });
  changes.observe(node, { childList: true, subtree: true, attributeFilter: ['href', 'tabindex'] });
}

/** The button by which the keyboard presses what can't be one as a whole. */
const pressOf = ({ children }: HTMLElement): HTMLElement | undefined =>
  ([...children] as HTMLElement[]).find(({ className }) => className === 'press');

const holdsControls = (node: HTMLElement): boolean =>
  [...node.children].some(
    (child) => child.className !== 'press' && (child.matches(controls) || child.querySelector(controls)),
  );

/** Like `reachClicks`, for a link, which the keyboard reaches by itself while it has an address. */
export function reachLink(node: HTMLElement, names?: string[]): void {
  if (!names?.includes('onClick')) return;
  if (!node.hasAttribute('href')) reachClicks(node, names);
  const addresses = new MutationObserver(() => {
    if (node.hasAttribute('href')) unreach(node);
    else reachClicks(node, names);
  });
  addresses.observe(node, { attributeFilter: ['href'] });
}
