/*
 * Plays an element's animations in two ways. Those that the server sends go through
 * `currentAnimation`, where a new one stops the one before. Those that wait for a trigger are
 * registered and kept in `animations`; when a trigger fires, each matching definition starts a
 * ripple, a change of classes or a player of its own. If none of them moves the element itself, it
 * is shown, hidden or removed at once, otherwise at the end of the effect. Effects that bring it
 * in or out are put into `passages`, where they can be stopped.
 */
import type { AnimationState, TriggeredAnimation } from '../../../shared/wire/animation.ts';
import { pointOf } from '../pointer.ts';
import { animationFor } from '../animation/effects.ts';
import { ClientAnimation, type ClientPlayedAnimation } from '../animation/engine.ts';
import { sideOf } from '../animation/presets.ts';
import { register } from '../animation/triggers.ts';
import { Client } from '../namespace.ts';
import type { Element } from './element.ts';
import { hide, show } from './visibility.ts';

/** An element's animations: those that the server plays, and those that wait for a trigger. */

/** Definitions and animations come as JSON texts, or as records from other widgets. */
const read = <T>(content: T | string): T =>
  typeof content === 'string' ? (JSON.parse(content) as T) : content;

export function playAnimation(element: Element, content: ClientPlayedAnimation | string): void {
  element.currentAnimation?.stop();
  element.currentAnimation = new ClientAnimation(read(content), element);
  element.currentAnimation.play();
}

/** Plays an animation backwards; without one, the last that was played. */
export function revertAnimation(element: Element, content?: ClientPlayedAnimation | string): void {
  element.currentAnimation?.stop();
  if (content) element.currentAnimation = new ClientAnimation(read(content), element);
  // Without content and with nothing played before there is no player, and the call does nothing.
  element.currentAnimation?.play(true);
}

/**
 * Reports the end of a step only if the element asks for it with `sendEndAnimation`, and not from
 * a client whose type is known and is other than "owner".
 */
export function onEndAnimation(
  element: Element,
  segment: number,
  final: boolean,
  stopped: boolean,
  id = '',
): void {
  const isGuest = Client.clientType !== undefined && Client.clientType !== 'owner';
  // Compares the element itself and not just its id, since a new element may have taken the id
  // over.
  const isClosed = Client.eleMap[element.id] !== (element as unknown);
  if (!element.sendEndAnimation || isGuest || isClosed) return;
  const content = { segment, final, stopped, id };
  Client.mainFrame.sendEvents([{ obj: element.id, id: 'onEndAnimation', content }]);
}

export function attachAnimations(element: Element, definitions: (TriggeredAnimation | string)[]): void {
  for (const given of definitions) {
    const definition = read(given);
    register(element, definition);
    // Lists add up: a second call appends its definitions to those of the first.
    (element.animations ??= []).push(definition);
  }
}

/** What definitions call the triggers that come in pairs. */
const pairs: Record<string, string> = {
  mouseover: 'hover',
  mouseout: 'hover',
  mousedown: 'active',
  mouseup: 'active',
};

/**
 * Finds the definitions by the name of the pair, but hands on what really fired, as this tells the
 * direction: "mousedown" and "mouseup" both find "active". With `animate` false it returns without
 * any arrival.
 */
export function onAnimationTrigger(element: Element, event: Event | undefined, fired: string): void {
  if (element.animate === false) return;
  const trigger = pairs[fired] ?? fired;
  let moves = false;
  for (const definition of element.animations ?? []) {
    const returns = fired === 'exit' && definition.trigger === 'enter' && definition.autoreverse === true;
    if (definition.trigger !== trigger && !returns) continue;
    const { target: id } = definition;
    const target = !id || id === 'this' ? element : (Client.eleMap[id] as unknown as Element | undefined);
    if (!target) continue;
    // Called on a line of its own: inside the `||=` below, the effects after the first that moves
    // the element would not be started.
    const played = play({ element, target, definition, event, fired, returns });
    // An effect on another element does not count, because its end says nothing about this one.
    if (target === element) moves ||= played;
  }
  if (!moves) arrive(element, fired); // nothing is seen to come or go, so it happens at once
}

/** The element is where the trigger leads: shown, hidden or out of the page. */
function arrive(element: Element, fired: string): void {
  // With `removeElement` an exit ends in removal instead of hiding. Triggers such as "click" lead
  // nowhere and change nothing here.
  if (fired === 'remove' || (fired === 'exit' && element.removeElement)) element.getRootObject().remove();
  else if (fired === 'exit') hide(element);
  else if (fired === 'enter') show(element);
}

interface Firing {
  /** The element that was triggered, and the one that moves. */
  element: Element;
  target: Element;
  definition: TriggeredAnimation;
  event: Event | undefined;
  fired: string;
  /** An "enter" plays backwards. */
  returns: boolean;
}

/** Starts one effect; false when it leaves the element's coming and going alone. */
function play(firing: Firing): boolean {
  const { element, target, definition, event, fired } = firing;
  const { type, id } = definition;
  if (type === 'ripple') {
    if (fired === 'mouseup' || fired === 'mouseout') return false; // one ripple a press
    target.executeRipple({ ...definition, ...(presses.has(fired) ? pressedPoint(element, event) : {}) });
    return false;
  }
  if (type === 'class') {
    changeClasses(firing);
    // True also for a class change without a duration: it calls `arrive` itself after its delay,
    // so the caller must not do so before.
    return true;
  }
  const built = animationFor(definition, fired, target);
  // Without steps there is no end that could hide or remove the element, so the caller has to do
  // it at once.
  if (!built?.segments?.length) return false;
  // A copy, because the states and the callback below belong to this play only. They are added to
  // the object that the player has been given, and have to be there before it starts.
  const animation: ClientPlayedAnimation = { ...built, id };
  const player = new ClientAnimation(animation, target);
  if (target === element) {
    if (fired === 'enter') Object.assign(animation, entering(element, definition));
    if (fired === 'exit') Object.assign(animation, exiting(element, definition));
    if (fired === 'remove' || element.removeElement) {
      animation.endcallback = () => {
        if (player.status === 's') arrive(element, fired);
      };
    } else if (fired === 'enter' || fired === 'exit') (element.passages ??= []).push(player);
  }
  player.play();
  return true;
}

/**
 * The triggers whose ripple starts at the pointer; any other gets no position.
 */
const presses = new Set(['mousedown', 'click', 'dblclick']);

/** Counted from the element's corner. */
function pressedPoint({ domObj }: Element, event: Event | undefined): { posX?: number; posY?: number } {
  if (!event) return {};
  const { x, y } = pointOf(event);
  const { left, top } = domObj.getBoundingClientRect();
  // With the corner at 100 and the pointer at 105, `posX` is 5.
  return { posX: x - left, posY: y - top };
}

/**
 * The keys are style names after "style_"; an empty value takes the inline style away.
 */
interface States {
  startingState: AnimationState;
  finalState: AnimationState;
}

/** An element that expands has its own size only before and after. */
function expanding(element: Element, definition: TriggeredAnimation): States {
  // New records each time, as the callers write into them.
  if (definition.type !== 'expand') return { startingState: {}, finalState: {} };
  const { style } = element.getRootObject();
  const side = sideOf(definition);
  const [size, least] =
    side === 'width' ? (['width', 'minWidth'] as const) : (['height', 'minHeight'] as const);
  // The minimum must be 0 during the play, or the element would stop shrinking there. For a width
  // of 80px with a minimum of 10px, the play starts with `minWidth` 0px and ends with 80px and
  // 10px again.
  return {
    startingState: { [`style_${least}`]: '0px' },
    finalState: { [`style_${size}`]: style[size], [`style_${least}`]: style[least] },
  };
}

function entering(element: Element, definition: TriggeredAnimation): States {
  const { startingState, finalState } = expanding(element, definition);
  const { style } = element.getRootObject();
  // The display has to be back before the first step, or the entering would not be seen. An empty
  // one leaves it to the style sheets.
  if (style.display === 'none') startingState['style_display'] = element.oldDisplay ?? '';
  element.oldDisplay = undefined;
  if (definition.restore) Object.assign(finalState, { style_opacity: '', style_transform: '' });
  return { startingState, finalState };
}

function exiting(element: Element, definition: TriggeredAnimation): States {
  const { startingState, finalState } = expanding(element, definition);
  // Has to be read before the play, whose final state overwrites it with "none"; `entering` puts
  // it back.
  element.oldDisplay = element.getRootObject().style.display;
  // Clears the opacity in the same moment as it hides, so that a faded element is opaque when it
  // is next shown.
  Object.assign(finalState, { style_display: 'none', style_opacity: '' });
  if (definition.restore) finalState['style_transform'] = '';
  return { startingState, finalState };
}

/**
 * Drops empty names, with which `classList` would throw: " a  b " gives "a" and "b", and undefined
 * gives none.
 */
const namesIn = (classes = ''): string[] => classes.split(/\s+/).filter(Boolean);

function changeClasses({ element, target, definition, fired, returns }: Firing): void {
  const { addclasses, removeclasses, delay = 0, duration = 0, restore } = definition;
  const { classList } = target.domObj;
  const change = (add?: string, remove?: string): void => {
    classList.add(...namesIn(add));
    classList.remove(...namesIn(remove));
  };
  // On the way back the lists change places: what the entering added is removed, and what it
  // removed is added.
  const [add, remove] = returns ? [removeclasses, addclasses] : [addclasses, removeclasses];
  let done = false;
  const start = (): void => {
    // Both the timer and a stop of the passage lead here, and only the first takes effect.
    // Stopping thus does the change early instead of cancelling it.
    if (done) return;
    done = true;
    change(add, remove);
    if (target === element) arrive(element, fired);
  };
  setTimeout(start, delay);
  if (fired === 'enter' || fired === 'exit') (element.passages ??= []).push({ stop: start });
  // Counted from the trigger: a delay of 10 and a duration of 50 change back at 60 ms. A duration
  // of 0 never changes back.
  if (restore && duration > 0) setTimeout(() => change(remove, add), delay + duration);
}
