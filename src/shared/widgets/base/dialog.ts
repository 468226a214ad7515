import type { Container } from './container.ts';

/** The place of a popup: a text with the edges that it goes to, or CSS lengths from them. */
export type DialogPosition = string | { top?: string; right?: string; bottom?: string; left?: string };

/** The element beside which a popup shows. */
export interface DialogReference {
  id: string;
  /** The side of the element; "bottom" when nothing is said. */
  position?: 'top' | 'right' | 'bottom' | 'left';
  whisker?: boolean;
  /** px; 9 when nothing is said. */
  whiskerSize?: number;
  /** px between the two, beside the whisker. */
  offset?: number;
}

export interface DialogOptions {
  /** The page behind is greyed and takes no presses. */
  modal?: boolean;
  /** A press outside asks the server to close the popup. */
  autoclose?: boolean;
  /** Classes for the layer around the popup. */
  extcls?: string;
  position?: DialogPosition;
  /** Milliseconds after which the popup goes by itself. */
  timeout?: number;
  ref?: DialogReference;
}

export interface Dialog extends Container {
  readonly options: DialogOptions;
}
