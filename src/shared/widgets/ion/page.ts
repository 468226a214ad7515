import type { Container } from '../base/container.ts';

/** The scrolling part of a page, between its bars. */
export interface IonContent extends Container {
  /** "padding" leaves room around the content; "padding-left" and the like on one side. */
  padding: string;
  /** The background of a page of cards. */
  outer: boolean;
  /** The content does not spring back when it is pulled beyond its end. */
  noBounce: boolean;
}
