import type { Element, Parent } from '../runtime/element/element.ts';
import { tween } from '../runtime/animation/tween.ts';
import { appContainer, Client } from '../runtime/namespace.ts';
import { isWidget } from '../ui/is-widget.ts';

/** Makes room for the phone's keyboard, or for keys that a widget draws itself. */

interface OpenKeyboard {
  /** The page, modal page or alert box that ends where the keyboard begins. */
  layer: HTMLElement;
  /** px taken from the layer; 0 when the system has made room itself. */
  height: number;
  scrolled?: HTMLElement | undefined;
  stopScroll?: () => void;
}

let open: OpenKeyboard | undefined;
/** A widget shows keys of its own. The phone's keyboard goes at that moment, and its word on that comes later. */
let hasOwnKeys = false;

/** px at the lower edge of the app that lie behind a keyboard. */
let covered = 0;
export const coveredByKeyboard = (): number => covered;

/** While this is true, contents leave no room for bars at the bottom. */
export const isKeyboardOpen = (): boolean => open !== undefined;

/** px at the screen's lower edge that belong to the phone; the style sheets leave them free. */
const homeLine = '--ion-home-line';
export const homeLineHeight = (): number =>
  Number.parseFloat(getComputedStyle(appContainer()).getPropertyValue(homeLine)) || 0;

/** px between a field and the keyboard below it. */
const gap = 10;
/** Milliseconds in which the page gets its new size, once the keyboard has gone. */
const afterHide = 200;

/** The web view covers the whole screen, so that nothing but the app itself makes room. */
const isFullScreen = (height = window.innerHeight): boolean =>
  height === screen.height || height === screen.width;

export const findLayer = (node?: globalThis.Element | null): HTMLElement | undefined =>
  node?.closest<HTMLElement>('ion-alert, ion-modal, ion-page') ?? undefined;

export const findContent = (node?: globalThis.Element | null): HTMLElement | undefined =>
  node?.closest<HTMLElement>('scroll-content') ?? undefined;

/** @param ownHeight of keys that a widget draws itself */
export function onChangeKeyboardVisibility(shown: boolean, ownHeight?: number): void {
  if (ownHeight) hasOwnKeys = shown;
  else if (hasOwnKeys) return;
  appContainer().classList.toggle('keyboard-open', shown);
  const { device } = Client.mainFrame;
  const field = document.activeElement as HTMLElement | null;
  const resizesItself = !ownHeight && device.operatingSystem !== 'ios';
  if (resizesItself && !shown) field?.blur();
  if (resizesItself && !isFullScreen()) {
    if (shown) {
      const layer = findLayer(field);
      open = layer && { layer, height: 0 };
      triggerPositionContent(layer);
    } else {
      const layer = open?.layer;
      open = undefined;
      setTimeout(() => triggerPositionContent(layer), afterHide);
    }
    return;
  }
  const height = ownHeight || device.keyboardHeight || 0;
  covered = shown ? height : 0;
  appContainer().style.setProperty('--covered', `${covered}px`);
  if (!shown) release();
  else if (open?.height) changeHeight(open, height);
  else if (field) makeRoom(field, height);
}

const lowerEdge = (node: globalThis.Element): number => node.getBoundingClientRect().bottom;

/** How far a field must go up to stand above the keyboard. */
export const hiddenPart = (fieldBottom: number, pageBottom: number, height: number): number =>
  fieldBottom - (pageBottom - height - gap);

function makeRoom(field: HTMLElement, height: number): void {
  const bottom = lowerEdge(document.body);
  const amount = hiddenPart(lowerEdge(field), bottom, height);
  if (amount <= 0) return;
  const layer = findLayer(field);
  const scrolled = findContent(field);
  if (layer) {
    open = { layer, height, scrolled };
    layer.style.setProperty(homeLine, '0px'); // it is behind the keyboard
    triggerPositionContent(layer);
    // First the layer: its new size changes what is scrolled.
    layer.style.bottom = `${height - (bottom - lowerEdge(layer))}px`;
  }
  if (!scrolled) return;
  const { scrollTop: from } = scrolled;
  // A footer stands on the keyboard now, and the field above that.
  const by = Math.max(amount, lowerEdge(field) - lowerEdge(scrolled) + gap);
  const step = (top: number): void => void (scrolled.scrollTop = top);
  const stop = tween({ from, to: from + by, duration: 400, easing: 'easeOutQuart', step });
  if (open) open.stopScroll = stop;
}

function changeHeight(keyboard: OpenKeyboard, height: number): void {
  const delta = height - keyboard.height;
  if (!delta) return;
  const { style } = keyboard.layer;
  style.transition = 'none';
  style.bottom = `${(Number.parseFloat(style.bottom) || 0) + delta}px`;
  setTimeout(() => (style.transition = ''), 20);
  keyboard.height = height;
}

function release(): void {
  if (!open) return;
  const { layer, scrolled, stopScroll } = open;
  open = undefined;
  stopScroll?.();
  const top = scrolled?.scrollTop ?? 0;
  layer.style.transition = 'unset';
  layer.style.bottom = '';
  layer.style.removeProperty(homeLine);
  layer.getBoundingClientRect(); // at once, without a motion
  layer.style.transition = '';
  if (scrolled) scrolled.scrollTop = top;
  setTimeout(() => triggerPositionContent(layer), afterHide);
}

interface Content extends Element {
  positionContent(): void;
}

/** Lets the contents of a page, and of the pages in it, find their margins again. */
export function triggerPositionContent(layer?: HTMLElement): void {
  let level = layer?.id ? (Client.eleMap[layer.id]?.['elements'] as Parent[] | undefined) : undefined;
  while (level) {
    for (const child of level) if (isWidget(child, 'IonContent')) (child as Content).positionContent();
    level = level.findLast((child) => isWidget(child, 'IonPage'))?.elements;
  }
}

/** True for a bar that lies below the phone's status bar. */
export function needsPadding({ domObj }: { domObj: HTMLElement }): boolean {
  // Bars ask while a screen is built: the window itself would lay out the page for each.
  if (!isFullScreen(Client.mainFrame.device.clientHeight)) return false;
  let top = 0;
  for (let node: HTMLElement | null = domObj; node; node = node.offsetParent as HTMLElement | null) {
    top += node.offsetTop;
  }
  return top <= 20;
}

/** Called once in the life of an app: from now on the family moves things, not the web view. */
export function startKeyboard(): void {
  const { mainFrame: frame } = Client;
  if (frame.device.hasNativeShell()) {
    frame.processRequest([{ obj: 'device-keyboard', id: 'disableScroll', cnt: { disable: true } }]);
  }
  frame.device.onChangeKeyboardVisibility = (shown) => onChangeKeyboardVisibility(shown);
}
