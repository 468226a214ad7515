import type { Container } from '../base/container.ts';
import type { Common } from '../common.ts';

/** Where a row of a list puts a widget: "left" or "right", and "wrapper", "inner" or "outer" for the part of the row. */
export interface InItem {
  itemSide: string;
}

export interface IonLabel extends Container, InItem {
  /** The name of a theme colour. */
  color: string;
}

export interface IonNote extends Common, InItem {}

export interface IonBadge extends Common, InItem {
  /** The name of a theme colour. */
  color: string;
}

export interface IonText extends Common, InItem {
  /** The kind of page node; a paragraph when nothing is said. */
  type: 'h1' | 'h2' | 'h3' | 'h4' | 'h5' | 'h6' | 'p' | 'span';
  /** Names of theme colours. */
  textColor: string;
  backColor: string;
  alignment: 'left' | 'center' | 'right' | '';
}

export interface IonIcon extends Common, InItem {
  /** The name of an icon of the family's font, or class names of the app. */
  icon: string;
  /** false: the icon shows as an outline. */
  active: boolean;
  /** The name of a theme colour. */
  color: string;
}

/** A round or square picture. */
export interface IonPicture extends Common, InItem {
  src: string;
}
