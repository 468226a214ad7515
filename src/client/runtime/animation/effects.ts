import type { PlayedAnimation, TriggeredAnimation } from '../../../shared/wire/animation.ts';
import type { Element } from '../element/element.ts';
import { placeOf, sizeOf } from './measure.ts';
import * as presets from './presets.ts';

type Effect = (definition: TriggeredAnimation, element: Element) => PlayedAnimation | null;

/** The ready-made effects by name. Definitions name them, so nothing else may be found here. */
export const effects: Readonly<Record<string, Effect>> = Object.assign(Object.create(null), {
  slideIn: (definition, element) => presets.slideIn(definition, placeOf(element)),
  slideOut: (definition, element) => presets.slideOut(definition, placeOf(element)),
  translate: presets.translate,
  fade: presets.fade,
  zoom: presets.zoom,
  flip: presets.flip,
  expand: (definition, element) => presets.expand(definition, sizeOf(element, presets.sideOf(definition))),
  recolor: (definition, element) =>
    presets.recolor(definition, getComputedStyle(element.getRootObject()).backgroundColor),
  change: presets.change,
  custom: presets.custom,
} satisfies Record<string, Effect>);

type Ends = readonly [from: string | number, to: string | number];

/** How an effect comes and goes where the definition does not say it. */
const defaultEnds: Record<string, { enter: Ends; exit: Ends }> = {
  fade: { enter: [0, 1], exit: [1, 0] },
  zoom: { enter: [0, 1], exit: [1, 0] },
  expand: { enter: ['0px', '100%'], exit: ['100%', '0px'] },
};

/** The types of definitions that are effects of that name. */
const played = new Set(['fade', 'zoom', 'flip', 'expand', 'change', 'custom']);

/** Builds what a definition plays when it fires; nothing when it lacks what its effect needs. */
export function animationFor(
  definition: TriggeredAnimation,
  fired: string,
  element: Element,
): PlayedAnimation | null {
  const { type } = definition;
  const leaves = fired === 'exit' || fired === 'remove';
  const released = fired === 'mouseout' || fired === 'mouseup';
  const given = withEnds(definition, fired);
  if (type === 'slide') {
    if (definition.movelength) return presets.translate(given);
    return effects[leaves || released ? 'slideOut' : 'slideIn']!(definition, element);
  }
  const animation = played.has(type) ? effects[type]!(given, element) : null;
  return animation && released ? presets.turned(animation) : animation;
}

function withEnds(definition: TriggeredAnimation, fired: string): TriggeredAnimation {
  const { type, from, to, movelength } = definition;
  const way = fired === 'remove' ? 'exit' : fired;
  if (way !== 'enter' && way !== 'exit') return definition;
  const returns = way === 'exit' && definition.trigger === 'enter'; // what came in goes out the same way
  if (type === 'slide' && returns) return { ...definition, startPosition: movelength!, movelength: '0px' };
  if (type === 'flip')
    return { ...definition, ...(way === 'exit' ? { from: 0, to: 180 } : { from: 180, to: 0 }) };
  const ends = defaultEnds[type];
  if (!ends) return definition;
  const [start, end] = ends[returns ? 'enter' : way];
  const values = [from || start, to || end] as const;
  const [first, last] = returns ? [values[1], values[0]] : values;
  return { ...definition, from: first, to: last };
}
