import type { Element } from '../element/element.ts';
import { appContainer } from '../namespace.ts';
import type { Place } from './presets.ts';

/** What the effects must know of the page. Each firing measures once; no effect measures while it runs. */

/** Measures an element; one that its visibility hides is laid out meanwhile, without being seen. */
function measured<T>(element: Element, root: HTMLElement, measure: () => T): T {
  if (element.oldDisplay === undefined || root.style.display !== 'none') return measure();
  const { visibility } = root.style;
  root.style.visibility = 'hidden';
  root.style.display = element.oldDisplay;
  try {
    return measure();
  } finally {
    root.style.visibility = visibility;
    root.style.display = 'none';
  }
}

export function placeOf(element: Element): Place {
  const root = element.getRootObject();
  return measured(element, root, () => {
    const { borderTopWidth, borderLeftWidth } = getComputedStyle(root);
    const parent = root.parentElement;
    const around = parent ?? appContainer();
    let top = root.offsetTop - (Number.parseInt(borderTopWidth) || 0);
    let left = root.offsetLeft - (Number.parseInt(borderLeftWidth) || 0);
    if (root.offsetTop > 0 && root.offsetParent !== parent) {
      // Counted from a node further up, so the parent's own place goes off.
      top -= around.scrollTop + (parent?.offsetTop ?? 0);
      left -= around.scrollLeft + (parent?.offsetLeft ?? 0);
    }
    return {
      top,
      left,
      width: root.offsetWidth,
      height: root.offsetHeight,
      parentWidth: around.offsetWidth,
      parentHeight: around.offsetHeight,
    };
  });
}

/** The element's own width or height in pixels. */
export function sizeOf(element: Element, side: 'width' | 'height'): number {
  const root = element.getRootObject();
  return measured(element, root, () => Number.parseFloat(getComputedStyle(root)[side]) || 0);
}
