import type { Element } from '../../runtime/element/element.ts';
import { findElemPos } from '../../runtime/lookups.ts';
import { appContainer, Client } from '../../runtime/namespace.ts';
import { sizeOf } from '../../ui/geometry.ts';
import { owned } from '../../runtime/element/owned.ts';
import { hapticFeedback } from '../haptics.ts';
import { make } from '../../ui/make.ts';
import { Ion } from '../platform.ts';
import { Layer, type Exit } from '../popups/layer.ts';
import { placeBelow } from './place.ts';

/** The keys and wheels that fields open: a sheet at the bottom of a phone, elsewhere a box beside the field. */

/** "smartphone", "tablet" or "desktop": as somebody has set it, else what the device says. */
export function deviceType(): string {
  const { viewportParams, type } = Client.mainFrame.device;
  return viewportParams.devicetype ?? type;
}

export interface OverlayOptions {
  /** Which kind of keyboard it is; the style sheet knows each. */
  kind: 'num' | 'date';
  /** Further classes of the sheet. */
  sheetClasses?: string;
  /** px that the box keeps free at the right edge of the page. */
  margin?: number;
  content: Node[];
  /** A press outside, Escape and "back". */
  dismiss: () => void;
}

/** It leaves with its field at the latest. */
export interface Overlay {
  root: HTMLElement;
  isOpen(): boolean;
  /** @param immediate without time to see the press on a button */
  close(immediate?: boolean, then?: () => void): void;
}

export function openOverlay(field: Element, options: OverlayOptions): Overlay {
  const { kind, sheetClasses = '', content, dismiss } = options;
  const isSheet = deviceType() === 'smartphone';
  const hasKeys = kind === 'num';
  const layer = isSheet
    ? new Layer('ion-picker-cmp', `picker-cmp ${sheetClasses}`, { dismiss, hasKeys })
    : new Layer('ion-popover', `popover-${Ion.platform} popover-${kind}-keyboard`, { dismiss, hasKeys });
  const { root } = layer;
  const name = field.labelObj?.textContent;
  if (name) root.ariaLabel = name;
  hapticFeedback({ type: 'gestureSelection', style: 'start' });
  if (isSheet) {
    root.append(make('div', 'picker-wrapper', ...content));
    layer.open();
  } else {
    const box = make('div', 'popover-content', ...content);
    const arrow = make('div', 'popover-arrow');
    root.append(make('div', 'popover-wrapper', arrow, box));
    layer.open(() => placeBox(field.getRootObject(), box, arrow, options));
  }
  const exit: Exit = { takes: 500 };
  const leave = owned(field, () => {
    hapticFeedback({ type: 'gestureSelection', style: 'end' });
    layer.close(exit);
  });
  return {
    root,
    isOpen: () => !layer.leaving,
    close(immediate, then) {
      if (layer.leaving) return;
      Object.assign(exit, { wait: Ion.platform === 'md' && !immediate ? 250 : 0, then });
      leave();
    },
  };
}

function placeBox(
  field: HTMLElement,
  box: HTMLElement,
  arrow: HTMLElement,
  { margin }: OverlayOptions,
): void {
  const area = sizeOf(findElemPos(appContainer()));
  const { top, left, arrowTop, arrowLeft, isAbove } = placeBelow(
    findElemPos(field),
    box.offsetWidth,
    area,
    margin,
  );
  Object.assign(box.style, { top: `${top}px`, left: `${left}px` });
  box.style.transformOrigin = isAbove ? 'bottom' : 'top';
  Object.assign(arrow.style, { top: `${arrowTop}px`, left: `${arrowLeft}px` });
  if (isAbove) arrow.style.transform = 'rotate(180deg)';
}
