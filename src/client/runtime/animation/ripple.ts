import type { Element } from '../element/element.ts';
import { tween } from './tween.ts';

/** A circle that grows from the pressed point and fades. */

export interface Ripple {
  id?: string;
  easing?: string;
  /** Milliseconds. */
  duration?: number;
  /** Of the full circle, in pixels. */
  radius?: number;
  color?: string;
  /** The centre; by default that of the element. */
  posX?: string | number;
  posY?: string | number;
}

const svg = 'http://www.w3.org/2000/svg';

/** The tween's names for the curves of style sheets. */
const curves: Record<string, string> = {
  ease: 'easeOutQuad',
  'ease-in': 'easeFrom',
  'ease-in-out': 'easeFrom',
  'ease-out': 'easeTo',
};

export function executeRipple(element: Element, options: Ripple): void {
  const { easing = '', color, posX, posY, id } = options;
  element.endRipple?.();
  const { domObj } = element;
  const layer = document.createElementNS(svg, 'svg');
  const circle = document.createElementNS(svg, 'circle');
  const attributes = {
    cx: posX || '50%',
    cy: posY || '50%',
    r: '0%',
    fill: color || 'rgba(255,255,255,0.3)',
  };
  for (const [name, value] of Object.entries(attributes)) circle.setAttribute(name, String(value));
  layer.classList.add('animation-ripple-container');
  layer.append(circle);
  domObj.prepend(layer);

  // The layer covers the element, so the element must be what it is placed by.
  const { position } = domObj.style;
  if (getComputedStyle(domObj).position === 'static') domObj.style.position = 'relative';
  const radius = Number(options.radius) || 150;
  const stop = tween({
    from: 0,
    to: 1,
    duration: Number(options.duration) || 400,
    easing: curves[easing] ?? (easing || 'easeOutQuad'),
    step: (part) => {
      circle.setAttribute('r', String(radius * part));
      layer.style.opacity = String(1 - part);
    },
    done: () => {
      end();
      element.onEndAnimation(1, true, false, id || 'ripple');
    },
  });
  const end = (): void => {
    stop();
    layer.remove();
    domObj.style.position = position;
    delete element.endRipple;
  };
  element.endRipple = end;
}
