import { findElemPos } from '../../runtime/lookups.ts';
import { appContainer } from '../../runtime/namespace.ts';
import { addLook } from '../../ui/look.ts';
import type { Option } from '../../ui/options.ts';
import { abs } from '../../runtime/addresses.ts';
import { getIconClass } from '../icons.ts';
import { coveredByKeyboard } from '../keyboard.ts';
import { make } from '../../ui/make.ts';
import { registerClickListener } from '../press.ts';
import { splitAround, type Span } from './place.ts';

/** The options that show above or below a field while somebody types in it. */

export interface Entry {
  option: Option;
  /** Its place among all options. */
  index: number;
  /** It has the field's value. */
  isChosen: boolean;
  /** The text itself, offered as a value. */
  isNew?: boolean;
}

export interface ComboOptions {
  id: string;
  /** What is darkened: nothing, the list's side of the field, or both. */
  backdrop: 'none' | 'combo' | 'all';
  choose(entry: Entry, event: MouseEvent): void;
  /** A press beside the list. */
  leave(): void;
}

/** Milliseconds in which a closed layer fades. */
const fadeTime = 250;

export class ComboLayer {
  readonly list: HTMLElement;
  entries: Entry[] = [];
  isOpen = false;
  /** The entry that the arrow keys have reached. */
  marked = -1;
  private readonly options: ComboOptions;
  private readonly root: HTMLElement;
  private readonly wrapper: HTMLElement;
  /** Darkens the other side of the field. */
  private readonly other: HTMLElement | undefined;
  private isAbove = false;
  private hiding?: ReturnType<typeof setTimeout>;

  constructor(options: ComboOptions) {
    this.options = options;
    const { id, backdrop } = options;
    this.list = make('ion-list');
    this.list.id = `${id}-options`;
    this.list.role = 'listbox';
    this.wrapper = make('div', 'modal-wrapper', this.list);
    this.root = this.drawLayer(backdrop !== 'none');
    this.root.append(this.wrapper);
    this.other = backdrop === 'all' ? this.drawLayer(true) : undefined;
    // The field keeps the focus, and phones their keyboard.
    this.wrapper.addEventListener('mousedown', (event) => event.preventDefault());
  }

  private drawLayer(hasBackdrop: boolean): HTMLElement {
    const layer = make('ion-modal', 'ion-modal-cmp show-page ion-autocomplete-cmp');
    if (hasBackdrop) {
      const backdrop = make('ion-backdrop');
      backdrop.addEventListener('touchmove', (event) => event.preventDefault(), { passive: false });
      backdrop.addEventListener('click', () => this.options.leave());
      layer.append(backdrop);
    }
    appContainer().append(layer);
    return layer;
  }

  /** Shows the layer beside the field, still without options. */
  open(anchor: HTMLElement): void {
    clearTimeout(this.hiding);
    this.isOpen = true;
    this.fill([]);
    const area = findElemPos(anchor.closest<HTMLElement>('ion-modal, ion-page') ?? appContainer());
    const field = findElemPos(anchor);
    const inSight = appContainer().clientHeight - coveredByKeyboard();
    const { isAbove, list, rest } = splitAround(field, {
      ...area,
      bottom: Math.min(area.bottom, inSight),
    });
    this.isAbove = isAbove;
    this.wrapper.classList.toggle('ion-autocomplete-up', isAbove);
    const place = (layer: HTMLElement | undefined, { top, height }: Span): void => {
      const width = field.right - field.left;
      const style = { top: `${top}px`, left: `${field.left}px`, width: `${width}px`, height: `${height}px` };
      if (layer) Object.assign(layer.style, style, { display: '' });
    };
    place(this.root, list);
    place(this.other, rest);
  }

  /** The first entry stands nearest to the field. */
  fill(entries: Entry[]): void {
    this.entries = entries;
    this.marked = -1;
    const items = entries.map((entry, place) => this.drawEntry(entry, place));
    this.list.replaceChildren(...(this.isAbove ? items.reverse() : items));
    this.root.classList.toggle('filled', entries.length > 0);
    this.wrapper.scrollTop = this.isAbove ? this.wrapper.scrollHeight : 0;
  }

  dim(on: boolean): void {
    for (const layer of [this.root, this.other]) layer?.classList.toggle('dimmed', on);
  }

  close(): void {
    if (!this.isOpen) return;
    this.isOpen = false;
    this.dim(false);
    this.root.classList.remove('filled');
    this.hiding = setTimeout(() => {
      for (const layer of [this.root, this.other]) if (layer) layer.style.display = 'none';
    }, fadeTime);
  }

  remove(): void {
    clearTimeout(this.hiding);
    this.isOpen = false; // a field that loses the focus as it goes chooses nothing
    this.root.remove();
    this.other?.remove();
  }

  /** Goes to the next entry, as it stands on the screen; gives its id. */
  mark(step: 1 | -1): string | undefined {
    const { length } = this.entries;
    if (!length) return undefined;
    const by = this.isAbove ? -step : step;
    const from = this.marked < 0 && by < 0 ? 0 : this.marked;
    this.marked = (from + by + length) % length;
    const items = this.list.querySelectorAll('.item');
    for (const item of items) item.classList.toggle('item-marked', item.id === this.idOf(this.marked));
    document.getElementById(this.idOf(this.marked))?.scrollIntoView({ block: 'nearest' });
    return this.idOf(this.marked);
  }

  private idOf(place: number): string {
    return `${this.options.id}-option-${place}`;
  }

  private drawEntry(entry: Entry, place: number): HTMLElement {
    const { option, index, isChosen, isNew } = entry;
    const label = make('ion-label', '', isNew ? `+${option.n}` : option.n);
    if (option.d) label.append(make('p', '', option.d));
    const cover = make('button', 'item-cover disable-hover item-cover-default');
    cover.type = 'button';
    cover.tabIndex = -1;
    cover.setAttribute('value', String(option.v ?? ''));
    cover.setAttribute('index', String(index));
    if (isNew) cover.setAttribute('new', '');
    const myClick = (event: MouseEvent): void => this.options.choose(entry, event);
    registerClickListener({ id: this.options.id, myClick }, cover);
    const icon = make('div', `radio-icon${isChosen ? ' radio-checked' : ''}`, make('div', 'radio-inner'));
    const input = make('div', 'input-wrapper', label, make('ion-radio', '', icon, cover));
    const inner = make('div', 'item-inner', ...drawPicture(option.src, isChosen), input);
    const item = make('ion-item', `item item-radio${isChosen ? ' item-radio-checked' : ''}`, inner);
    item.id = this.idOf(place);
    item.role = 'option';
    item.ariaSelected = String(isChosen);
    if (option.s) addLook(item, option.s);
    if (option.s?.includes(':')) addLook(label, option.s);
    return item;
  }
}

function drawPicture(source: string | undefined, isChosen: boolean): HTMLElement[] {
  if (!source) return [];
  const isIcon = source.startsWith('ion:');
  const picture = isIcon
    ? make('ion-icon', `item-icon ${getIconClass(source.slice(4))}`)
    : make('ion-avatar');
  picture.setAttribute('item-left', '');
  if (isIcon && isChosen) picture.setAttribute('primary', '');
  if (!isIcon) {
    const image = make('img');
    image.alt = '';
    image.src = abs(source);
    picture.append(image);
  }
  return [picture];
}
