import type { PlayedAnimation } from '../../shared/wire/animation.ts';
import { animationFor, effects } from '../runtime/animation/effects.ts';
import { ClientAnimation } from '../runtime/animation/engine.ts';
import type { Element } from '../runtime/element/element.ts';

/** Animations with the trigger "load", which bring in what comes from an address. */

function animationsOf(widget: Element): PlayedAnimation[] {
  const definitions = (widget.animations ?? []).filter(({ trigger }) => trigger === 'load');
  const built = definitions.map((definition) => {
    const effect = effects[definition.type];
    return effect ? effect(definition, widget) : animationFor(definition, 'load', widget);
  });
  return built.filter((animation) => animation !== null);
}

/** Listens for the load, once the widget has something to play then. An error shows what stands in for the content. */
export function awaitLoad(widget: Element): void {
  if (widget.triggerKinds?.has('load') || !hasLoadAnimation(widget)) return;
  (widget.triggerKinds ??= new Set()).add('load');
  const onLoad = (event: Event): void => widget.onAnimationTrigger(event, 'load');
  for (const type of ['load', 'error']) widget.domObj.addEventListener(type, onLoad);
}

export const hasLoadAnimation = ({ animations }: Element): boolean =>
  animations?.some(({ trigger }) => trigger === 'load') ?? false;

/** Gives the widget the look from which its animations begin. */
export function prepareLoad(widget: Element): void {
  if (widget.animate === false) return;
  for (const animation of animationsOf(widget)) {
    const from = animation.segments?.[0]?.from;
    if (from) new ClientAnimation(animation, widget).setState(from);
  }
}

export function playLoad(widget: Element): void {
  for (const animation of animationsOf(widget)) new ClientAnimation(animation, widget).play();
}
