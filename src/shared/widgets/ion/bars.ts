import type { Container } from '../base/container.ts';

/** A bar for a title, buttons and a search field. */
export interface IonToolbar extends Container {
  /** The name of a theme colour. */
  color: string;
  noBorderTop: boolean;
  noBorderBottom: boolean;
}

/** The bar of a page, with the buttons that lead away from it. */
export interface IonNavBar extends IonToolbar {
  backButton: boolean;
  /** "<Back" when nothing is said: a text that begins with "<" has an arrow. Only the "ios" look shows the rest. */
  backButtonText: string;
  /** On when nothing is said and the screen has a menu. */
  menuButton: boolean;
}
