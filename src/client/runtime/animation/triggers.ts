import type { TriggeredAnimation } from '../../../shared/wire/animation.ts';
import { owned } from '../element/owned.ts';
import type { Element } from '../element/element.ts';
import type { GestureEvent } from '../element/events.ts';
import type { GestureKind } from '../frame/gestures.ts';
import { pressCounts } from '../frame/touches.ts';
import { Client } from '../namespace.ts';

/** Listens for what starts an element's animations: each kind of listener once, however many animations wait for it. */

/** How long the shell waits with the click that it makes of a tap, so that the animation is seen to begin. */
export const clickDelay = '40';

const passive = { passive: true };

/** True for the first asker of a kind. */
function first(element: Element, kind: string): boolean {
  const kinds = (element.triggerKinds ??= new Set());
  return !kinds.has(kind) && Boolean(kinds.add(kind));
}

export function register(element: Element, definition: TriggeredAnimation): void {
  const { trigger, type, autoreverse } = definition;
  const { domObj } = element;
  switch (trigger) {
    case 'hover':
      if (!first(element, 'hover')) return;
      domObj.addEventListener('mouseover', (event) => element.onAnimationTrigger(event, 'mouseover'));
      domObj.addEventListener('mouseout', (event) => element.onAnimationTrigger(event, 'mouseout'));
      return;
    case 'active':
      if (type !== 'ripple') element.animatesRelease = true;
      if (first(element, 'active')) listenToPresses(element);
      return;
    case 'click':
      domObj.setAttribute('click-delay', clickDelay);
      if (first(element, 'click'))
        listenToClicks(element, 'click', 'Tap', { event: 'tap', threshold: 20, time: 500 });
      return;
    case 'dblclick':
      if (first(element, 'dblclick')) listenToClicks(element, 'dblclick', 'Press', { event: 'press' });
      return;
    case 'scroll':
      if (!first(element, 'scroll')) return;
      domObj.addEventListener('scroll', (event) => element.onAnimationTrigger(event, 'scroll'), passive);
      return;
    case 'change':
      return element.addChangeTrigger(definition);
    case 'enter':
      element.enterTrigger = true;
      if (autoreverse === true) element.exitTrigger = true;
      return;
    case 'exit':
      element.exitTrigger = true;
      return;
    case 'remove':
      element.removeTrigger = true;
  }
}

export function addChangeTrigger(element: Element): void {
  if (element.changeTrigger) return;
  element.changeTrigger = true;
  element.domObj.addEventListener('change', (event) => element.onAnimationTrigger(event, 'change'));
}

function listenToPresses(element: Element): void {
  const { isMobile } = Client.mainFrame.device;
  const releases = isMobile ? ['touchend', 'touchcancel'] : ['mouseup'];
  const stopListening = (): void => {
    for (const type of releases) window.removeEventListener(type, onRelease, true);
  };
  const onRelease = (event: Event): void => {
    stopListening();
    element.onAnimationTrigger(event, 'mouseup');
  };
  const onPress = (event: Event): void => {
    if (!pressCounts(event)) return;
    element.onAnimationTrigger(event, 'mousedown');
    if (!element.animatesRelease) return;
    // The pointer may leave the element, and a scroll may take the touch over: a pressed look must end all the same.
    for (const type of releases) window.addEventListener(type, onRelease, { capture: true, passive: true });
  };
  element.domObj.addEventListener(isMobile ? 'touchstart' : 'mousedown', onPress, passive);
  owned(element, stopListening);
}

/** On phones the shared recognizer tells taps from scrolls; it reports the whole page's. */
function listenToClicks(
  element: Element,
  trigger: 'click' | 'dblclick',
  kind: GestureKind,
  options: { event: string; [option: string]: unknown },
): void {
  const { mainFrame } = Client;
  const { domObj } = element;
  const fire = (event: Event): void => {
    if (pressCounts(event)) element.onAnimationTrigger(event, trigger);
  };
  if (!mainFrame.device.isMobile || !mainFrame.hammerEnabled) {
    domObj.addEventListener(trigger, fire);
    return;
  }
  const manager = mainFrame.getHammerManager();
  if (!manager.get(options.event)) manager.add(kind, options);
  const onGesture = ({ target, srcEvent }: GestureEvent): void => {
    if (domObj.contains(target) || target === element.getRootObject()) fire(srcEvent);
  };
  manager.on(options.event, onGesture);
  owned(element, () => manager.off(options.event, onGesture));
}
