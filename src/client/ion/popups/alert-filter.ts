import { make } from '../../ui/make.ts';
import { words } from '../../runtime/words.ts';

/** The search bar over the options of an alert box. */

/** 0: at the start of the label, 1: at the start of a later word, 2: anywhere. */
export type SearchMode = 0 | 1 | 2;

export function itemMatches(label = '', text = '', mode: SearchMode): boolean {
  if (!text) return true;
  const [where, what] = [label.toLowerCase(), text.toLowerCase()];
  if (mode === 0) return where.startsWith(what);
  if (mode === 1) return where.includes(` ${what}`);
  return mode === 2 && where.includes(what);
}

/** Which of the labels stay: those that match in the strictest way in which any of them does. */
export function filterLabels(labels: string[], text: string): boolean[] {
  const found = ([0, 1, 2] as const).map((mode) => labels.map((label) => itemMatches(label, text, mode)));
  return found.find((matches) => matches.includes(true)) ?? labels.map(() => false);
}

/** Makes a search bar for the options of the box into which it is put. */
export function createAlertSearchbar(text: string | boolean = true): HTMLElement {
  const field = make('input', 'searchbar-input');
  field.type = 'text';
  field.placeholder = field.ariaLabel = typeof text === 'string' ? text : words.search;
  const clear = make('button', 'searchbar-clear-icon disable-hover button button-clear');
  clear.type = 'button';
  clear.setAttribute('aria-label', words.clear);
  const icon = make('div', 'searchbar-search-icon');
  icon.style.marginLeft = '0px';
  const bar = make('ion-searchbar', '', make('div', 'searchbar-input-container', icon, field, clear));

  const find = (selector: string): HTMLElement[] => [
    ...(bar.closest('ion-alert')?.querySelectorAll<HTMLElement>(selector) ?? []),
  ];
  const filter = (): void => {
    bar.classList.toggle('searchbar-has-value', field.value !== '');
    const options = find('.alert-tappable');
    const stay = filterLabels(
      options.map((option) => option.getAttribute('label') ?? ''),
      field.value,
    );
    options.forEach((option, place) => (option.hidden = !stay[place]));
  };
  field.addEventListener('input', filter);
  field.addEventListener('keyup', ({ key }) => {
    if (key === 'Enter') field.blur(); // closes the phone's keyboard
  });
  field.addEventListener('focus', () => {
    bar.classList.add('searchbar-has-focus');
    // The box keeps its size while options are hidden.
    const [group] = find('.alert-radio-group, .alert-checkbox-group');
    if (!group) return;
    const { offsetHeight, offsetWidth } = group;
    Object.assign(group.style, { height: `${offsetHeight}px`, width: `${offsetWidth}px` });
  });
  field.addEventListener('blur', () => bar.classList.remove('searchbar-has-focus'));
  clear.addEventListener('mousedown', (event) => event.preventDefault()); // the field keeps the focus
  clear.addEventListener('click', () => {
    field.value = '';
    filter();
  });
  return bar;
}
