import type { Element } from './element.ts';

/** Elements come and go: at once, or with their animations. */

export function hide(element: Element): void {
  const { style } = element.getRootObject();
  if (style.display === 'none') return;
  element.oldDisplay = style.display;
  style.display = 'none';
}

export function show(element: Element): void {
  element.getRootObject().style.display = element.oldDisplay ?? '';
  element.oldDisplay = undefined;
}

export function applyVisibility(element: Element, visible: boolean): void {
  // What still comes or goes is finished first; its late end would undo what happens now.
  for (const animation of element.passages?.splice(0) ?? []) animation.stop();
  const root = element.getRootObject();
  const animated = element.animate !== false && root.isConnected;
  element.visible = visible;
  if (!visible && root.style.display !== 'none') {
    if (animated && element.exitTrigger && !element.startHidden)
      element.onAnimationTrigger(undefined, 'exit');
    else hide(element);
  } else if (visible && root.style.display === 'none' && element.oldDisplay !== 'none') {
    if (animated && element.enterTrigger) element.onAnimationTrigger(undefined, 'enter');
    else show(element);
  }
  element.visibilityChanged(visible);
}
