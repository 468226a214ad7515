/*
 * Builds the popup as a list of checkboxes, one for each property, and reports each change to the
 * caller through `options.change`. The caller keeps the checked properties; the popup only holds
 * their names, for the count on its button. The choice of favourites lives in the module, so it
 * carries over from one popup to the next while the page stays open.
 */
import { make } from '../../../client/ui/make.ts';
import { placeBeside } from './placement.ts';

/** The popup in which somebody checks the properties whose values a later test must find again. */

export interface CheckedProperty {
  name: string;
  value?: string;
}

export interface PropertyPopup {
  /** What the element is called; some have no name. */
  title: string | undefined;
  props: Record<string, unknown>;
  /** Checked already. */
  checked: readonly CheckedProperty[];
  change(property: CheckedProperty, isChecked: boolean): void;
  confirm(): void;
}

/** The latest choice comes first: the next popup begins with it. */
const favourites = ['innerText', 'innerHTML', 'content'];

/** The tools' own marks are no part of an element's classes. */
function shownClasses(value: unknown): string | undefined {
  // The `className` of an SVG element is an object that holds its text in `baseVal`.
  const text = typeof value === 'object' && value ? (value as { baseVal?: unknown }).baseVal : value;
  const own = String(text ?? '')
    .replace('markablearea', '')
    .replace('mark-selected', '')
    .trimEnd();
  // `btn markablearea mark-selected` gives `btn`; with the marks alone there is no value to check.
  return own.trim() ? own : undefined;
}

function textOf(name: string, value: unknown): string | undefined {
  if (name === 'className') return shownClasses(value);
  return value === undefined || typeof value === 'string' ? value : JSON.stringify(value);
}

const id = 'test-properties-popup';

export const closePropertyPopup = (): void => document.getElementById(id)?.remove();

export function openPropertyPopup(options: PropertyPopup, beside: DOMRect): void {
  closePropertyPopup();
  const count = make('b', 'test-confirm-badge');
  const confirm = make('button', 'test-properties-popup-confirm off', 'Confirm', count);
  confirm.id = 'confirmButton';
  count.id = 'confirmBadge';
  confirm.addEventListener('click', () => options.confirm());
  const title = make('span', 'test-properties-popup-title', options.title || 'No name');
  const list = make('div', 'dropdown-test-options');
  list.id = 'test-properties-list';
  const header = make('header', '', title, confirm);
  const popup = make('div', `overlay overlay-rightclick active ${id}`, header, make('hr', ''), list);
  popup.id = id;
  const checked = new Set(options.checked.map(({ name }) => name));
  const showCount = (): void => {
    count.textContent = checked.size ? String(checked.size) : '';
    confirm.classList.toggle('on', checked.size > 0);
    confirm.classList.toggle('off', !checked.size);
  };

  // The rows are appended in this order, so an index into `names` also finds the row in
  // `list.children`.
  const names = Object.keys(options.props).toSorted();
  for (const name of names) {
    const value = textOf(name, options.props[name]);
    const box = make('input', 'dropdown-test-item-checkbox');
    box.type = 'checkbox';
    box.checked = checked.has(name);
    const text = make('span', 'dropdown-test-item-name', `${name}: ${value}`);
    text.title = String(value);
    const change = (): void => {
      if (box.checked) {
        // Checking `content` turns the favourites into `content`, `innerText`, `innerHTML`.
        // Unchecking leaves their order alone.
        checked.add(name);
        const known = favourites.indexOf(name);
        if (known >= 0) favourites.splice(known, 1);
        favourites.unshift(name);
      } else checked.delete(name);
      options.change(value === undefined ? { name } : { name, value }, box.checked);
      showCount();
    };
    box.addEventListener('change', change);
    list.append(make('label', 'dropdown-test-item btn', box, text));
  }
  // Has to come before the click and the measuring: a checkbox outside the document fires no
  // `change`, and a popup outside it measures zero.
  document.body.prepend(popup);
  // Only an element with nothing checked gets a proposal: the first favourite that it has. It is
  // clicked rather than set, so that the caller hears of it as well.
  const preferred = checked.size ? undefined : favourites.find((name) => names.includes(name));
  // Outside the page a press would change nothing.
  if (preferred) list.children[names.indexOf(preferred)]!.querySelector('input')!.click();
  // Needed when nothing was clicked above, and before the measuring, as the count can change the
  // popup's size.
  showCount();
  const place = placeBeside(document.body.getBoundingClientRect(), beside, popup.getBoundingClientRect());
  popup.style.left = `${place.left}px`;
  popup.style.top = `${place.top}px`;
}
