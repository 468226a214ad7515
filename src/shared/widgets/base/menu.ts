import type { Common } from '../common.ts';
import type { Container } from './container.ts';

/** A list of entries that shows in a popup. Of a container's properties it has only those that need no layout. */
export interface MenuList extends Pick<Container, keyof Common | 'scrollTop'> {
  /** The popup points at the element beside which it shows. */
  whisker: boolean;
}

export interface MenuItem extends Common {
  /** "svg:" and a symbol's id, "cls:" and class names, "ion:" and an icon's name, or an image address. */
  image: string;
  caption: string;
  detail: string;
  /** The part of the caption that stands out; set together with it. */
  hlpos: number;
  hllen: number;
}
