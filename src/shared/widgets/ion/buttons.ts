import type { Container } from '../base/container.ts';
import type { Button } from '../base/simple.ts';
import type { InItem } from './text.ts';

export interface IonButton extends Button, InItem {
  label: string;
  /** The name of an icon of the family's font, or class names of the app. */
  icon: string;
  /** "only" leaves out the label. */
  iconPosition: 'left' | 'right' | 'only' | '';
  /** The name of a theme colour. */
  color: string;
  outline: boolean;
  clear: boolean;
  round: boolean;
  /** As wide as its place, with corners or without. */
  block: boolean;
  full: boolean;
  size: 'small' | 'medium' | 'large' | '';
  /** Floats over the page at this edge. */
  fab: 'top' | 'bottom' | 'left' | 'right' | 'center' | '';
  fabAlignment: 'top' | 'bottom' | 'left' | 'right' | 'center' | '';
  /** The id of an element that gets the focus when the button is pressed, so that phones show their keyboard. */
  for: string;
}

/** The buttons at one side of a bar. */
export interface IonButtons extends Omit<Container, 'position'>, InItem {
  /** The side of the bar, or the current record as in every container. */
  position: 'start' | 'end' | number | null;
}

export interface IonCardSection extends Container {
  type: 'header' | 'title' | 'content';
}
