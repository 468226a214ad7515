import { appContainer } from '../runtime/namespace.ts';

/**
 * What the generic widgets ask of the widget family that is loaded. A family fills these in when its script runs; without
 * one they do nothing.
 */
export const family = {
  /** The classes of an icon of that name. */
  iconClass: (_name: string): string => '',
  /** Lets the phone answer a touch. */
  haptic(_type: string, _style?: string): void {},
  /** Where popups can open, the topmost place last: an open dialog lets nobody press what lies outside. */
  popupPlaces: (): HTMLElement[] => [appContainer()],
};
