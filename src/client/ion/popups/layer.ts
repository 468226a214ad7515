import { noteOpening, pressCounts } from '../../runtime/frame/touches.ts';
import { Client } from '../../runtime/namespace.ts';
import { family } from '../../ui/family.ts';
import { holdFocus } from '../../ui/hold-focus.ts';
import { handleBack } from '../back/back-handlers.ts';
import { make } from '../../ui/make.ts';

/**
 * What every popup stands on: a root above the page with a backdrop behind its content. It takes the focus and gives it
 * back, is found by "back" and by the server side, and leaves once, however often it is told to.
 */

export interface LayerOptions {
  /** The server side's name for whoever waits for the answer. */
  cbId?: string | undefined;
  role?: string;
  /** What Escape and "back" do. A layer without it stays until the code that has opened it closes it. */
  dismiss?: () => void;
  /** What a press on the backdrop and the server side's word do, when that is something else. */
  pressOutside?: () => void;
  /** Somebody types on its buttons, from the first moment: a lost press would make it another number. */
  hasKeys?: boolean;
}

/** How a layer goes; the style sheet moves it while the class "leaving" is set. */
export interface Exit {
  /** Milliseconds before it begins. */
  wait?: number;
  /** Milliseconds that it takes. */
  takes: number;
  /** Runs when the layer is gone. */
  then?: () => void;
}

const layers = new WeakMap<globalThis.Element, Layer>();

/** The layers in the page, the topmost last. */
export const openLayers = (): Layer[] =>
  family.popupPlaces().flatMap(({ children }) => [...children].flatMap((node) => layers.get(node) ?? []));

export class Layer {
  readonly root: HTMLElement;
  readonly backdrop: HTMLElement & { cbId?: string | undefined };
  readonly dismiss: (() => void) | undefined;
  readonly pressOutside: (() => void) | undefined;
  leaving = false;
  /** What takes no presses at first. */
  private readonly guarded: HTMLElement;
  private releaseFocus?: () => void;

  constructor(tag: string, className: string, options: LayerOptions) {
    const { cbId, role = 'dialog', dismiss, pressOutside = dismiss, hasKeys } = options;
    this.backdrop = Object.assign(make('ion-backdrop'), { cbId });
    this.root = make(tag, className.trim(), this.backdrop);
    this.dismiss = dismiss;
    this.pressOutside = pressOutside;
    this.guarded = hasKeys ? this.backdrop : this.root;
    this.root.setAttribute('role', role);
    this.root.setAttribute('aria-modal', 'true');
    this.root.tabIndex = 0;
    layers.set(this.root, this);
    this.root.addEventListener('touchmove', keepStill, { passive: false });
    if (!dismiss) return;
    this.backdrop.addEventListener('click', (event) => {
      if (pressCounts(event)) this.pressOutside!();
    });
    this.root.addEventListener('keydown', (event) => {
      if (event.key !== 'Escape' || event.defaultPrevented || event.repeat || event.isComposing) return;
      event.stopPropagation();
      event.preventDefault(); // it would also close the dialog below
      dismiss();
    });
  }

  /** Shows the layer above everything else; the code finds it in the page, but not yet seen. */
  open(place?: () => void): void {
    family.popupPlaces().at(-1)!.append(this.root);
    place?.();
    if (this.dismiss) Client.mainFrame.history.push('alert'); // the entry that "back" takes away
    // Whoever types while something loads goes on: the phone's keyboard would go and come.
    const isTyping = !this.dismiss && document.activeElement?.matches('input, textarea');
    if (!isTyping) this.releaseFocus = holdFocus(this.root);
    enter(this.root);
    noteOpening(this.guarded);
  }

  /** Only the first call counts. */
  close({ wait = 0, takes, then }: Exit): void {
    if (this.leaving) return;
    this.leaving = true;
    setTimeout(() => leave(this.root), wait);
    setTimeout(() => {
      this.releaseFocus?.();
      this.root.remove();
      then?.();
    }, wait + takes);
  }
}

handleBack('popups', () => {
  const top = openLayers().findLast(({ dismiss, leaving }) => dismiss && !leaving);
  top?.dismiss!();
  return top !== undefined;
});

/** Lets a node come in from where the style sheet has put it. */
export function enter(node: HTMLElement): void {
  node.getBoundingClientRect(); // the page takes note of the start
  node.classList.add('shown');
}

export function leave(node: HTMLElement): void {
  node.classList.replace('shown', 'leaving');
}

/** A finger scrolls what has more to show; it moves neither the page behind nor the whole window. */
function keepStill(event: TouchEvent): void {
  const root = event.currentTarget as HTMLElement;
  for (let node = event.target as HTMLElement | null; node && node !== root; node = node.parentElement) {
    if (node.scrollHeight > node.clientHeight && /auto|scroll/.test(getComputedStyle(node).overflowY)) return;
  }
  if (event.cancelable) event.preventDefault();
}
