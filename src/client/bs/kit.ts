import jquery from 'jquery';
import '../wrappers/jquery.ts'; // the kit looks for it on the page
import 'bootstrap';
import { noteOpening, pressCounts } from '../runtime/frame/touches.ts';
import { family } from '../ui/family.ts';
import { holdFocus } from '../ui/hold-focus.ts';

/** The scripts of the grid kit. The widgets hand it nodes, never ids: what it looks up by an id must be a CSS name. */

interface Plugins {
  tooltip(command?: 'destroy'): void;
  popover(command?: 'destroy'): void;
  modal(command: 'show' | 'hide'): void;
  collapse(command: 'show' | 'hide' | { toggle: false; parent: string | undefined }): void;
  carousel(command: SlideCommand): void;
  data(name: string): unknown;
  removeData(name: string): void;
  triggerHandler(event: string): void;
  on(event: string, listener: (event: Event) => void): void;
  one(event: string, listener: (event: Event) => void): void;
  off(event: string): void;
}

const kit = (node: HTMLElement): Plugins => jquery(node) as Plugins;

/** What the kit shows beside a node when somebody points at it or presses it; it reads the node's attributes. */
export type Hint = 'tooltip' | 'popover';

/** Writes one of the attributes that the kit reads of a hint, or takes it away. The kit would remember the first for good. */
export function setHintOption(node: HTMLElement, name: string, text?: string): void {
  if (text === undefined) node.removeAttribute(`data-${name}`);
  else node.setAttribute(`data-${name}`, text);
  kit(node).removeData(name);
  kit(node).data(name);
}

export function startHint(node: HTMLElement, hint: Hint): void {
  kit(node)[hint]();
  if (hint === 'tooltip') node.title = ''; // the kit takes over the first only: the browser would show the next one, too
}

/** What the kit keeps at a node with a hint. */
interface HintState {
  inState: object;
  /** What stands in the page; made when it is first shown. */
  $tip?: { removeClass(name: string): void };
  hide(): void;
}
const stateOf = (node: HTMLElement, hint: Hint): HintState | undefined =>
  kit(node).data(`bs.${hint}`) as HintState | undefined;

export const hasHint = (node: HTMLElement, hint: Hint): boolean => Boolean(stateOf(node, hint));

/** Takes it off the page until somebody asks for it again. Nobody can leave a node that has hidden. */
export function closeHint(node: HTMLElement, hint: Hint): void {
  const state = stateOf(node, hint);
  if (!state) return;
  state.inState = { click: false, hover: false, focus: false };
  state.hide();
}

/** At once: one that faded could be ended a second time before it has gone. */
export function endHint(node: HTMLElement, hint: Hint): void {
  stateOf(node, hint)?.$tip?.removeClass('fade');
  kit(node)[hint]('destroy');
}

/** Runs the code whenever the kit tells that event of the node itself. */
export function onKit(node: HTMLElement, event: string, code: (event: Event) => void): void {
  kit(node).on(event, (told) => {
    if (told.target === node) code(told);
  });
}

// ---- Dialogs ----

interface Kit {
  fn: { modal: { Constructor: { prototype: { enforceFocus: () => void } } } };
}
// The kit would take the focus from whatever opens above a dialog, such as a question of another family.
(jquery as unknown as Kit).fn.modal.Constructor.prototype.enforceFocus = () => {};

/** The open dialogs with their places in the pile. */
const shown = new Map<HTMLElement, number>();

/** Escape counts once: not when something in the dialog has used it, nor for a native dialog below. */
function onKeyDown(event: KeyboardEvent): void {
  if (event.key !== 'Escape') return;
  const menu = (event.currentTarget as HTMLElement).querySelector('.open');
  if (menu) {
    menu.querySelectorAll<HTMLElement>('[data-toggle]')[0]?.focus();
    closeMenus();
  }
  if (menu || event.defaultPrevented || event.repeat || event.isComposing) event.stopImmediatePropagation();
  event.preventDefault();
}

/** A second tap on what has opened the dialog would close it again. */
function guardPress(event: Event): void {
  const target = event.target as Element;
  const isKits = target === event.currentTarget || target.closest('[data-dismiss], .bootbox');
  if (isKits && !pressCounts(event)) event.stopPropagation();
}

/** Shows a dialog over the page, which takes the focus. When it has gone, whoever closed it, the code runs. */
export function showModal(node: HTMLElement, then?: () => void): void {
  // Above all that could cut it off. Keys and gestures are heard there.
  family.popupPlaces().at(-1)!.append(node);
  node.removeAttribute('aria-hidden');
  node.setAttribute('aria-modal', 'true');
  node.addEventListener('keydown', onKeyDown);
  node.addEventListener('click', guardPress, { capture: true });
  const releaseFocus = holdFocus(node);
  const level = Math.max(-1, ...shown.values()) + 1;
  shown.set(node, level);
  kit(node).one('hidden.bs.modal', () => {
    releaseFocus();
    shown.delete(node);
    node.style.zIndex = '';
    if (shown.size) document.body.classList.add('modal-open'); // the kit thinks that it was the only one
    then?.();
  });
  kit(node).modal('show');
  // The kit lays all on the same two layers, where the lower dialog would cover what greys it.
  const { $backdrop } = kit(node).data('bs.modal') as { $backdrop: { get(place: 0): HTMLElement } | null };
  node.style.zIndex = String(1050 + 20 * level);
  if ($backdrop) $backdrop.get(0).style.zIndex = String(1040 + 20 * level);
  noteOpening(node);
}

export const hideModal = (node: HTMLElement): void => kit(node).modal('hide');

// ---- What folds ----

/** Opens or folds a part of the page. In a group, which a selector names, the others fold when one opens. */
export function fold(node: HTMLElement, open: boolean, parent?: string): void {
  if (node.classList.contains('collapsing')) {
    // The kit takes no orders while it moves.
    kit(node).one('shown.bs.collapse hidden.bs.collapse', () => fold(node, open, parent));
    return;
  }
  kit(node).collapse({ toggle: false, parent });
  kit(node).collapse(open ? 'show' : 'hide');
}

// ---- Menus ----

const page = kit(document as unknown as HTMLElement);

/** Closes the menus that the kit has opened. */
export const closeMenus = (): void => page.triggerHandler('click.bs.dropdown.data-api');

// The kit closes them at clicks elsewhere, but widgets that listen to clicks keep those from the top of the page.
document.addEventListener(
  'click',
  ({ target }) => {
    if (document.querySelector('.open') && !(target as Element).closest('.open')) closeMenus();
  },
  true,
);

// ---- Slides ----

/** A number is the place of a slide; the first is 0. */
export type SlideCommand = 'next' | 'prev' | 'cycle' | 'pause' | number;

/** What the kit tells when another slide shows. */
export interface Slid {
  direction: string;
  relatedTarget: HTMLElement;
}

interface Carousel {
  options: Record<string, unknown>;
  sliding: boolean | null;
  $element: { find(selector: string): unknown };
  getItemIndex(item: unknown): number;
  to: (this: Carousel, place: number | string) => void;
}
interface Slides {
  fn: { carousel: { Constructor: { prototype: Carousel } } };
}
const { prototype: carousels } = (jquery as unknown as Slides).fn.carousel.Constructor;
const { to: slideTo } = carousels;
carousels.to = function (place) {
  // Asked for the slide that it shows, as by a second press on its dot, the kit would begin to move them by itself.
  const shown = this.getItemIndex(this.$element.find('.item.active'));
  if (this.sliding || Number(place) !== shown) slideTo.call(this, place);
};

/**
 * Gives the kit the node with the slides, and what to do when it has shown another one. They don't move by themselves yet.
 * The result ends it.
 */
export function startCarousel(node: HTMLElement, code: (slid: Slid) => void): () => void {
  const carousel = kit(node);
  carousel.carousel('pause');
  carousel.on('slide.bs.carousel', (event) => {
    if (!(event as unknown as Slid).relatedTarget) event.preventDefault(); // it would wait for that slide for good
  });
  carousel.on('slid.bs.carousel', (event) => code(event as unknown as Slid));
  return () => {
    carousel.off('slid.bs.carousel');
    carousel.carousel('pause');
  };
}

/** The kit reads the attribute when it starts, and never again. */
export function setCarousel(node: HTMLElement, name: string, value: unknown): void {
  node.setAttribute(`data-${name}`, String(value));
  const carousel = kit(node).data('bs.carousel') as Carousel | undefined;
  if (carousel) carousel.options[name] = value;
}

export const slide = (node: HTMLElement, command: SlideCommand): void => kit(node).carousel(command);
