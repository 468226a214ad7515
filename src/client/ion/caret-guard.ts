import { appContainer, Client } from '../runtime/namespace.ts';

/**
 * On iOS the caret of a focused field stays behind while the page scrolls. Meanwhile a copy without the focus stands in
 * for the field.
 */

type Field = HTMLInputElement | HTMLTextAreaElement;

interface StandIn {
  field: Field;
  copy: Field;
  timer?: number | undefined;
}

/** A touch that rests so long on the field moves the caret, not the page. */
const longTouch = 500;
const afterTouch = 500;
const afterScroll = 300;

export function guardCaret(): void {
  const { mainFrame: frame } = Client;
  if (frame.device.operatingSystem !== 'ios') return;
  let standIn: StandIn | undefined;
  let touchedAt: number | undefined;

  /** @param focused what has the focus now, or gets it next */
  const restore = (focused: EventTarget | null = document.activeElement): void => {
    if (!standIn) return;
    const { field, copy, timer } = standIn;
    standIn = undefined; // the focus that follows must not come back here
    clearTimeout(timer);
    field.classList.remove('behind-copy');
    if (focused === copy) field.focus();
    copy.remove();
  };
  const restoreAfter = (ms: number): void => {
    if (!standIn) return;
    clearTimeout(standIn.timer);
    standIn.timer = window.setTimeout(() => restore(), ms);
  };
  const replace = (field: Field): void => {
    const copy = field.cloneNode() as Field;
    copy.value = field.value;
    field.parentElement!.append(copy);
    standIn = { field, copy };
    // Still there, but transparent: a field that the page does not lay out loses the focus, and the phone its keyboard.
    field.classList.add('behind-copy');
  };
  const onFocusChange = (event: Event): void => {
    const { type, target, relatedTarget } = event as FocusEvent;
    if (document.activeElement !== standIn?.field) restore(type === 'blur' ? relatedTarget : target);
  };
  const onTouchEnd = (): void => {
    if (standIn && standIn.timer === undefined) restoreAfter(afterTouch);
    touchedAt = undefined;
  };
  const listeners = {
    touchstart({ target }: Event) {
      if (target === document.activeElement) touchedAt = Date.now();
    },
    touchmove() {
      const { activeElement: field } = document;
      if (standIn || !isGuarded(field)) return;
      if (touchedAt === undefined || Date.now() - touchedAt < longTouch) replace(field);
    },
    touchend: onTouchEnd,
    touchcancel: onTouchEnd,
    scroll() {
      if (standIn?.timer !== undefined) restoreAfter(afterScroll);
    },
    focus: onFocusChange,
    blur: onFocusChange,
  };
  const options = { capture: true, passive: true, signal: frame.life.signal };
  for (const [type, listener] of Object.entries(listeners)) {
    appContainer().addEventListener(type, listener, options);
  }
}

/** A text field, unless the app's theme or something around the field lets its caret be. */
function isGuarded(node: globalThis.Element | null): node is Field {
  if (!node?.matches('input, textarea') || Client.mainFrame.theme['dontHoldCaret'] === 'true') return false;
  return !node.closest('[dontholdcaret="true"]');
}
