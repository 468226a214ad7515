import type { Container } from '../base/container.ts';
import type { Common } from '../common.ts';
import type { MDCommon } from './common.ts';

/** What stands in it takes over its type when it is made. */
export interface MDFooter extends Container, MDCommon {
  /** "mini" when nothing is said. */
  type: 'mini' | 'mega';
}

export interface MDFooterSection extends Container, MDCommon {
  /** The first two belong to a mini footer. */
  type: 'left' | 'right' | 'top' | 'middle' | 'bottom';
}

export interface MDFooterLinkList extends Container, MDCommon {}

export interface MDFooterLink extends Common {
  href: string;
  /** The window in which the address opens. */
  target: string;
}

/** A button with an icon. */
export interface MDFooterButton extends MDCommon {
  disabled: boolean;
}
