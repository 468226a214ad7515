import type { Container } from '../base/container.ts';
import type { BSCommon } from './common.ts';

/** A list of links. */
export interface BSNav extends BSCommon {
  type:
    | ''
    | 'tab'
    | 'pill'
    /** The links of a navigation bar. */
    | 'nav'
    /** The steps that led here. */
    | 'bc'
    /** The pages of a list, or the one before and the one after. */
    | 'pag'
    | 'pgr';
  stacked: boolean;
  /** Its links share the whole width. */
  justified: boolean;
}

/** An entry of such a list. With a `BSDDMenu` in it, it opens that. */
export interface BSNavLink extends BSCommon {
  active: boolean;
  /** It looks so, but can be pressed. */
  disabled: boolean;
  href: string;
}

export interface BSNavBar extends BSCommon {
  /** It stays at the top or the bottom of the window, or stands at the top of the page. */
  type: '' | 'ftop' | 'fbot' | 'stop';
  inverted: boolean;
}

/** A part of a bar. On small screens a button in the header shows the section after it. */
export interface BSNavSection extends BSCommon {
  type: '' | 'header';
}

/** A button with the menu that it opens. */
export interface BSDropDown extends BSCommon {
  /** "du" opens it upwards. */
  type: '' | 'du';
}

export interface BSDDMenu extends BSCommon {
  rightAligned: boolean;
}

export interface BSDDMenuItem extends BSCommon {
  type: '' | 'header' | 'divider';
  /** It looks so, but can be pressed. */
  disabled: boolean;
}

/** Shows one of its children at a time. */
export interface BSCarousel extends Omit<Container, keyof BSCommon>, BSCommon {
  controls: boolean;
  indicators: boolean;
  /** Milliseconds until the next slide comes. */
  interval: number;
  /** After the last slide comes the first one. */
  wrap: boolean;
  /** The arrow keys move the slides. */
  keyboard: boolean;
  /** The slides move by themselves from the beginning. */
  autoStart: boolean;
}

export interface BSCarouselOperations {
  next(): void;
  prev(): void;
  /** The slides no longer move by themselves, or do. */
  pause(): void;
  cycle(): void;
  /** Shows the slide at that place; the first is 0. */
  goto(slide: number): void;
}
